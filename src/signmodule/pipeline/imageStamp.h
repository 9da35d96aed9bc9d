#pragma once

// For the library's own sources.

#include <string>

#include "operations/toolkit.h"
#include "signmodule/records/settingValues.h"

namespace PdfDigSigSub {

// Puts a picture file on the page itself, at the field's place, in the document that the toolkit is about to
// sign. Returns false when that isn't possible. `reason` is then an English sentence, or empty.
[[nodiscard]] bool stampImage(QMPlexaCP::QmToolkit& document, const WynSigField& field,
                              const WynWString& imagePath, std::string& reason);

}  // namespace PdfDigSigSub
