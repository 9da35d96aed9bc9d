#pragma once

// Translates between the dates of callers and those of the document libraries. For the library's own sources.

#include "operations/values/dateInfo.h"
#include "pdfcommon/date.h"

namespace QMPlexaCP {

inline PdfCommon::DateDic dateRecord(const QmDateInfo& date) {
    PdfCommon::DateDic record{date.getYear(), date.getMonth(), date.getDay(),
                              date.getHour(), date.getMin(),   date.getSec()};
    setOffset(record, date.getOffset());
    return record;
}

inline QmDateInfo dateInfo(const PdfCommon::DateDic& record) {
    QmDateInfo date;
    date.setYear(record.year);
    date.setMonth(record.month);
    date.setDay(record.day);
    date.setHour(record.hour);
    date.setMin(record.minute);
    date.setSec(record.second);
    date.setOffset(offsetOf(record));
    return date;
}

}  // namespace QMPlexaCP
