// Places the first page of a PDF file on the first page of a second copy of the file, and then on itself.
// Saves both documents.
#include <cstdint>
#include <exception>
#include <sstream>

#include "contents/pageContents.h"
#include "contents/pageForm.h"
#include "pdfbase/document/document.h"

using namespace PDF_Base;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream file(std::string(data, data + size));
    std::istringstream sameFile(file.str());
    PDFDocument source;
    PDFDocument other;
    try {
        if (source.load(file) != LOAD_DONE || other.load(sameFile) != LOAD_DONE || !source.getPage(1)) {
            return 0;
        }
        for (PDFDocument* const target : {&other, &source}) {
            PDFPageXObject form(target, source.getPage(1));
            PDFContents contents(target, 1, form.getBoundingBox());
            contents.addTemplate(&form, 0, 0);
            contents.outputContents();
            std::ostringstream output;
            target->save(output, false);
        }
    } catch (const std::exception&) {
    } catch (B_PlexaErr) {
    }
    return 0;
}
