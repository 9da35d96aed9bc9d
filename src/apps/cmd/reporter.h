#pragma once

#include <ostream>
#include <string>
#include <string_view>

#include "signmodule/api/WynModule.h"

namespace quillmark::cmd {

// The program's own errors. A function that finds one prints it and returns -1, which is passed up unchanged.
enum ToolError : int {
    noDefaultSetting = -899,
    noSettingName = -898,
    wrongFieldOption = -896,
    noFieldToSign = -895,
    notSigned = -894,
    inputDenied = -891,
    inputMissing = -890,
    inputNotOpened = -889,
    outputDenied = -888,
    outputNotOpened = -887,
    unexpectedFailure = -886,
    wrongValue = -885,
    optionNotTaken = -884,
    noPasswordType = -883,
    noPassword = -882,
    noTimeStampType = -881,
    noCertificateType = -880,
    noPkcs12Path = -879,
    severalSigners = -878,
};

// Everything that one run prints: reports and usages to the output, errors and warnings to the error stream.
// It remembers what the exit code depends on.
class Reporter {
public:
    Reporter(std::ostream& output, std::ostream& error) : output_(output), error_(error) {}

    std::ostream& output() { return output_; }

    // Gives -1, or 0 for code 0. `option`, unless empty, is shown behind the message.
    int printToolError(int code, std::string_view option = {});
    // The module's message of its last operation, and the reason if there is more to say: the module's,
    // unless a better one is known. Gives 1, or 0 and prints nothing for results of 0 and above and for -1.
    int printModuleError(const PdfDigSigSub::WynModule& module, int code,
                         const std::string& knownReason = {});
    void printReason(std::string_view reason) { printError("Reason : " + std::string(reason)); }
    void warnUnknownOption(std::string_view name);
    void warnOfResult(std::string_view text);  // nothing for an empty one
    void warnUnknownValue(std::string_view name, std::string_view value);

    void setModuleNameText(std::string_view text) { moduleNameText_ = text; }
    const std::string& moduleNameText() const { return moduleNameText_; }
    static std::string_view noticeText() { return "Signs and verifies PDF documents."; }
    // The program's name, then the screen.
    void printUsage(std::string_view screen);

    bool hasFailed() const { return hasFailed_; }          // an error line went out
    bool hasAnsweredNo() const { return hasAnsweredNo_; }  // the same, but it is what was asked for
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
