#pragma once

#include <string>

#include "pdfbase/object/text.h"
#include "pdfcommon/date.h"

namespace PDF_Base {

// Returns the text of a date. The string may be in PDFDocEncoding or in UTF-16. A zero character ends the
// text.
std::string dateIn(const PDFString& string);

}  // namespace PDF_Base
