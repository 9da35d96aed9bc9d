#pragma once

#include <string>
#include <string_view>

#include "pdfbase/object/text.h"
#include "pdfcommon/documentInformation.h"

namespace PDF_Base {

// PDF dates: "D:20060307090501+09'00'".

// The characters of a date's string, whatever its encoding.
std::string dateIn(const PDFString& string);

// A date without an offset is cut behind its last field other than 0.
PDFCORE_EXPORT std::string dateText(const B_DateDic& date);

// Reads a date that ends after any complete field, with or without an offset. A date in full that has a fault
// leaves the fields before it; any other that cannot be read gives zeros.
bool ReadDate(std::string_view text, B_DateDic& date);

// Each field in its range; the day isn't checked against the month.
bool isValidDate(const B_DateDic& date);

}  // namespace PDF_Base
