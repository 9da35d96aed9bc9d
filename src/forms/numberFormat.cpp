#include "forms/numberFormat.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <vector>

namespace PDF_Acroform {

namespace {

struct Number {
    bool isNegative;
    std::u16string whole, decimals;  // digits
};

bool isDigit(char16_t c) {
    return c >= u'0' && c <= u'9';
}

// Reads a number that has only digits, at most one point or comma, and perhaps a minus in front. There is no
// value for any other text.
std::optional<Number> readNumber(std::u16string_view text) {
    const bool isNegative = text.starts_with(u'-');
    text.remove_prefix(isNegative ? 1 : 0);
    const std::size_t point = std::min(text.find_first_of(u".,"), text.size());
    const std::u16string_view decimals = text.substr(std::min(point + 1, text.size()));
    Number number{isNegative, std::u16string(text.substr(0, point)), std::u16string(decimals)};
    const bool isNumber = std::ranges::all_of(number.whole + number.decimals, isDigit) &&
                          !(number.whole.empty() && number.decimals.empty());
    return isNumber ? std::optional(std::move(number)) : std::nullopt;
}

// Rounds to this number of decimals. Half a unit is rounded away from 0.
void round(Number& number, std::size_t decimals) {
    const bool goesUp = number.decimals.size() > decimals && number.decimals[decimals] >= u'5';
    number.decimals.resize(decimals, u'0');
    std::u16string digits = u'0' + number.whole + number.decimals;
    for (std::size_t at = digits.size(); goesUp && at-- > 0;) {
        digits[at] = digits[at] == u'9' ? u'0' : static_cast<char16_t>(digits[at] + 1);
        if (digits[at] != u'0') {
            break;
        }
    }
    const std::size_t point = digits.size() - decimals;
    number.decimals = digits.substr(point);
    const std::size_t first = std::min(digits.find_first_not_of(u'0'), point - 1);
    number.whole = digits.substr(first, point - first);
}

// The arguments of a script that is one call of the function: "AF...(1, "EUR", true);" gives 1, EUR and true.
// The result is empty for all other scripts, and when an argument has an escape that isn't like "\u20AC".
std::vector<std::u16string> argumentsOf(std::u16string_view script, std::u16string_view function) {
    constexpr std::u16string_view blanks = u" \t\r\n";
    script.remove_prefix(std::min(script.find_first_not_of(blanks), script.size()));
    script = script.substr(0, script.find_last_not_of(u" \t\r\n;") + 1);
    if (!script.starts_with(function) || !script.ends_with(u')')) {
        return {};
    }
    script = script.substr(function.size(), script.size() - function.size() - 1);
    std::vector<std::u16string> arguments(1);
    char16_t quote = 0;
    for (std::size_t at = 0; at < script.size(); ++at) {
        const char16_t c = script[at];
        if (quote != 0 && c == u'\\' && script.substr(at + 1).starts_with(u'u') && at + 6 <= script.size()) {
            const std::string digits(script.begin() + static_cast<std::ptrdiff_t>(at) + 2,
                                     script.begin() + static_cast<std::ptrdiff_t>(at) + 6);
            std::uint16_t unit = 0;
            std::from_chars(digits.data(), digits.data() + digits.size(), unit, 16);
            arguments.back() += static_cast<char16_t>(unit);
            at += 5;
        } else if (c == u'\\') {
            return {};  // other escapes aren't understood
        } else if (c == quote) {
            quote = 0;
        } else if (quote != 0) {
            arguments.back() += c;
        } else if (c == u'"' || c == u'\'') {
            quote = c;
        } else if (c == u'(' || c == u')') {
            return {};  // the script has more than one call
        } else if (c == u',') {
            arguments.emplace_back();
        } else if (blanks.find(c) == blanks.npos) {
            arguments.back() += c;
        }
    }
    return arguments;
}

// Reads an argument that is a number of one or two digits, such as the number of decimals. There is no value
// for any other argument.
std::optional<std::size_t> smallNumber(std::u16string_view digits) {
    const bool isSmall = !digits.empty() && digits.size() <= 2 && std::ranges::all_of(digits, isDigit);
    return isSmall ? std::optional<std::size_t>(std::stoul(std::string(digits.begin(), digits.end())))
                   : std::nullopt;
}

bool hasDecimalComma(std::size_t style) {
    return style == 2 || style == 3;
}

// Writes the number in the style that the script chooses by a number from 0 to 4: 1,234.56 or 1234.56 or
// 1.234,56 or 1234,56 or 1'234.56
std::u16string written(const Number& number, std::size_t style) {
    constexpr std::u16string_view separators[] = {u",", u"", u".", u"", u"'"};
    std::u16string text;
    for (std::size_t left = number.whole.size(); left > 0; --left) {
        text += number.whole[number.whole.size() - left];
        if (left % 3 == 1 && left > 1) {
            text += separators[style];
        }
    }
    return number.decimals.empty() ? text : text + (hasDecimalComma(style) ? u',' : u'.') + number.decimals;
}

}  // namespace

std::optional<std::u16string> formattedValue(const std::u16string& value, std::u16string_view script) {
    constexpr std::size_t longest = 100, styles = 5;
    if (script.empty()) {
        return value;
    }
    if (value.size() > longest || script.size() > longest) {
        return std::nullopt;
    }
    const std::vector<std::u16string> amount = argumentsOf(script, u"AFNumber_Format(");
    const std::vector<std::u16string> percentage = argumentsOf(script, u"AFPercent_Format(");
    const bool isAmount = amount.size() == 6;
    const std::vector<std::u16string>& arguments = isAmount ? amount : percentage;
    std::optional<Number> number = readNumber(value);
    if (!number || arguments.size() < 2) {
        return std::nullopt;
    }
    const auto decimals = smallNumber(arguments[0]), style = smallNumber(arguments[1]);
    if (!decimals || !style || *style >= styles) {
        return std::nullopt;
    }
    // Some programs store a number as people write it, so "1,234" may mean more than a thousand. The same is
    // true of "1.234" when the script writes a comma before the decimals.
    const bool mayBeThousands = number->decimals.size() == 3 && !number->whole.empty() &&
                                number->whole.size() <= 3 && number->whole[0] != u'0';
    if (hasDecimalComma(*style) ? mayBeThousands && value.find(u'.') != value.npos
                                : value.find(u',') != value.npos) {
        return std::nullopt;
    }
    if (!isAmount) {
        number->decimals.resize(std::max<std::size_t>(number->decimals.size(), 2), u'0');
        number->whole += number->decimals.substr(0, 2);
        number->decimals.erase(0, 2);
    }
    round(*number, *decimals);
    const std::u16string digits = written(*number, *style);
    if (!isAmount) {
        return (number->isNegative ? u"-" : u"") + digits + u'%';
    }
    const std::u16string& negative = amount[2];
    const std::u16string text = amount[5] == u"true" ? amount[4] + digits : digits + amount[4];
    const bool hasBrackets = negative == u"2" || negative == u"3" || negative.starts_with(u"Parens");
    return !number->isNegative ? text : hasBrackets ? u'(' + text + u')' : u'-' + text;
}

}  // namespace PDF_Acroform
