#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "apps/cmd/commandLine.h"
#include "apps/cmd/reporter.h"

// The settings for a signature. They are loaded from the user's settings, and options of the command line
// then replace single values for this run.
namespace quillmark::cmd {

struct SignSettings {
    PdfDigSigSub::WynSignInfo sign;
    PdfDigSigSub::WynCertInfo certificate;
    PdfDigSigSub::WynOutputInfo output;
    unsigned int flags = 0;  // WynVerifyFlags for checking the signer's certificate
};

// Loads the settings named by -si, -ci and -oi, or the user's default ones. Returns -1 after it has printed
// an error, otherwise 0.
int loadSignSettings(const PdfDigSigSub::WynModule& module, const CommandLine& options,
                     SignSettings& settings, Reporter& reporter);

// Whether the user wants to take away the password that opens the document.
bool removesUserPassword(const CommandLine& options);

// Refuses an option that was spelled as other programs do. Returns -1 after it has printed an error,
// otherwise 0. checkRequests() calls this function.
int checkSpelling(const CommandLine& options, Reporter& reporter);

// checkRequests() and checkSettings() look for wishes of the user that the operation would leave out, such as
// protection or a time stamp. They return -1 after they have printed an error, otherwise 0. checkRequests()
// looks at the command line alone, and refuses texts that aren't valid in the user's encoding.
// checkSettings() looks at the settings after all options have been applied. `operation` is the sub-command
// of -sign that will run. For other commands it is "client", "certnames" or "verify".
int checkRequests(const CommandLine& options, std::string_view operation, Reporter& reporter);
int checkSettings(const SignSettings& settings, const CommandLine& options, std::string_view operation,
                  Reporter& reporter);

// Checks that -p12-file and -finger-print together name at most one signer. When -ci has no value, they must
// name one. When `areRecipientsNamed` is true, -finger-print also names the people who may open the document,
// so only -p12-file counts. Returns -1 after it has printed an error, otherwise 0.
int checkSigner(const CommandLine& options, bool areRecipientsNamed, Reporter& reporter);

void applySignOptions(PdfDigSigSub::WynSignInfo& info, const CommandLine& options, Reporter& reporter);
// Returns the fields that -sf describes. Without -sf, returns the field that `info` describes, if it has a
// name. Returns no fields when an -sf has the wrong number of words, or a word in place of a number.
std::vector<PdfDigSigSub::WynSigField> buildSigFields(const PdfDigSigSub::WynSignInfo& info,
                                                      const CommandLine& options);
// The next three functions return -1 after they have printed an error, otherwise 0. takeCertificate() reads
// the certificate from the file of -x509-file.
int takeCertificate(PdfDigSigSub::WynCertDefine& certificate, const CommandLine& options, Reporter& reporter);
int applyCertOptions(PdfDigSigSub::WynCertInfo& info, const CommandLine& options, Reporter& reporter);
int applyOutputOptions(PdfDigSigSub::WynOutputInfo& info, const CommandLine& options, Reporter& reporter);
void applySignFlag(unsigned int& flags, const CommandLine& options, Reporter& reporter);

}  // namespace quillmark::cmd
