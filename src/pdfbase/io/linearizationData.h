#pragma once

namespace PDF_Base {

class PDFDocImpl;

// Whether the source is web-optimised: its first object names a hint stream, and this stream exists. Returns
// false for a file that became longer after it was optimised. This is noticed only when the first object
// states the file's length (/L) in front of the hint stream (/H), as usual. The hints themselves are not
// used.
bool isLinearizedSource(PDFDocImpl& document);

}  // namespace PDF_Base
