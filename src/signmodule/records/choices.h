#pragma once

#include <algorithm>
#include <array>
#include <string_view>

#include "signmodule/records/parameters.h"

// The choices that settings offer. Each setting has a table, with one row for each choice. WynCmd's options,
// their help, the lists of settings and the entries in WynSetting come from these tables. The table of
// signature types also tells which digest is used, and whether the signature certifies the document. Don't
// change the texts, not even misspellings: scripts compare most of them.
namespace PdfDigSigSub {

struct Text {
    std::string_view english, japanese;  // UTF-8
};

struct Choice {
    int number;                  // the number that the settings store
    std::string_view word = {};  // the value of WynCmd's option; may be empty
    bool beginsLine = false;     // starts a new line in the help
    Text help = {};              // what the help says behind the word
    Text shown = {};             // the text in lists of settings
    Text window = {};            // the entry in WynSetting
    bool isForJapanese = false;  // offered to Japanese users only

    // The next two are for types of signatures only.
    bool certifies = false;
    int digest = 0;  // for QmDigsignInfo::setDigestMethod(); 0 is SHA-1
};

// clang-format off
// WynSetting asks for the purpose of a signature, and then for its digest. It offers the digests of the rows
// that have a text for the window.
inline constexpr Choice signatureTypes[] = {
    {.number = 0,
     .word = "fld",
     .help = {"Generate the signature field", "署名フィールド生成"},
     .shown = {"(fld = Create only the signature field.)", "(fld = 署名フィールドのみ作成)"},
     .digest = 1},  // what WynSetting proposes when the user changes from this type to a signature
    {.number = 1,
     .word = "nml",
     .help = {"Normal signature", "普通署名"},
     .shown = {"(nml = Normal signature)", "(nml = 普通署名)"},
     .window = {"RSA-SHA1 signature", "RSA-SHA1署名"}},
    {.number = 2,
     .word = "mdp",
     .help = {"MDP signature", "MDP署名"},
     .shown = {"(mdp = MDP signature)", "(mdp = MDP署名)"},
     .certifies = true},
    {.number = 3,
     .word = "n256",
     .beginsLine = true,
     .help = {"Normal signature RSA-SHA256", "普通署名RSA-SHA256"},
     .window = {"RSA-SHA256 signature", "RSA-SHA256署名"},
     .digest = 1},
    {.number = 4,
     .word = "m256",
     .help = {"MDP signature RSA-SHA256", "MDP署名RSA-SHA256"},
     .certifies = true,
     .digest = 1},
    {.number = 5,
     .word = "n512",
     .beginsLine = true,
     .help = {"Normal signature RSA-SHA512", "普通署名RSA-SHA512"},
     .window = {"RSA-SHA512 signature", "RSA-SHA512署名"},
     .digest = 3},
    {.number = 6,
     .word = "m512",
     .help = {"MDP signature RSA-SHA512", "MDP署名RSA-SHA512"},
     .certifies = true,
     .digest = 3},
};

// The changes that a certified document still permits.
inline constexpr Choice permissions[] = {
    {.number = 1,
     .word = "chg",
     .help = {"No change", "変更無し"},
     .shown = {"(chg = MDP signature - Prohibit changes)", "(chg = MDP署名 - 変更許可なし)"},
     .window = {"MDP - No changes permitted", "証明(MDP) - 変更を許可しない"}},
    {.number = 2,
     .word = "sgn",
     .help = {"Permit changes to signature", "署名他許可"},
     .shown = {"(sgn = MDP signature - Permit changes to form fields)", "(sgn = MDP署名 - フォームフィールドの変更を許可)"},
     .window = {"MDP - Permit change to form field and signing", "証明(MDP) - フォームの入力と署名を許可"}},
    {.number = 3,
     .word = "ant",
     .help = {"Permit changes to comment, signature, etc. ", "注釈,署名他許可"},
     .shown = {"(ant = MDP signature - Permit changes to form fields and comments)", "(ant = MDP署名 - フォームフィールドと注釈の変更を許可)"},
     .window = {"MDP - Permit change to form field, annotation and signing", "証明(MDP) - フォームの入力、注釈、署名を許可"}},
};

inline constexpr Choice appearanceTypes[] = {
    {.number = 0,
     .word = "none",
     .help = {"Invisible", "不可視"},
     .shown = {"(none = No appearance - Invisible signature)", "(none = 外観なし - 不可視署名)"},
     .window = {"No Appearance - Invisible Signature", "外観なし - 不可視署名"}},
    {.number = 1,
     .word = "wgt",
     .help = {" Widget comment", "Widget注釈"},
     .shown = {"(wgt = With appearance - Specify the appearance as Widget comment.)", "(wgt = 外観あり - Widget注釈として外観を指定)"},
     .window = {"Appearance specifies as Widget annotation", "署名フィールドに外観を表示"}},
    {.number = 2,
     .word = "img",
     .help = {" Embed images", "イメージ埋め込み"},
     .shown = {"(none = With appearance - Embed graphics (imprint) in the specified position.)", "(img = 外観あり - 指定位置に画像(印影)を埋め込み)"},
     .window = {"Appearance is Graphic that is embedded at specified position", "指定した位置に画像を埋め込む"}},
};

inline constexpr Choice chainFlags[] = {
    {.number = 0,
     .word = "none",
     .help = {"none", "無し"},
     .shown = {"(none = Include only the signature certificate in the signature data.)", "(none = 署名証明書のみ署名データに含む)"}},
    {.number = 1,
     .word = "chain",
     .help = {"Embed chains", "チェーン埋め込み"},
     .shown = {"(chain = Include all certificate chains of signature certificates in the signature data.)", "(chain = 署名証明書の証明書チェーン全てを署名データに含む)"}},
};

inline constexpr Choice timeStampTypes[] = {
    {.number = 0,
     .word = "none",
     .help = {"not used", "使わない"},
     .shown = {"(none = Do not include the timestamp in the signature data.)", "(none = タイムスタンプを署名データに含めない)"},
     .window = {"Do not include Timestamp in Signed Data", "タイムスタンプを付けない"}},
    {.number = 1,
     .word = "3161",
     .help = {"RFC3161 for SHA-1", "RFC3161形式SHA-1"},
     .shown = {"(3161 = Include the timestamp of RFC3161/SHA-1in the signature data.)", "(3161 = RFC3161/SHA-1のタイムスタンプを署名データに含める)"},
     .window = {"Includes RFC3161 SHA-1 standard timestamp in Signed Data", "RFC3161標準タイムスタンプ(SHA-1)を付ける"}},
    {.number = 2,
     .word = "sha2",
     .beginsLine = true,
     .help = {"RFC3161 for SHA-2", "RFC3161形式SHA-2"},
     .shown = {"(sha2 = Include the timestamp of RFC3161/SHA-2 in the signature data.)", "(sha2 = RFC3161/SHA-2のタイムスタンプを署名データに含める)"},
     .window = {"Includes RFC3161 SHA-2(512bit) standard timestamp in Signed Data", "RFC3161標準タイムスタンプ(SHA-2 512bit)を付ける"}},
    {.number = 10,
     .word = "pfu",
     .shown = {"(pfu = Include the PFU timestamp in the signature data.)", "(pfu = PFUタイムスタンプを署名データに含める)"},
     .window = {"", "PFUタイムスタンプサービス(有償)"},
     .isForJapanese = true},
    {.number = 11,
     .word = "amano",
     .shown = {"(amano = Include the AMANO timestamp in the signature data.)", "(amano = アマノタイムスタンプを署名データに含める)"},
     .window = {"", "アマノタイムスタンプサービス3161(有償)"},
     .isForJapanese = true},
};

inline constexpr Choice graphicTypes[] = {
    {.number = 3,
     .word = "file",
     .help = {"Graphics, PDF settings", "画像,PDF指定"},
     .shown = {"(file = File specification/Graphic file)", "(file = ファイル指定/画像ファイル)"}},
    {.number = 4,
     .shown = {"(file = File specification/PDF file)", "(file = ファイル指定/PDFファイル)"}},
    {.number = 2,
     .word = "name",
     .help = {"Name", "名前"},
     .shown = {"(name = Name of certificates)", "(name = 証明書の名前)"}},
    {.number = 1,
     .word = "none",
     .help = {"None", "無し"},
     .shown = {"(none = No graphics)", "(none = グラフィックなし)"}},
};

// The texts that a signature shows: bits of WynCertInfo::textFlag.
inline constexpr Choice shownTexts[] = {
    {.number = 0,
     .word = "none",
     .shown = {"(none = Hide)", "(none = 非表示)"}},
    {.number = 0x1,
     .word = "name",
     .shown = {"name = Name", "name = 名前"}},
    {.number = 0x2,
     .word = "date",
     .shown = {"date = Date", "date = 日付"}},
    {.number = 0x8,
     .word = "location",
     .shown = {"location = Signature location", "location = 署名場所"}},
    {.number = 0x4,
     .word = "reason",
     .shown = {"reason = Reason", "reason = 理由"}},
    {.number = 0x10,
     .word = "issuer",
     .shown = {"issuer = Identifiers ", "issuer = 識別名"}},
    {.number = 0x20,
     .word = "label",
     .shown = {"label = Label", "label = ラベル"}},
    {.number = 0x40,
     .word = "logo",
     .shown = {"logo = Logo", "logo = ロゴ"}},
};

inline constexpr Choice encryptionTypes[] = {
    {.number = 0,
     .word = "none",
     .help = {"None", "無し"},
     .shown = {"(none = No security)", "(none = セキュリティなし)"}},
    {.number = 1,
     .word = "passwd",
     .help = {"Password", "パスワード"},
     .shown = {"(passwd = Encryption by password)", "(passwd = パスワードによる暗号化)"}},
    {.number = 2,
     .word = "certs",
     .help = {"Certificates", "証明書"},
     .shown = {"(certs = Encryption by the certificate)", "(certs = 証明書による暗号化)"}},
};

inline constexpr Choice encryptionRevisions[] = {
    {.number = 0,
     .shown = {"(0 = Adjust automatically according to the input file.)", "(0 = 入力ファイルに従い自動調整)"}},
    {.number = 2,
     .shown = {"(1 = PDF1.3 or before or unknown)", "(1 = PDF1.3以前または不明)"}},
    {.number = 3,
     .shown = {"(2 = PDF1.4 or PDF1.5)", "(2 = PDF1.4またはPDF1.5)"}},
    {.number = 4,
     .shown = {"(3 = PDF1.6 or more)", "(3 = PDF1.6以上)"}},
};

inline constexpr Choice linearizations[] = {
    {.number = 0,
     .word = "none",
     .help = {"none", "無し"},
     .shown = {"(none = Do not linearize for first Web view.)", "(none = Web表示用に最適化しない)"}},
    {.number = 1,
     .word = "webopt",
     .help = {"Linearize", "最適化する"},
     .shown = {"(webopt = Linearize for first Web view.)", "(webopt = Web表示用に最適化する)"}},
};

// How certificates are checked: bits of WynVerifyFlags.
inline constexpr Choice certificateChecks[] = {
    {.number = WYN_VERIFY_TRUST,
     .word = "trust",
     .help = {"Check the reliability of the root certificates.", "ルート証明書の信頼性を確認"},
     .shown = {"trust = Check the reliability of the root certificate.", "trust = ルート証明書の信頼性を確認"}},
    {.number = WYN_VERIFY_CRL,
     .word = "crl",
     .help = {"Verify the revocation by the Certificate Revocation List (CRL) and OCSP.", "失効リスト(CRL)とOCSPによる失効検証を行う"},
     .shown = {"crl = Verify the revocation by the Certificate Revocation List (CRL) and OCSP.", "crl = 失効リスト(CRL)とOCSPによる失効検証を行う"}},
    {.number = WYN_VERIFY_CACHE,
     .word = "cache",
     .help = {"Use the cache of Certificate Revocation List (CRL).", "失効リスト(CRL)キャッシュを利用する"},
     .shown = {"cache = Use the cache of Certificate Revocation List (CRL).", "cache = 失効リスト(CRL)キャッシュを利用する"}},
    {.number = WYN_VERIFY_DATE,
     .word = "date",
     .help = {"Verify certificates by the signature date (timestamp, etc.).", "署名日時(タイムスタンプ等)で証明書を検証する"},
     .shown = {"date = Verify certificates by signature date (time stamp etc.).", "date = 署名日時(タイムスタンプ等)で証明書を検証する"}},
    {.number = WYN_VERIFY_NO_LDAP,
     .word = "nldap",
     .help = {"Does not use LDAP when verifying Certificate Revocation List (CRL).", "失効リスト(CRL)検証時にLDAPを使わない"}},
};
// clang-format on

// The checks of a signer's certificate. WYN_VERIFY_DATE isn't among them: before signing, only the present
// time counts.
inline constexpr auto signerChecks = [] {
    std::array<Choice, std::size(certificateChecks) - 1> checks{};
    std::ranges::copy_if(certificateChecks, checks.begin(),
                         [](const Choice& check) { return check.number != WYN_VERIFY_DATE; });
    return checks;
}();

// An unknown number counts as a normal signature with SHA-256, which is also the default of new settings.
constexpr const Choice& signatureType(int number) {
    const auto* const found = std::ranges::find(signatureTypes, number, &Choice::number);
    return found == std::end(signatureTypes) ? signatureTypes[3] : *found;
}

}  // namespace PdfDigSigSub
