#include "apps/cmd/reporter.h"

#include <algorithm>
#include <charconv>

#include "apps/cmd/messages.h"
#include "signmodule/api/WynModuleImpl.h"

namespace quillmark::cmd {

namespace {

struct ErrorMessage {
    int code;
    int message;
};

constexpr ErrorMessage errorMessages[] = {
    {noDefaultSetting, 132},
    {noSettingName, 133},
    {-897, 134},
    {wrongFieldOption, 152},
    {noFieldToSign, 135},
    {notSigned, 136},
    {-893, 137},
    {-892, 138},
    {inputDenied, 140},
    {inputMissing, 141},
    {inputNotOpened, 142},
    {outputDenied, 143},
    {outputNotOpened, 144},
    {wrongValue, 200},
    {optionNotTaken, 201},
    {noPasswordType, 202},
    {noPassword, 203},
    {noTimeStampType, 204},
    {noCertificateType, 205},
    {noPkcs12Path, 206},
};
constexpr int unknownError = 139;
constexpr int unknownArgument = 153;
constexpr int unknownArgumentOption = 154;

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
    const int message = found == std::end(errorMessages) ? unknownError : found->message;
    printError("WynCmd Error(" + std::to_string(code) + ") : " + loadMessage(message) +
               (option.empty() ? "" : " = -" + std::string(option)));
    return -1;
}

int Reporter::printModuleError(const PdfDigSigSub::WynModule& module, int code) {
    if (code >= -1) {
        return 0;
    }
    hasFailed_ = true;
    printError("Error(" + std::to_string(code) + ") : " + toNarrow(module.getErrorMessage()));
    const std::string reason = PdfDigSigSub::WynModuleImpl::getWynModuleImplPtr(module)->getErrorReason();
    if (!reason.empty()) {
        printReason(reason);
    }
    return 1;
}

void Reporter::warnUnknownOption(std::string_view name) {
    hasUnknownOption_ = true;
    printError("Warning : " + loadMessage(unknownArgument) + " = -" + std::string(name));
}

void Reporter::warnOfResult(std::string_view text) {
    if (!text.empty()) {
        printError("Warning : " + std::string(text));
    }
}

void Reporter::warnUnknownValue(std::string_view name, std::string_view value) {
    printError("Warning : " + loadMessage(unknownArgumentOption) + " = -" + std::string(name) + " " +
               std::string(value));
}

void Reporter::printUsage(std::string_view screen) {
    output_ << "WynCmd : " << moduleNameText_ << "\n         " << noticeText() << "\n\n";
    while (!screen.empty()) {
        const std::size_t brace = std::min(screen.find('{'), screen.size());
        output_ << screen.substr(0, brace);
        screen.remove_prefix(brace);
        if (!screen.empty()) {
            int message = 0;
            const char* end = screen.data() + screen.size();
            const char* closing = std::from_chars(screen.data() + 1, end, message).ptr;
            output_ << loadMessage(message);
            screen.remove_prefix(static_cast<std::size_t>(closing + 1 - screen.data()));
        }
    }
}

}  // namespace quillmark::cmd
