#pragma once

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

// An object that another document takes over, with all that the object needs. treat() gives the object a
// number in the other document, and each save of the other document copies the object.
// PDFDocument::putObject() makes a PDFCommObject, calls treat(), and puts a reference to the object into the
// other document.
class PDFCORE_EXPORT PDFCommObject {
public:
    PDFCommObject() = default;
    // `root` is the object itself or a reference to it. A reference is copied and may be deleted after the
    // call.
    PDFCommObject(PDFDocument* owner, PDFObject* root);

    PDFDocument* getOwner() const { return owner_; }
    // The document that takes the object over. When there is none, the object stays in its own document.
    PDFDocument* getAddOwner() const { return addOwner_; }
    void setAddOwner(PDFDocument* document) { addOwner_ = document; }
    PDFObject* getObjInd() const { return root_.get(); }

    // Get or set an entry of the object. When the object isn't a dictionary, getObject() returns null, and
    // putObject() changes nothing.
    PDFObject* getObject(const PDFName& key, bool resolve) const;
    void putObject(const PDFName& key, PDFObject* value) const;

    // Asks for a number for the object. treat() uses this number only when it is higher than all numbers in
    // use. Returns false when `number` is below 1 or above 8,388,607, or when `generation` is below 0.
    bool setNewObjNo(int number, int generation);
    // Gives the object a number in the document that takes it over, unless it has a number there. Before the
    // call, `nextNumber` is the lowest number that the object may get. After the call, all numbers from
    // `nextNumber` on are free. Returns false when the object doesn't exist.
    [[nodiscard]] bool treat(long& nextNumber);
    // Returns the reference to the object in the document that takes it over, or null when the object has no
    // number there.
    PDFSmartPtr<PDFIndirect> getNewObjNo() const;

private:
    PDFDictionary* dictionary() const;

    PDFDocument* owner_ = nullptr;
    PDFDocument* addOwner_ = nullptr;
    PDFSmartPtr<PDFObject> root_;
    unsigned wantedNumber_ = 0;
};

}  // namespace PDF_Base
