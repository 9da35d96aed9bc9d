#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/export.h"

namespace PDF_Base {

// Addresses in PDF files are ASCII. Any other character is written in UTF-8, with an escape such as "%C3" for
// each byte. Callers get and give addresses in the narrow encoding (narrowEncoding() in
// platform/textEncoding.h). uriToText() and textToUri() return an address unchanged when they can't convert
// all of it.

// Decodes only the escapes from "%80" on. The others stay, because "%2F" in an address means something else
// than "/".
PDFCORE_EXPORT std::string uriToText(std::string_view uri);
PDFCORE_EXPORT std::string textToUri(std::string_view text);

// Decodes every escape. Returns nothing when the result can't be converted.
PDFCORE_EXPORT std::optional<std::string> decodeUri(std::string_view uri);

}  // namespace PDF_Base
