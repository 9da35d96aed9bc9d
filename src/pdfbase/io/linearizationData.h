#pragma once

namespace PDF_Base {

class PDFDocImpl;

// Whether the source is web-optimised: its first object names a hint stream, and this stream exists. A file
// that has grown since doesn't count. The hints themselves are not used.
bool isLinearizedSource(PDFDocImpl& document);

}  // namespace PDF_Base
