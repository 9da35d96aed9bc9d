/*
 * Converts setting texts in UTF-16 to numbers and back. The readers first cut a text down to its
 * ASCII start, because the C functions and std::from_chars take char; the writers format with
 * std::to_chars and widen the result. No reader reports an error: a text without a number reads as
 * 0, so lacksNumber() exists to tell such a text from a real 0.
 */
#include "signmodule/settings/settingsNumbers.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstdlib>

namespace PdfDigSigSub {

namespace {

std::u16string wide(std::string_view text) {
    return {text.begin(), text.end()};
}

// Narrowing alone would turn U+0131 into the digit '1', so the text ends before the first unit
// that isn't ASCII.
std::string asciiStart(std::u16string_view text) {
    const auto end = std::find_if(text.begin(), text.end(), [](char16_t unit) { return unit >= 0x80; });
    return {text.begin(), end};
}

template <typename... How>
std::string digits(auto value, How... how) {
    // std::to_chars() writes no terminating zero, so the string is built up to the end pointer
    // that it returns.
    std::array<char, 64> buffer;
    return {buffer.data(), std::to_chars(buffer.data(), buffer.data() + buffer.size(), value, how...).ptr};
}

}  // namespace

std::int32_t readNumber(std::u16string_view text) {
    std::string number = asciiStart(text);
    if (!text.empty() && text[0] > 0x40) {
        number.insert(0, "0x");
    }
    // The C functions read numbers of 64 bits. Numbers that don't fit into 32 bits become the nearest limit.
    if (number.starts_with("0x") || number.starts_with("0X")) {
        const unsigned long long value = std::strtoull(number.c_str(), nullptr, 0);
        // The cast keeps the bit pattern: "0xffffffff" becomes -1, and so does a longer
        // hexadecimal number.
        return static_cast<std::int32_t>(std::min<unsigned long long>(value, UINT32_MAX));
    }
    const long long value = std::strtoll(number.c_str(), nullptr, 0);
    return static_cast<std::int32_t>(std::clamp<long long>(value, INT32_MIN, INT32_MAX));
}

bool lacksNumber(std::u16string_view text) {
    constexpr std::u16string_view blanks = u" \t\r\n\v\f";
    const std::size_t start = text.find_first_not_of(blanks);
    // A digit or sign at the start is enough to count as a number here.
    if (start == text.npos || text[start] <= 0x40) {
        return start == text.npos;
    }
    text = text.substr(start, text.find_last_not_of(blanks) + 1 - start);
    return text.find_first_not_of(u"0123456789abcdefABCDEF") != text.npos;
}

float readFloat(std::u16string_view text) {
    const std::string number = asciiStart(text);
    // std::from_chars() skips neither blanks nor a "+". For a blank text, min() turns npos into
    // the size, which keeps substr() in range.
    std::size_t start = std::min(number.find_first_not_of(" \t\r\n\v\f"), number.size());
    start += number.substr(start, 1) == "+" ? 1 : 0;
    float value = 0;
    std::from_chars(number.data() + start, number.data() + number.size(), value);
    // std::from_chars() also accepts "inf" and "nan".
    return std::isfinite(value) ? value : 0;
}

std::u16string decimalText(std::int32_t value) {
    return wide(digits(value));
}

std::u16string hexNumberText(std::uint32_t value) {
    return wide("0x" + digits(value, 16));
}

// 17 significant digits without the zeros at the end, but always with a point.
std::u16string floatText(float value) {
    const std::string text = digits(std::fabs(static_cast<double>(value)), std::chars_format::scientific, 16);
    const std::size_t mark = text.find('e');  // "d.dddddddddddddddde+dd"
    const int exponent = std::atoi(text.c_str() + mark + 1);
    std::string figures = text.substr(0, 1) + text.substr(2, mark - 2);
    // For 0 nothing but zeros is found, npos + 1 wraps to 0, and the figures become empty.
    figures.erase(figures.find_last_not_of('0') + 1);

    std::string result = std::signbit(value) && value != 0 ? "-" : "";
    if (figures.empty()) {
        result += "0.";
    } else if (exponent >= 0) {
        const std::size_t whole = static_cast<std::size_t>(exponent) + 1;
        // 1200 has the figures "12" and the exponent 3, so they are filled up to "1200" before the
        // point.
        figures.resize(std::max(figures.size(), whole), '0');
        result += figures.substr(0, whole) + "." + figures.substr(whole);
    } else if (exponent == -1) {
        result += "0." + figures;
    } else {
        // 0.05 has the exponent -2, which is written "e-002". A finite float needs at most two
        // digits here, so 3 - size() can't wrap.
        const std::string power = digits(-exponent);
        result += figures.substr(0, 1) + "." + figures.substr(1) + "e-" + std::string(3 - power.size(), '0') +
                  power;
    }
    return wide(result);
}

}  // namespace PdfDigSigSub
