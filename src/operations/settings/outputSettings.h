#pragma once

// How the settings of a caller reach an output; for the library's own sources.

#include "operations/openDocument.h"
#include "operations/settings/fileInfo.h"
#include "pdfbase/document/outputRequest.h"

namespace QMPlexaCP {

// What getFileInfo() tells of it.
void describe(const SharedDocument& document, QmFileInfo& info);

// What the settings ask of an output, its arrangement for the web included. Settings that say nothing leave
// what the document has.
PDF_Base::OutputRequest requestFor(const QmFileInfo& settings);

void saveDocument(PDF_Base::PDFDocument& document, std::ostream& output,
                  const PDF_Base::OutputRequest& request, QM_ERROR_CODE code);

}  // namespace QMPlexaCP
