#pragma once

#include <istream>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

// Reads objects from texts that the product and its callers hold as templates, such as
// "<</Type/Font/BaseFont/Helvetica>>". The rules differ from those for files. A literal string ends at its
// first unescaped ")" or line feed. References belong to no document. A "%" doesn't begin a comment.
//
// When a function finds another kind of object than it expects, it leaves its argument as it was, with these
// exceptions: readName() stores an empty name. readNumeric() stores 0, or the first number of a reference.
// readString() stores an empty string when it finds a dictionary.
//
// The stream must be able to seek.

// Returns false when no object starts here, for example at the end of the input or of an enclosing array,
// and when objects are nested more than 500 deep. For a single ">", returns true but gives no object.
PDFCORE_EXPORT bool readObject(std::istream& source, PDFSmartPtr<PDFObject>& object);

PDFCORE_EXPORT std::istream& readBoolean(std::istream& source, PDFBoolean& boolean);
PDFCORE_EXPORT std::istream& readNumeric(std::istream& source, PDFNumeric& number);
PDFCORE_EXPORT std::istream& readString(std::istream& source, PDFString& string);
PDFCORE_EXPORT std::istream& readName(std::istream& source, PDFName& name);
PDFCORE_EXPORT std::istream& readArray(std::istream& source, PDFObjectArray& array);
PDFCORE_EXPORT std::istream& readDictionary(std::istream& source, PDFDictionary& dictionary);
PDFCORE_EXPORT std::istream& readNull(std::istream& source, PDFNull& null);
PDFCORE_EXPORT std::istream& readReference(std::istream& source, PDFIndirect& reference);

}  // namespace PDF_Base
