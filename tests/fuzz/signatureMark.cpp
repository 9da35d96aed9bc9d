// The input is a PDF file. Its first page becomes the picture of a signature field in another document. This
// document is then saved as an update.
#include <cstdint>
#include <exception>
#include <sstream>

#include "forms/acroformEdit.h"

using namespace PDF_Acroform;
using namespace PDF_Base;

namespace {

// The offsets count bytes from the start of the text, so a change in one object moves all that
// follow. Object 1 starts at 9 and takes 45 bytes, which puts object 2 at 54. The table itself
// starts at 166.
constexpr const char* blank =
    "%PDF-1.4\n1 0 obj\n<</Type/Catalog/Pages 2 0 R>>\nendobj\n2 0 obj\n<</Type/Pages/Count 1/Kids[3 0 R]>>\n"
    "endobj\n3 0 obj\n<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>\nendobj\nxref\n0 4\n"
    "0000000000 65535 f \n0000000009 00000 n \n0000000054 00000 n \n0000000105 00000 n \n"
    "trailer\n<</Size 4/Root 1 0 R>>\nstartxref\n166\n%%EOF\n";

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream file(std::string(data, data + size));
    std::istringstream source(blank);
    // Declared before the form, and so destroyed after it, because the field is given a page of
    // this document.
    PDFDocument shown;
    PDFSTATE state{};
    try {
        if (shown.load(file) != LOAD_DONE) {
            return 0;
        }
        CPDFAcroformEdit form(source, state, nullptr, 0);
        auto* const field = dynamic_cast<CSigField*>(form.createNewAcroform(FIELD_SIGNATURE, 1));
        // The blank document doesn't depend on the input, so a missing field is a failure here,
        // while exceptions are accepted.
        if (!field) {
            std::abort();
        }
        field->setRectangle({1, 8, 1, 8}, true);
        field->setSigKey(0, nullptr, "/Sig", "/Adobe.PPKLite", "/adbe.pkcs7.detached");
        field->setImportPdf(shown.getPage(1));
        field->setSigCfgTextGraphic(0, GRAPHIC_PDF_PAGE);
        // Comes after the page and the kind of graphic are set, as the appearance is built from
        // them.
        field->buildAppearance();
        std::ostringstream saved;
        form.PDFAcroformOutput(saved, true);
    } catch (const std::exception&) {
    } catch (B_PlexaErr) {
    }
    return 0;
}
