#pragma once

// For the library's own sources.

#include <iosfwd>

namespace PdfDigSigSub {

// Makes a scanned seal or handwriting (a BMP file of 24 bits a dot, uncompressed) into its ink: cut out,
// enlarged to the size of the scan, and in the one colour that is most frequent in it, on white. What isn't
// solid comes out dotted. False, with nothing written, for any other file and for a scan without ink.
[[nodiscard]] bool convertAppearanceBmp(std::istream& scan, std::ostream& output);

}  // namespace PdfDigSigSub
