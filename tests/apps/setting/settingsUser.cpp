/*
 * Drives the settings window as a user would, and prepares what he owns. useSheet() queues an
 * answer for the sheet before those for the dialogs and then runs the sheet. The other functions
 * work on its controls from inside these answers.
 */
#include "settingsUser.h"

#include <QComboBox>
#include <QLineEdit>
#include <sstream>

#include "support/runTool.h"

std::string SettingsUser::makeCertificate(const std::string& name) const {
    QMPlexaCP::QmCertNames names;
    names.setName(QMPlexaCP::CERT_NAME_COMMON_NAME, name);
    names.setName(QMPlexaCP::CERT_NAME_ORGANIZATION, "Example");
    QMPlexaCP::QmCertInfo made;
    std::stringstream container;
    // The certificate goes through a PKCS #12 container in memory, so that its private key reaches
    // the store with it. The first step that fails skips the rest and leads to the exception.
    if (!made.generate(1, 3650, names, "", QMPlexaCP::KEY_RSA_2048, QMPlexaCP::USAGE_SIGN_AND_ENCRYPT) ||
        !made.outputP12File(container, "secret", "") ||
        !QMPlexaCP::QmWindowsStore().importP12File(container, "secret").getHasPrivateKey()) {
        throw std::runtime_error("no certificate");
    }
    return made.getHash();
}

std::string SettingsUser::wynCmd(const std::vector<std::string>& words) const {
    std::vector<std::string> command = {WYNCMD};
    command.insert(command.end(), words.begin(), words.end());
    const ToolResult result = runTool(command);
    return result.output + result.errors;
}

int useSheet(const quillmark::setting::StartOptions& options, const std::function<void(QWidget&)>& use,
             std::deque<Answers::Answer> answers) {
    answers.emplace_front([&](QWidget& sheet) {
        use(sheet);
        // `use` may have closed the sheet itself, for example with "id2".
        if (sheet.isVisible()) {
            press(sheet, "id1");
        }
    });
    // The answers have to be in place before runSheet(), which returns when the sheet is closed.
    const Answers user(std::move(answers));
    return quillmark::setting::runSheet(options);
}

QWidget& openPage(QWidget& sheet, int position) {
    auto* tabs = sheet.findChild<QTabWidget*>();
    tabs->setCurrentIndex(position);
    return *tabs->currentWidget();
}

void choose(QWidget& window, const char* name, int entry) {
    auto& box = control<QComboBox>(window, name);
    EXPECT_TRUE(box.isEnabled()) << name;
    box.setCurrentIndex(entry);
    // Qt sends activated() for a user's choice, but not for setCurrentIndex().
    Q_EMIT box.activated(entry);
}

void type(QWidget& window, const char* name, const QString& text) {
    auto& field = control<QLineEdit>(window, name);
    EXPECT_TRUE(field.isEnabled()) << name;
    // insert() replaces the selected text, so the old content goes.
    field.selectAll();
    field.insert(text);
}

Answers::Answer giveFiles(const std::vector<std::string>& paths) {
    return [paths](QWidget& dialog) {
        QString names;
        for (const std::string& path : paths) {
            names += u'"' + QString::fromStdString(path) + QStringLiteral("\" ");
        }
        // A single path stands without quotes. Several need them, as the dialog separates names by
        // quotes.
        control<QLineEdit>(dialog, "fileNameEdit")
            .setText(paths.size() == 1 ? QString::fromStdString(paths[0]) : names);
        dynamic_cast<QDialog&>(dialog).accept();
    };
}
