#pragma once

#include <memory>
#include <sstream>
#include <string>

#include "forms/acroformEdit.h"
#include "support/testPki.h"

// A document under edit, with the steps of signing it that every caller of the library takes.
struct OpenForm {
    explicit OpenForm(const std::string& file, const std::string& password = {});
    OpenForm(const std::string& file, const TestIdentity& recipient);

    PDF_Acroform::CPDFAcroformEdit& operator*() const { return *edit; }
    PDF_Acroform::CPDFAcroformEdit* operator->() const { return edit.get(); }

    PDF_Acroform::CSigField& newField(const char16_t* name, int page = 1) const;
    PDF_Acroform::CSigField& field(const char16_t* name) const;  // throws when there is none
    std::string names() const;                                   // of all fields: "one two.three"

    std::string save(bool incremental) const;
    // Saves and signs the field, whose signature must have been begun.
    std::string sign(PDF_Acroform::CSigField& field, bool incremental = true,
                     const TestIdentity& signer = TestPki::signer()) const;

    std::istringstream source;
    PDF_Acroform::PDFSTATE state{};
    std::unique_ptr<PDF_Acroform::CPDFAcroformEdit> edit;
};

void beginSignature(PDF_Acroform::CSigField& field, const TestIdentity& signer = TestPki::signer());

// What pdfsig says of the signatures: "name, whole file: valid" or "name: valid", a line each; other answers
// as they are.
std::string checkedSignatures(const std::string& file, const std::string& password = {});
