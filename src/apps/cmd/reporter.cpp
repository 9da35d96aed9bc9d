#include "apps/cmd/reporter.h"

#include <algorithm>

#include "apps/cmd/messages.h"
#include "signmodule/api/WynModuleImpl.h"

namespace quillmark::cmd {

namespace {

struct ErrorMessage {
    int code;
    PdfDigSigSub::Text text;
};

// Scripts compare these texts: they stay as they are, misspellings included.
// clang-format off
constexpr ErrorMessage errorMessages[] = {
    {noDefaultSetting, {"There are no default settings.", "デフォルト設定がありません。"}},
    {noSettingName, {"Info name is not specified.", "情報名が指定されていません。"}},
    {wrongFieldOption, {"Argument specification of the signature field name option (-sf) is inaccurate.", "署名フィールド名オプション(-sf)の引数指定が不正です。"}},
    {noFieldToSign, {"Signature field name for the signature is not specified.", "署名対象の署名フィールド名が指定されていません。"}},
    {notSigned, {"It is a non-signed PDF file.", "未署名のPDFファイルです。"}},
    {inputDenied, {"No access rights to the input file.", "入力ファイルへのアクセス権がありません。"}},
    {inputMissing, {"Cannot find the input file.", "入力ファイルが見つかりません。"}},
    {inputNotOpened, {"Cannot open the input file.", "入力ファイルが開けません。"}},
    {outputDenied, {"No access rights to the output file.", "出力ファイルへのアクセス権がありません。"}},
    {outputNotOpened, {"Cannot open output file.", "出力ファイルが開けません。"}},
    {wrongValue, {"The value of an option is missing or unknown", "オプションの値が無いか不正です"}},
    {optionNotTaken, {"The operation does not take an option", "この操作では指定できないオプションです"}},
    {noPasswordType, {"Passwords protect a document only with -encrypt-type passwd", "パスワードの指定には -encrypt-type passwd が必要です"}},
    {noPassword, {"-encrypt-type passwd needs -user-passwd or -owner-passwd", "-encrypt-type passwd には -user-passwd か -owner-passwd が必要です"}},
    {noTimeStampType, {"A time stamp needs its type, such as -ts-type sha2", "タイムスタンプには種別の指定が必要です (例=-ts-type sha2)"}},
    {noCertificateType, {"Certificates protect a document only with -encrypt-type certs", "暗号化用の証明書の指定には -encrypt-type certs が必要です"}},
    {noPkcs12Path, {"-p12-file needs a password and the path of a file, since none is stored", "-p12-file にはパスワードとパスが必要です (保存されたパスがありません)"}},
    {severalSigners, {"Only one certificate can sign", "署名できる証明書は一つだけです"}},
};
// clang-format on
constexpr PdfDigSigSub::Text unknownError = {"Unknown error.", "未定義のエラーです。"};
constexpr PdfDigSigSub::Text unknownArgument = {"Unknown argument", "未サポート引数"};
constexpr PdfDigSigSub::Text unknownArgumentOption = {"Unknown argument option", "未サポート引数オプション"};

}  // namespace

// Reports before it are shown first, also when both streams end at one terminal.
void Reporter::printError(std::string_view line) {
    output_.flush();
    error_ << line << '\n';
    error_.flush();
}

int Reporter::printToolError(int code, std::string_view option) {
    if (code == 0) {
        return 0;
    }
    (code == noDefaultSetting || code == notSigned ? hasAnsweredNo_ : hasFailed_) = true;
    const auto* found = std::find_if(std::begin(errorMessages), std::end(errorMessages),
                                     [&](const ErrorMessage& row) { return row.code == code; });
    const PdfDigSigSub::Text& text = found == std::end(errorMessages) ? unknownError : found->text;
    printError("WynCmd Error(" + std::to_string(code) + ") : " + textFor(text) +
               (option.empty() ? "" : " = -" + std::string(option)));
    return -1;
}

int Reporter::printModuleError(const PdfDigSigSub::WynModule& module, int code,
                               const std::string& knownReason) {
    if (code >= -1) {
        return 0;
    }
    hasFailed_ = true;
    printError("Error(" + std::to_string(code) + ") : " + toNarrow(module.getErrorMessage()));
    const std::string reason =
        knownReason.empty() ? PdfDigSigSub::WynModuleImpl::getWynModuleImplPtr(module)->getErrorReason()
                            : knownReason;
    if (!reason.empty()) {
        printReason(reason);
    }
    return 1;
}

void Reporter::warnUnknownOption(std::string_view name) {
    hasUnknownOption_ = true;
    printError("Warning : " + textFor(unknownArgument) + " = -" + std::string(name));
}

void Reporter::warnOfResult(std::string_view text) {
    if (!text.empty()) {
        printError("Warning : " + std::string(text));
    }
}

void Reporter::warnUnknownValue(std::string_view name, std::string_view value) {
    printError("Warning : " + textFor(unknownArgumentOption) + " = -" + std::string(name) + " " +
               std::string(value));
}

void Reporter::printUsage(std::string_view screen) {
    output_ << "WynCmd : " << moduleNameText_ << "\n         " << noticeText() << "\n\n" << screen;
}

}  // namespace quillmark::cmd
