#pragma once

// For the project's own sources; not installed.

#include <memory>
#include <string>

#include "pdfbase/export.h"
#include "pdfbase/object/reference.h"

namespace PDF_Base {

class PDFDocument;

// A form, such as the picture of a stamp, with all that it needs. Records hold it in this way after its
// document was closed, and several threads may read it.
using PackedForm = std::shared_ptr<const std::string>;

// Packs a form of the document. The result is empty when the form can't be read.
PDFCORE_EXPORT PackedForm packForm(PDFDocument& document, PDFIndirect& form);

// Adds a packed form to the document, once however often it is asked for. In the document that it was packed
// from, the result leads to the original. Returns null for an empty form.
PDFCORE_EXPORT PDFSmartPtr<PDFIndirect> unpackForm(PDFDocument& document, const PackedForm& packed);

}  // namespace PDF_Base
