#pragma once

// For the library's own sources.

#include <iosfwd>

namespace PdfDigSigSub {

// Turns the scan of a seal or of handwriting (a BMP file of 24 bits a dot, uncompressed) into a picture of
// its ink alone: cut out, enlarged to the size of the scan, and in the ink's most frequent colour on white.
// Light ink comes out dotted. For any other file and for a scan without ink, returns false and writes
// nothing.
[[nodiscard]] bool convertAppearanceBmp(std::istream& scan, std::ostream& output);

}  // namespace PdfDigSigSub
