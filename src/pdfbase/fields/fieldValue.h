#pragma once

// For the library's own sources; not installed.

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
class PDFObject;

// The /V of a field as it stands in the dictionary. Null when there is none, or when it stands for null: a
// field below then has a value of its own.
PDFObject* valueOf(PDFDocument* document, const PDFDictionary& field);

}  // namespace PDF_Base
