#pragma once

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

// An object of one document that another one takes over, with all that it needs: treat() gives it a number
// there, and each save of the other document copies it. PDFDocument::putObject() does all of it in one call.
class PDFCORE_EXPORT PDFCommObject {
public:
    PDFCommObject() = default;
    // `root` is a reference, which may end with the call, or the object itself.
    PDFCommObject(PDFDocument* owner, PDFObject* root);

    PDFDocument* getOwner() const { return owner_; }
    // The document that takes it. Without one nothing is copied.
    PDFDocument* getAddOwner() const { return addOwner_; }
    void setAddOwner(PDFDocument* document) { addOwner_ = document; }
    PDFObject* getObjInd() const { return root_.get(); }

    // Entries of the object, when it is a dictionary.
    PDFObject* getObject(const PDFName& key, bool resolve) const;
    void putObject(const PDFName& key, PDFObject* value) const;

    // The number that it should get; one that is taken already doesn't count. False for no number at all.
    bool setNewObjNo(int number, int generation);
    // Makes the object one of the document that takes it. Numbers from `nextNumber` on are free there; then
    // it says from where on they are. False when there is no such object.
    [[nodiscard]] bool treat(long& nextNumber);
    // What it is called there; null before treat().
    PDFSmartPtr<PDFIndirect> getNewObjNo() const;

private:
    PDFDictionary* dictionary() const;

    PDFDocument* owner_ = nullptr;
    PDFDocument* addOwner_ = nullptr;
    PDFSmartPtr<PDFObject> root_;
    unsigned wantedNumber_ = 0;
};

}  // namespace PDF_Base
