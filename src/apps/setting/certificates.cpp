#include "apps/setting/certificates.h"

#include <set>

#include "apps/certui/CCertSelectDialog.h"
#include "apps/certui/CCertViewDialog.h"
#include "apps/certui/texts.h"
#include "apps/setting/CImportDialog.h"
#include "apps/setting/busyCursor.h"
#include "apps/setting/sentences.h"
#include "operations/certificates/shownNames.h"
#include "platform/cryptoErrors.h"
#include "platform/hexText.h"
#include "platform/keystore/keyStore.h"
#include "platform/keystore/ownCertificates.h"
#include "platform/textEncoding.h"

namespace quillmark::setting {

using namespace QMPlexaCP;
using certui::text;

namespace {

// Returns the name of the authority whose certificate is missing or can't be used. Returns an empty text when
// the chain that was found is empty or ends at a root.
QString missingAuthority(const QmCertInfos& found) {
    if (found.empty()) {
        return {};
    }
    const QmCertInfo& last = found[found.size() - 1];
    const bool isRoot = last.getIssuer().getAllNames() == last.getSubject().getAllNames();
    return isRoot ? QString() : certui::lineOf(fromNarrow(issuerName(last)));
}

QString validityOf(const QmCertInfo& certificate) {
    // checkChain() also looks at the dates of the authorities' certificates.
    QmCertInfos chain;
    if (certificate.checkChain(chain, {}, false, nullptr, nullptr, nullptr, 0, 0) != CHAIN_BROKEN) {
        return text(u"Valid.", u"有効です");
    }
    const bool isInDate = certificate.isValid(false, nullptr, nullptr, nullptr, nullptr, nullptr, 0, 0);
    const QString missing = isInDate ? missingAuthority(chain) : QString();
    return missing.isEmpty() ? text(u"Invalid.", u"有効ではありません")
                             : text(u"Unknown. The store has no usable certificate of its authority ",
                                    u"確認できません。ストアに使用できる証明書がない認証局: ") +
                                   missing;
}

QString usageOf(const QmCertInfo& certificate) {
    switch (certificate.getKeyUsage()) {
        case USAGE_SIGN:
            return QStringLiteral("Digital Signature");
        case USAGE_ENCRYPT:
            return QStringLiteral("Data Encipherment");
        case USAGE_SIGN_AND_ENCRYPT:
            return QStringLiteral("Digital Signature, Data Encipherment");
    }
    return {};
}

QString detailsOf(const QmCertInfo& certificate) {
    if (!certificate.getHasCetificate()) {
        return text(u"No Info.", u"情報がありません。");
    }
    QString details = text(u"[Certificate information]\n\n", u"[証明書の情報]\n\n");
    if (certificate.getHasPrivateKey()) {
        details += text(u"Private key : I have.\n", u"秘密鍵: あります\n");
    }
    details += text(u"Validity : ", u"有効性: ") + validityOf(certificate) + QStringLiteral("\n\n");
    const auto add = [&](std::u16string_view english, std::u16string_view japanese, const QString& value) {
        details += text(english, japanese) + value + u'\n';
    };
    add(u"Version : ", u"バージョン: ", fromNarrow(certificate.getVersion()));
    add(u"Serial Number : ", u"シリアル番号: ", fromNarrow(certificate.getSerialNumber()));
    add(u"Signature algorithm : ", u"署名アルゴリズム: ", fromNarrow(certificate.getSignAlgorithm()));
    add(u"Issuer : ", u"発行者: ", fromNarrow(certificate.getIssuer().getAllNames()));
    add(u"Valid from : ", u"有効期限の開始: ", fromNarrow(certificate.getNotBefore()));
    add(u"Valid to : ", u"有効期限の終了: ", fromNarrow(certificate.getNotAfter()));
    // A certificate for mail may have its address only among the alternative names.
    const std::string subject = certificate.getSubject().getAllNames();
    add(u"Subject : ", u"サブジェクト: ", fromNarrow(subject.empty() ? ownerName(certificate) : subject));
    add(u"Public key : ", u"公開キー: ", fromNarrow(certificate.getPublicKeyAlgorithm()));
    add(u"", u"", fromNarrow(certificate.getPublicKey()));
    add(u"Key usage : ", u"キー使用法: ", usageOf(certificate));
    add(u"Thumbprint algorithm : ", u"拇印アルゴリズム: ", QStringLiteral("sha1"));
    add(u"Thumbprint : ", u"拇印: ", fromNarrow(certificate.getHash()));
    const QmCertStrings addresses = certificate.getCrlDistPoint();
    for (int index = 0; index < addresses.size(); ++index) {
        add(u"CRL distribution point : ", u"CRL配布ポイント: ", fromNarrow(addresses[index]));
    }
    return details;
}

bool importCertificate(QWidget& dialog) {
    return CImportDialog(&dialog).exec() == QDialog::Accepted;
}

// Returns the fingerprints of all certificates with which others in the user's stores were issued.
std::set<std::string> authorities() {
    const CryptoErrorScope errors;
    const OwnCertificates known;
    std::set<std::string> found;
    for (const StoreKind store : {StoreKind::personal, StoreKind::addressBook}) {
        for (const X509Owner& certificate : KeyStore(store).list()) {
            for (const X509Owner& issuer : known.named(*X509_get_issuer_name(certificate.get()))) {
                // Whoever has issued a certificate to himself may be a person, and may have renewed it.
                EVP_PKEY* const key = X509_get0_pubkey(issuer.get());
                const bool isOwn = EVP_PKEY_eq(key, X509_get0_pubkey(certificate.get())) == 1;
                if (!isOwn && X509_check_ca(issuer.get()) != 0 && X509_verify(certificate.get(), key) == 1) {
                    found.insert(hexText(fingerprintOf(*issuer), HexCase::upper));
                }
            }
        }
    }
    return found;
}

// The certificates that the user can choose. The address book also has those of authorities, which came with
// somebody's key. They are left out, since authorities don't open the documents that are protected for them.
// The personal store is offered as it is: its owner may be an authority, too, and has the key.
QmCertInfos certificatesToOffer(CERT_STORE_TYPE store) {
    const QmCertInfos all = QmWindowsStore().selectCertByName("", store);
    if (store == STORE_PERSONAL) {
        return all;
    }
    const std::set<std::string> leftOut = authorities();
    QmCertInfos offered;
    for (int index = 0; index < all.size(); ++index) {
        if (!leftOut.contains(all[index].getHash())) {
            offered.add(all[index]);
        }
    }
    return offered;
}

}  // namespace

QString fromNarrow(const std::string& text) {
    return QString::fromStdU16String(decodeText(text, narrowEncoding()).value_or(std::u16string()));
}

QString certificateLine(const QmCertInfo& certificate) {
    return sentence(OWNER) + u' ' + fromNarrow(ownerName(certificate)) + QStringLiteral(" / ") +
           sentence(ISSUER) + u' ' + fromNarrow(issuerName(certificate));
}

std::optional<QmCertInfo> chooseCertificate(QWidget* owner, const QString& prompt, CERT_STORE_TYPE store) {
    const auto import = store == STORE_PERSONAL ? importCertificate : certui::ImportCertificates();
    while (true) {
        QmCertInfos offered;
        std::vector<certui::CertificateRow> rows;
        {
            const BusyCursor busy;
            offered = certificatesToOffer(store);
            for (int index = 0; index < offered.size(); ++index) {
                const QmCertInfo& one = offered[index];
                rows.push_back({.issuedTo = fromNarrow(ownerName(one)),
                                .issuedBy = fromNarrow(issuerName(one)),
                                .expires = certui::expirationDate(fromNarrow(one.getNotAfter())),
                                .hasKey = one.getHasPrivateKey()});
            }
        }
        const bool lacksPeople = store == STORE_ADDRESS_BOOK && offered.empty();
        certui::CCertSelectDialog dialog(
            lacksPeople ? text(u"Your store has no certificate of other people. Cancel, and choose one with "
                               u"\"File...\".",
                               u"ほかの人の証明書がストアにありません。キャンセルして「ファイル..."
                               u"」で選択してください。")
                        : prompt,
            rows, [&](int position) { return detailsOf(offered[position]); }, owner, import);
        const int answer = dialog.exec();
        if (answer != certui::hasImported) {
            return answer == QDialog::Accepted ? std::optional(offered[dialog.chosenPosition()])
                                               : std::nullopt;
        }
    }
}

void showCertificate(QWidget* owner, const QmCertInfo& certificate) {
    certui::CCertViewDialog(detailsOf(certificate), owner).exec();
}

}  // namespace quillmark::setting
