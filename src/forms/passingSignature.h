#pragma once

// For the project's own sources; not installed.

#include <string>

#include "forms/formField.h"
#include "pdfbase/document/passingChanges.h"

namespace PDF_Acroform {

// A signature that only the outputs get that are written as long as this object lives. Whatever happens
// meanwhile, the document and its field are then as before: a later output must not have an empty signature,
// nor the texts and settings of one that failed.
class PDFFORMS_EXPORT PassingSignature {
public:
    PassingSignature(PDF_Base::PDFDocument& document, CSigField& field);
    ~PassingSignature();
    PassingSignature(const PassingSignature&) = delete;
    PassingSignature& operator=(const PassingSignature&) = delete;

private:
    CSigField& field_;
    const PDF_Base::PDFSmartPtr<PDF_Base::PDFString> name_;  // the field keeps its full name here
    const std::string nameBefore_;
    const PDF_Base::PDFSmartPtr<PDF_Base::PDFStream> appearance_;
    const AppearanceFlaws flaws_;
    const PDF_Base::PassingChanges changes_;  // the last member, so that it goes first
};

}  // namespace PDF_Acroform
