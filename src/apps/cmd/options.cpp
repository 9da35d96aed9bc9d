// The texts of the help stay as they are, misspellings and blanks at the ends included: scripts compare them.
#include "apps/cmd/options.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

namespace {

constexpr std::string_view signing = " add addnew ", stamping = " add addnew add-ts ";
constexpr std::string_view describing = " add addnew make makenew ";

// clang-format off
constexpr Option commandOverview[] = {
    {.name = "command", .help = {{"Specify the main command to execute. (required)", "実行するメインコマンド指定 (必須)"}}},
    {.name = "options", .help = {{"Specify options.", "各種オプション指定"}}},
};

constexpr Option subCommandOverview[] = {
    {.name = "subcommand", .help = {{"Specify sub-command to execute. (Required)", "実行するサブコマンド指定 (必須)"}}},
    {.name = "iooptions", .help = {{"File input/output option.", "ファイル入出力オプション"}}},
    {.name = "options", .help = {{"Specify options.", "各種オプション指定"}}},
};

constexpr Option commands[] = {
    {.name = "sinfo", .help = {{"Main command for the signature basic setting.", "署名基本設定操作メインコマンド"}}},
    {.name = "cinfo", .help = {{"Main command for the appearance/certificate setting.", "外観/証明書設定操作メインコマンド"}}},
    {.name = "oinfo", .help = {{"Main command for the security/output setting.", "セキュリティ/出力設定操作メインコマンド"}}},
    {.name = "vinfo", .help = {{"Main command for the verify setting.", "検証設定操作メインコマンド"}}},
    {.name = "sign", .help = {{"Main command for the digital signature processing.", "電子署名処理操作メインコマンド"}}},
    {.name = "verify", .help = {{"Main command for verify/post-processing.", "検証/後処理操作メインコマンド"}}},
    {.name = "client", .help = {{"Main command for the client XML operation.", "クライアントXML操作メインコマンド"}}},
};

constexpr Option commonOptions[] = {
    {.name = "set", .syntax = " <filepath>", .help = {{"Specify setting file.", "設定ファイルのパス指定"}}},
};

constexpr Option namedSettingOperations[] = {
    {.name = "list", .help = {{"Show a list of setting names.", "設定名の一覧表示"}}},
    {.name = "default", .help = {{"Show the default setting name.", "デフォルト設定名の表示"}}},
    {.name = "show", .syntax = " [name]", .help = {{"Show the setting info (If omitted the default setting is applied.)", "設定情報の表示 (設定名省略時はデフォルト設定)"}}},
    {.name = "select", .syntax = " <name>", .help = {{"Specify the default setting (It is saved to the configuration file.)", "デフォルト設定の指定 (設定ファイルへ保存される)"}}},
};

constexpr Option verifySettingOperations[] = {
    {.name = "show", .help = {{"Show the setting info", "設定情報の表示"}}},
};

constexpr Option signOperations[] = {
    {.name = "security", .help = {{"Output files only with the security operation.", "セキュリティ操作のみ行いファイル出力"}}},
    {.name = "field", .help = {{"Output files only with creating the signature field.", "署名フィールドのみ作成してファイル出力"}}},
    {.name = "add", .syntax = " <name>", .help = {{"Output files by applying the signature to the existing non-signed signature field.", "既存未署名の署名フィールドに署名付与を行いファイル出力"}}, .operations = signing},
    {.name = "addnew", .syntax = " <name>", .help = {{"Output files by creating the signature field and applying the signature.", "署名フィールドの作成と署名付与を行いファイル出力"}}, .operations = signing},
    {.name = "make", .syntax = " <7d/7s/cd/ts> [name]", .help = {{"Output files by applying the dummy signature to the existing non-signed signature field.", "既存未署名の署名フィールドに仮署名行いファイル出力"}, {"(7d=pkcs7.detached/7s=pkcs7.sha1/cd=CAdES/dt=RFC3161)", "(7d=pkcs7.detached/7s=pkcs7.sha1/cd=CAdES/dt=RFC3161)"}}},
    {.name = "makenew", .syntax = " <7d/7s/cd/ts> [name]", .help = {{"Output files by creating the signature field and applying the dummy signature.", "署名フィールドの作成と仮署名を行いファイル出力"}, {"(7d=pkcs7.detached/7s=pkcs7.sha1/cd=CAdES/dt=RFC3161)", "(7d=pkcs7.detached/7s=pkcs7.sha1/cd=CAdES/dt=RFC3161)"}}},
    {.name = "target", .syntax = " [sha1/sha2]", .help = {{"Output files of signature target data from the file with the dammy sigunature applied.", "仮署名済みファイルから署名対象データをファイル出力"}, {"(sha1=SHA-1/sha2=SHA-512) sha1/sha2 option set for 7s or dt.", "(sha1=SHA-1/sha2=SHA-512) ※形式7s,dt時のみ指定可"}}},
    {.name = "embed", .syntax = " <file>", .help = {{"Output files by embedding signature data into the file with dammy signature applied.", "仮署名済みファイルに署名データを埋め込んでファイル出力"}, {"(file=Specify signature data file)", "(file=署名データファイルを指定)"}}, .operations = " embed "},
    {.name = "add-ts", .help = {{"Output files by adding the time stamp to the already signed file.", "署名済みファイルにタイムスタンプを追加してファイル出力"}, {"(-passwd <password> opens an encrypted PDF file, also for -target and -embed.)", "(暗号化PDFファイルは -passwd <password> で開く、-target と -embed も同様)"}}, .operations = stamping},
    {.name = "help", .syntax = " <s/c/o/v>", .help = {{"Display Help for the classified info option. \r\n                       s = Show options for the basic settings of the signature.\r\n                       c = Show options for the appearance/certificate settings\r\n                       o = Show options for the security/output settings. \r\n                       v = Show options for the verify settings.", "情報別オプション情報のヘルプ表示\r\n                       s = 署名基本設定のオプション表示\r\n                       c = 外観/証明書設定のオプション表示\r\n                       o = セキュリティ/出力設定のオプション表示\r\n                       v = 検証設定のオプション表示"}}},
};

constexpr Option signFiles[] = {
    {.name = "in", .syntax = " <file>", .help = {{"Specify PDF file to input. (If nothing is specified, std::cin is used)", "入力PDFファイル指定 (未指定時は標準入力 std::cin を利用)"}}},
    {.name = "out", .syntax = " <file>", .help = {{"Specify PDF file to output. (If nothing is specified, std::cin is used) \n)", "出力PDFファイル指定 (未指定時は標準出力 std::cout を利用)"}}},
};

constexpr Option signOptions[] = {
    {.name = "sf", .syntax = " <name> [page ax ay bx by]", .help = {{"Specify the signature field to create. (Multiple sets can be specified.)", "作成する署名フィールドの指定 (複数セット指定可能)"}}, .repeats = true},
    {.name = "si", .syntax = " <name>", .help = {{"Specify the name of the basic signature to be used. (If omitted, default setting is applied.)", "利用する署名基本設定名 (省略時デフォルト設定)"}}},
    {.name = "ci", .syntax = " <name>", .help = {{"Specify the name of the appearance/certificates to be used. (If omitted, default setting is applied.)", "利用する外観/証明書設定名 (省略時デフォルト設定)"}}},
    {.name = "oi", .syntax = " <name>", .help = {{"Specify the name of the security/output to be used. (If omitted, default setting is applied.)", "利用するセキュリティ/出力設定名 (省略時デフォルト設定)"}}},
    {.name = "sign-time", .syntax = " <GeneralizedTime>", .help = {{"Specify the signature date for -make/makenew yyyymmddhhmmssT (When omitted, use the current date.)", "-make/makenew用署名日時指定 yyyymmddhhmmssT (省略時現在日時)"}}, .operations = " make makenew target embed "},
};

constexpr Option basicOptions[] = {
    {.name = "sign-type", .help = {{"Signature type (", "署名種類 ("}}, .target = &WynSignInfo::signType, .choices = signatureTypes, .isStrict = true},
    {.name = "mdp-type", .help = {{"Type of PDF signature(", "MDP署名種類 ("}}, .target = &WynSignInfo::mdpPermissionType, .choices = permissions, .isStrict = true, .users = describing},
    {.name = "ap-type", .help = {{"Appearance type(", "外観種類 ("}}, .target = &WynSignInfo::appearanceType, .choices = appearanceTypes, .users = " field add addnew make makenew "},
    {.name = "add-flag", .help = {{"Include the certificate chains. (", "証明書チェーンを含む ("}}, .target = &WynSignInfo::addCert, .choices = chainFlags, .users = describing},
    {.name = "reason", .syntax = " <reason>", .help = {{"Specify the reason for the signature for the signature dictionary.", "署名辞書の署名理由指定"}}, .target = &WynSignInfo::reason, .users = describing},
    {.name = "location", .syntax = " <location>", .help = {{"Specify the signature position for the signature dictionary.", "署名辞書の署名場所指定"}}, .target = &WynSignInfo::location, .users = describing},
    {.name = "contact", .syntax = " <contactInfo>", .help = {{"Specify the contact info for the signature dictionary.", "署名辞書の問合せ先指定"}}, .target = &WynSignInfo::contactInfo, .users = describing},
    {.name = "ts-type", .help = {{"Timestamp classification (", "タイムスタンプ種別("}}, .target = &WynSignInfo::timestampType, .choices = timeStampTypes, .isStrict = true, .operations = stamping},
    {.name = "ts-url", .syntax = " <address>", .help = {{"Specify the URL of timestamp server.", "タイムスタンプサーバURL指定"}}, .target = &WynSignInfo::timestampUrl, .operations = stamping},
    {.name = "ts-userid", .syntax = " <userid>", .help = {{"Specify the certificate user ID for the timestamp server.", "タイムスタンプサーバ認証ユーザID指定"}}, .target = &WynSignInfo::timestampUserId},
    {.name = "ts-passwd", .syntax = " <password>", .help = {{"Specify the certificate password for the timestamp server.", "タイムスタンプサーバ認証パスワード指定"}}, .target = &WynSignInfo::timestampPasswd},
};

constexpr Option appearanceOptions[] = {
    {.name = "finger-print", .syntax = " <hexstr>", .help = {{"Digest value of certificates", "証明書ダイジェスト値"}}, .repeats = true},
    {.name = "p12-file", .syntax = " <password> [filepath]", .help = {{"Signing certificate and private key by PKCS#12/PFX file and password.", "PKCS#12/PFXファイルとパスワードによる署名証明書の指定"}}, .repeats = true, .users = describing},
    {.name = "x509-file", .syntax = " <filepath>", .help = {{"Specify dammy signature certificate by X.509/BER file.", "X.509/BERファイルによる仮署名証明書の指定"}}, .users = " add addnew make makenew embed "},
    {.name = "graphic-type", .help = {{"Specify the graphic appearance (", "外観グラフィック指定("}}, .choices = graphicTypes, .users = describing},
    {.name = "file-path", .syntax = " <filepath>", .help = {{"Specify the file of the graphic appearance (Effective when -graphic-type=file is specified.)", "外観グラフィックファイル指定 (-graphic-type=fileの時有効)"}}, .users = describing},
    {.name = "text-flag", .syntax = " <none/name|date|reason|location|issuer|label|logo>", .help = {{"Specify the text appearance (none=No text/name=Name|date=Date|)", "外観テキスト指定 (none=テキスト無し/name=名前|date=日付|"}, {"reason=Reason|location=Signature location|issuer=Identifier|label=Label|", "reason=理由|location=署名場所|issuer=識別名|label=ラベル|"}, {"logo=Logo)", "logo=ロゴ)"}}, .users = describing},
};

constexpr Option protectionOptions[] = {
    {.name = "encrypt-type", .help = {{"Security classification (", "セキュリティ種別 ("}}, .target = &WynOutputInfo::encryptionType, .choices = encryptionTypes, .isStrict = true, .operations = writingOperations},
    {.name = "user-passwd", .syntax = " <password>", .help = {{"Password to open the document (User password)", "文書を開くパスワード (ユーザパスワード)"}}, .operations = writingOperations},
    {.name = "owner-passwd", .syntax = " [perm-flag] <password>", .help = {{"Password to set the authority and the authority flag.  (Owner password))", "権限を設定するパスワードと権限フラグ (オーナパスワード)"}}, .operations = writingOperations},
    {.name = "finger-print", .syntax = " [perm-flag] <hexstr>", .help = {{"Digest value of certificates and the authority flag (Multiple sets can be specified.)", "証明書ダイジェスト値と権限フラグ (複数セット指定可能)"}}, .repeats = true},
    {.name = "cert-file", .syntax = " [perm-flag] <filepath>", .help = {{"Specify X. 509 certificate file and the authority flag. (Multiple sets can be specified.)", "X.509証明書ファイル指定と権限フラグ (複数セット指定可能)"}}, .repeats = true, .operations = writingOperations},
    {.name = "output-flag", .help = {{"Linearize for first Web view. (", "Web表示用に最適化 ("}}, .target = &WynOutputInfo::linearizeFlags, .choices = linearizations, .users = writingOperations},
};

constexpr Option permissionNote[] = {
    {.name = "[perm-flag]", .help = {{"Refer to the definition of WynUserAccessPermissions in WynModule for the authority flag.", "権限フラグはWynModuleのWynUserAccessPermissions定義を参照"}, {"Specify by the HEX character string.(Example=\"0xfffff0c0\")", "HEX文字列で指定 (例=\"0xfffff0c0\")"}}},
};

constexpr Option signerOptions[] = {
    {.name = "sign-flag", .help = {{"Specify the flag of certificate verification when applying signatures.", "署名時の証明書検証フラグ指定"}}, .choices = signerChecks, .takesSeveral = true, .isStrict = true},
};

constexpr Option verifyOperations[] = {
    {.name = "sigfldlist", .help = {{"Show the list of signature field number and signature field name, etc.", "署名フィールド番号と署名フィールド名他の一覧を表示"}}},
    {.name = "profile", .syntax = " [num]", .help = {{"Show the signature profile of the specified signature field number.", "指定署名フィールド番号の署名プロフィールを表示"}}},
    {.name = "verlist", .help = {{"Show a list of signature version number and status.", "署名バージョン番号とステータス他の一覧を表示"}}},
    {.name = "signature", .syntax = " [ver]", .help = {{"Verify the signature data value of the specified signature version number.", "指定署名バージョン番号の署名データ値を検証"}}},
    {.name = "signcert", .syntax = " [ver]", .help = {{"Verify the signature certificates of the specified signature version number.", "指定署名バージョン番号の署名証明書を検証"}}},
    {.name = "signcertnames", .syntax = " [ver]", .help = {{"Show the signature certificate info of the specified signature version number.", "指定署名バージョン番号署名証明書の情報表示"}}},
    {.name = "timestamp", .syntax = " [ver]", .help = {{"Verify the timestamp value of the specified signature version number.", "指定署名バージョン番号のタイムスタンプ値を検証"}}},
    {.name = "timecert", .syntax = " [ver]", .help = {{"Verify the timestamp certificates of the specified signature version number.", "指定署名バージョン番号のタイムスタンプ証明書を検証"}}},
    {.name = "timecertnames", .syntax = " [ver]", .help = {{"Show the timestamp certificate info of the specified signature version number.", "指定署名バージョン番号タイムスタンプ証明書の情報表示"}}},
    {.name = "all", .help = {{"Verify the value, certificates, and timestamp of all the signature data.", "全署名データの値と証明書とタイムスタンプを検証"}}},
    {.name = "getpdf", .syntax = " [ver]", .help = {{"Output the PDF file of the specified signature version number.", "指定署名バージョン番号のバージョンPDFファイルを出力"}}},
    {.name = "get-signdata", .syntax = " [ver]", .help = {{"Output PKCS#7 or other format signature data.", "PKCS#7等の署名データの出力"}}},
    {.name = "get-signcert", .syntax = " [ver]", .help = {{"Output signing certificate binary data (X.509).", "署名証明書(X.509形式)の出力"}}},
    {.name = "get-tstoken", .syntax = " [ver] ", .help = {{"Output TimeStampToken (RFC3161) file.", "タイムスタンプトークン(RFC3161形式)の出力"}}},
    {.name = "get-timecert", .syntax = " [ver]", .help = {{"Output timestamp certificate (X.509) file.", "タイムスタンプ署名証明書(X.509形式)の出力"}}},
    {.name = "clear", .syntax = " [ver]", .help = {{"Cancel the signature of the specified signature version number.  (Not deleted.)", "指定署名バージョン番号の署名を無効化 (削除では無い)"}}},
    {.name = "certnames", .help = {{"Display information on the specified certificate.", "指定証明書の情報表示"}, {"* Specify input file with X.509 certificate by -in argument exceptionally.", "※ 例外的に-in引数でX.509証明書入力ファイルを指定"}}},
};

constexpr Option verifyFiles[] = {
    {.name = "in", .syntax = " <file>", .help = {{"Specify PDF file to input. (If nothing is specified, std::cin is used)", "入力PDFファイル指定 (未指定時は標準入力 std::cin を利用)"}}},
    {.name = "out", .syntax = " <file>", .help = {{"Specify file to output. (If nothing is specified, std::cout is used.)", "出力ファイル指定 (未指定時は標準出力 std::cout を利用)"}}},
};

constexpr Option keyOptions[] = {
    {.name = "passwd", .syntax = " <passwrod>", .help = {{"Specify the password to open the encrypted PDF file.", "暗号化PDFファイルを開くパスワードを指定"}}, .operations = " target embed add-ts verify "},
    {.name = "mycert", .syntax = " <ciname>", .help = {{"Specify certificates with the private key to open the encrypted PDF file.", "暗号化PDFファイルを開く秘密鍵を持つ証明書を指定"}, {"ciname=Appearance/Certificate setup name", "ciname=外観/証明書設定名"}}},
};

constexpr Option checkOptions[] = {
    {.name = "vrfy-flag", .help = {{"Specify the flag of certificate verification when verifying the signature data.", "署名データ検証時の証明書検証フラグ指定"}}, .choices = certificateChecks, .takesSeveral = true, .isStrict = true},
};

constexpr Option numberNotes[] = {
    {.name = "[num]", .help = {{"Signature field number including unsigned. Number starts from 1. Numher is set to 1 if omitted.", "署名フィールド番号、未署名も含む、1から始まり省略時は1となる"}}},
    {.name = "[ver]", .help = {{"Signature version number including only signed. Number starts from 1. Number is set to 1 if omitted.", "署名バージョン番号、署名済みのみ、1から始まり省略時は1となる"}}},
};

constexpr Option clientOperations[] = {
    {.name = "req-parse", .syntax = " <sidfile>", .help = {{"Parse client requested XML and get the information.", "クライアント要求XMLの解析と情報の取得"}, {"(sidfile=specify the output file for session ID)", "(sidfile=セッションID出力ファイルの指定)"}, {"* Specify output file with X.509 certificate/signature data by -out argument exceptionally.", "※ 例外的に-out引数でX.509証明書/署名データ出力ファイルを指定"}, {"* ERRORLEVEL exceptionally returns the requested type and the 255 error returns.", "※ 例外的にERRORLEVELは要求種別を返しエラーは255を返す"}}},
    {.name = "res-cert", .syntax = " <hashfile>", .help = {{"Generate XML response for client certificate and others.", "クライアント証明書応答XMLの生成"}, {"(hashfile=Specify input file for hush for sigunature)", "(hashfile=署名対象ハッシュ入力ファイルの指定)"}}},
    {.name = "res-sign", .syntax = " [redirect-url]", .help = {{"Generate XML response for client signature data and others.", "クライアント署名データ他の応答XMLの生成"}, {"(redirect-url=Specify the URL displayed after processing is complete.)", "(redirect-url=処理完了後に表示するURLの指定)"}}},
    {.name = "res-errnum", .syntax = " <num>", .help = {{"Generate XML response for client error from error numbers.", "クライアントエラー応答XMLのエラー番号からの生成"}}},
    {.name = "res-errmsg", .syntax = " <msg>", .help = {{"Generate XML response for client error from error messages.", "クライアントエラー応答XMLのエラーメッセージからの生成"}}},
};

constexpr Option clientFiles[] = {
    {.name = "in", .syntax = " <file>", .help = {{"Specify XML file to input. (If nothing is specified, std::cin is used)", "入力XMLファイル指定 (未指定時は標準入力 std::cin を利用)"}}},
    {.name = "out", .syntax = " <file>", .help = {{"Specify XML file to output. (If nothing is specified, std::cout is used)", "出力XML等ファイル指定 (未指定時は標準出力 std::cout を利用)"}}},
};

constexpr Option clientOptions[] = {
    {.name = "time-file", .syntax = " <timefile>", .help = {{"Specify output file for setting the signature date for -req-parse.", "-req-parse用の署名日時指定出力ファイルの指定"}}},
};

// clang-format on

constexpr Text inBoth(std::string_view text) {
    return {text, text};
}

constexpr std::string_view signSyntax = "-sign -subcommand [-iooptions] [-options]";
constexpr Section signOverview = {inBoth(""), 16, false, subCommandOverview, true};

constexpr Section titled(Text title, std::span<const Option> options) {
    return {title, 16, true, options};
}

}  // namespace

namespace screens {

constexpr Screen program = {"-command [-options]",
                            {{inBoth(""), 13, false, commandOverview, true},
                             {inBoth("\n  command:\n"), 12, false, commands},
                             {inBoth("  options:\n"), 12, false, commonOptions}}};
constexpr Screen namedSettings = {"-subcommand",
                                  {{inBoth(""), 16, false, std::span(subCommandOverview).first(1), true},
                                   {inBoth("\n  subcommand:\n"), 19, false, namedSettingOperations}}};
constexpr Screen verifySettings = {"-vinfo -subcommand",
                                   {{inBoth(""), 16, false, std::span(subCommandOverview).first(1), true},
                                    {inBoth("\n  subcommand:\n"), 12, false, verifySettingOperations}}};
constexpr Screen sign = {signSyntax,
                         {signOverview,
                          {inBoth("\n  subcommand:\n"), 19, true, signOperations},
                          titled(inBoth("\n  iooptions:\n"), signFiles),
                          titled(inBoth("\n  options:\n"), signOptions)}};
constexpr Screen basics = {
    signSyntax,
    {signOverview,
     titled({"\n  Basic signature settings options:\n", "\n  署名基本設定 options:\n"}, basicOptions)}};
constexpr Screen appearance = {signSyntax,
                               {signOverview, titled({"\n  Appearance/Certificate settings options:\n",
                                                      "\n  外観/証明書設定 options:\n"},
                                                     appearanceOptions)}};
constexpr Screen protection = {
    signSyntax,
    {signOverview,
     titled({"\n  Security/Output settings options:\n", "\n  セキュリティ/出力設定 options:\n"},
            protectionOptions),
     {inBoth("\n  note:\n"), 16, false, permissionNote, true}}};
constexpr Screen checks = {
    signSyntax,
    {signOverview, titled({"\n  Verify settings options:\n", "\n  検証設定 options:\n"}, signerOptions)}};
constexpr Screen verify = {"-verify -subcommand [-iooptions] [-options]",
                           {signOverview,
                            {inBoth("\n  subcommand:\n"), 21, false, verifyOperations},
                            titled(inBoth("\n  iooptions:\n"), verifyFiles),
                            {inBoth("\n  options:\n"), 25, false, keyOptions},
                            titled(inBoth(""), checkOptions),
                            {inBoth("  note:\n"), 10, false, numberNotes, true}}};
constexpr Screen client = {"-client -subcommand [-iooptions] [-options]",
                           {{inBoth(""), 16, false, std::span(subCommandOverview).first(1), true},
                            {inBoth(""), 16, false, std::span(subCommandOverview).last(1), true},
                            titled(inBoth("\n  subcommand:\n"), clientOperations),
                            titled(inBoth("\n  iooptions:\n"), clientFiles),
                            titled(inBoth("\n  options:\n"), clientOptions)}};

}  // namespace screens

std::vector<Option> allOptions() {
    std::vector<Option> options;
    for (const Screen* screen :
         {&screens::program, &screens::namedSettings, &screens::protection, &screens::basics,
          &screens::appearance, &screens::checks, &screens::sign, &screens::verify, &screens::client}) {
        for (const Section& section : screen->sections) {
            if (!section.isOverview) {
                options.insert(options.end(), section.options.begin(), section.options.end());
            }
        }
    }
    return options;
}

}  // namespace quillmark::cmd
