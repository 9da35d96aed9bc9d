#pragma once

#include <compare>

#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocImpl;

// An object of some open document. One that has no number is told by its address.
struct CopyKey {
    IndirectObj reference;
    const PDFDocImpl* document = nullptr;
    const PDFObject* direct = nullptr;

    auto operator<=>(const CopyKey&) const = default;
};

// A single object that a document takes over from another one: a reference, or the object itself.
class PDFCommObject {
public:
    PDFCommObject(PDFDocument* owner, PDFObject* root) : owner_(owner), root_(root) {}

    PDFDocument* getOwner() const { return owner_; }
    PDFObject* getObjInd() const { return root_.get(); }

private:
    PDFDocument* owner_;
    PDFSmartPtr<PDFObject> root_;
};

}  // namespace PDF_Base
