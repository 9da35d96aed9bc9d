#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "pdfbase/object/smartPointer.h"
#include "pdfbase/syntax/tokens.h"

namespace PDF_Base {

class PDFDocument;
class UnpackingBudget;

// Functions that read the objects of PDF files. Parts that can't be read are left out.

// The next object at the cursor; null when there is none, or when it is nested more than 500 deep. References
// belong to the document. The memory for each object inside is taken from the budget, if there is one. Names
// lose the escapes that they don't need: /L#65ngth is /Length.
PDFSmartPtr<PDFObject> readFileObject(ByteCursor& cursor, PDFDocument* document,
                                      UnpackingBudget* budget = nullptr);

// A string object for bytes that were read from a file.
PDFSmartPtr<PDFObject> makeFileString(std::string bytes, bool hexadecimal);

// The value of an integer, whatever its size; none for a real or another object.
std::optional<std::int64_t> integerIn(PDFObject* object);

}  // namespace PDF_Base
