#pragma once

#include <istream>
#include <string>
#include <string_view>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

// The bytes of one object exactly as a file has them. The writer copies them unchanged.
class PDFCORE_EXPORT PDFOriginObj : public PDFObject {
public:
    // The bytes from `start` up to `end`; fewer when the source ends before.
    PDFOriginObj(std::istream& source, long start, long end);
    PDFOriginObj(const char* bytes, long length);
    PDFOriginObj(const PDFOriginObj&) = default;

    // Null when there are no bytes.
    const char* getBytes() const { return bytes_.empty() ? nullptr : bytes_.data(); }
    long getLength() const { return static_cast<long>(bytes_.size()); }
    std::string_view view() const { return bytes_; }

    PDFSmartPtr<PDFObject> clone(bool deep) override;
    static ObjType getStaticType() { return OBJ_ORIGIN; }

private:
    std::string bytes_;
};

}  // namespace PDF_Base
