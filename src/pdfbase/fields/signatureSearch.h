#pragma once

#include <functional>
#include <string>
#include <vector>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
class PDFObject;
class PDFPage;

// Whether the field itself has a value that names signed bytes: a signature, good or bad.
bool hasByteRange(PDFDocument& document, PDFDictionary& field);

// Whether the field itself has the dictionary of a signature as its value, also one that names no signed
// bytes. A signature covers the bytes of its own file: in any other file, and in a copy of its field, it
// would only tell that these have changed.
bool hasSignatureDictionary(PDFDocument& document, PDFDictionary& field);

// False when nobody can find one: asking first saves reading ten thousands of links.
PDFCORE_EXPORT bool mayHoldSignatures(PDFDocument& document);

// Gives what the pages' /Annots name, as it stands there: mostly references. An array that several pages
// share is that of the first. False from `visit` ends it.
PDFCORE_EXPORT void visitAnnotations(PDFDocument& document,
                                     const std::function<bool(PDFPage& page, PDFObject* element)>& visit);

// The /Contents, as the file has them, of every signature that the form or a page names anywhere: also above
// or below the fields that PDFAcroformList finds, where another reader may show it. Empty for a signature
// without them. Whoever calls a document valid compares these with the signatures that he has checked.
PDFCORE_EXPORT std::vector<std::string> signaturesIn(PDFDocument& document);

}  // namespace PDF_Base
