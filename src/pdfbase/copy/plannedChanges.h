#pragma once

#include "pdfbase/io/fileWriter.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/array.h"

namespace PDF_Base {

class PDFDocImpl;

// Copies objects in memory, so that the copies can be changed. A small file can have a long object under
// thousands of numbers, so the copies of such objects have a limit.
class ChangedCopies {
public:
    explicit ChangedCopies(PDFDocImpl& document);
    // Returns null when there is no such object. Throws a Failure when the copies would take too much memory.
    PDFSmartPtr<PDFObject> copyOf(const IndirectObj& reference);

private:
    PDFDocImpl& document_;
    UnpackingBudget limit_;
};

// Changes that one save makes in objects of the document: copies of these objects are changed, and written in
// the place of the originals. The document itself stays as it is, so a later save begins without these
// changes.
class PlannedChanges {
public:
    PlannedChanges(PDFDocImpl& document, SavePlan& plan)
        : document_(document), plan_(plan), copies_(document) {}

    PDFDictionary& catalog() { return *entry(*plan_.trailer, "/Root"); }
    // The dictionary as the save will write it; null when there is none.
    PDFDictionary* dictionary(const IndirectObj& reference);
    // These functions return an entry of `holder`, which must come from this class or be the trailer of the
    // plan. When there is no such entry, entry() returns null, and the other two functions make an empty
    // entry.
    PDFDictionary* entry(PDFDictionary& holder, const char* key);
    PDFDictionary& neededEntry(PDFDictionary& holder, const char* key);
    PDFObjectArray& array(PDFDictionary& holder, const char* key);

private:
    PDFDocImpl& document_;
    SavePlan& plan_;
    ChangedCopies copies_;
};

}  // namespace PDF_Base
