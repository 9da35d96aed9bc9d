#pragma once

#include <iosfwd>
#include <set>
#include <string>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

struct SourceDamage {
    // New cross references, for a source whose own are damaged or name the wrong places. With them behind its
    // bytes, the source shows everything that was found in it. When a number has several objects, the last
    // one counts, as for other readers. Empty when nothing is missing, and when nothing helps.
    std::string missingReferences = {};
    bool hasWrongReferences = false;  // also true when the source has no cross references
    bool lacksEnd = false;            // objects follow the last "startxref": the file was cut off
};

// Looks for damage in a source, from which `document` was loaded with this result.
PDFCORE_EXPORT SourceDamage damageOf(PDFDocument& document, int loadResult, std::istream& source);

// The numbers of the objects that a look at the whole source finds.
std::set<unsigned> numbersOfObjectsIn(std::istream& source);

}  // namespace PDF_Base
