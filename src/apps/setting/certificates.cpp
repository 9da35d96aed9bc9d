#include "apps/setting/certificates.h"

#include "apps/certui/CCertSelectDialog.h"
#include "apps/certui/CCertViewDialog.h"
#include "apps/certui/texts.h"
#include "apps/setting/CImportDialog.h"
#include "apps/setting/busyCursor.h"
#include "apps/setting/sentences.h"
#include "operations/certificates/shownNames.h"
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
            offered = QmWindowsStore().selectCertByName("", store);
            for (int index = 0; index < offered.size(); ++index) {
                const QmCertInfo& one = offered[index];
                rows.push_back({.issuedTo = fromNarrow(ownerName(one)),
                                .issuedBy = fromNarrow(issuerName(one)),
                                .expires = certui::expirationDate(fromNarrow(one.getNotAfter())),
                                .hasKey = one.getHasPrivateKey()});
            }
        }
        certui::CCertSelectDialog dialog(
            prompt, rows, [&](int position) { return detailsOf(offered[position]); }, owner, import);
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
