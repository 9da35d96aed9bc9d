#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "apps/cmd/commandLine.h"
#include "apps/cmd/reporter.h"

// What a signature is made with: settings of the user, in which options of the command line replace single
// values for this run.
namespace quillmark::cmd {

struct SignSettings {
    PdfDigSigSub::WynSignInfo sign;
    PdfDigSigSub::WynCertInfo certificate;
    PdfDigSigSub::WynOutputInfo output;
    unsigned int flags = 0;  // WynVerifyFlags for the signer
};

// Those named by -si, -ci and -oi, or the user's default ones. Gives -1 after a printed error, otherwise 0.
int loadSignSettings(const PdfDigSigSub::WynModule& module, const CommandLine& options,
                     SignSettings& settings, Reporter& reporter);

// Whatever a user asks for is done or refused, never left out in silence: above all protection and time
// stamps. Both print an error and give -1, or 0. The first looks at the command line alone; `operation` is
// the sub-command that will run. The second looks at the settings with all options applied.
int checkRequests(const CommandLine& options, std::string_view operation, Reporter& reporter);
int checkSettings(const SignSettings& settings, const CommandLine& options, std::string_view operation,
                  Reporter& reporter);

// Whoever is named signs, or nobody does: two of them, or an empty one in place of a setting's, are errors.
int checkSigner(const CommandLine& options, bool areRecipientsNamed, Reporter& reporter);

void applySignOptions(PdfDigSigSub::WynSignInfo& info, const CommandLine& options, Reporter& reporter);
// The fields of -sf, or that of the setting. Empty when there is none or when an -sf has the wrong number of
// words, or a word in place of a number.
std::vector<PdfDigSigSub::WynSigField> buildSigFields(const PdfDigSigSub::WynSignInfo& info,
                                                      const CommandLine& options);
// These give -1 after a printed error, otherwise 0. The first takes the file of -x509-file.
int takeCertificate(PdfDigSigSub::WynCertDefine& certificate, const CommandLine& options, Reporter& reporter);
int applyCertOptions(PdfDigSigSub::WynCertInfo& info, const CommandLine& options, Reporter& reporter);
int applyOutputOptions(PdfDigSigSub::WynOutputInfo& info, const CommandLine& options, Reporter& reporter);
void applySignFlag(unsigned int& flags, const CommandLine& options, Reporter& reporter);

}  // namespace quillmark::cmd
