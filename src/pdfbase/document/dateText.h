#pragma once

#include <string>

#include "pdfbase/object/text.h"
#include "pdfcommon/date.h"

namespace PDF_Base {

// The characters of a date's string, whatever its encoding.
std::string dateIn(const PDFString& string);

}  // namespace PDF_Base
