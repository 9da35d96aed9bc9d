#pragma once

#include <iosfwd>
#include <set>
#include <string>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

struct SourceDamage {
    // What has to stand behind the bytes of the source so that it shows everything that was found there:
    // cross references, where its own are damaged or name the wrong places. The last object of a number
    // counts, as for other readers. Empty when the document shows it all, and when nothing helps.
    std::string missingReferences = {};
    bool hasWrongReferences = false;  // or none
    bool lacksEnd = false;            // objects follow the last "startxref": the file was cut off
};

// `document` was loaded from the source with this result.
PDFCORE_EXPORT SourceDamage damageOf(PDFDocument& document, int loadResult, std::istream& source);

// The numbers of the objects that a look at the whole source finds.
std::set<unsigned> numbersOfObjectsIn(std::istream& source);

}  // namespace PDF_Base
