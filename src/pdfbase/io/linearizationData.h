#pragma once

namespace PDF_Base {

class PDFDocImpl;

// Whether the source is web-optimised: its first object names a hint stream, and this stream exists. Returns
// false for a file that became longer after it was optimised, but notices this only when /L stands in front
// of /H, as usual. The hints themselves are not used.
bool isLinearizedSource(PDFDocImpl& document);

}  // namespace PDF_Base
