#pragma once

#include <istream>
#include <optional>
#include <ostream>
#include <string>

#include "apps/cmd/commandLine.h"
#include "apps/cmd/reporter.h"
#include "apps/cmd/run.h"

namespace quillmark::cmd {

// What a command works with. It gives -1 after a printed error or usage, another negative WynErrCode that
// the module holds the message of, or what its exit code is made of.
struct Task {
    const PdfDigSigSub::WynModule& module;
    const CommandLine& options;
    Reporter& reporter;
    std::istream& input;
    std::ostream& output;
    Terminals terminals = {};  // in place of a file
};

enum class SettingKind { sign, certificate, output, verify };

// Runs before any document is touched.
int settingsCommand(PdfDigSigSub::WynModule& module, SettingKind kind, const CommandLine& options,
                    Reporter& reporter);
int signCommand(const Task& task);
int verifyCommand(const Task& task);
int clientCommand(const Task& task);

// Nobody types a document, or reads it on a screen: whoever would have to has forgotten its name. Gives -1
// after a printed error, otherwise 0.
int checkTerminals(const Task& task, bool writesFile);

// A code that the program itself found, with the module's message for it.
int moduleError(const PdfDigSigSub::WynModule& module, int code);

// What opens a protected input: the password of -passwd, and a certificate of the user's store by the setting
// that -mycert names.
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
