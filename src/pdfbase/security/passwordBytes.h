#pragma once

#include <string>
#include <string_view>

#include "pdfbase/export.h"

namespace PDF_Base {

// Converts a password that somebody has typed to the bytes that most viewers make of it, which are those of
// PDFDocEncoding. Call this for passwords that shall protect a document, when a function takes them as bytes:
// with other bytes, viewers refuse the same password. A document can be opened with either of them.
//
// `text` is in the encoding that quillmark::narrowEncoding() names. Only the first 32 letters count. When
// PDFDocEncoding lacks one of them, or when the password can't be decoded, returns the first 32 bytes of the
// password unchanged.
PDFCORE_EXPORT std::string passwordBytes(std::string_view text);

}  // namespace PDF_Base
