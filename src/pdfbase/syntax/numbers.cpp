/*
 * Converts between the text of PDF numbers and their values. measureNumber() first finds how far a
 * number reaches, and the conversions then work on that piece alone. readNumber() prefers a 32-bit
 * integer and falls back to a float, while isSameNumber() compares two texts as doubles, where
 * rounding to float would hide differences.
 */
#include "pdfbase/syntax/numbers.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>

#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

struct NumberExtent {
    std::size_t length = 0;
    std::size_t digits = 0;
    bool hasPoint = false;
};

NumberExtent measureNumber(std::string_view text) {
    NumberExtent found;
    std::size_t at = !text.empty() && (text[0] == '+' || text[0] == '-') ? 1 : 0;
    for (; at < text.size(); ++at) {
        if (isDecimalDigit(text[at])) {
            ++found.digits;
        } else if (text[at] == '.' && !found.hasPoint) {
            found.hasPoint = true;
        } else {
            break;
        }
    }
    // A sign or a point alone is no number, so "-." gives 0. "12.5.3" gives 4, as the second point
    // ends it.
    found.length = found.digits > 0 ? at : 0;
    return found;
}

// The whole text must be one number, as measureNumber() finds it.
double valueOf(std::string_view text) {
    // std::from_chars() accepts a minus sign but no plus sign.
    text.remove_prefix(text.starts_with('+') ? 1 : 0);
    double value = 0;
    const auto [end, error] =
        std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
    if (error != std::errc::result_out_of_range) {
        return value;
    }
    // The value is either too large, or so small that it counts as 0.
    const std::string_view whole = text.substr(text.starts_with('-') ? 1 : 0, text.find('.'));
    // A digit other than 0 before the point means too large: 1 with 400 zeros gives the largest
    // double. Without one, as in "0." with 400 zeros and a 1, the value is 0.
    const double magnitude =
        whole.find_first_of("123456789") == std::string_view::npos ? 0.0 : std::numeric_limits<double>::max();
    return text.starts_with('-') ? -magnitude : magnitude;
}

float toSingle(double value) {
    constexpr double largest = std::numeric_limits<float>::max();
    // Converting a double beyond the range of float is undefined, so the value is limited first.
    return static_cast<float>(std::fmin(std::fmax(value, -largest), largest));
}

}  // namespace

std::string numberText(float value) {
    if (!std::isfinite(value)) {
        return "0";
    }
    std::array<char, 64> buffer;  // the largest float has 39 digits, and six decimals
    auto end = std::to_chars(buffer.begin(), buffer.end(), value, std::chars_format::general, 6).ptr;
    // 1234567 first gives "1.23457e+06", which PDF doesn't allow, and then "1234567.000000".
    if (std::string_view(buffer.data(), end).find('e') != std::string_view::npos) {
        end = std::to_chars(buffer.begin(), buffer.end(), value, std::chars_format::fixed, 6).ptr;
    }
    return std::string(buffer.data(), end);
}

NumberReading readNumber(std::string_view text) {
    const NumberExtent found = measureNumber(text);
    NumberReading reading{found.length, found.digits, std::nullopt, 0};
    if (found.length == 0) {
        return reading;
    }
    text = text.substr(0, found.length);
    if (!found.hasPoint) {
        std::int32_t whole = 0;
        const char* first = text.data() + (text[0] == '+' ? 1 : 0);
        // This fails for "3000000000", which is then read as a float, with `whole` left empty.
        if (std::from_chars(first, text.data() + text.size(), whole).ec == std::errc()) {
            reading.whole = whole;
            return reading;
        }
    }
    reading.real = toSingle(valueOf(text));
    return reading;
}

bool isSameNumber(std::string_view source, std::string_view written) {
    if (source.empty() ||
        !std::ranges::all_of(source, [](char c) { return isRegular(static_cast<unsigned char>(c)); })) {
        return true;
    }
    // A double can't tell longer numbers apart, but some judges of later changes compare all digits.
    constexpr std::size_t mostDigits = std::numeric_limits<double>::digits10;
    const NumberExtent found = measureNumber(source);
    // "1-2" fails at the first test, as the number takes one byte of three. "0.50" and "0.5" pass,
    // but "0.1234567" and "0.123457" differ.
    return found.length == source.size() && found.digits <= mostDigits && valueOf(source) == valueOf(written);
}

}  // namespace PDF_Base
