#pragma once

// For the library's own sources; not installed.

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
class PDFObject;

// The /V of a field as it stands in the dictionary: perhaps a reference. Returns null when there is no /V, or
// when it leads to nothing: then a field below may have a value of its own.
PDFObject* valueOf(PDFDocument* document, const PDFDictionary& field);

}  // namespace PDF_Base
