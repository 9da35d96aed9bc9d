#pragma once

#include <compare>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

class PDFDocument;

// The number and the generation of an object. Maps of objects use this pair as their key. Pairs are ordered
// by number, then by generation.
struct IndirectObj {
    unsigned number = 0;
    unsigned generation = 0;

    IndirectObj() = default;
    IndirectObj(unsigned objectNumber, unsigned objectGeneration)
        : number(objectNumber), generation(objectGeneration) {}

    auto operator<=>(const IndirectObj&) const = default;
};

// A reference to an object of a document ("5 0 R"). It doesn't own what it names.
class PDFCORE_EXPORT PDFIndirect : public PDFObject {
public:
    enum ParseType { PARSE_NORMAL = 0 };  // parse() ignores this value

    PDFIndirect() : PDFObject(OBJ_INDIRECT) {}
    PDFIndirect(unsigned number, unsigned generation, PDFDocument* document)
        : PDFObject(OBJ_INDIRECT), reference_(number, generation), document_(document) {}
    explicit PDFIndirect(const IndirectObj& reference) : PDFObject(OBJ_INDIRECT), reference_(reference) {}
    PDFIndirect(const PDFIndirect&) = default;

    // init() copies the number and the generation. The assignment also copies the document.
    void init(const PDFIndirect& other);
    void operator=(const PDFIndirect& other);

    const IndirectObj& getReference() const { return reference_; }
    unsigned getNumber() const { return reference_.number; }
    unsigned getGeneration() const { return reference_.generation; }
    void setValue(unsigned number, unsigned generation) { reference_ = IndirectObj(number, generation); }

    PDFDocument* getDoc() const { return document_; }
    void setDoc(PDFDocument* document) { document_ = document; }

    // Returns the object that this reference names in `document`, decrypted. The document owns the object.
    // Returns null when `document` is null or has no such object. The result of getDoc() doesn't matter.
    PDFObject* parse(PDFDocument* document, ParseType type = PARSE_NORMAL);

    // Returns a new reference to the same object, whatever `deep` is. The object itself isn't cloned.
    PDFSmartPtr<PDFObject> clone(bool deep) override;
    static ObjType getStaticType() { return OBJ_INDIRECT; }

private:
    IndirectObj reference_;
    PDFDocument* document_ = nullptr;
};

// Whether both are the same object, or references with the same number and generation.
PDFCORE_EXPORT bool isSameObject(const PDFObject* first, const PDFObject* second);

}  // namespace PDF_Base
