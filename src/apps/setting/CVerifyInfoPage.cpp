#include "apps/setting/CVerifyInfoPage.h"

#include <QCheckBox>
#include <QGroupBox>

namespace quillmark::setting {

using namespace PdfDigSigSub;

namespace {

// When the user checks the second box of a group, the third and fourth boxes are checked and enabled, too.
// When the user clears the second box, the third and fourth boxes are cleared and disabled.
constexpr BitBox signBoxes[] = {
    {"signTrust", WYN_VERIFY_TRUST, u"&Confirm Trusted Root Certificate",
     u"信頼されたルート証明書を確認する(&C)"},
    {"signCrl", WYN_VERIFY_CRL, u"&Verify Certificate Revocation List (CRL) and OCSP",
     u"失効リスト(CRL)とOCSPで失効を確認する(&V)"},
    {"signCache", WYN_VERIFY_CACHE, u"&Use the Cache of Certificate Revocation List (CRL)",
     u"失効リスト(CRL)のキャッシュを使用する(&U)"},
    {"signNoLdap", WYN_VERIFY_NO_LDAP, u"Does &not use LDAP when verifying Certificate Revocation List (CRL)",
     u"失効リスト(CRL)の取得にLDAPを使用しない(&N)"},
};
constexpr BitBox verifyBoxes[] = {
    {"verifyTrust", WYN_VERIFY_TRUST, u"Confirm &Trusted Root Certificate",
     u"信頼されたルート証明書を確認する(&T)"},
    {"verifyCrl", WYN_VERIFY_CRL, u"Verify Certificate &Revocation List (CRL) and OCSP",
     u"失効リスト(CRL)とOCSPで失効を確認する(&R)"},
    {"verifyCache", WYN_VERIFY_CACHE, u"Use the Cache of Certificate Revocation &List (CRL)",
     u"失効リスト(CRL)のキャッシュを使用する(&L)"},
    {"verifyNoLdap", WYN_VERIFY_NO_LDAP,
     u"Does n&ot use LDAP when verifying Certificate Revocation List (CRL)",
     u"失効リスト(CRL)の取得にLDAPを使用しない(&O)"},
    {"verifyDate", WYN_VERIFY_DATE, u"Verify Certificate using Signed &Date, Timestamp etc.",
     u"署名日時やタイムスタンプの時点で確認する(&D)"},
};

QGroupBox* makeGroup(const QString& title, std::span<const BitBox> boxes) {
    auto* group = new QGroupBox(title);
    auto* layout = new QVBoxLayout(group);
    std::vector<QCheckBox*> made;
    for (const BitBox& box : boxes) {
        made.push_back(makeBox(box));
        layout->addWidget(made.back());
    }
    QObject::connect(made[1], &QCheckBox::clicked, group,
                     [cache = made[2], noLdap = made[3]](bool isChecked) {
                         for (QCheckBox* box : {cache, noLdap}) {
                             box->setChecked(isChecked);
                             box->setEnabled(isChecked);
                         }
                     });
    return group;
}

}  // namespace

CVerifyInfoPage::CVerifyInfoPage(WynModuleImpl& module) : module_(module) {
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(makeNote(u"Only one set of information can be set in verification setting",
                               u"検証の設定は1組だけです。"));
    layout->addWidget(makeGroup(
        certui::text(u"Verify Certificate when Signing", u"署名するときの証明書の検証"), signBoxes));
    layout->addWidget(makeGroup(
        certui::text(u"Verify Certificate when Signed Data is verified", u"署名を検証するときの証明書の検証"),
        verifyBoxes));
    QPushButton* clear =
        makeButton("clearCache", u"Cl&ear the Cache of Certificate Revocation List (CRL) ...",
                   u"失効リスト(CRL)のキャッシュを消去(&E)...");
    layout->addWidget(clear, 0, Qt::AlignLeft);
    layout->addStretch();
    connect(clear, &QPushButton::clicked, this, [this] { clearCache(); });
}

void CVerifyInfoPage::firstShow() {
    showBits(*this, signBoxes, module_.getDefaultCertFlag(false));
    showBits(*this, verifyBoxes, module_.getDefaultCertFlag(true));
}

void CVerifyInfoPage::store() {
    module_.setDefaultCertFlag(checkedBits(*this, signBoxes), checkedBits(*this, verifyBoxes));
}

void CVerifyInfoPage::clearCache() {
    if (certui::askOkCancel(this, sentence(ASK_CLEAR_CACHE))) {
        module_.clrCrlCache();
    }
}

}  // namespace quillmark::setting
