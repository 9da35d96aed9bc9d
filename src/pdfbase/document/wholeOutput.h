#pragma once

// For the project's own sources.

#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDocument;

// Whether an unsigned document that others will sign is better written whole than as an update.
PDFCORE_EXPORT bool isBetterWhole(PDFDocument& document);

}  // namespace PDF_Base
