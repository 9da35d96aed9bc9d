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

// Callers compare these texts: they stay as they are, misspellings included.
constexpr Message errorMessages[] = {
    {WYN_ERROR_NOT_INITIALIZED, u"Not initialized.", u"初期化が完了していません。"},
    {WYN_ERROR_MEMORY, u"Memory is insufficient.", u"メモリ領域が不足しています。"},
    {WYN_ERROR_REQUEST_TYPE, u"Invalid client request type.", u"不正なクライアント要求種別です。"},
    {WYN_ERROR_SESSION_ID, u"Invalid session ID.", u"不正なセッションIDです。"},
    {WYN_ERROR_MESSAGE, u"Invalid message.", u"不正なメッセージが指定されました。"},
    {WYN_ERROR_OUTPUT_DATA, u"Cannot open output data file.", u"出力ファイルが開けません。"},
    {WYN_ERROR_INPUT_XML, u"Cannot open input XML file.", u"入力ファイルが開けません。"},
    {WYN_ERROR_ARGUMENT, u"Invalid argument.", u"不正な引数です。"},
    {WYN_ERROR_INSPECT_INPUT, u"Cannot open the input PDF file.", u"入力PDFファイルが開けません。"},
    {WYN_ERROR_INSPECT_OUTPUT, u"Failed to write the output PDF file.",
     u"出力PDFファイルへの書き込みに失敗しました。"},
    {WYN_ERROR_UNSIGNED, u"Unsigned PDF file.", u"未署名のPDFファイルです。"},
    {WYN_ERROR_CLEAR_SIGNATURE, u"Failed to clear the signature.", u"署名のクリアに失敗しました。"},
    {WYN_ERROR_NO_SUCH_SIGNATURE, u"Cannot find the specified signature.",
     u"指定された署名が見つかりません。"},
    {WYN_ERROR_GET_INFO, u"Failed to get the info from PDF file.",
     u"PDFファイルからの情報取得に失敗しました。"},
    {WYN_ERROR_GET_SIGN_DATA, u"Failed to get the sign data/cert from PDF file.",
     u"PDFファイルからの情報データ/証明書の取得に失敗しました。"},
    {WYN_ERROR_GET_TIME_STAMP, u"Failed to get the timestamp from PDF file.",
     u"PDFファイルからのタイムスタンプ取得に失敗しました。"},
    {WYN_ERROR_X509_INPUT, u"Cannot open the input X.509 certificate binary file.",
     u"X.509証明書バイナリのオープンに失敗しました。"},
    {WYN_ERROR_SAVE_SETTINGS, u"Cannot open the setting file.", u"設定ファイルが開けません。"},
    {WYN_ERROR_SETTING_WITHOUT_CERTIFICATE, u"Appearance/certificate setting without certificates.",
     u"外観/証明書設定で証明書が選択されていません。"},
    {WYN_ERROR_SECURITY_WITHOUT_CERTIFICATES, u"Security setting without certificates.",
     u"セキュリティ設定で証明書が選択されていません。"},
    {WYN_ERROR_SECURITY_WITHOUT_PASSWORD, u"Security setting without password.",
     u"セキュリティ設定でパスワードが設定されていません。"},
    {WYN_ERROR_NO_SUCH_SETTING, u"Cannot find the setting info.", u"指定された設定情報が見つかりません。"},
    {WYN_ERROR_LAST_SETTING, u"Cannot delete the last setting info.", u"最後の設定情報は削除できません。"},
    {WYN_ERROR_SIGN_INPUT, u"Cannot open input PDF file.", u"入力PDFファイルが開けません。"},
    {WYN_ERROR_NO_FIELDS, u"Signature field is null.", u"作成する署名フィールドが未指定です。"},
    {WYN_ERROR_NO_FIELD_NAME, u"Target signature field name for signature is null.",
     u"署名対象となる署名フィールド名が未指定です。"},
    {WYN_ERROR_NO_SIGN_INFO, u"Signature info is null.", u"署名時に署名基本設定情報が指定されていません。"},
    {WYN_ERROR_NO_CERT_INFO, u"Signature certificate info is null.",
     u"署名時に外観/証明書設定情報が指定されていません。"},
    {WYN_ERROR_ARGUMENTS_MISMATCH, u"Argument of the signature API mismatches.",
     u"署名APIの引数の組み合わせが正しくありません。"},
    {WYN_ERROR_FIELD_EXISTS, u"Signature field name to create already exists.",
     u"生成しようとした署名フィールド名が既に存在します。"},
    {WYN_ERROR_FIELD_NOT_FOUND, u"Cannot find the target signature field name for the signature.",
     u"署名対象となる署名フィールド名が見つかりません。"},
    {WYN_ERROR_CREATE_FIELD, u"Cannot create the signature field.", u"署名フィールドの生成に失敗しました。"},
    {WYN_ERROR_SIGN_OUTPUT, u"Cannot apply/output the signature.",
     u"署名付与または結果の出力に失敗しました。"},
    {WYN_ERROR_NO_SIGN_CERTIFICATE, u"Signature certificate is not found.", u"署名証明書が見つかりません。"},
    {WYN_ERROR_INVALID_SIGN_CERTIFICATE, u"Signature certificate is invalid (null/out of date/expire).",
     u"署名証明書が有効では無い(期限切れ等)。"},
    {WYN_ERROR_RECTANGLE, u"Signature appearance rectangle is incorrect.",
     u"署名外観の矩形座標の指定が不正でした。"},
    {WYN_ERROR_APPEARANCE, u"Cannot embed the signature appearance.", u"署名外観の埋め込みに失敗しました。"},
    {WYN_ERROR_APPEARANCE_FILE, u"Cannot open embed signature appearance graphics file.",
     u"画像埋め込み用の画像ファイルが指定されていません。"},
    {WYN_ERROR_SIGNED_FILE_SECURITY, u"Cannot set security to the signed file.",
     u"署名済みファイルはセキュリティ設定とWeb表示用最適化ができません。"},
    {WYN_ERROR_ALREADY_SIGNED, u"Signature field name already signed.",
     u"指定された署名フィールド名は署名済みです。"},
    {WYN_ERROR_TIME_STAMP_SETTINGS, u"Invalid timestamp settings.",
     u"タイムスタンプ設定に不足か誤りがあります。"},
    {WYN_ERROR_TIME_STAMP, u"Cannot get the timestamp.", u"タイムスタンプ取得に失敗しました。"},
    {WYN_ERROR_PKCS12, u"Signature certificate cannot open PFX/PKCS#12 file.",
     u"署名用PKCS#12ファイルのオープンに失敗しました。"},
    {WYN_ERROR_SIGN_DATA_FILE, u"Cannot open signature dummy data file for embedding.",
     u"埋め込み用の署名データファイルのオープンに失敗しました。"},
    {WYN_ERROR_X509_DATA, u"Cannot open X.509 certificate data for dummy signature.",
     u"仮署名用X.509証明書データのオープンに失敗しました。"},
    {WYN_ERROR_TARGET, u"Cannot get signature target data.", u"署名対象データの取得に失敗しました。"},
    {WYN_ERROR_EMBED, u"Cannot embed signature data.", u"署名データの埋め込みに失敗しました。"},
    {WYN_ERROR_ADD_TIME_STAMP, u"Cannot add the timestamp.",
     u"署名データへのタイムスタンプ追加に失敗しました。"},
    {WYN_ERROR_HAS_TIME_STAMP, u"Siganture data already have timestamp.",
     u"署名データは既にタイムスタンプが付いています。"},
    {WYN_ERROR_SIGN_DATA, u"Cannot generate signature data.", u"署名データ生成に失敗しました。"},
    {WYN_ERROR_LINEARIZE, u"Linearize error at signing.", u"署名付与時のリニアライズに失敗しました。"},
    {WYN_ERROR_MDP_PERMISSION, u"No MDP permission at signing.", u"MDP署名の署名付与権限がありません。"},
    {WYN_ERROR_CERTIFICATE_ENCRYPTION, u"Certificate encrption error when signing.",
     u"署名付与時の暗号化証明書の利用に失敗しました。"},
    {WYN_ERROR_PASSWORD_ENCRYPTION, u"Password encrption error when signing.",
     u"署名付与時の暗号化パスワードの利用に失敗しました。"},
    {WYN_ERROR_NO_PRIVATE_KEY, u"No private key for signing certificate.",
     u"署名証明書に関連付いた秘密鍵がありません。"},
    {WYN_ERROR_NO_CHAIN, u"Cannot build a certificate chain.", u"証明書チェーン構築に失敗しました。"},
    {WYN_ERROR_CHAIN_DATE, u"Certificate with invalid date found at certificate chain.",
     u"証明書チェーンに有効期間外の証明書があります。"},
    {WYN_ERROR_REVOKED_CRL, u"Invalid certificate by CRL revocation.",
     u"証明書チェーンにCRL失効の証明書があります。"},
    {WYN_ERROR_REVOKED_OCSP, u"Invalid certificate by OCSP revocation.",
     u"証明書チェーンにOCSP失効の証明書があります。"},
    {WYN_ERROR_INVALID_CHAIN, u"Invalid certificate chian.", u"証明書チェーンにエラーがあり検証できない。"},
    {WYN_ERROR_UNTRUSTED_ROOT, u"Root certificate not trusted.", u"ルート証明書が信頼されていません。"},
    {WYN_ERROR_REVOCATION_UNKNOWN, u"Certificate with CRL/OCSP get error found at certificate chain.",
     u"証明書チェーンにCRL/OCSP取得失敗の証明書があります。"},
    {WYN_ERROR_LOAD_SETTINGS, u"Cannot open setting file.", u"設定ファイルが開けません。"},
};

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
        case WYN_ERROR_SIGN_DATA:
            return "The signer's key can't be used.";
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
