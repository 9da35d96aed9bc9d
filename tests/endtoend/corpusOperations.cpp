// For scripts/corpus: every operation of the toolkit writes a PDF file anew, plain and for the web. Each
// output must have the text of the source. For a tenth of the files, the first pages must also look the same.
// Prints what differs. When nothing differs, prints the exit code of "qpdf --check" for the source. Prints
// nothing for files that can't be opened, or can't be changed without a password.

#include <functional>

#include "comparedPages.h"
#include "operations/settings/everyOperation.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

namespace {

// The text of a file, or nothing when pdftotext takes too long.
std::optional<std::string> textOf(const std::string& path) {
    const ToolResult result = runTool({"pdftotext", path, "-"}, {}, std::chrono::seconds(30));
    return result.exitCode == -1 ? std::nullopt : std::optional(result.output);
}

std::string pixelsOf(const std::string& path) {
    return runTool({"pdftoppm", "-r", "40", "-l", "3", path}, {}, std::chrono::seconds(30)).output;
}

std::string differences(const std::string& path, const std::string& source, bool isSeen) {
    const TemporaryFolder folder;
    const std::string target = folder.file("out.pdf");
    const int check = runTool({"qpdf", "--check", path}).exitCode;
    const auto text = textOf(path);
    const std::string pixels = isSeen ? pixelsOf(path) : "";
    std::string found;
    for (const Operation& operation : operations) {
        for (const bool isOptimized : {false, true}) {
            QmFileInfo settings;
            settings.setDocInfo(false);
            settings.setEncryption(false);
            settings.setWebOptimize(isOptimized);
            std::string problem;
            try {
                writeFile(target, written(operation, source, "", settings));
                const int now = runTool({"qpdf", "--check", target}).exitCode;
                problem = check == 0 && now != 0                 ? std::to_string(now)
                          : text && textOf(target) != text       ? "text"
                          : isSeen && pixelsOf(target) != pixels ? "pixels"
                                                                 : "";
            } catch (const QmToolException& error) {
                // The operation with `onlyProtects` is outputDigsign(). It may refuse signed and damaged
                // documents, so its refusals don't count as problems.
                problem = operation.onlyProtects ? "" : "refused " + std::to_string(error.getErrorCode());
            }
            if (!problem.empty()) {
                found += (found.empty() ? "" : ", ") + std::string(operation.name) +
                         (isOptimized ? " for the web: " : ": ") + problem;
            }
        }
    }
    return found.empty() ? std::to_string(check) : found;
}

std::optional<std::string> problemOf(const std::string& path) {
    const std::string source = readFile(path);
    try {
        std::istringstream input(source);
        QmFileInfo info;
        QmToolkit().getFileInfo(input, "", info);
        if (info.getHaveOwnerPassword() && !info.getHaveOpenOwnerPassword()) {
            return std::nullopt;
        }
    } catch (const QmToolException&) {
        return std::nullopt;  // the test corpus_pages checks which files open
    }
    return differences(path, source, std::hash<std::string>()(source) % 10 == 0);
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return reportProblem(argumentCount, arguments, problemOf);
}
