#pragma once

#include <iosfwd>
#include <set>
#include <string>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

struct SourceDamage {
    // New cross references for a source whose own cross references are damaged or wrong. When this text is
    // appended to the source, programs find the objects again. When several objects have the same number, the
    // last one counts. The text is empty when the source needs no new cross references, or when it can't be
    // repaired.
    std::string missingReferences = {};
    bool hasWrongReferences = false;  // also true when the source has no cross references
    bool lacksEnd = false;  // the end of the file is missing: no "startxref" follows the last object
};

// Looks for damage in `source`. `loadResult` is the result of loading `document` from it.
PDFCORE_EXPORT SourceDamage damageOf(PDFDocument& document, int loadResult, std::istream& source);

// Searches the whole source for objects, and returns their numbers. Leaves out cross-reference streams. An
// encrypted object stream can't be read, so the objects in it are left out, too.
std::set<unsigned> numbersOfObjectsIn(std::istream& source);

}  // namespace PDF_Base
