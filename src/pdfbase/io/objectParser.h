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

// Reads the next object. Returns null when there is none, when it can't be read, or when it is nested more
// than 500 deep. The references in it belong to `document`. When there is a `budget`, each object takes
// memory from it. Names lose the escapes that they don't need: /L#65ngth becomes /Length.
PDFSmartPtr<PDFObject> readFileObject(ByteCursor& cursor, PDFDocument* document,
                                      UnpackingBudget* budget = nullptr);

// A string object for bytes that were read from a file.
PDFSmartPtr<PDFObject> makeFileString(std::string bytes, bool hexadecimal);

// Returns the value of an integer of any size, and no value for other objects. PDFNumeric stores integers
// outside the range of std::int32_t as reals. So every real outside this range counts as an integer.
std::optional<std::int64_t> integerIn(PDFObject* object);

}  // namespace PDF_Base
