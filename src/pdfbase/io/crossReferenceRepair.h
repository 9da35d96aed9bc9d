#pragma once

#include <iosfwd>

#include "pdfbase/export.h"

namespace PDF_Base {

// Makes a document readable whose cross references are damaged or name the wrong places: `repaired` gets the
// bytes of the source, unchanged, and behind them cross references to everything that was found there. The
// last object of a number counts, as for other readers. False when the document opens as it is, with all its
// objects unless it is signed, and when the repair did not help; then `repaired`, which must be empty, is
// good for nothing.
PDFCORE_EXPORT bool repairCrossReferences(std::istream& source, std::iostream& repaired);

}  // namespace PDF_Base
