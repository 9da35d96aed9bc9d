#include "pdfbase/object/originObject.h"

#include "pdfbase/syntax/readBytes.h"

namespace PDF_Base {

PDFOriginObj::PDFOriginObj(std::istream& source, long start, long end) : PDFObject(OBJ_ORIGIN) {
    if (end > start) {
        source.clear();
        source.seekg(start);
        bytes_ = readBytes<std::string>(source, end - start);
    }
}

PDFOriginObj::PDFOriginObj(const char* bytes, long length) : PDFObject(OBJ_ORIGIN) {
    if (bytes && length > 0) {
        bytes_.assign(bytes, static_cast<std::size_t>(length));
    }
}

PDFSmartPtr<PDFObject> PDFOriginObj::clone(bool deep) {
    return deep ? makeObject<PDFOriginObj>(*this) : PDFSmartPtr<PDFOriginObj>(this);
}

}  // namespace PDF_Base
