#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/export.h"

namespace PDF_Base {

// Addresses in PDF files are ASCII: characters beyond it stand there as percent-escaped UTF-8. The interfaces
// of the product show them in the narrow encoding (platform's narrowEncoding()). What cannot be converted
// completely stays as it is, so that reading an address and writing it back never damages it.

// Decodes only the escapes from "%80" on: "%26", "%2F" and "%20" mean something else than their characters.
PDFCORE_EXPORT std::string uriToText(std::string_view uri);
PDFCORE_EXPORT std::string textToUri(std::string_view text);

// Decodes every escape. Returns nothing when the result can't be converted.
PDFCORE_EXPORT std::optional<std::string> decodeUri(std::string_view uri);

}  // namespace PDF_Base
