#include "signmodule/records/resultMessages.h"

#include <span>

#include "platform/language.h"
#include "platform/lateFunction.h"

namespace PdfDigSigSub {

namespace {

struct Message {
    std::int32_t result;
    const char16_t* english;
    const char16_t* japanese;
};

constexpr Message errorMessages[] = {
#define WYN_ERROR(name, number, english, japanese) {number, u##english, u##japanese},
#include "signmodule/records/errorCodes.def"
#undef WYN_ERROR
};

// Don't change these texts or those in errorCodes.def, because callers compare them.
constexpr Message verifyMessages[] = {
    {WYN_VERIFY_NONE, u"No signature or timestamp.", u"未署名かタイムスタンプがありません。"},
    {WYN_VERIFY_ERROR, u"Verify error. Cannnot be verified.", u"検証中にエラーがあり検証できません。"},
    {WYN_VERIFY_INVALID, u"Invalid signature.", u"検証結果(署名値)が有効ではありません。"},
    {WYN_VERIFY_TIME_STAMP_HASH, u"Invalid timestamp hash.",
     u"タイムスタンプのハッシュ値が一致しませんでした。"},
    {WYN_VERIFY_VALID, u"Valid.", u"検証結果は有効です。"},
    {WYN_VERIFY_MODIFIED, u"Valid. But modified after sign.",
     u"検証結果は有効ですが署名後に修正されています。"},
};

constexpr Message certMessages[] = {
    {WYN_CERT_NONE, u"No signature or timestamp.", u"未署名かタイムスタンプがありません。"},
    {WYN_CERT_ERROR, u"Verify error. Cannnot be verified.", u"検証中にエラーがあり検証できません。"},
    {WYN_CERT_REVOKED_CRL, u"Certificate or chain is revoked by CRL.",
     u"証明書かチェーンがCRLにより失効しています。"},
    // Said of a certificate that has run out or isn't valid yet: nobody has revoked it. Callers rely on it.
    {WYN_CERT_DATE, u"Certificate or chain is revoked by valid date.",
     u"証明書かチェーンの有効期限が終了しています。"},
    {WYN_CERT_NO_CHAIN, u"Cannot build certificate chain.", u"証明書チェーンが構築できません。"},
    {WYN_CERT_UNTRUSTED, u"Untrusted root certificate.", u"ルート証明書の信頼性が確認できません。"},
    {WYN_CERT_VALID, u"Valid.", u"証明書は有効です。"},
    {WYN_CERT_REVOKED_OCSP, u"Certificate or chain is revoked by OCSP.",
     u"証明書かチェーンがOCSPにより失効しています。"},
    {WYN_CERT_NO_SIGNING_TIME, u"Cannot get signing time.", u"署名時刻が取得できません。"},
    {WYN_CERT_NO_CERTIFICATE, u"Cannot get signing certificate.", u"署名証明書が取得できません。"},
    {WYN_CERT_REVOCATION_UNKNOWN, u"Cannot perform certificate revocation check.",
     u"証明書の失効検証時にエラーがありました。"},
};

std::u16string find(std::span<const Message> messages, std::int32_t result, const Message& unknown) {
    const Message* found = &unknown;
    for (const Message& message : messages) {
        if (message.result == result) {
            found = &message;
        }
    }
    return quillmark::isJapaneseUser() ? found->japanese : found->english;
}

constexpr Message unknownCode = {0, u"Unknown Error Code.", u"未定義のエラーコードです。"};
constexpr Message unknownResult = {0, u"Unknown Error.", u"Unknown Error."};

}  // namespace

std::u16string messageOf(WynErrCode code) {
    return code == WYN_SUCCESS ? std::u16string() : find(errorMessages, code, unknownCode);
}

std::string usualReason(WynErrCode code) {
    switch (code) {
        case WYN_ERROR_SIGN_OUTPUT:
            return "The document is damaged, or the output can't be written.";
        case WYN_ERROR_SAVE_SETTINGS:
            return "Nothing was saved. Is the disk full, or the folder protected?";
        case WYN_ERROR_SIGN_DATA:
            return "The signer's key can't be used.";
        case WYN_ERROR_TIME_STAMP_SETTINGS:
            return quillmark::isJapaneseUser()
                       ? "The address of the server is missing, or the account there."
                       : "The address of the server is missing, or the service is for Japanese systems only.";
        case WYN_ERROR_ADD_TIME_STAMP:
            return "The document has no signature that can take a time stamp.";
        case WYN_ERROR_REVOCATION_UNKNOWN: {
            const std::string missing = quillmark::missingLibraries();
            return "No server that the certificates name gave a usable answer." +
                   (missing.empty() ? "" : " " + missing + " is not installed.");
        }
        default:
            return {};
    }
}

std::u16string messageOf(WynVerifyResult result) {
    return find(verifyMessages, result, unknownResult);
}

std::u16string messageOf(WynCertResult result) {
    return find(certMessages, result, unknownResult);
}

}  // namespace PdfDigSigSub
