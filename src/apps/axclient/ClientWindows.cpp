#include "apps/axclient/ClientWindows.h"

#include <QDesktopServices>
#include <QElapsedTimer>
#include <QTimer>
#include <QUrl>
#include <algorithm>
#include <cstdlib>

#include "apps/axclient/CertSelectDialog.h"
#include "apps/certui/CCertSelectDialog.h"
#include "apps/certui/CCertViewDialog.h"
#include "apps/certui/messages.h"
#include "apps/certui/texts.h"
#include "apps/certui/windowedProgram.h"

namespace quillmark::client {

namespace {

bool hasDisplay() {
    return qEnvironmentVariableIsSet("DISPLAY") || qEnvironmentVariableIsSet("WAYLAND_DISPLAY") ||
           qEnvironmentVariableIsSet("QT_QPA_PLATFORM");
}

// Brings the next dialog to the front: the browser has the focus, and its window may cover the dialog.
void raiseNextDialog() {
    QTimer::singleShot(0, [] {
        if (QWidget* dialog = QApplication::activeModalWidget()) {
            dialog->raise();
            dialog->activateWindow();
        }
    });
}

// Ignores keys and clicks until the user has paused for a second. A web page can open the dialog for a
// certificate at any time, even while the user types in another window. Without the pause, the keys for that
// window could choose a certificate, and so sign.
class Patience : public QObject {
public:
    Patience() { qApp->installEventFilter(this); }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        constexpr QEvent::Type answers[] = {QEvent::KeyPress, QEvent::Shortcut, QEvent::MouseButtonPress,
                                            QEvent::MouseButtonDblClick};
        const bool isAnswer = std::ranges::find(answers, event->type()) != std::end(answers);
        const bool hasCome = event->type() == QEvent::WindowActivate && !quiet_.isValid();
        hasPaused_ = hasPaused_ || (isAnswer && quiet_.isValid() && quiet_.hasExpired(1000));
        if (hasCome || isAnswer) {
            quiet_.start();
        }
        return isAnswer && !hasPaused_;
    }

    QElapsedTimer quiet_;
    bool hasPaused_ = false;
};

}  // namespace

QString wrappable(const std::string& text) {
    constexpr int longestWord = 40;
    QString result;
    int length = 0;
    for (const QChar character : QString::fromStdString(text)) {
        length = character.isSpace() ? 0 : length + 1;
        if (length > longestWord && !character.isLowSurrogate()) {
            result += QChar(0x200B);  // a blank without width
            length = 1;
        }
        result += character;
    }
    return result;
}

void showText(QWidget* owner, const std::string& text, const QString& title) {
    constexpr qsizetype longestMessage = 500;
    constexpr qsizetype mostLines = 20;
    const QString whole = QString::fromStdString(text);
    raiseNextDialog();
    if (whole.size() <= longestMessage && whole.count(u'\n') < mostLines) {
        certui::showMessage(owner, wrappable(text), title);
        return;
    }
    certui::CCertViewDialog dialog(whole, owner);
    dialog.setWindowTitle(title);
    dialog.exec();
}

ClientWindows::ClientWindows(char** words, QString name, std::function<void()> unreachable)
    : words_(words), name_(std::move(name)), unreachable_(std::move(unreachable)) {}

ClientWindows::~ClientWindows() = default;

void ClientWindows::start() {
    if (QCoreApplication::instance() == nullptr) {
        program_ = std::make_unique<certui::WindowedProgram>(words_, name_, unreachable_);
        // The program goes on after a dialog is closed, since another one may follow.
        QGuiApplication::setQuitOnLastWindowClosed(false);
    }
}

void ClientWindows::showMessage(const std::string& text, const std::string& title) {
    start();
    showText(nullptr, text, QString::fromStdString(title));
}

int ClientWindows::chooseCertificate(const CertificateQuestion& question) {
    if (!hasDisplay()) {
        return noWindow;
    }
    start();
    const Patience patience;
    raiseNextDialog();
    if (question.wantsPlainList) {
        CertSelectDialog dialog(question);
        return dialog.exec() != QDialog::Accepted ? cancelled
               : dialog.chosenPosition() < 0      ? nothingToChoose
                                                  : dialog.chosenPosition();
    }
    std::vector<certui::CertificateRow> rows;
    for (const OfferedCertificate& certificate : question.offered) {
        rows.push_back({QString::fromStdString(certificate.issuedTo),
                        QString::fromStdString(certificate.issuedBy),
                        certui::expirationDate(QString::fromStdString(certificate.notAfter))});
    }
    certui::CCertSelectDialog dialog(wrappable(question.prompt), rows, [&](int position) {
        return QString::fromStdString(question.offered[static_cast<std::size_t>(position)].details)
            .replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
    });
    return dialog.exec() == QDialog::Accepted ? dialog.chosenPosition() : cancelled;
}

bool ClientWindows::openAddress(const std::string& address) {
    start();
    return QDesktopServices::openUrl(QUrl(QString::fromStdString(address)));
}

}  // namespace quillmark::client
