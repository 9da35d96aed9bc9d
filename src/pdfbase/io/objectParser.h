#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "pdfbase/io/byteCursor.h"
#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

class PDFDocument;
class UnpackingBudget;

// The syntax of PDF files, read at a cursor. Comments count as white space everywhere, and nothing here ever
// reports an error: what cannot be read is missing.

void skipSpace(ByteCursor& cursor);

// The next keyword, number or name, or one delimiter ("<<" and ">>" are one). Empty at the end of the input.
std::string readToken(ByteCursor& cursor);

// The next digits, with a minus sign perhaps. No value when there are none, or too many for 64 bits.
std::optional<std::int64_t> readInteger(ByteCursor& cursor);

// The next object; null when there is none, also when it is nested more than 500 deep. References belong to
// the document. Each object in it is taken from the budget, if there is one.
PDFSmartPtr<PDFObject> readFileObject(ByteCursor& cursor, PDFDocument* document,
                                      UnpackingBudget* budget = nullptr);

// A string as files hold them.
PDFSmartPtr<PDFObject> makeFileString(std::string bytes, bool hexadecimal);

// The value of an integer, whatever its size; none for a real or another object.
std::optional<std::int64_t> integerIn(PDFObject* object);

}  // namespace PDF_Base
