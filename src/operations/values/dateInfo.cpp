#include "operations/values/dateInfo.h"

#include <array>
#include <cstdio>
#include <cstdlib>

#include "operations/textBuffer.h"

namespace QMPlexaCP {

QmDateInfo::QmDateInfo() = default;
QmDateInfo::QmDateInfo(const QmDateInfo&) = default;
QmDateInfo& QmDateInfo::operator=(const QmDateInfo&) = default;
QmDateInfo::~QmDateInfo() = default;

void QmDateInfo::setYear(int year) {
    year_ = year;
}
void QmDateInfo::setMonth(int month) {
    month_ = month;
}
void QmDateInfo::setDay(int day) {
    day_ = day;
}
void QmDateInfo::setHour(int hour) {
    hour_ = hour;
}
void QmDateInfo::setMin(int minute) {
    minute_ = minute;
}
void QmDateInfo::setSec(int second) {
    second_ = second;
}
void QmDateInfo::setOffset(int minutes) {
    offset_ = minutes;
}

int QmDateInfo::getYear() const {
    return year_;
}
int QmDateInfo::getMonth() const {
    return month_;
}
int QmDateInfo::getDay() const {
    return day_;
}
int QmDateInfo::getHour() const {
    return hour_;
}
int QmDateInfo::getMin() const {
    return minute_;
}
int QmDateInfo::getSec() const {
    return second_;
}
int QmDateInfo::getOffset() const {
    return offset_;
}

std::string QmDateInfo::getDateString() const {
    if (!year_ && !month_ && !day_ && !hour_ && !minute_ && !second_) {
        return {};
    }
    const char sign = offset_ == 0 ? 'Z' : offset_ > 0 ? '+' : '-';
    std::array<char, 128> text;  // enough for all values of the fields
    const int length =
        std::snprintf(text.data(), text.size(), "%04d%02d%02d%02d%02d%02d%c%02d'%02d'", year_, month_, day_,
                      hour_, minute_, second_, sign, std::abs(offset_ / 60), std::abs(offset_ % 60));
    return std::string(text.data(), static_cast<std::size_t>(length));
}

std::u16string QmDateInfo::getDateStringW() const {
    const std::string text = getDateString();
    return {text.begin(), text.end()};
}

char* QmDateInfo::getDateString(char* buffer, int size) const {
    return copyToBuffer(getDateString(), buffer, size);
}

char16_t* QmDateInfo::getDateStringW(char16_t* buffer, int size) const {
    return copyToBuffer(getDateStringW(), buffer, size);
}

}  // namespace QMPlexaCP
