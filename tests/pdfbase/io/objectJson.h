#pragma once

#include <string>

#include "pdfbase/document/document.h"

// Returns the object as `qpdf --json=2 --json-stream-data=inline --decode-level=none` prints it, but without
// white space. Strings that aren't plain ASCII are always in hexadecimal, such as "b:00ff"; qpdf prints some
// of them as text. Only objectsJson() can return streams.
std::string objectJson(PDF_Base::PDFObject* object);

// Returns all objects that the output of qpdf names, in the same order. The objects are read from `document`.
std::string objectsJson(PDF_Base::PDFDocument& document, const std::string& qpdfOutput);

// Returns the objects in the output of qpdf, in the same form as objectsJson().
std::string objectsIn(const std::string& qpdfOutput);
