// For scripts/corpus: stamps a small green square into the middle of a file's first page. The rest of the
// page must look as before, and its text must stay the same. Prints 0 when all is as expected, otherwise what
// is wrong. Prints nothing for encrypted and faulty files, which are left out.

#include <fstream>
#include <optional>
#include <string>

#include "comparedPages.h"
#include "editing/watermark/waterMark.h"
#include "pdfbase/document/document.h"
#include "support/temporaryFolder.h"

namespace {

std::string textOf(const std::string& path) {
    return runTool({"pdftotext", "-l", "1", path, "-"}, {}, std::chrono::seconds(30)).output;
}

// Returns what is wrong with the file, or "" when all is well. Returns no value when the file is left out.
std::optional<std::string> problemOf(const std::string& path) {
    std::ifstream document(path, std::ios::binary);
    const std::string bmp =
        "BM" + std::string("\x3A\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\1\0\0\0\1\0\0\0\1\0\x18\0", 28) +
        std::string(24, '\0') + std::string("\0\xFF\0\0", 4);
    std::istringstream mark(bmp);
    PDFWaterMark::CWaterMark stamp;
    if (!stamp.InitPDF(document, {}, mark, {}, static_cast<PDFWaterMark::ImageType>(0x1020)) ||
        stamp.SetSourcePassword(PDFWaterMark::MARKED_DOCUMENT) != PdfCommon::PASSWORD_NOT_TESTED ||
        runTool({"qpdf", "--check", path}).exitCode != 0) {
        return std::nullopt;
    }
    PDFWaterMark::DestPageInfoTD first;
    first.type = PDFWaterMark::FIRST_PAGE;
    stamp.SetDestPage(first);
    stamp.SetScale(1000);
    const TemporaryFolder folder;
    std::ofstream output(folder.file("stamped"), std::ios::binary);
    if (!stamp.AddWaterMark(output, 1, true)) {
        return "not stamped: " + stamp.failure();
    }
    output.close();
    if (runTool({"qpdf", "--check", folder.file("stamped")}).exitCode != 0) {
        return "not clean";
    }
    const std::string before = picture(path, 1);
    const std::string after = picture(folder.file("stamped"), 1);
    constexpr std::size_t markBytes = 3 * 8 * 8;
    const bool isMarked = before != after;
    return !isMarked                                        ? "no mark"
           : !looksLike(before, after, markBytes)           ? "looks different"
           : textOf(path) != textOf(folder.file("stamped")) ? "other text"
                                                            : "";
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return reportProblem(argumentCount, arguments, problemOf);
}
