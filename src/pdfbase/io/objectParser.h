#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "pdfbase/object/smartPointer.h"
#include "pdfbase/syntax/tokens.h"

namespace PDF_Base {

class PDFDocument;
class UnpackingBudget;

// The objects of PDF files, read at a cursor. What cannot be read is missing.

// Some things can be written in several ways: /L#65ngth is /Length. Who uses or saves an object wants what is
// meant; who asks what readers may take it for, what is written.
enum class Spelling { WRITTEN, MEANT };

// The next object; null when there is none, also when it is nested more than 500 deep. References belong to
// the document. Each object in it is taken from the budget, if there is one. `isAmbiguous` becomes true where
// other readers may take out something else, and stays as it is otherwise. What is meant counts as modified
// where an entry comes twice, if the document is to be updated.
PDFSmartPtr<PDFObject> readFileObject(ByteCursor& cursor, PDFDocument* document,
                                      UnpackingBudget* budget = nullptr, bool* isAmbiguous = nullptr,
                                      Spelling spelling = Spelling::WRITTEN);

// A string as files hold them.
PDFSmartPtr<PDFObject> makeFileString(std::string bytes, bool hexadecimal);

// The value of an integer, whatever its size; none for a real or another object.
std::optional<std::int64_t> integerIn(PDFObject* object);

}  // namespace PDF_Base
