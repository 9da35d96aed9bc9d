/*
 * Encrypts PDF files with qpdf and asks qpdf how it sees a file. Both functions write the bytes to
 * a temporary folder first, because qpdf works on named files. A run that fails for an unexpected
 * reason becomes an exception with qpdf's messages.
 */
#include "support/protectedPdf.h"

#include <sstream>
#include <stdexcept>

#include "support/runTool.h"
#include "support/temporaryFolder.h"

std::string protectPdf(const std::string& file, const std::string& userPassword,
                       const std::string& ownerPassword, const std::vector<std::string>& options) {
    const TemporaryFolder folder;
    writeFile(folder.file("plain.pdf"), file);
    std::vector<std::string> command = {"qpdf", "--allow-weak-crypto", "--encrypt", userPassword,
                                        ownerPassword};
    command.insert(command.end(), options.begin(), options.end());
    // "--" ends the encryption options; without it qpdf would take the file names for more of
    // them.
    command.insert(command.end(), {"--", folder.file("plain.pdf"), folder.file("protected.pdf")});
    if (const ToolResult result = runTool(command); result.exitCode != 0) {
        throw std::runtime_error(result.errors);
    }
    return readFile(folder.file("protected.pdf"));
}

std::string protectionOf(const std::string& file, const std::string& password) {
    const TemporaryFolder folder;
    writeFile(folder.file("file.pdf"), file);
    const ToolResult result =
        runTool({"qpdf", "--password=" + password, "--show-encryption", folder.file("file.pdf")});
    // Has to come before the check of the exit code, because a wrong password is an expected
    // answer and not a failure.
    if (result.output.starts_with("Incorrect password") ||
        result.errors.find("invalid password") != std::string::npos) {
        return "closed";
    }
    if (result.exitCode != 0) {
        throw std::runtime_error(result.errors);
    }
    if (result.output.starts_with("File is not encrypted")) {
        return "plain";
    }
    std::string seen;
    std::istringstream lines(result.output);
    for (std::string line; std::getline(lines, line);) {
        if (line.starts_with("R = ")) {
            // Skips the four characters of "R = ", so "R = 3" becomes "R3" and "P = -4" becomes "
            // P-4".
            seen = "R" + line.substr(4);
        } else if (line.starts_with("P = ")) {
            seen += " P" + line.substr(4);
        } else if (line == "Supplied password is owner password") {
            // qpdf prints a line for each role that the password fills, so " owner" and " user"
            // can both be added.
            seen += " owner";
        } else if (line == "Supplied password is user password") {
            seen += " user";
        }
    }
    return seen;
}
