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

// What was decided for one save. The document doesn't keep these decisions, so they have no effect on the
// next save.
struct SavePlan {
    explicit SavePlan(PDFDocImpl& saved);
    ~SavePlan();
    // Adds an object to the written file, but not to the document. Set `nextNumber` before the first call.
    IndirectObj add(PDFObject& object);

    PDFDocImpl& document;

    // A copy of the document's trailer. The writer sets /Size, /Prev and the keys of cross-reference streams.
    PDFSmartPtr<PDFDictionary> trailer;
    std::string version;   // the version in the header of a whole file: "%PDF-1.4"
    std::string preamble;  // the bytes in front of the header
    OutputSecurity security;
    // Objects that this save adds, or writes in place of the document's own. Null means that the object is
    // left out.
    std::map<IndirectObj, PDFSmartPtr<PDFObject>> replacements;
    // For some objects that are left out, the page to which references to them lead in the written file.
    std::map<IndirectObj, IndirectObj> shownPages;
    // Holds the objects that come from other documents. Also finds the number that a reference gets in the
    // written file.
    std::unique_ptr<ObjectCopier> copier;
    unsigned nextNumber = 1;          // higher than every number in the document and in `replacements`
    bool keepsSourceSecurity = true;  // true also when the source has no security
    // Whether the save leaves out or replaces something that objects without any use may still contain, such
    // as a text of /Info.
    bool hasLostObjects = false;
};

// Both functions throw a std::exception when the output is not complete.

// Writes the document as a whole file. `arrangement` decides the order of the objects. Without an
// arrangement, the unchanged objects of the source come first. When something was deleted from the document,
// the file gets only the objects that the document still uses.
void writeFile(std::ostream& output, PDFDocImpl& document, SavePlan& plan, FileArrangement* arrangement);

// Writes the source as it is, and behind it what was added or changed.
void writeUpdate(std::ostream& output, PDFDocImpl& document, SavePlan& plan);

}  // namespace PDF_Base
