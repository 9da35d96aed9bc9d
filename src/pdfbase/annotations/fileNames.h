#pragma once

#include <string>

#include "pdfbase/object/dictionary.h"
#include "pdfcommon/outlineRecords.h"

namespace PDF_Base {

// A file specification has the names of another file. Links, bookmarks and attached files have such
// specifications.

// These two functions convert a text between a PDF file, which holds it as ASCII or UTF-16, and callers, who
// use quillmark::narrowEncoding(). Bytes in any other encoding stay as they are.
PDFCORE_EXPORT std::string narrowText(const PDFString& string);
PDFCORE_EXPORT PDFSmartPtr<PDFString> textString(const std::string& narrow);

// The name that a file has in its folder: the path without drive and folders, whichever system it comes from.
// Empty when the path leads to a folder, such as "..".
PDFCORE_EXPORT std::string nameInFolder(const std::string& path);

// Reads the names of a file specification, which may also be a plain string. `names` must be a new record.
// Its mask then tells which names are there. Returns false when the object is no file specification.
PDFCORE_EXPORT bool readFileNames(PDFObject* specification, PDFDocument* document, OLFileSpecTD& names);

// Sets the names that the mask selects and removes the others. `before` has the names that were read from the
// specification: a name that hasn't changed since then stays as it is in the file.
PDFCORE_EXPORT void writeFileNames(PDFDictionary& specification, const OLFileSpecTD& names,
                                   const OLFileSpecTD& before);

}  // namespace PDF_Base
