#pragma once

// For the library's own sources.

#include <iosfwd>

namespace PdfDigSigSub {

// Reads the scan of a seal or of handwriting: an uncompressed BMP file with 24 bits for each dot. Writes a
// BMP file that shows only the ink, enlarged until it has the width or the height of the scan. All ink gets
// the colour that is most frequent in it; light ink becomes a pattern of dots. Returns false and writes
// nothing when it can't read the scan, and when the scan has no ink. Also returns false when writing fails.
[[nodiscard]] bool convertAppearanceBmp(std::istream& scan, std::ostream& output);

}  // namespace PdfDigSigSub
