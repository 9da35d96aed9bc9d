#pragma once

// Only for this library's sources.

#include <iosfwd>
#include <string>

namespace PdfDigSigSub {

struct OutputProtection;

// Why a document that was refused cannot be changed, as an English sentence. `protection` is what it was to
// be opened with.
std::string inputObstacle(std::istream& input, const OutputProtection& protection);

}  // namespace PdfDigSigSub
