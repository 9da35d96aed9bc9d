#pragma once

#include <cstdint>

#include "forms/export.h"

namespace PDF_Base {
class PDFAcroform;
}

namespace PDF_Acroform {

// What a certified document still permits, as its /P says: 1 nothing, 2 filling in and signing, 3 annotations
// as well; 0 when it isn't certified. A file may hold any other integer.
enum PL_VerifyDocPerm : std::int32_t {};

// A field of an open document's form.
class PDFFORMS_EXPORT CBaseField {
public:
    explicit CBaseField(PDF_Base::PDFAcroform* field) : field_(field) {}
    virtual ~CBaseField();

    PDF_Base::PDFAcroform* getacroform() const { return field_; }

private:
    PDF_Base::PDFAcroform* field_;  // borrowed
};

class PDFFORMS_EXPORT CSigField : public CBaseField {
public:
    using CBaseField::CBaseField;
    ~CSigField() override;
};

}  // namespace PDF_Acroform
