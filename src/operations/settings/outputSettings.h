#pragma once

// These functions read the settings of a document, and write a document with the settings of a caller. For
// the library's own sources.

#include "operations/openDocument.h"
#include "operations/settings/fileInfo.h"
#include "pdfbase/document/outputRequest.h"

namespace QMPlexaCP {

// Fills `info` with the settings of the document, as getFileInfo() does.
void describe(const SharedDocument& document, QmFileInfo& info);

// Returns the request for an output with these settings, including the arrangement for the web. When the
// settings come from a document that was opened without its owner's password, the output gets the owner's
// password of `source`. Throws 3002 when `source` wasn't opened with that password either.
PDF_Base::OutputRequest requestFor(const QmFileInfo& settings, PDF_Base::PDFDocument& source);

void saveDocument(PDF_Base::PDFDocument& document, std::ostream& output,
                  const PDF_Base::OutputRequest& request, QM_ERROR_CODE code);

}  // namespace QMPlexaCP
