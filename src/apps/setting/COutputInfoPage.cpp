#include "apps/setting/COutputInfoPage.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QListWidget>
#include <QRadioButton>

#include "apps/setting/CPermissionDialog.h"
#include "apps/setting/PasswordField.h"
#include "apps/setting/chooseFiles.h"
#include "operations/certificates/shownNames.h"
#include "platform/paths.h"

namespace quillmark::setting {

using namespace QMPlexaCP;
using certui::text;
using PdfDigSigSub::WynEncryptionCert;
using PdfDigSigSub::WynModuleImpl;
using PdfDigSigSub::WynWString;

namespace {

// Returns the certificate in the file, or an empty object when there is none. Only regular files are read: a
// pipe, for example, could keep the window waiting.
QmCertInfo readCertificate(const QString& path) {
    QmCertInfo certificate;
    const auto name = pathFromUtf16(path.toStdU16String());
    if (name && QFileInfo(path).isFile()) {
        certificate.inputCertFile(name->c_str(), true);
    }
    return certificate;
}

QmCertInfo findCertificate(const PdfDigSigSub::WynCertDefine& define) {
    QmCertInfo certificate = readCertificate(toQString(define.filePath));
    const std::string fingerprint = toQString(define.fingerPrint).toStdString();
    for (const CERT_STORE_TYPE store : {STORE_PERSONAL, STORE_ADDRESS_BOOK}) {
        if (!certificate.getHasCetificate() && !fingerprint.empty()) {
            certificate = QmWindowsStore().selectCertByHash(fingerprint, store);
        }
    }
    return certificate;
}

void showPassword(QCheckBox& box, QLineEdit& field, const WynWString& password) {
    box.setChecked(!password.empty());
    showText(field, password);
}

// The password to store, or nothing when the user changed nothing.
std::optional<WynWString> changedPassword(const QCheckBox& box, const QLineEdit& field,
                                          const WynWString& old) {
    if (!box.isChecked()) {
        return old.empty() ? std::nullopt : std::optional<WynWString>(WynWString());
    }
    // When the box is off, the stored password becomes empty, but the field keeps its text. When the user
    // switches the box on again, this text is stored again.
    return field.isModified() || old.empty() ? std::optional(toWide(field.text())) : std::nullopt;
}

}  // namespace

COutputInfoPage::COutputInfoPage(WynModuleImpl& module, int position)
    : NamedPage(module, position, u"Security Settings &Name:", u"セキュリティ設定の名前(&N):"),
      module_(module) {
    page().addWidget(makeSecurityGroup(), 1);
    auto* options = new QGroupBox(text(u"Output Options", u"出力オプション"));
    linearize_ = makeBox({"forWeb", 1, u"Fast &Web View (Linearize)", u"Web表示用最適化(&W)"});
    (new QVBoxLayout(options))->addWidget(linearize_);
    page().addWidget(options);
    orderByTab(
        *this,
        {"names",           "addName",        "deleteName",       "notProtected",         "byPasswords",
         "hasUserPassword", "userPassword",   "hasOwnerPassword", "ownerPassword",        "permissions",
         "showPasswords",   "byCertificates", "recipients",       "recipientPermissions", "showRecipient",
         "addOthers",       "addOwn",         "addFiles",         "deleteRecipients",     "forWeb"});
    connectButtons();
}

QWidget* COutputInfoPage::makeSecurityGroup() {
    auto* group = new QGroupBox(text(u"Security", u"セキュリティ"));
    auto* layout = new QVBoxLayout(group);
    none_ = named("notProtected", new QRadioButton(text(u"No Encr&yption", u"暗号化しない(&Y)")));
    passwords_ =
        named("byPasswords", new QRadioButton(text(u"&Password Encryption", u"パスワードで暗号化(&P)")));
    certificates_ =
        named("byCertificates", new QRadioButton(text(u"&Certificate Encryption", u"証明書で暗号化(&C)")));
    hasUserPassword_ =
        makeBox({"hasUserPassword", 0, u"Password to &open the document:", u"文書を開くパスワード(&O):"});
    hasOwnerPassword_ = makeBox({"hasOwnerPassword", 0, u"Password to c&hange permission settings:",
                                 u"権限を変更するパスワード(&H):"});
    userPassword_ = named("userPassword", new PasswordField);
    ownerPassword_ = named("ownerPassword", new PasswordField);
    showPasswords_ =
        makeBox({"showPasswords", 0, u"Make new passwords &visible", u"新しいパスワードを表示(&V)"});
    list_ = named("recipients", new QListWidget);
    list_->setAccessibleName(text(u"Recipients", u"宛先"));
    list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list_->setTextElideMode(Qt::ElideNone);
    list_->setMinimumHeight(4 * fontMetrics().lineSpacing());

    // Adds the controls that belong to a radio button. They stand below the button, a little to the right.
    const auto below = [&](QLayout* inside, int stretch) {
        auto* line = new QHBoxLayout;
        line->addSpacing(style()->pixelMetric(QStyle::PM_ExclusiveIndicatorWidth) +
                         style()->pixelMetric(QStyle::PM_RadioButtonLabelSpacing));
        line->addLayout(inside);
        layout->addLayout(line, stretch);
    };
    layout->addWidget(none_);
    layout->addWidget(passwords_);
    auto* passwords = new QGridLayout;
    const std::pair<QCheckBox*, PasswordField*> rows[] = {{hasUserPassword_, userPassword_},
                                                          {hasOwnerPassword_, ownerPassword_}};
    for (const auto& [box, field] : rows) {
        field->setAccessibleName(box->text().remove(u'&'));
        const int row = passwords->rowCount();
        passwords->addWidget(box, row, 0);
        passwords->addWidget(field, row, 1);
    }
    passwords->addWidget(makeButton("permissions", u"Pe&rmissions...", u"権限(&R)..."),
                         passwords->rowCount() - 1, 2);
    passwords->addWidget(showPasswords_, passwords->rowCount(), 1, 1, 2);
    below(passwords, 0);

    layout->addWidget(certificates_);
    auto* recipients = new QVBoxLayout;
    recipients->addWidget(list_, 1);
    auto* buttons = new QGridLayout;
    buttons->addWidget(makeButton("recipientPermissions", u"Per&missions...", u"権限(&M)..."), 0, 0);
    buttons->addWidget(makeButton("showRecipient", u"&Show Details...", u"詳細表示(&S)..."), 0, 1);
    buttons->addWidget(makeButton("addOthers", u"&Other person's Cert...", u"ほかの人の証明書(&O)..."), 1, 0);
    buttons->addWidget(makeButton("addOwn", u"P&ersonal Cert...", u"自分の証明書(&E)..."), 1, 1);
    buttons->addWidget(makeButton("addFiles", u"&File...", u"ファイル(&F)..."), 1, 2);
    buttons->addWidget(makeButton("deleteRecipients", u"De&lete", u"削除(&L)"), 1, 3);
    buttons->setColumnStretch(4, 1);
    recipients->addLayout(buttons);
    below(recipients, 1);
    return group;
}

void COutputInfoPage::connectButtons() {
    const auto onPress = [this](const char* name, auto press) {
        connect(findChild<QAbstractButton*>(QLatin1String(name)), &QAbstractButton::clicked, this, press);
    };
    for (const char* const name : {"notProtected", "byPasswords", "hasUserPassword", "hasOwnerPassword"}) {
        onPress(name, [this] { updateControls(); });
    }
    onPress("byCertificates", [this] {
        updateControls();
        if (recipients_.empty()) {
            addFromStore(SELECT_OTHER_PERSON, STORE_ADDRESS_BOOK);
        }
    });
    onPress("showPasswords", [this] {
        userPassword_->showNew(showPasswords_->isChecked());
        ownerPassword_->showNew(showPasswords_->isChecked());
    });
    onPress("permissions", [this] { editPermissions(); });
    onPress("recipientPermissions", [this] { editRecipientPermissions(); });
    onPress("showRecipient", [this] { showRecipient(); });
    onPress("addOthers", [this] { addFromStore(SELECT_OTHER_PERSON, STORE_ADDRESS_BOOK); });
    onPress("addOwn", [this] { addFromStore(SELECT_OWN_RECIPIENT, STORE_PERSONAL); });
    onPress("addFiles", [this] { addFromFiles(); });
    onPress("deleteRecipients", [this] { deleteRecipients(); });
    connect(list_, &QListWidget::itemSelectionChanged, this, [this] { updateControls(); });
    connect(list_, &QListWidget::itemDoubleClicked, this, [this] { showRecipient(); });
}

void COutputInfoPage::showInfo() {
    (info_.encryptionType == 0   ? none_
     : info_.encryptionType == 1 ? passwords_
                                 : certificates_)
        ->setChecked(true);
    showPassword(*hasUserPassword_, *userPassword_, info_.getUserPasswd());
    showPassword(*hasOwnerPassword_, *ownerPassword_, info_.getOwnerPasswd());
    recipients_.clear();
    for (int index = 0; index < info_.getCertsNum(); ++index) {
        const WynEncryptionCert& stored = *info_.getCerts(index);
        recipients_.push_back({stored, findCertificate(stored.certDefine)});
    }
    linearize_->setChecked((info_.linearizeFlags & 1) != 0);
    fillRecipientList();
}

void COutputInfoPage::takeInfo() {
    if (none_->isChecked()) {
        info_.encryptionType = 0;
    } else if (passwords_->isChecked()) {
        info_.encryptionType = 1;
    } else {
        info_.encryptionType = 2;
    }
    if (const auto password = changedPassword(*hasUserPassword_, *userPassword_, info_.getUserPasswd())) {
        info_.setUserPasswd(*password);
    }
    if (const auto password = changedPassword(*hasOwnerPassword_, *ownerPassword_, info_.getOwnerPasswd())) {
        info_.setOwnerPasswd(*password);
    }
    const auto lacks = [](const QCheckBox& box, const QLineEdit& field) {
        return box.isChecked() && field.text().isEmpty();
    };
    if (lacks(*hasUserPassword_, *userPassword_) != lacks(*hasOwnerPassword_, *ownerPassword_)) {
        halfProtected_.insert(name().c_str());
    } else {
        halfProtected_.erase(name().c_str());
    }
    info_.allocCerts(static_cast<int>(recipients_.size()));
    for (std::size_t index = 0; index < recipients_.size(); ++index) {
        info_.certs[index] = recipients_[index].stored;
    }
    info_.linearizeFlags = (info_.linearizeFlags & ~1) | (linearize_->isChecked() ? 1 : 0);
}

QString COutputInfoPage::forgotten() const {
    QString lines;
    for (const std::u16string& name : halfProtected_) {
        PdfDigSigSub::WynOutputInfo info;
        const bool isUsed = module_.getOutputInfo(name.c_str(), info) == PdfDigSigSub::WYN_SUCCESS &&
                            info.encryptionType == 1 &&
                            !(info.getUserPasswd().empty() && info.getOwnerPasswd().empty());
        if (isUsed) {
            lines += sentence(info.getUserPasswd().empty() ? NO_USER_PASSWORD : NO_OWNER_PASSWORD)
                         .replace(QStringLiteral("%s"), certui::lineOf(QString::fromStdU16String(name))) +
                     QStringLiteral("\r\n");
        }
    }
    return lines;
}

void COutputInfoPage::updateControls() {
    const bool hasPasswords = passwords_->isChecked();
    const bool hasRecipients = certificates_->isChecked();
    const std::size_t selected = selectedRecipients().size();
    enable(*this, {"hasUserPassword", "hasOwnerPassword", "showPasswords"}, hasPasswords);
    enable(*this, {"userPassword"}, hasPasswords && hasUserPassword_->isChecked());
    enable(*this, {"ownerPassword", "permissions"}, hasPasswords && hasOwnerPassword_->isChecked());
    enable(*this, {"recipients", "addOthers", "addOwn", "addFiles"}, hasRecipients);
    enable(*this, {"recipientPermissions", "deleteRecipients"}, hasRecipients && selected > 0);
    enable(*this, {"showRecipient"}, hasRecipients && selected == 1);
}

// --- recipients

// The name in the certificate or, when it can't be found, what the setting knows of it.
QString COutputInfoPage::nameOf(const Recipient& recipient) {
    const PdfDigSigSub::WynCertDefine& define = recipient.stored.certDefine;
    return recipient.certificate.getHasCetificate()
               ? fromNarrow(ownerName(recipient.certificate))
               : toQString(define.filePath.empty() ? define.fingerPrint : define.filePath);
}

void COutputInfoPage::fillRecipientList(std::size_t selected) {
    list_->clear();
    for (const Recipient& recipient : recipients_) {
        const QString line = recipient.certificate.getHasCetificate() ? certificateLine(recipient.certificate)
                                                                      : nameOf(recipient);
        auto* item = new QListWidgetItem(certui::lineOf(line), list_);
        item->setToolTip(certui::toolTipOf(line));
    }
    const int last = list_->count() - 1;
    list_->setCurrentRow(std::min(static_cast<int>(selected), last));
}

std::vector<int> COutputInfoPage::selectedRecipients() const {
    std::vector<int> rows;
    for (int row = 0; row < list_->count(); ++row) {
        if (list_->item(row)->isSelected()) {
            rows.push_back(row);
        }
    }
    return rows;
}

void COutputInfoPage::addRecipient(const QmCertInfo& certificate, const QString& path) {
    Recipient added{.stored = {}, .certificate = certificate};
    added.stored.certDefine.fingerPrint = toWide(fromNarrow(certificate.getHash()));
    added.stored.certDefine.filePath = toWide(path);
    recipients_.push_back(added);
}

void COutputInfoPage::recipientsChanged(std::size_t selected) {
    store();
    fillRecipientList(selected);
    updateControls();
}

void COutputInfoPage::addFromStore(Sentence prompt, CERT_STORE_TYPE from) {
    const auto chosen = chooseCertificate(this, sentence(prompt), from);
    if (!chosen) {
        return;
    }
    if (from == STORE_PERSONAL && !chosen->getHasPrivateKey()) {
        warnById(this, UNUSABLE_CERTIFICATE);
        return;
    }
    addRecipient(*chosen);
    recipientsChanged(recipients_.size() - 1);
}

void COutputInfoPage::addFromFiles() {
    const QStringList files = chooseFiles(this, sentence(SELECT_CERTIFICATE_FILE),
                                          {text(u"Cert X.509 Files (*.cer *.crt *.der *.pem)",
                                                u"X.509証明書ファイル (*.cer *.crt *.der *.pem)"),
                                           text(u"All Files (*)", u"すべてのファイル (*)")},
                                          HowMany::several);
    const std::size_t firstAdded = recipients_.size();
    bool hasWarned = false;
    for (const QString& file : files) {
        const QmCertInfo certificate = readCertificate(file);
        if (certificate.getHasCetificate()) {
            addRecipient(certificate, file);
        } else if (!hasWarned) {
            hasWarned = true;
            warnById(this, UNREADABLE_FILE);
        }
    }
    if (recipients_.size() > firstAdded) {
        recipientsChanged(firstAdded);
        for (int row = static_cast<int>(firstAdded); row < list_->count(); ++row) {
            list_->item(row)->setSelected(true);
        }
    }
}

void COutputInfoPage::deleteRecipients() {
    const std::vector<int> rows = selectedRecipients();
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        recipients_.erase(recipients_.begin() + *row);
    }
    recipientsChanged(rows.empty() ? 0 : static_cast<std::size_t>(rows.front()));
}

void COutputInfoPage::showRecipient() {
    const std::vector<int> rows = selectedRecipients();
    if (rows.empty() || !recipients_[rows.front()].certificate.getHasCetificate()) {
        warnById(this, UNUSABLE_CERTIFICATE);
    } else {
        showCertificate(this, recipients_[rows.front()].certificate);
    }
}

// --- permissions

void COutputInfoPage::editPermissions() {
    CPermissionDialog dialog({.isRestricted = std::nullopt, .bits = info_.userAccessFlag}, {}, this);
    if (dialog.exec() == QDialog::Accepted) {
        info_.userAccessFlag = dialog.permissions().bits;
    }
}

void COutputInfoPage::editRecipientPermissions() {
    const std::vector<int> rows = selectedRecipients();
    if (rows.empty()) {
        warnById(this, NOTHING_SELECTED);
        return;
    }
    const WynEncryptionCert& first = recipients_[rows.front()].stored;
    QStringList names;
    for (const int row : rows) {
        names.push_back(nameOf(recipients_[row]));
    }
    CPermissionDialog dialog({.isRestricted = first.uapUse != 0, .bits = first.userAccessPermissions},
                             names.join(QStringLiteral(", ")), this);
    if (dialog.exec() == QDialog::Accepted) {
        const Permissions chosen = dialog.permissions();
        for (const int row : rows) {
            recipients_[row].stored.uapUse = chosen.isRestricted.value_or(true) ? 1 : 0;
            recipients_[row].stored.userAccessPermissions = chosen.bits;
        }
    }
}

}  // namespace quillmark::setting
