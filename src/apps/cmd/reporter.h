#pragma once

#include <ostream>
#include <string>
#include <string_view>

#include "signmodule/api/WynModule.h"
#include "signmodule/records/choices.h"

namespace quillmark::cmd {

// The program's own errors. When a command has printed such an error, its result is -1. Don't change the
// texts, not even misspellings: scripts compare them.
struct ToolError {
    int code;
    PdfDigSigSub::Text text;
    bool isAnswer = false;  // no failure, but the answer to the user's question
};
// clang-format off
inline constexpr ToolError noDefaultSetting = {-899, {"There are no default settings.", "デフォルト設定がありません。"}, true};
inline constexpr ToolError noSettingName = {-898, {"Info name is not specified.", "情報名が指定されていません。"}};
inline constexpr ToolError wrongFieldOption = {-896, {"Argument specification of the signature field name option (-sf) is inaccurate.", "署名フィールド名オプション(-sf)の引数指定が不正です。"}};
inline constexpr ToolError noFieldToSign = {-895, {"Signature field name for the signature is not specified.", "署名対象の署名フィールド名が指定されていません。"}};
inline constexpr ToolError notSigned = {-894, {"It is a non-signed PDF file.", "未署名のPDFファイルです。"}, true};
inline constexpr ToolError inputDenied = {-891, {"No access rights to the input file.", "入力ファイルへのアクセス権がありません。"}};
inline constexpr ToolError inputMissing = {-890, {"Cannot find the input file.", "入力ファイルが見つかりません。"}};
inline constexpr ToolError inputNotOpened = {-889, {"Cannot open the input file.", "入力ファイルが開けません。"}};
inline constexpr ToolError outputDenied = {-888, {"No access rights to the output file.", "出力ファイルへのアクセス権がありません。"}};
inline constexpr ToolError outputNotOpened = {-887, {"Cannot open output file.", "出力ファイルが開けません。"}};
inline constexpr ToolError unexpectedFailure = {-886, {"Unknown error.", "未定義のエラーです。"}};
inline constexpr ToolError wrongValue = {-885, {"The value of an option is missing or unknown", "オプションの値が無いか不正です"}};
inline constexpr ToolError optionNotTaken = {-884, {"The operation does not take an option", "この操作では指定できないオプションです"}};
inline constexpr ToolError noPasswordType = {-883, {"Passwords protect a document only with -encrypt-type passwd", "パスワードの指定には -encrypt-type passwd が必要です"}};
inline constexpr ToolError noPassword = {-882, {"-encrypt-type passwd needs -user-passwd or -owner-passwd", "-encrypt-type passwd には -user-passwd か -owner-passwd が必要です"}};
inline constexpr ToolError noTimeStampType = {-881, {"A time stamp needs its type, such as -ts-type sha2", "タイムスタンプには種別の指定が必要です (例=-ts-type sha2)"}};
inline constexpr ToolError noCertificateType = {-880, {"Certificates protect a document only with -encrypt-type certs", "暗号化用の証明書の指定には -encrypt-type certs が必要です"}};
inline constexpr ToolError noPkcs12Path = {-879, {"-p12-file needs a password and the path of a file, since none is stored", "-p12-file にはパスワードとパスが必要です (保存されたパスがありません)"}};
inline constexpr ToolError severalSigners = {-878, {"Only one certificate can sign", "署名できる証明書は一つだけです"}};
inline constexpr ToolError noInputName = {-877, {"Name the document with -in", "文書を -in で指定してください"}};
inline constexpr ToolError noOutputName = {-876, {"Name the document with -in, and the result with -out", "文書を -in で、出力先を -out で指定してください"}};
inline constexpr ToolError wrongSpelling = {-875, {"An option has one short dash in front, \"passwd\" for \"password\", and no \"=\" behind it. A password that looks like an option has to be in the settings", "オプションの先頭は半角の「-」1つです。「password」は「passwd」と書き、後ろに「=」は付けません。オプションに見えるパスワードは設定に保存してください"}};
inline constexpr ToolError untypeablePassword = {-874, {"A password has a line end or another character that nobody can type", "パスワードに改行など入力できない文字があります"}};
// clang-format on

// All texts of one run go through this class: reports and usages to the output, errors and warnings to the
// error stream. The class remembers what the exit code depends on.
class Reporter {
public:
    Reporter(std::ostream& output, std::ostream& error) : output_(output), error_(error) {}

    std::ostream& output() { return output_; }

    // Returns -1. `option`, unless empty, is shown behind the message.
    int printToolError(const ToolError& error, std::string_view option = {});
    // Prints the module's message for its last operation, and then the reason, if there is one. The reason is
    // `knownReason`, or the module's own reason when `knownReason` is empty. Returns 1. When `code` is -1 or
    // above, prints nothing and returns 0.
    int printModuleError(const PdfDigSigSub::WynModule& module, int code,
                         const std::string& knownReason = {});
    void printReason(std::string_view reason);
    void printReason(const PdfDigSigSub::Text& reason);
    void warnUnknownOption(std::string_view name);
    void warnRepeatedOption(std::string_view name);
    void warnUnusedOption(std::string_view name);
    void warnOfResult(std::string_view text);  // prints nothing for an empty text
    // Prints the module's warning about its last operation, if there is one.
    void warnOfResult(const PdfDigSigSub::WynModule& module);
    void warn(const PdfDigSigSub::Text& text);
    void warnUnknownValue(std::string_view name, std::string_view value);

    void setModuleNameText(std::string_view text) { moduleNameText_ = text; }
    const std::string& moduleNameText() const { return moduleNameText_; }
    static std::string_view noticeText() { return "Signs and verifies PDF documents."; }
    // Prints the program's name and purpose, and then the usage text in `screen`.
    void printUsage(std::string_view screen);

    bool hasFailed() const { return hasFailed_; }          // a failure was printed
    bool hasAnsweredNo() const { return hasAnsweredNo_; }  // see ToolError::isAnswer
    bool hasUnknownOption() const { return hasUnknownOption_; }

private:
    void printError(std::string_view line);

    std::ostream& output_;
    std::ostream& error_;
    std::string moduleNameText_;
    bool hasFailed_ = false;
    bool hasAnsweredNo_ = false;
    bool hasUnknownOption_ = false;
};

}  // namespace quillmark::cmd
