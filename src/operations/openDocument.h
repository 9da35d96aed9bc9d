#pragma once

// For the library's own sources.

#include <memory>
#include <optional>

#include "operations/documentFrame.h"
#include "pdfbase/document/openedDocument.h"

namespace QMPlexaCP {

using SharedDocument = std::shared_ptr<PDF_Base::OpenedDocument>;

enum class NeededPassword { ANY, OF_OWNER };

// Opens an input. All operations but those on signatures open their inputs with this function, and each input
// only once. Throws 1000 when the input is no document, 3000 when its protection isn't supported, 5002 for a
// wrong password, and 3002 when the owner's password is needed and wasn't given.
SharedDocument openDocument(std::istream& input, const std::string& password, NeededPassword needed,
                            QM_ERROR_CODE code = failures::readInfo,
                            std::optional<int> loadOptions = std::nullopt);

}  // namespace QMPlexaCP
