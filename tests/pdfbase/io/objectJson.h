#pragma once

#include <string>

#include "pdfbase/document/document.h"

// Objects as `qpdf --json=2 --json-stream-data=inline --decode-level=none` prints them, without white space.
// Strings are "u:" for plain ASCII, else "b:".
std::string objectJson(PDF_Base::PDFObject* object);

// All objects that the output of qpdf names, in its order, as this document sees them.
std::string objectsJson(PDF_Base::PDFDocument& document, const std::string& qpdfOutput);

// qpdf's output from its first object to its trailer, in the same form.
std::string objectsIn(const std::string& qpdfOutput);
