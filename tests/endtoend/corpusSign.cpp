// For scripts/corpus: signs the PDF file that the last argument names. Prints the exit code of "qpdf --check"
// when qpdf finds faults in the result. Prints the error code when the file can't be signed, and nothing when
// it can't be opened. Ends with SIGABRT when pdfsig gives an answer, but doesn't call the signature valid.
#include <cstdio>
#include <cstdlib>

#include "support/newSigner.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

namespace {

int qpdfCheck(const std::string& path) {
    return runTool({"qpdf", "--check", path}).exitCode;
}

}  // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount < 2) {
        std::fputs("usage: corpus_sign FILE\n", stderr);
        return 2;
    }
    const char* source = arguments[argumentCount - 1];
    const TemporaryFolder folder;
    const std::string target = folder.file("signed.pdf");
    QmToolkit toolkit;
    try {
        toolkit.inputDigsign(source, "");
    } catch (const QmToolException&) {
        return 0;  // another test checks which files can be opened
    }
    try {
        signAs(newSigner(KEY_RSA_2048), toolkit, target);
    } catch (const QmToolException& error) {
        std::printf("qpdf_check\trefused %d\n", error.getErrorCode());
        return 0;
    }
    if (const int verdict = qpdfCheck(target)) {
        std::printf("qpdf_check\t%d\n", verdict);
    }
    std::fflush(stdout);
    const ToolResult judge = runTool({"pdfsig", "-nocert", target}, {}, std::chrono::seconds(20));
    if (judge.exitCode == -1) {
        return 0;  // pdfsig never ends when fields refer to each other in a circle
    }
    const std::string& judged = judge.output;
    // Only one signature covers the whole file: ours, the last one.
    const std::size_t covering = judged.find("- Total document signed");
    if (covering == std::string::npos ||
        judged.substr(0, judged.find("Signature #", covering)).find("Signature is Valid", covering) ==
            std::string::npos) {
        std::fputs(judged.c_str(), stderr);
        std::abort();
    }
}
