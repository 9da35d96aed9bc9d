#pragma once

// Only for this library's sources.

#include <iosfwd>
#include <string>

#include "signmodule/records/settingValues.h"

namespace PdfDigSigSub {

// Writes the document with the picture of this file on the field's place, in the page itself. False when that
// isn't possible; the reason is an English sentence, or empty.
[[nodiscard]] bool stampImage(std::istream& document, const char* password, const WynSigField& field,
                              const WynWString& imagePath, std::ostream& output, std::string& reason);

}  // namespace PdfDigSigSub
