#pragma once

#include <iosfwd>
#include <map>
#include <memory>
#include <string>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfbase/security/contentSecurity.h"

namespace PDF_Base {

class FileArrangement;
class ObjectCopier;
class PDFDocImpl;

// What was decided for one save. The document doesn't keep these decisions, so the next save starts from the
// same objects.
struct SavePlan {
    SavePlan();
    ~SavePlan();
    // Adds an object that only this file has. Set `nextNumber` before the first call.
    IndirectObj add(PDFObject& object);

    // A copy of the document's trailer. The writer sets /Size, /Prev and the keys of cross-reference streams.
    PDFSmartPtr<PDFDictionary> trailer;
    std::string version;   // the version in the header of a whole file: "%PDF-1.4"
    std::string preamble;  // the bytes in front of the header
    OutputSecurity security;
    // Objects that this save writes in place of the document's own; null means that the object is left out.
    std::map<IndirectObj, PDFSmartPtr<PDFObject>> replacements;
    // Holds what comes from other documents, and numbers all references.
    std::unique_ptr<ObjectCopier> copier;
    unsigned nextNumber = 1;          // higher than the numbers of the document and of the replacements
    bool keepsSourceSecurity = true;  // true also when the source has no security
    bool hasLostTexts = false;        // a text of /Info was replaced, but old objects may repeat it
};

// Both functions throw a std::exception when the output is not complete.

// Writes all objects of the document. When something was deleted, writes only the objects that the document
// still uses. Without an arrangement, the source's objects come first, then those added, and last those
// changed.
void writeFile(std::ostream& output, PDFDocImpl& document, SavePlan& plan, FileArrangement* arrangement);

// Writes the source as it is, and behind it what was added or changed.
void writeUpdate(std::ostream& output, PDFDocImpl& document, SavePlan& plan);

}  // namespace PDF_Base
