// A program for scripts/corpus. It places the first page of a file on a new page of the same size, once in a
// new document and once at the end of the file itself. The new pages must look like the first page without
// its annotations, and the first page must look as before. Prints 0 when all is well, or else what is wrong.
// Leaves out files that are encrypted or faulty, and files whose first page is turned.

#include <optional>
#include <string>

#include "comparedPages.h"
#include "contents/pageContents.h"
#include "contents/pageForm.h"
#include "pdfbase/document/document.h"
#include "pdfbase/page/page.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PDF_Base;

namespace {

// Returns a picture of the first page without its annotations. They are removed in a copy of the file,
// because the viewer shows form fields even when told to hide annotations.
std::string pictureOfContents(const std::string& path) {
    PDFDocument document;
    document.acceptLaterVersions();
    if (document.load(path.c_str()) != LOAD_DONE || !document.getPage(1)->getObject("/Annots", true)) {
        return picture(path, 1);
    }
    document.getPage(1)->removeAnnots();
    const TemporaryFolder folder;
    document.save(folder.file("plain").c_str(), false);
    return picture(folder.file("plain"), 1);
}

// Places the first page of `source` on a new last page of `target`.
void place(PDFDocument& source, PDFDocument& target) {
    PDFPageXObject form(&target, source.getPage(1));
    const Rectangle box = form.getBoundingBox();
    const auto page = makeObject<PDFPage>(&target);
    page->putObject("/MediaBox", new PDFRect(0, 0, box.urx - box.llx, box.ury - box.lly));
    page->putObject("/CropBox", new PDFRect(0, 0, box.urx - box.llx, box.ury - box.lly));
    target.addPage(page.get());
    PDFContents contents(&target, target.getPageNum(), Rectangle(0, 0));
    contents.addTemplate(&form, 0, 0);
    contents.outputContents();
}

// Returns what is wrong with the file. Returns an empty text when all is well, and no value when the file is
// left out.
std::optional<std::string> problemOf(const std::string& path) {
    PDFDocument source;
    source.acceptLaterVersions();
    if (source.load(path.c_str()) != LOAD_DONE || source.isEncrypted() || !source.getPage(1)) {
        return std::nullopt;
    }
    const PDFNumeric* const rotation = source.getPage(1)->getRotation();
    if ((rotation && rotation->getInt() % 360 != 0) || runTool({"qpdf", "--check", path}).exitCode != 0) {
        return std::nullopt;
    }
    const TemporaryFolder folder;
    const std::string original = picture(path, 1);
    const std::string contents = pictureOfContents(path);
    std::string found;
    const auto check = [&](const char* name, const std::string& file, int page, const std::string& expected) {
        const char* const problem = runTool({"qpdf", "--check", file}).exitCode != 0 ? "not clean"
                                    : !looksLike(expected, picture(file, page))      ? "looks different"
                                                                                     : nullptr;
        if (problem) {
            found += std::string(found.empty() ? "" : ", ") + name + ": " + problem;
        }
    };
    PDFDocument target;
    target.setVersion("%PDF-1.7");
    place(source, target);
    target.save(folder.file("target").c_str(), false);
    check("placed", folder.file("target"), 1, contents);
    source.save(folder.file("source").c_str(), false);
    check("source", folder.file("source"), 1, original);
    place(source, source);
    source.save(folder.file("own").c_str(), false);
    check("placed in itself", folder.file("own"), source.getPageNum(), contents);
    check("source with itself", folder.file("own"), 1, original);
    return found;
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return reportProblem(argumentCount, arguments, problemOf);
}
