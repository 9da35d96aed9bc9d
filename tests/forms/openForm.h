#pragma once

#include <memory>
#include <sstream>
#include <string>

#include "forms/acroformEdit.h"
#include "support/testPki.h"

// An open document, with functions for the steps of signing it.
struct OpenForm {
    explicit OpenForm(const std::string& file, const std::string& password = {});
    OpenForm(const std::string& file, const TestIdentity& recipient);

    PDF_Acroform::CPDFAcroformEdit& operator*() const { return *edit; }
    PDF_Acroform::CPDFAcroformEdit* operator->() const { return edit.get(); }

    PDF_Acroform::CSigField& newField(const char16_t* name, int page = 1) const;
    PDF_Acroform::CSigField& field(const char16_t* name) const;  // throws when there is none
    // Returns the full names of all fields, separated by blanks: "one two.three".
    std::string names() const;

    std::string save(bool incremental) const;
    // Saves the document and signs the field. Call beginSignature() for the field before.
    std::string sign(PDF_Acroform::CSigField& field, bool incremental = true,
                     const TestIdentity& signer = TestPki::signer()) const;

    std::istringstream source;
    PDF_Acroform::PDFSTATE state{};
    std::unique_ptr<PDF_Acroform::CPDFAcroformEdit> edit;
};

void beginSignature(PDF_Acroform::CSigField& field, const TestIdentity& signer = TestPki::signer());

// What pdfsig says about the signatures, in one line for each. The line of a valid signature is "name, whole
// file: valid" when it covers the whole file, and otherwise "name: valid". When a signature isn't valid, its
// line ends with the words of pdfsig instead of "valid".
std::string checkedSignatures(const std::string& file, const std::string& password = {});
