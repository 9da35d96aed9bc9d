#pragma once

// For the library's own sources.

#include <memory>
#include <optional>

#include "operations/documentFrame.h"
#include "pdfbase/document/openedDocument.h"

namespace QMPlexaCP {

using SharedDocument = std::shared_ptr<PDF_Base::OpenedDocument>;

enum class NeededPassword { ANY, OF_OWNER };

// Opens an input. Throws 1000 when the input can't be read as a document. Throws 3000 when the document is
// protected for owners of certificates, or in a way that isn't supported. Throws 5002 for a wrong password,
// and 3002 when the owner's password is needed and wasn't given. For any other failure but a lack of memory,
// throws `code`.
SharedDocument openDocument(std::istream& input, const std::string& password, NeededPassword needed,
                            QM_ERROR_CODE code = failures::readInfo,
                            std::optional<int> loadOptions = std::nullopt);

}  // namespace QMPlexaCP
