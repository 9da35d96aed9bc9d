#include "apps/axclient/ClientWindows.h"

#include <QDesktopServices>
#include <QEventLoop>
#include <QFileInfo>
#include <QInputEvent>
#include <QLabel>
#include <QProcess>
#include <QTimer>
#include <QUrl>
#include <QVBoxLayout>
#include <algorithm>
#include <cstdlib>
#include <future>
#include <optional>
#include <set>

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

using Clock = std::chrono::steady_clock;

// When the user pressed a key or a button. A busy machine may tell the program much later. Displays count by
// the clock of their own computer, so a display that is elsewhere has another one: then it is now.
Clock::time_point pressedAt(const QInputEvent& event) {
    using std::chrono::milliseconds;
    constexpr std::uint32_t longestDelay = 60000;
    const auto now = Clock::now();
    const auto shown = std::chrono::duration_cast<milliseconds>(now.time_since_epoch()).count();
    const auto delay = static_cast<std::uint32_t>(shown) - static_cast<std::uint32_t>(event.timestamp());
    return now - milliseconds(delay < longestDelay ? delay : 0);
}

// What the exec() of a dialog returns when the user has done nothing for too long.
constexpr int wasForgotten = certui::hasImported + 1;

// Guards the dialogs in which the user chooses a certificate, and so signs.
//
// Keys and clicks count only after the user has seen the dialog for a second and pressed nothing. A web page
// can open the dialog at any time, even while the user types in another window. Without the pause, the keys
// for that window could choose a certificate.
//
// When nothing happens for some minutes, the dialogs close. Somebody who has decided not to sign could
// otherwise find the list much later behind other windows, and press OK to get rid of it.
class Guard : public QObject {
public:
    explicit Guard(std::chrono::milliseconds patience) {
        qApp->installEventFilter(this);
        end_.callOnTimeout([] {
            const auto front = [] { return qobject_cast<QDialog*>(QApplication::activeModalWidget()); };
            for (QDialog* dialog = front(); dialog && dialog->isEnabled(); dialog = front()) {
                dialog->done(wasForgotten);
            }
        });
        end_.start(patience);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        const auto isOneOf = [type = event->type()](std::initializer_list<QEvent::Type> types) {
            return std::ranges::find(types, type) != types.end();
        };
        if (event->isInputEvent() || event->type() == QEvent::WindowActivate) {
            end_.start();
        }
        // A key arrives first as ShortcutOverride, then as Shortcut, which has no time, or as KeyPress.
        if (isOneOf({QEvent::ShortcutOverride, QEvent::KeyPress, QEvent::MouseButtonPress,
                     QEvent::MouseButtonDblClick})) {
            const Clock::time_point pressed = pressedAt(static_cast<const QInputEvent&>(*event));
            hasPaused_ = hasPaused_ || (quietSince_ && pressed - *quietSince_ > std::chrono::seconds(1));
            quietSince_ = std::max(pressed, quietSince_.value_or(pressed));
        } else if (isOneOf({QEvent::WindowActivate, QEvent::Paint}) && seen_.insert(event->type()).second) {
            // The dialog is on the screen when this event has been handled.
            QTimer::singleShot(0, this, [this] { quietSince_ = Clock::now(); });
        }
        return !hasPaused_ && isOneOf({QEvent::KeyPress, QEvent::Shortcut, QEvent::MouseButtonPress,
                                       QEvent::MouseButtonDblClick});
    }

    QTimer end_;
    std::set<QEvent::Type> seen_;
    std::optional<Clock::time_point> quietSince_;
    bool hasPaused_ = false;
};

QString settingsProgram() {
    return QCoreApplication::applicationDirPath() + QStringLiteral("/WynSetting");
}

// Lets the settings program import a certificate, because only this program has the libraries for it.
// Meanwhile the dialog is disabled. Returns whether there is a new certificate.
bool importCertificate(QWidget& dialog) {
    QStringList words{QStringLiteral("-import")};
    if (QGuiApplication::platformName() == QStringLiteral("xcb")) {
        words << QStringLiteral("-pw") << QString::number(dialog.winId());
    }
    QProcess program;
    QEventLoop loop;
    QObject::connect(&program, &QProcess::finished, &loop, &QEventLoop::quit);
    dialog.setEnabled(false);
    program.start(settingsProgram(), words);
    const bool isStarted = program.waitForStarted();
    if (isStarted) {
        loop.exec();
    }
    dialog.setEnabled(true);
    return isStarted && program.exitStatus() == QProcess::NormalExit && program.exitCode() == 0;
}

// What it means that a dialog has ended without a choice.
ClientUi::Answer answerOf(int result) {
    return result == certui::hasImported ? ClientUi::hasImported
           : result == wasForgotten      ? ClientUi::forgotten
                                         : ClientUi::cancelled;
}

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
    const Guard guard(patience);
    raiseNextDialog();
    const bool canImport = QFileInfo(settingsProgram()).isExecutable();
    const auto import = canImport ? importCertificate : certui::ImportCertificates();
    if (question.wantsPlainList) {
        CertSelectDialog dialog(question, import);
        const int answer = dialog.exec();
        return answer != QDialog::Accepted   ? answerOf(answer)
               : dialog.chosenPosition() < 0 ? nothingToChoose
                                             : dialog.chosenPosition();
    }
    std::vector<certui::CertificateRow> rows;
    for (const OfferedCertificate& certificate : question.offered) {
        rows.push_back({.issuedTo = QString::fromStdString(certificate.issuedTo),
                        .issuedBy = QString::fromStdString(certificate.issuedBy),
                        .expires = certui::expirationDate(QString::fromStdString(certificate.notAfter)),
                        .hasKey = certificate.hasKey});
    }
    const auto details = [&](int position) {
        return QString::fromStdString(question.offered[static_cast<std::size_t>(position)].details)
            .replace(QStringLiteral("\r\n"), QStringLiteral("\n"));
    };
    certui::CCertSelectDialog dialog(wrappable(question.prompt), rows, details, nullptr, import);
    const int answer = dialog.exec();
    return answer == QDialog::Accepted ? dialog.chosenPosition() : answerOf(answer);
}

void ClientWindows::wait(const std::string& text, const std::function<void()>& work,
                         const std::function<void()>& whenClosed) {
    start();
    QDialog window;
    window.setWindowTitle(QGuiApplication::desktopFileName());
    auto* label = new QLabel(wrappable(text));
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    label->setMinimumWidth(400);
    (new QVBoxLayout(&window))->addWidget(label);
    QObject::connect(&window, &QDialog::rejected, whenClosed);
    QTimer::singleShot(std::chrono::seconds(1), &window, &QWidget::show);

    QEventLoop loop;
    auto result = std::async(std::launch::async, [&] {
        const auto end =
            qScopeGuard([&] { QMetaObject::invokeMethod(&loop, &QEventLoop::quit, Qt::QueuedConnection); });
        work();
    });
    loop.exec();
    result.get();
}

bool ClientWindows::openAddress(const std::string& address) {
    start();
    return QDesktopServices::openUrl(QUrl(QString::fromStdString(address)));
}

}  // namespace quillmark::client
