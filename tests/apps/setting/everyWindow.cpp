/*
 * Stores settings for a test user, then walks through the four pages of the settings sheet and
 * hands the states worth seeing to a callback. The settings mix usable entries with numbers and
 * paths that fit nothing, so that unusual states appear too. Two sequences have to agree: the
 * button presses in `use`, and the answers given to `useSheet`, which deal with the windows in the
 * order in which those presses open them. A new press that opens a window needs an answer at the
 * matching place in the list.
 */
#include "everyWindow.h"

#include <QApplication>
#include <QListWidget>
#include <QPainter>

#include "apps/certui/texts.h"
#include "settingsUser.h"
#include "signmodule/api/WynModuleImpl.h"

using namespace PdfDigSigSub;

namespace {

WynWString wide(const std::string& text) {
    return QString::fromStdString(text).toStdU16String().c_str();
}

// The settings of somebody who has used the program for a while.
void writeSettings(const SettingsUser& user) {
    const std::string own =
        user.makeCertificate(quillmark::certui::text(u"Ann Example", u"山田 花子").toStdString());
    const std::string friendOf = user.stores.put("ADDRESSBOOK", TestPki::signer());
    QImage seal(200, 160, QImage::Format_RGB32);
    seal.fill(Qt::white);
    QPainter painter(&seal);
    painter.setPen(QPen(Qt::red, 12));
    painter.drawEllipse(20, 10, 140, 140);
    painter.end();
    const std::string picture = user.folder.file("seal.jpg");
    seal.save(QString::fromStdString(picture));

    WynModuleImpl module;
    module.load();
    WynSignInfo sign;
    module.getSignInfo(module.getSignSelectName(), sign);
    sign.signType = 3;
    sign.timestampType = 2;
    sign.timestampUrl = u"http://timestamp.example/rfc3161";
    sign.sigField.name = u"Signature1";
    sign.sigField.ax = 72.5F;
    module.setSignInfo(module.getSignSelectName(), sign);
    sign.signType = 4;
    // `sign` still holds the URL and the field name of the setting above, so "Contracts" gets them
    // as well. Permission 9 fits no purpose in the list of the page, which then shows no entry.
    sign.mdpPermissionType = 9;
    sign.timestampType = 12;
    module.setSignInfo(u"Contracts", sign);
    WynCertInfo cert;
    module.getCertInfo(module.getCertSelectName(), cert);
    cert.certDefine.fingerPrint = wide(own);
    cert.graphicType = 3;
    cert.filePath = wide(picture);
    module.setCertInfo(module.getCertSelectName(), cert);
    // From here on the certificate is named by a file alone. Without the clearing, the fingerprint
    // of the first setting would go along into the next two.
    cert.certDefine.fingerPrint.clear();
    cert.certDefine.filePath =
        u"/home/ann/documents/certificates/of the company/registration office/2026/signing certificate of "
        u"Ann.p12";
    cert.filePath = u"/media/usb/seal.jpg";
    module.setCertInfo(u"Unplugged", cert);
    // Only the path of the picture changes: the kind 3 and the long path of the certificate stay
    // as they were for "Unplugged".
    cert.filePath = wide(user.folder.file("seal.pdf"));
    writeFile(user.folder.file("seal.pdf"), "%PDF");
    module.setCertInfo(u"With a page", cert);
    WynOutputInfo output;
    module.getOutputInfo(module.getOutputSelectName(), output);
    output.encryptionType = 2;
    output.allocCerts(3);
    output.certs[0].certDefine.fingerPrint = wide(own);
    output.certs[1].certDefine.fingerPrint = wide(friendOf);
    output.certs[2].certDefine.filePath = u"/media/usb/partners/accounting.cer";
    module.setOutputInfo(module.getOutputSelectName(), output);
    // `module` ends with this function, so the windows can find only what is saved here.
    module.save();
}

}  // namespace

void visitEveryWindow(const std::function<void(const std::string&, QWidget&)>& visit) {
    const EnvironmentVariable language("LC_ALL", qEnvironmentVariable("LC_ALL").toStdString());
    const SettingsUser user(qgetenv("LC_ALL").constData());
    writeSettings(user);

    // Makes an answer that shows the window to `visit` and then closes it. The visit has to come
    // first, since the button ends the window. `name` and `isOk` are captured by value because the
    // answer runs after this call has returned.
    const auto see = [&](const char* name, bool isOk = false) -> Answers::Answer {
        return [&visit, name, isOk](QWidget& window) {
            visit(name, window);
            isOk ? pressOk(window) : pressCancel(window);
        };
    };
    const auto generate = [&](QWidget& dialog) {
        visit("dialog-generate", dialog);
        type(dialog, "commonName", QStringLiteral("Ann"));
        type(dialog, "days", QString());
        visit("dialog-generate-days", dialog);
        type(dialog, "country", QStringLiteral("Germany"));
        visit("dialog-generate-country", dialog);
        pressCancel(dialog);
    };
    // The import button opens a window of its own while this one is still waiting, which is why
    // "dialog-import" follows `select` in the list of answers.
    const auto select = [&](QWidget& dialog) {
        visit("dialog-select-certificate", dialog);
        press(dialog, "import");
        pressCancel(dialog);
    };
    const auto use = [&](QWidget& sheet) {
        QWidget& signature = openPage(sheet, 0);
        choose(signature, "names", 0);
        visit("page-signature-unknown", sheet);
        choose(signature, "names", 1);
        visit("page-signature", sheet);
        press(signature, "addName");
        press(signature, "field");
        press(signature, "deleteName");
        QWidget& certificate = openPage(sheet, 1);
        visit("page-certificate", sheet);
        control<QAbstractButton>(certificate, "commonName").click();
        visit("page-certificate-name", sheet);
        press(certificate, "fromStore");
        press(certificate, "generate");
        press(certificate, "showDetails");
        for (const auto& [entry, name] :
             {std::pair(0, "page-certificate-unplugged"), std::pair(1, "page-certificate-pdf")}) {
            choose(certificate, "names", entry);
            visit(name, sheet);
        }
        QWidget& security = openPage(sheet, 2);
        visit("page-security", sheet);
        press(security, "recipientPermissions");
        // Row 2 is the third recipient, whose file below /media/usb is not written by these
        // settings. The button therefore leads to "message-unusable-certificate" instead of the
        // details.
        control<QListWidget>(security, "recipients").setCurrentRow(2);
        press(security, "showRecipient");
        press(security, "byPasswords");
        visit("page-security-passwords", sheet);
        QWidget& verifying = openPage(sheet, 3);
        visit("page-verifying", sheet);
        press(verifying, "clearCache");
        press(sheet, "id1");
        press(sheet, "id2");
    };
    useSheet({}, use,
             {see("dialog-new-name"), see("dialog-signature-field"), see("message-delete"), select,
              see("dialog-import"), generate, see("dialog-certificate", true), see("dialog-permissions"),
              see("message-unusable-certificate", true), see("message-clear-cache"), see("message-save")});
}
