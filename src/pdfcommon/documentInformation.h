#pragma once

#include <cstdint>

namespace PdfCommon {

// A point in time as PDF dates state it. The default values below mean "no new date": when they are written
// to a document, the document keeps the date that it has. In a PdfInfoDic that was read, zeros in all fields
// mean that the document has no date.
struct DateDic {
    std::int32_t year = 1980;
    std::int32_t month = 1;
    std::int32_t day = 1;
    std::int32_t hour = 0;
    std::int32_t minute = 0;
    std::int32_t second = 0;
    std::int32_t offsetSign = 'Z';  // or '+', '-'
    std::int32_t offsetHours = 0;
    std::int32_t offsetMinutes = 0;

    bool operator==(const DateDic&) const = default;
};

// The document information. The texts are in UTF-16. A text that doesn't fill its field ends with a zero.
struct PdfInfoDic {
    static constexpr int textUnits = 4096;

    char16_t author[textUnits] = {};
    char16_t creator[textUnits] = {};
    char16_t producer[textUnits] = {};
    char16_t title[textUnits] = {};
    char16_t subject[textUnits] = {};
    char16_t keywords[textUnits] = {};
    DateDic creationDate;
    DateDic modDate;
};
static_assert(sizeof(PdfInfoDic) == 49224);

}  // namespace PdfCommon

namespace PDF_Base {

using B_DateDic = PdfCommon::DateDic;
using InfoDic = PdfCommon::PdfInfoDic;

}  // namespace PDF_Base
