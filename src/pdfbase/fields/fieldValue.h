#pragma once

// For the library's own sources; not installed.

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
class PDFObject;

// Returns the /V of a field as the dictionary has it, which may be a reference. Returns null when there is no
// /V, and also when /V is the null object or refers to an object that the file doesn't have.
PDFObject* valueOf(PDFDocument* document, const PDFDictionary& field);

}  // namespace PDF_Base
