/*
 * Imports a PKCS#12 file into the user's certificate stores. accept() calls importFile(), which
 * first reads the file on its own to find errors, then imports it into the personal store and lets
 * moveAuthorities() sort out the certificates without a key. An empty text from importFile() means
 * success and closes the dialog; other texts are shown, and the dialog stays open.
 */
#include "apps/setting/CImportDialog.h"

#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>
#include <fstream>

#include "apps/certui/messages.h"
#include "apps/certui/texts.h"
#include "apps/cmd/librarySentences.h"
#include "apps/setting/PasswordField.h"
#include "apps/setting/busyCursor.h"
#include "apps/setting/chooseFiles.h"
#include "apps/setting/controls.h"
#include "apps/setting/dialogButtons.h"
#include "apps/setting/sentences.h"
#include "digsign/certificates/pkcs12Container.h"
#include "operations/certificates/windowsStore.h"
#include "platform/keystore/keyStore.h"
#include "platform/paths.h"
#include "platform/textEncoding.h"

namespace quillmark::setting {

using certui::text;

namespace {

// The file's other certificates are those of authorities. They count beside those of other people, too, and
// there nobody is offered to sign with them.
void moveAuthorities(const std::vector<X509Owner>& alreadyThere) {
    const KeyStore own(StoreKind::personal);
    for (const X509Owner& certificate : own.list()) {
        const auto isSame = [&](const X509Owner& other) {
            return X509_cmp(other.get(), certificate.get()) == 0;
        };
        const Fingerprint fingerprint = fingerprintOf(*certificate);
        // Certificates with a key and those present before the import stay. The others are removed
        // only after the address book has taken them, so a failed add loses nothing.
        if (!own.hasKey(fingerprint) && std::ranges::none_of(alreadyThere, isSame) &&
            KeyStore(StoreKind::addressBook).add(*certificate)) {
            own.remove(fingerprint);
        }
    }
}

}  // namespace

CImportDialog::CImportDialog(QWidget* owner)
    : QDialog(owner), file_(named("file", new QLineEdit)), password_(named("password", new PasswordField)) {
    setWindowTitle(text(u"Import Certificate", u"証明書のインポート"));
    file_->setMinimumWidth(fontMetrics().averageCharWidth() * 44);
    QPushButton* browse = makeButton("browse", u"&Browse...", u"参照(&B)...");
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(makeNote(u"Choose the file (.p12 or .pfx) with your certificate and its key.",
                               u"証明書と秘密鍵の入ったファイル (.p12または.pfx) を選択してください。"));
    auto* form = new Form;
    form->addFields(text(u"&File:", u"ファイル(&F):"), {file_, browse});
    form->addFields(text(u"&Password:", u"パスワード(&P):"), {password_});
    layout->addLayout(form);
    layout->addStretch();
    QPushButton* ok = addDialogButtons(*this, *layout);
    // textChanged comes only with a change, so the empty field at the start needs this line.
    ok->setEnabled(false);
    connect(file_, &QLineEdit::textChanged, this,
            [ok](const QString& path) { ok->setEnabled(!path.isEmpty()); });
    connect(browse, &QPushButton::clicked, this, [this] {
        const QStringList files = choosePkcs12Files(this);
        if (!files.isEmpty()) {
            // This also enables OK through textChanged.
            file_->setText(files.first());
            password_->setFocus();
        }
    });
    setMinimumSize(sizeHint());  // the layout alone would keep room for one line of the note
}

// Replaces the closing of QDialog, so that a wrong password can be corrected at once.
void CImportDialog::accept() {
    const QString failure = importFile();
    if (failure.isEmpty()) {
        QDialog::accept();
        return;
    }
    certui::warn(this, failure);
    password_->selectAll();
    password_->setFocus();
}

QString CImportDialog::importFile() const {
    // Lasts until the return, so it has ended when accept() shows a warning.
    const BusyCursor busy;
    const std::string path = pathFromUtf16(file_->text().toStdU16String()).value_or(std::string());
    const std::string password =
        encodeText(password_->text().toStdU16String(), narrowEncoding()).value_or(std::string());
    QMPlexaCP::QmCertInfo content;
    // content is only a trial: a file that is unreadable or has no key is refused before the store
    // is touched.
    if (!content.inputP12File(path.c_str(), password.c_str()) || !content.getHasPrivateKey()) {
        std::ifstream file(path, std::ios::binary);
        // The file is read anew to find the reason, this time with the password in UTF-8.
        return QString::fromStdString(
            cmd::inUserLanguage(PDF_DigSign::pkcs12Failure(file, password_->text().toStdString())));
    }
    // Must be taken before the import. Later, the new certificates would count as already there,
    // and none would be moved.
    const std::vector<X509Owner> alreadyThere = KeyStore(StoreKind::personal).list();
    // The file has proved readable and has a key, so the message blames the store or the kind of
    // key.
    if (!QMPlexaCP::QmWindowsStore().importP12File(path.c_str(), password.c_str()).getHasPrivateKey()) {
        return text(u"Your certificate store takes only RSA keys, or it can't be written.",
                    u"証明書ストアに保存できません。保存できる秘密鍵はRSAだけです。");
    }
    moveAuthorities(alreadyThere);
    return {};
}

}  // namespace quillmark::setting
