// The input is a picture file. The picture goes into two documents: one whose version has no soft masks, and
// one whose version has them.
#include <cstdint>
#include <stdexcept>

#include "contents/image.h"
#include "pdfbase/document/document.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    qmgs::Picture picture;
    try {
        picture = qmgs::readPicture({data, data + size}, std::size_t{4} << 20);
    } catch (const std::runtime_error&) {
        return 0;
    }
    for (const char* const version : {"%PDF-1.3", "%PDF-1.7"}) {
        PDF_Base::PDFDocument document;
        document.setVersion(version);
        PDF_Base::PDFImage image(&document, qmgs::GS_Graphic(picture));
        image.getIndirectReference();
    }
    return 0;
}
