#pragma once

#include <ctime>
#include <string>
#include <string_view>

#include "pdfbase/export.h"
#include "pdfcommon/documentInformation.h"

// Reads and writes PDF dates, such as "D:20060307090501+09'00'". A date that is read may lack the "D:".
namespace PdfCommon {

enum class DateReading {
    // A date may end after any complete field, with or without an offset. When a text with at least 21
    // characters behind "D:" has a fault, the fields in front of the fault are kept. A shorter text with a
    // fault gives zeros.
    CAREFUL,
    // Each field is read at its usual position in the text, also when the text is no date. A field is 0 when
    // there is no number.
    BY_PLACE,
};
// Reads a date, and tells whether the text is one.
PDFCORE_EXPORT bool readDate(std::string_view text, DateReading reading, DateDic& date);

// The text of a date. When the date has no offset, the text ends behind the year if the month is 0, behind
// the month if the day is 0, and otherwise behind the seconds.
PDFCORE_EXPORT std::string dateText(const DateDic& date);

// Whether each field is in its range. The day isn't compared with the length of the month.
PDFCORE_EXPORT bool isValidDate(const DateDic& date);

// The distance from UTC in minutes, positive in the east.
PDFCORE_EXPORT int offsetOf(const DateDic& date);
PDFCORE_EXPORT void setOffset(DateDic& date, int minutes);

// Converts a time to the local date and time of this computer, with the offset from UTC.
PDFCORE_EXPORT DateDic localDate(std::time_t time);

// The present date and time in local time. An offset of 0 is written as "+00'00'".
PDFCORE_EXPORT std::string currentDateText();

}  // namespace PdfCommon
