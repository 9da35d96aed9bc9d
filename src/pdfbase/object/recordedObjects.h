#pragma once

// For the library's own sources; not installed.

#include <vector>

#include "pdfbase/object/array.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

// Remembers what dictionaries, arrays and streams hold, and gives it back to the same objects. So pointers
// that others have borrowed stay good.
class RecordedObjects {
public:
    // Records a numbered object and everything in it, but not the objects that references name. Numbers,
    // strings and names aren't recorded: code that edits a document replaces them.
    void add(PDFObject* object);
    // Can be called once. Needs no memory, and reads nothing from the document's source.
    void restore() noexcept;

private:
    void addContent(PDFObject* object);

    struct Dictionary {
        PDFSmartPtr<PDFDictionary> object;
        PDFDictionary::Entries entries;
    };
    struct Array {
        PDFSmartPtr<PDFObjectArray> object;
        std::vector<PDFSmartPtr<PDFObject>> elements;
    };
    struct Stream {
        PDFSmartPtr<PDFStream> object;
        PDFStream::Content content;
    };
    struct Outermost {  // has the modified flag of everything in it
        PDFSmartPtr<PDFObject> object;
        bool isModified;
    };

    std::vector<Dictionary> dictionaries_;
    std::vector<Array> arrays_;
    std::vector<Stream> streams_;
    std::vector<Outermost> outermost_;
};

}  // namespace PDF_Base
