#include "pdfbase/document/dateText.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdio>

#include "pdfbase/io/characterClass.h"

namespace PDF_Base {

std::string dateIn(const PDFString& string) {
    std::string text(string.bytes());
    if (string.isPDFUnicodeEncoding()) {
        const std::u16string units = string.text();
        text.assign(units.size(), '?');
        std::transform(units.begin(), units.end(), text.begin(),
                       [](char16_t unit) { return unit < 0x80 ? static_cast<char>(unit) : '?'; });
    }
    return text.substr(0, text.find('\0'));
}

std::string dateText(const B_DateDic& date) {
    std::array<char, 128> buffer;
    std::snprintf(buffer.data(), buffer.size(), "D:%04i%02i%02i%02i%02i%02i%c%02i'%02i'", date.year,
                  date.month, date.day, date.hour, date.minute, date.second, date.offsetSign,
                  date.offsetHours, date.offsetMinutes);
    std::string text = buffer.data();  // ends where a date that was read has no offset
    if (date.offsetSign == '\0' && (date.month == 0 || date.day == 0)) {
        text.resize(date.month == 0 ? text.size() - 10 : text.size() - 8);
    }
    return text;
}

namespace {

// Moves the next two or four digits from the text to the field.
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

// Nothing, or "Z", "+09", "+09'00", "+09'00'".
bool readOffset(std::string_view text, B_DateDic& date) {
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

}  // namespace

bool ReadDate(std::string_view text, B_DateDic& date) {
    constexpr std::size_t prefixLength = 2;
    constexpr std::size_t fullLength = 23;
    constexpr std::int32_t B_DateDic::*fields[] = {&B_DateDic::year, &B_DateDic::month,  &B_DateDic::day,
                                                   &B_DateDic::hour, &B_DateDic::minute, &B_DateDic::second};
    constexpr B_DateDic noDate = {0, 0, 0, 0, 0, 0, '\0', 0, 0};
    date = noDate;
    const bool isFull = text.size() >= fullLength;
    text.remove_prefix(std::min(text.size(), prefixLength));
    bool isReadable = true;
    for (const auto field : fields) {
        const bool isYear = field == &B_DateDic::year;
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

bool isValidDate(const B_DateDic& date) {
    const auto isWithin = [](std::int32_t value, std::int32_t lowest, std::int32_t highest) {
        return value >= lowest && value <= highest;
    };
    const bool hasSign = date.offsetSign == 'Z' || date.offsetSign == '+' || date.offsetSign == '-';
    return date.year > 0 && isWithin(date.month, 1, 12) && isWithin(date.day, 1, 31) &&
           isWithin(date.hour, 0, 23) && isWithin(date.minute, 0, 59) && isWithin(date.second, 0, 59) &&
           hasSign && isWithin(date.offsetHours, 0, 23) && isWithin(date.offsetMinutes, 0, 59);
}

}  // namespace PDF_Base
