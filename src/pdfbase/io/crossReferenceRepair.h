#pragma once

#include <iosfwd>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// Whoever signs a signed document only adds to it: what was signed must go on looking as it did.
enum class SignedDocuments { LEFT_ALONE, REPAIRED };

// What has to stand behind the bytes of a source so that it shows everything that was found there: cross
// references, where its own are damaged or name the wrong places. The last object of a number counts, as for
// other readers. Empty when the document shows it all, and when nothing helps. `document` was loaded from the
// source with this result.
PDFCORE_EXPORT std::string missingCrossReferences(PDFDocument& document, int loadResult, std::istream& source,
                                                  SignedDocuments signedOnes);

// What the object streams hold that a look at the whole source finds: numbers of objects, and of the streams.
std::vector<std::pair<unsigned, unsigned>> packedObjectsIn(std::istream& source);

// Those that a look at the whole source finds.
std::set<unsigned> numbersOfObjectsIn(std::istream& source);

// Whether a look at the whole source finds more than one to begin with.
bool hasSeveralCatalogs(std::istream& source);

}  // namespace PDF_Base
