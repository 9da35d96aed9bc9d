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

// Whether the field has a /V of its own that is a signature with a /ByteRange. The signature may be invalid.
bool hasByteRange(PDFDocument& document, PDFDictionary& field);

// Whether the field has a /V of its own that is the dictionary of a signature, even one without a /ByteRange.
// Never copy this dictionary to another file or field. A signature covers the bytes of its own file, so the
// copy would be invalid.
bool hasSignatureDictionary(PDFDocument& document, PDFDictionary& field);

// Returns false when the document wasn't loaded from a file, or when this file can't have a usable signature.
// Call this function before you search the pages, because the search may have to read tens of thousands of
// annotations.
PDFCORE_EXPORT bool mayHoldSignatures(PDFDocument& document);

// Calls `visit` with each element of the pages' /Annots. References aren't followed. An array that
// several pages share is visited once, for the first of them. The walk ends when `visit` returns false.
PDFCORE_EXPORT void visitAnnotations(PDFDocument& document,
                                     const std::function<bool(PDFPage& page, PDFObject* element)>& visit);

// Returns the bytes of /Contents, without decryption, for every signature with a /ByteRange in the form and
// on the pages. This includes signatures in fields that PDFAcroformList doesn't list, because viewers may
// show them. A signature without /Contents gives an empty string. Code that calls a document valid has to
// compare the result with the signatures that it has checked.
PDFCORE_EXPORT std::vector<std::string> signaturesIn(PDFDocument& document);

}  // namespace PDF_Base
