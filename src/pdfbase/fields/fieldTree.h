#pragma once

// For the project's own sources; not installed.

#include <functional>
#include <vector>

#include "pdfbase/fields/acroform.h"

namespace PDF_Base {

// One array of the tree of form fields: /Fields of the form or /Kids of a field.
struct FieldLevel {
    PDFSmartPtr<PDFIndirect> reference;  // the reference to `holder`
    PDFSmartPtr<PDFDictionary> holder;   // the field that has the array; null for /Fields
    PDFSmartPtr<PDFObjectArray> fields;
    // The values that `fields` take over from `holder`. FieldVisitor::enter may store them here.
    PDFAcroform::KidsContent content = {};
    std::size_t next = 0;
    bool isTakenOver = false;  // whether FieldVisitor::field was called for one of `fields`
};

struct FieldVisitor {
    // Called for each array, before its fields are visited; `above` is null for the topmost array.
    std::function<void(FieldLevel& level, FieldLevel* above)> enter;
    // Called for each field without a /Kids array. Also called for a signed field with a /Kids array, but
    // only when it wasn't called for any of the kids: a kid takes over the signature.
    std::function<void(PDFIndirect& reference, PDFDictionary& field, const FieldLevel& level)> field;
};

// Goes through the fields in the order of the form. Each object is visited only once, even when the file
// refers to it several times.
PDFCORE_EXPORT void walkFields(PDFDocument& document, PDFObjectArray& fields, const FieldVisitor& visitor);

// Writes the missing /Parent into fields and widgets that don't name the field above them, because that field
// may have their value.
PDFCORE_EXPORT void findFieldsAbove(PDFDocument& document);

}  // namespace PDF_Base
