#pragma once

#include <iosfwd>
#include <set>
#include <string>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

struct SourceDamage {
    // New cross references for a source whose own cross references are damaged or wrong. Append this text to
    // the source, and readers find all objects again. When several objects have the same number, the last
    // one counts, as in other readers. The text is empty when the source needs no new cross references, or
    // when it can't be repaired.
    std::string missingReferences = {};
    bool hasWrongReferences = false;  // also true when the source has no cross references
    bool lacksEnd = false;            // objects follow the last "startxref": the file was cut off
};

// Looks for damage in a source, from which `document` was loaded with this result.
PDFCORE_EXPORT SourceDamage damageOf(PDFDocument& document, int loadResult, std::istream& source);

// Searches the whole source for objects, and returns their numbers.
std::set<unsigned> numbersOfObjectsIn(std::istream& source);

}  // namespace PDF_Base
