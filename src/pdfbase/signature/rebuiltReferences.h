#pragma once

// For the library's own sources.

#include <iosfwd>
#include <vector>

#include "pdfbase/document/referenceReading.h"
#include "pdfbase/signature/foundParts.h"

namespace PDF_Base {

class PDFDocument;

// `document` was loaded from the file, or is what a failed load left behind. `objects` are all in the file.
ReferenceReading readingOfReferences(PDFDocument& document, std::istream& file,
                                     const std::vector<FoundObject>& objects);
// Searches for the objects, too.
ReferenceReading readingOfReferences(PDFDocument& document, std::istream& file);

// For a document whose references are of no use, so that everybody searches: whether all find the same
// objects. Some choose by generations, others look into contents, such as attached documents, or still use
// what they can (`mayUseReferences`).
bool isFoundAlike(PDFDocument& document, std::istream& file, bool mayUseReferences);

// Whether readers may begin with different cross references. In a file that doesn't begin with its header,
// some count places from there, others from the first byte. Some ignore what was added without a last
// "%%EOF".
bool hasTwoSections(PDFDocument& document, std::istream& file);

}  // namespace PDF_Base
