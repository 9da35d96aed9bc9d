#include "apps/setting/CSignInfoPage.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QLineEdit>

#include "apps/setting/CSigFieldDialog.h"
#include "apps/setting/PasswordField.h"
#include "platform/language.h"
#include "signmodule/records/choices.h"

namespace quillmark::setting {

using certui::text;
using PdfDigSigSub::appearanceTypes;
using PdfDigSigSub::permissions;
using PdfDigSigSub::signatureType;
using PdfDigSigSub::signatureTypes;
using PdfDigSigSub::timeStampTypes;
using PdfDigSigSub::WynModuleImpl;

namespace {

// The purpose of a signature. The setting stores the purpose and the digest together as one number. Another
// number says which changes a certification permits.
enum Purpose { FIELD_ONLY = 0, APPROVAL = 1, CERTIFICATION = 2 };
constexpr int defaultPermission = 2;

constexpr Choice types[] = {
    {FIELD_ONLY, u"Signature Field Only", u"署名フィールドのみ作成"},
    {APPROVAL, u"Normal Signature", u"通常の署名"},
};
constexpr int paidWithoutUrl = 10;
constexpr int paidWithLicence = 11;

int numberOfType(bool certifies, int digest) {
    const auto* const found = std::ranges::find_if(signatureTypes, [&](const auto& type) {
        return type.number != 0 && type.certifies == certifies && type.digest == digest;
    });
    return found == std::end(signatureTypes) ? 1 : found->number;
}

// A choice without a text gets no entry.
void addEntry(QComboBox& box, const PdfDigSigSub::Choice& choice, int value) {
    const std::string_view shown = isJapaneseUser() ? choice.window.japanese : choice.window.english;
    if (!shown.empty()) {
        box.addItem(QString::fromUtf8(shown.data(), static_cast<qsizetype>(shown.size())), value);
    }
}

QLineEdit* makeField(const char* name, std::u16string_view english = u"",
                     std::u16string_view japanese = u"") {
    auto* field = named(name, new QLineEdit);
    field->setPlaceholderText(text(english, japanese));
    return field;
}

}  // namespace

CSignInfoPage::CSignInfoPage(WynModuleImpl& module, int position)
    : NamedPage(module, position, u"Signature Settings &Name:", u"署名設定の名前(&N):"),
      type_(makeChoices("type", types)),
      digest_(makeChoices("digest", {})),
      appearance_(makeChoices("appearance", {})),
      chain_(makeBox({"chain", 1, u"Includes All Certificate &Chains in Signed Data",
                      u"署名に証明書チェーンをすべて含める(&C)"})),
      reason_(makeField("reason", u"reason for the signing,'I agree ...', etc.",
                        u"署名する理由(「承認します」など)")),
      location_(makeField("location", u"physical location of the signing, etc.", u"署名する場所など")),
      contact_(makeField("contact", u"phone number, etc.", u"電話番号など")),
      timeStamp_(makeChoices("timeStamp", {})),
      url_(makeField("url")),
      user_(makeField("user")),
      password_(named("password", new PasswordField)) {
    for (const auto& permission : permissions) {
        addEntry(*type_, permission, CERTIFICATION + permission.number - 1);
    }
    for (const auto& type : signatureTypes) {
        addEntry(*digest_, type, type.digest);
    }
    for (const auto& appearance : appearanceTypes) {
        addEntry(*appearance_, appearance, appearance.number);
    }
    for (const auto& timeStamp : timeStampTypes) {
        addEntry(*timeStamp_, timeStamp, timeStamp.number);
    }
    digest_->setAccessibleName(text(u"Digest", u"ハッシュ方式"));

    form().addFields(text(u"&Signature Type:", u"署名の種類(&S):"), {type_});
    form().addWidget(digest_, form().rowCount(), 1);
    QPushButton* field = makeButton("field", u"Signature &Field...", u"署名フィールド(&F)...");
    auto* fieldLine = new QHBoxLayout;
    fieldLine->addWidget(field);
    fieldLine->addWidget(makeNote(u"(optional)\nSetting when signing takes priority over this setting.",
                                  u"(省略可)\n署名するときの指定が優先されます。"),
                         1);
    form().addLayout(fieldLine, form().rowCount(), 1);
    form().addFields(text(u"A&ppearance Type:", u"外観の種類(&P):"), {appearance_});
    form().addWidget(chain_, form().rowCount(), 1);

    auto* dictionary = new QGroupBox(text(u"Signature Dictionary (optional)", u"署名に記録する情報(省略可)"));
    auto* texts = new Form(dictionary);
    texts->addFields(text(u"&Reason:", u"理由(&R):"), {reason_});
    texts->addFields(text(u"&Location:", u"場所(&L):"), {location_});
    texts->addFields(text(u"Contact &Info:", u"連絡先(&I):"), {contact_});
    page().addWidget(dictionary);

    auto* group = new QGroupBox(text(u"Timestamp (optional)", u"タイムスタンプ(省略可)"));
    auto* stamp = new Form(group);
    stamp->addFields(text(u"&Timestamp Type:", u"種類(&T):"), {timeStamp_});
    stamp->addFields(text(u"Ser&ver URL:", u"サーバーURL(&V):"), {url_});
    userLabel_ = named("userLabel", makeLabel({}));
    userLabel_->setBuddy(user_);
    QLabel* passwordLabel = makeLabel(text(u"Pass&word:", u"パスワード(&W):"));
    passwordLabel->setBuddy(password_);
    auto* authentication = new QHBoxLayout;
    authentication->addWidget(userLabel_);
    authentication->addWidget(user_, 1);
    authentication->addWidget(passwordLabel);
    authentication->addWidget(password_, 1);
    const int row = stamp->rowCount();
    stamp->addWidget(makeLabel(text(u"Authentication:", u"認証:")), row, 0);
    stamp->addLayout(authentication, row, 1);
    page().addWidget(group);
    page().addStretch();
    alignForms(*this);
    orderByTab(*this, {"names", "addName", "deleteName", "type", "digest", "field", "appearance", "chain",
                       "reason", "location", "contact", "timeStamp", "url", "user", "password"});

    connect(type_, &QComboBox::activated, this, [this] {
        if (digest_->currentIndex() < 0) {
            showChoice(*digest_, signatureType(info_.signType).digest);
        }
        updateControls();
    });
    connect(timeStamp_, &QComboBox::activated, this, [this] { updateControls(); });
    connect(field, &QPushButton::clicked, this, [this] { editField(); });
}

void CSignInfoPage::showInfo() {
    const int type = info_.signType;
    const int permission = info_.mdpPermissionType;
    const auto* const known = std::ranges::find(signatureTypes, type, &PdfDigSigSub::Choice::number);
    if (known == std::end(signatureTypes)) {
        showNoChoice(*type_, type);
        showNoChoice(*digest_, type);
    } else {
        showChoice(*digest_, known->digest);
        if (!known->certifies) {
            showChoice(*type_, type == 0 ? FIELD_ONLY : APPROVAL);
        } else if (permission >= 1 && permission <= 3) {
            showChoice(*type_, permission - 1 + CERTIFICATION);
        } else {
            showNoChoice(*type_, permission);
        }
    }
    showChoice(*appearance_, info_.appearanceType);
    chain_->setChecked((info_.addCert & 1) != 0);
    showText(*reason_, info_.reason);
    showText(*location_, info_.location);
    showText(*contact_, info_.contactInfo);
    showChoice(*timeStamp_, info_.timestampType);
    showText(*url_, info_.timestampUrl);
    showText(*user_, info_.timestampUserId);
    showText(*password_, info_.timestampPasswd);
}

void CSignInfoPage::takeTypes() {
    const int digest = takeChoice(*digest_, 0);
    const int type = takeChoice(*type_, -1);
    if (type < 0) {
        // The box has no entry for the stored type or permission, so it shows the stored number.
        if (signatureType(info_.signType).certifies) {
            info_.signType = numberOfType(true, digest);
        }
    } else if (type >= CERTIFICATION) {
        info_.signType = numberOfType(true, digest);
        info_.mdpPermissionType = type - CERTIFICATION + 1;
    } else {
        info_.signType = type == FIELD_ONLY ? 0 : numberOfType(false, digest);
        info_.mdpPermissionType = defaultPermission;
    }
    info_.appearanceType = takeChoice(*appearance_, info_.appearanceType);
}

void CSignInfoPage::takeInfo() {
    takeTypes();
    info_.addCert = (info_.addCert & ~1) | (chain_->isChecked() ? 1 : 0);
    takeText(*reason_, info_.reason);
    takeText(*location_, info_.location);
    takeText(*contact_, info_.contactInfo);
    info_.timestampType = timeStampType();
    takeText(*url_, info_.timestampUrl);
    takeText(*user_, info_.timestampUserId);
    takeText(*password_, info_.timestampPasswd);
}

void CSignInfoPage::updateControls() {
    const bool isSigning = takeChoice(*type_, -1) != FIELD_ONLY;
    enable(*this, {"digest", "appearance", "chain", "reason", "location", "contact", "timeStamp"}, isSigning);
    const int stamp = timeStampType();
    enable(*this, {"userLabel", "user", "password"}, isSigning && stamp != 0);
    enable(*this, {"url"}, isSigning && stamp != 0 && stamp != paidWithoutUrl);
    userLabel_->setText(stamp == paidWithLicence && isJapaneseUser() ? QStringLiteral("ライセンス(&U):")
                                                                     : text(u"&User ID:", u"ユーザID(&U):"));
}

void CSignInfoPage::editField() {
    takeTypes();
    CSigFieldDialog(info_.sigField, info_.appearanceType != 0 || info_.signType == 0, this).exec();
}

}  // namespace quillmark::setting
