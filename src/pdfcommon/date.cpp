#include "pdfcommon/date.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>
#include <cstdlib>

#include "pdfbase/syntax/characterClass.h"

namespace PdfCommon {

using PDF_Base::isDecimalDigit;

std::string dateText(const DateDic& date) {
    std::array<char, 128> buffer;
    std::snprintf(buffer.data(), buffer.size(), "D:%04i%02i%02i%02i%02i%02i%c%02i'%02i'", date.year,
                  date.month, date.day, date.hour, date.minute, date.second, date.offsetSign,
                  date.offsetHours, date.offsetMinutes);
    std::string text = buffer.data();  // without an offset, its sign is a zero character, which ends the text
    if (date.offsetSign == '\0' && (date.month == 0 || date.day == 0)) {
        text.resize(date.month == 0 ? text.size() - 10 : text.size() - 8);
    }
    return text;
}

namespace {

// Returns the text behind "D:". Many programs leave out this prefix, so the text may also begin with the
// year.
std::string_view behindPrefix(std::string_view text) {
    constexpr std::size_t prefixLength = 2;
    const bool hasPrefix = !text.empty() && !isDecimalDigit(text[0]);
    return text.substr(hasPrefix ? std::min(prefixLength, text.size()) : 0);
}

// Takes the next two or four digits from the text and stores them in the field.
bool takeNumber(std::string_view& text, std::size_t digits, std::int32_t& field) {
    const std::string_view number = text.substr(0, digits);
    const bool isNumber = number.size() == digits &&
                          std::all_of(number.begin(), number.end(), [](char c) { return isDecimalDigit(c); });
    if (isNumber) {
        std::from_chars(number.data(), number.data() + digits, field);
        text.remove_prefix(digits);
    }
    return isNumber;
}

// Reads an offset, which may be missing, or be written as "Z", "+09", "+09'00" or "+09'00'".
bool readOffset(std::string_view text, DateDic& date) {
    if (text.empty()) {
        date.offsetSign = 'Z';
        return true;
    }
    date.offsetSign = text[0];
    text.remove_prefix(1);
    if (text.empty()) {
        return date.offsetSign == 'Z';
    }
    if (!takeNumber(text, 2, date.offsetHours)) {
        return false;
    }
    text = text.substr(std::min<std::size_t>(1, text.size()));  // the apostrophe
    return text.empty() || takeNumber(text, 2, date.offsetMinutes);
}

bool readCarefully(std::string_view text, DateDic& date) {
    constexpr std::size_t fullLength = 21;
    constexpr std::int32_t DateDic::*fields[] = {&DateDic::year, &DateDic::month,  &DateDic::day,
                                                 &DateDic::hour, &DateDic::minute, &DateDic::second};
    constexpr DateDic noDate = {0, 0, 0, 0, 0, 0, '\0', 0, 0};
    date = noDate;
    const bool isFull = text.size() >= fullLength;
    bool isReadable = true;
    for (const auto field : fields) {
        const bool isYear = field == &DateDic::year;
        if (!isYear && (text.empty() || text[0] == 'Z' || text[0] == '+' || text[0] == '-')) {
            break;
        }
        isReadable = takeNumber(text, isYear ? 4 : 2, date.*field);
        if (!isReadable) {
            break;
        }
    }
    isReadable = isReadable && readOffset(text, date);
    if (isReadable) {
        date.month = std::max(date.month, 1);
        date.day = std::max(date.day, 1);
    } else if (!isFull) {
        date = noDate;
    }
    return isReadable;
}

DateDic readByPlace(std::string_view text) {
    const auto number = [text](std::size_t position, std::size_t length) {
        int value = 0;
        if (position < text.size() && text[position] != '-') {
            const std::string_view digits = text.substr(position, length);
            std::from_chars(digits.data(), digits.data() + digits.size(), value);
        }
        return value;
    };
    return {number(0, 4),
            number(4, 2),
            number(6, 2),
            number(8, 2),
            number(10, 2),
            number(12, 2),
            text.size() > 14 ? text[14] : '\0',
            number(15, 2),
            number(18, 2)};
}

// Whether the text is a date. The last fields may be missing. Other characters than digits, such as an
// offset, may only follow when the date has at least hours and minutes.
bool isDate(std::string_view text, const DateDic& date) {
    constexpr std::size_t yearLength = 4, timeLength = 12;  // up to the minute
    const auto digits = static_cast<std::size_t>(
        std::find_if_not(text.begin(), text.end(), [](char c) { return isDecimalDigit(c); }) - text.begin());
    return digits >= (digits < text.size() ? timeLength : yearLength) && date.month <= 12 && date.day <= 31 &&
           date.hour <= 23 && date.minute <= 59 && date.second <= 60;
}

}  // namespace

bool readDate(std::string_view text, DateReading reading, DateDic& date) {
    text = behindPrefix(text);
    if (reading == DateReading::BY_PLACE) {
        date = readByPlace(text);
        return isDate(text, date);
    }
    return readCarefully(text, date);
}

bool isValidDate(const DateDic& date) {
    const auto isWithin = [](std::int32_t value, std::int32_t lowest, std::int32_t highest) {
        return value >= lowest && value <= highest;
    };
    const bool hasSign = date.offsetSign == 'Z' || date.offsetSign == '+' || date.offsetSign == '-';
    return date.year > 0 && isWithin(date.month, 1, 12) && isWithin(date.day, 1, 31) &&
           isWithin(date.hour, 0, 23) && isWithin(date.minute, 0, 59) && isWithin(date.second, 0, 59) &&
           hasSign && isWithin(date.offsetHours, 0, 23) && isWithin(date.offsetMinutes, 0, 59);
}

int offsetOf(const DateDic& date) {
    const int minutes = date.offsetHours * 60 + date.offsetMinutes;
    return date.offsetSign == '+' ? minutes : date.offsetSign == '-' ? -minutes : 0;
}

void setOffset(DateDic& date, int minutes) {
    date.offsetSign = minutes == 0 ? 'Z' : minutes > 0 ? '+' : '-';
    date.offsetHours = std::abs(minutes / 60);
    date.offsetMinutes = std::abs(minutes % 60);
}

DateDic localDate(std::time_t time) {
    std::tm local{};
    localtime_r(&time, &local);
    DateDic date{local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
                 local.tm_hour,        local.tm_min,     local.tm_sec};
    setOffset(date, static_cast<int>(local.tm_gmtoff / 60));
    return date;
}

std::string currentDateText() {
    DateDic now = localDate(std::time(nullptr));
    if (now.offsetSign == 'Z') {
        now.offsetSign = '+';
    }
    return dateText(now);
}

}  // namespace PdfCommon
