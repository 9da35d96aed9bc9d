#pragma once

#include "pdfbase/io/fileWriter.h"
#include "pdfbase/object/array.h"

namespace PDF_Base {

class PDFDocImpl;

// Changes that one save makes in objects of the document: copies of them are changed, and written in their
// place. The document itself stays as it is, so no later save finds them made already.
class PlannedChanges {
public:
    PlannedChanges(PDFDocImpl& document, SavePlan& plan) : document_(document), plan_(plan) {}

    PDFDictionary& catalog() { return *entry(*plan_.trailer, "/Root"); }
    // Null when there is no such dictionary in the output.
    PDFDictionary* dictionary(const IndirectObj& reference);
    // The entry of a dictionary that is a copy already. The first is null when there is none, the others
    // make an empty one.
    PDFDictionary* entry(PDFDictionary& holder, const char* key);
    PDFDictionary& neededEntry(PDFDictionary& holder, const char* key);
    PDFObjectArray& array(PDFDictionary& holder, const char* key);

private:
    PDFDocImpl& document_;
    SavePlan& plan_;
};

}  // namespace PDF_Base
