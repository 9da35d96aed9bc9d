#include "support/pdfBox.h"

#include <stdexcept>

#include "support/runTool.h"

std::string runPdfBox(std::vector<std::string> arguments) {
    arguments.insert(arguments.begin(), {"java", "-cp", PDFBOX_CLASS_PATH, CERTIFICATE_PROTECTION});
    const ToolResult result = runTool(arguments);
    if (result.exitCode != 0) {
        throw std::runtime_error("PDFBox: " + result.errors);
    }
    return result.output;
}
