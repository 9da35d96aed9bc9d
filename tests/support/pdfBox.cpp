/*
 * Passes arguments to Java programs that work with PDFBox, hands back what they print, and turns a
 * failed run into an exception.
 */
#include "support/pdfBox.h"

#include <stdexcept>

#include "support/runTool.h"

namespace {

std::string runJava(const char* program, std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), {"java", "-cp", PDFBOX_CLASS_PATH, program});
    const ToolResult result = runTool(arguments);
    // This also covers Java not starting or running out of time, because runTool() reports -1
    // then.
    if (result.exitCode != 0) {
        throw std::runtime_error("PDFBox: " + result.errors);
    }
    return result.output;
}

}  // namespace

std::string runPdfBox(std::vector<std::string> arguments) {
    return runJava(CERTIFICATE_PROTECTION, std::move(arguments));
}

std::string archiveFaults(std::vector<std::string> paths) {
    return runJava(ARCHIVE_CHECK, std::move(paths));
}
