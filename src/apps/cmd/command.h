#pragma once

#include <istream>
#include <optional>
#include <ostream>
#include <string>

#include "apps/cmd/commandLine.h"
#include "apps/cmd/reporter.h"
#include "apps/cmd/run.h"

namespace quillmark::cmd {

// The data that a command works with. When a command returns -1, it has already printed an error or the
// usage. Any other negative result is a WynErrCode, and the module holds the message for it. For
// clientCommand(), a result of 0 or above is the exit code.
struct Task {
    const PdfDigSigSub::WynModule& module;
    const CommandLine& options;
    Reporter& reporter;
    std::istream& input;
    std::ostream& output;
    Terminals terminals = {};  // whether `input` is the keyboard, and `output` the screen
};

enum class SettingKind { sign, certificate, output, verify };

// Shows the user's settings, or chooses the default ones. No document is opened for this.
int settingsCommand(PdfDigSigSub::WynModule& module, SettingKind kind, const CommandLine& options,
                    Reporter& reporter);
int signCommand(const Task& task);
int verifyCommand(const Task& task);
int clientCommand(const Task& task);

// Refuses to read a document from the keyboard, because the user has then forgotten to name a file. When
// `writesFile` is true, also refuses to write a document to the screen. Returns -1 after it has printed an
// error, otherwise 0.
int checkTerminals(const Task& task, bool writesFile);

// Refuses an empty standard input, because the user has then forgotten to name a file, too. Call this only
// when the command is about to read its input. Returns -1 after it has printed an error, otherwise 0.
int checkInput(const Task& task);

// Makes the module hold the message for `code`, an error that the program itself has found. Returns `code`.
int moduleError(const PdfDigSigSub::WynModule& module, int code);

// The keys that open a protected input: the password of -passwd, and the certificate in the setting that
// -mycert names.
class InputKeys {
public:
    explicit InputKeys(const Task& task);  // warns when there is no such setting

    const char* password() const { return password_ ? password_->c_str() : nullptr; }
    const PdfDigSigSub::WynCertInfo* certificate() const { return certificate_ ? &*certificate_ : nullptr; }

private:
    std::optional<std::string> password_;
    std::optional<PdfDigSigSub::WynCertInfo> certificate_;
};

}  // namespace quillmark::cmd
