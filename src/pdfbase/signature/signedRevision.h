#pragma once

// For the library's own sources.

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <vector>

#include "pdfbase/object/reference.h"
#include "pdfbase/signature/byteRange.h"

namespace PDF_Base {

class OpenedDocument;
class PDFDocument;

// A document as it was when somebody signed it: a file that ends with the signed bytes.
class SignedRevision {
public:
    // Returns the revision that ends with the range. When nothing was added later, this is the document
    // itself. Null when the bytes up to the end of the range are no document.
    static std::shared_ptr<const SignedRevision> of(PDFDocument& document, const CheckedByteRange& range);

    SignedRevision(PDFDocument& document, std::unique_ptr<std::istream> source,
                   std::unique_ptr<OpenedDocument> own, std::int64_t end);
    ~SignedRevision();

    PDFDocument& document() const { return document_; }

    // An object of the file. objects() has the objects to which the cross references lead, and the streams of
    // cross references, in the order of the file. It doesn't have objects inside object streams.
    struct Object {
        IndirectObj reference;
        std::int64_t start;
        std::int64_t end;  // the position behind the object; see PDFReader::endOfObject()
        bool isFixed;      // `end` stays the same, whatever bytes are appended to the file
    };
    const std::vector<Object>& objects() const { return objects_; }

private:
    std::unique_ptr<std::istream> source_;
    std::unique_ptr<OpenedDocument> own_;
    PDFDocument& document_;
    const std::int64_t end_;
    std::vector<Object> objects_;
};

}  // namespace PDF_Base
