#include "apps/cmd/reporter.h"

#include <algorithm>

#include "apps/cmd/librarySentences.h"
#include "apps/cmd/messages.h"
#include "signmodule/api/WynModuleImpl.h"

namespace quillmark::cmd {

namespace {

constexpr PdfDigSigSub::Text unknownArgument = {"Unknown argument", "未サポート引数"};
constexpr PdfDigSigSub::Text repeatedArgument = {"Only the first value counts", "最初の指定のみ有効です"};
constexpr PdfDigSigSub::Text unknownArgumentOption = {"Unknown argument option", "未サポート引数オプション"};

struct Advice {
    PdfDigSigSub::Topic topic;
    PdfDigSigSub::Text text;
};
constexpr Advice advices[] = {
    {PdfDigSigSub::Topic::DOCUMENT_KEY,
     {" \"WynCmd -verify\", -target, -embed and -add-ts take it by -mycert, signing by -finger-print with "
      "-encrypt-type certs.",
      "-verify、-target、-embed、-add-ts では -mycert で、署名では -finger-print と -encrypt-type certs で"
      "指定してください。"}},
    {PdfDigSigSub::Topic::CLOSED_SETTINGS,
     {" The option -set can name another file. With -encrypt-type, no settings are needed.",
      "別のファイルは -set で指定できます。-encrypt-type を指定すれば設定は不要です。"}},
    {PdfDigSigSub::Topic::MISSING_AUTHORITY,
     {" -add-flag chain puts it in.", "-add-flag chain で追加できます。"}},
};

// What users of this program can do about the last operation's failure or loss. It goes behind the module's
// sentence; mostly it is empty.
std::string adviceAfter(const PdfDigSigSub::WynModuleImpl& module) {
    const auto* const found = std::ranges::find(advices, module.getTopic(), &Advice::topic);
    return found == std::end(advices) ? std::string() : textFor(found->text);
}

}  // namespace

// Flushes the reports first, so that the order is right when both streams end at one terminal.
void Reporter::printError(std::string_view line) {
    output_.flush();
    error_ << line << '\n';
    error_.flush();
}

int Reporter::printToolError(const ToolError& error, std::string_view option) {
    (error.isAnswer ? hasAnsweredNo_ : hasFailed_) = true;
    printError("WynCmd Error(" + std::to_string(error.code) + ") : " + textFor(error.text) +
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
    const auto& impl = *PdfDigSigSub::WynModuleImpl::getWynModuleImplPtr(module);
    const std::string reason = knownReason.empty() ? impl.getErrorReason() + adviceAfter(impl) : knownReason;
    if (!reason.empty()) {
        printReason(reason);
    }
    return 1;
}

void Reporter::printReason(std::string_view reason) {
    printError("Reason : " + inUserLanguage(std::string(reason)));
}

void Reporter::printReason(const PdfDigSigSub::Text& reason) {
    printReason(textFor(reason));
}

void Reporter::warnUnknownOption(std::string_view name) {
    hasUnknownOption_ = true;
    printError("Warning : " + textFor(unknownArgument) + " = -" + std::string(name));
}

// Prints only the option's name: its values may be passwords.
void Reporter::warnRepeatedOption(std::string_view name) {
    printError("Warning : " + textFor(repeatedArgument) + " = -" + std::string(name));
}

void Reporter::warnUnusedOption(std::string_view name) {
    printError("Warning : " + textFor(optionNotTaken.text) + " = -" + std::string(name));
}

void Reporter::warnOfResult(std::string_view text) {
    if (!text.empty()) {
        printError("Warning : " + inUserLanguage(std::string(text)));
    }
}

void Reporter::warnOfResult(const PdfDigSigSub::WynModule& module) {
    const auto& impl = *PdfDigSigSub::WynModuleImpl::getWynModuleImplPtr(module);
    warnOfResult(impl.getWarning() + adviceAfter(impl));
}

void Reporter::warn(const PdfDigSigSub::Text& text) {
    warnOfResult(textFor(text));
}

void Reporter::warnUnknownValue(std::string_view name, std::string_view value) {
    printError("Warning : " + textFor(unknownArgumentOption) + " = -" + std::string(name) + " " +
               std::string(value));
}

void Reporter::printUsage(std::string_view screen) {
    output_ << "WynCmd : " << moduleNameText_ << "\n         " << noticeText() << "\n\n" << screen;
}

}  // namespace quillmark::cmd
