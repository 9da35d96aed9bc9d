#pragma once

#include <string>

#include "operations/export.h"

namespace QMPlexaCP {

// A date and time with its distance from UTC in minutes, positive in the east. The values aren't checked.
// When all fields but the distance are 0, this is the empty date.
class QMPLEXACP_EXPORT QmDateInfo {
public:
    QmDateInfo();
    QmDateInfo(const QmDateInfo&);
    QmDateInfo& operator=(const QmDateInfo&);
    ~QmDateInfo();

    void setYear(int year);
    void setMonth(int month);
    void setDay(int day);
    void setHour(int hour);
    void setMin(int minute);
    void setSec(int second);
    void setOffset(int minutes);
    int getYear() const;
    int getMonth() const;
    int getDay() const;
    int getHour() const;
    int getMin() const;
    int getSec() const;
    int getOffset() const;

    // Returns a text such as "20240131093005+09'00'", or an empty text for the empty date. A buffer gets at
    // most `size` - 1 characters and a zero.
    std::string getDateString() const;
    std::u16string getDateStringW() const;
    char* getDateString(char* buffer, int size) const;
    char16_t* getDateStringW(char16_t* buffer, int size) const;

private:
    int year_ = 0;
    int month_ = 0;
    int day_ = 0;
    int hour_ = 0;
    int minute_ = 0;
    int second_ = 0;
    int offset_ = 0;
};

}  // namespace QMPlexaCP
