#pragma once

#include <string>

#include "pdfbase/object/text.h"
#include "pdfcommon/date.h"

namespace PDF_Base {

// Returns the text of a date, whichever encoding its string has. A zero character ends the text.
std::string dateIn(const PDFString& string);

}  // namespace PDF_Base
