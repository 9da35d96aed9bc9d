#pragma once

#include <ctime>
#include <string>
#include <string_view>

#include "pdfbase/export.h"
#include "pdfcommon/documentInformation.h"

// PDF dates: "D:20060307090501+09'00'".
namespace PdfCommon {

enum class DateReading {
    // A date may end after any complete field, with or without an offset. A date in full that has a fault
    // leaves the fields before it; any other that cannot be read gives zeros.
    CAREFUL,
    // Each field is what stands at its place: 0 where there is no number. Never fails.
    BY_PLACE,
};
PDFCORE_EXPORT bool readDate(std::string_view text, DateReading reading, DateDic& date);

// A date without an offset is cut behind its last field other than 0.
PDFCORE_EXPORT std::string dateText(const DateDic& date);

// Each field in its range; the day isn't checked against the month.
PDFCORE_EXPORT bool isValidDate(const DateDic& date);

// The distance from UTC in minutes, positive in the east.
PDFCORE_EXPORT int offsetOf(const DateDic& date);
PDFCORE_EXPORT void setOffset(DateDic& date, int minutes);

// As the clocks of this computer show it.
PDFCORE_EXPORT DateDic localDate(std::time_t time);

// Now, in local time; always with an offset in full.
PDFCORE_EXPORT std::string currentDateText();

}  // namespace PdfCommon
