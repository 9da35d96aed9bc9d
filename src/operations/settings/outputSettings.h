#pragma once

// How the settings of a caller reach an output, and how documents are opened; only for this library's
// sources.

#include <memory>
#include <optional>

#include "operations/documentFrame.h"
#include "operations/settings/fileInfo.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"

namespace QMPlexaCP {

using SharedDocument = std::shared_ptr<PDF_Base::OpenedDocument>;

enum class NeededPassword { ANY, OF_OWNER };

// Every operation opens each of its inputs here, once. Throws 1000 when it is no document, 3000 when its
// protection isn't supported, 5002 for a wrong password, and 3002 when the owner's is needed and wasn't
// given.
SharedDocument openDocument(std::istream& input, const std::string& password, NeededPassword needed,
                            QM_ERROR_CODE code = failures::readInfo,
                            std::optional<int> loadOptions = std::nullopt);

// What getFileInfo() tells of it.
void describe(const SharedDocument& document, QmFileInfo& info);

// What the settings ask of an output, its arrangement for the web included. Settings that say nothing leave
// what the document has.
PDF_Base::OutputRequest requestFor(const QmFileInfo& settings);

void saveDocument(PDF_Base::PDFDocument& document, std::ostream& output,
                  const PDF_Base::OutputRequest& request, QM_ERROR_CODE code);

}  // namespace QMPlexaCP
