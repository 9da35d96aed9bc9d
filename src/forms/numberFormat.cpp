#include "forms/numberFormat.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <functional>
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
// value for any other text. Scripts may calculate "-0.00", which viewers write without its minus.
std::optional<Number> readNumber(std::u16string_view text) {
    const bool isNegative = text.starts_with(u'-') && text.find_first_of(u"123456789") != text.npos;
    text.remove_prefix(text.starts_with(u'-') ? 1 : 0);
    const std::size_t point = std::min(text.find_first_of(u".,"), text.size());
    const std::u16string_view decimals = text.substr(std::min(point + 1, text.size()));
    Number number{isNegative, std::u16string(text.substr(0, point)), std::u16string(decimals)};
    const bool isNumber = std::ranges::all_of(number.whole + number.decimals, isDigit) &&
                          !(number.whole.empty() && number.decimals.empty());
    return isNumber ? std::optional(std::move(number)) : std::nullopt;
}

// Whether the value may mean another number. Some programs store a number as people write it, so "1,234" may
// mean more than a thousand. The same is true of "1.234" when the script writes a comma before the decimals.
bool isAmbiguous(std::u16string_view value, const Number& number, bool writesComma) {
    const bool mayBeThousands = number.decimals.size() == 3 && !number.whole.empty() &&
                                number.whole.size() <= 3 && number.whole[0] != u'0';
    return writesComma ? mayBeThousands && value.find(u'.') != value.npos : value.find(u',') != value.npos;
}

// Whether viewers may differ in how they round to this number of decimals, because half a unit is left over.
// They calculate with binary numbers, so that a tiny bit more or less counts as half a unit, too.
bool isHalf(const Number& number, std::size_t decimals) {
    std::u16string rest = number.decimals.substr(std::min(decimals, number.decimals.size()));
    rest.resize(8, u'0');
    return rest == u"50000000" || rest == u"49999999";
}

// Rounds to this number of decimals.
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

// Reads the character behind a backslash at the position `at`, and moves `at` to its end: "u20AC", "x80" or a
// character that stands for itself. There is no value for other escapes.
std::optional<char16_t> readEscape(std::u16string_view script, std::size_t& at) {
    const char16_t kind = at + 1 < script.size() ? script[at + 1] : u'\0';
    if (kind == u'"' || kind == u'\'' || kind == u'\\') {
        ++at;
        return kind;
    }
    const std::u16string_view code = script.substr(std::min(at + 2, script.size()), kind == u'u'   ? 4
                                                                                    : kind == u'x' ? 2
                                                                                                   : 0);
    const std::string digits(code.begin(), code.end());
    std::uint16_t unit = 0;
    const char* const end = std::from_chars(digits.data(), digits.data() + digits.size(), unit, 16).ptr;
    if (digits.empty() || end != digits.data() + digits.size()) {
        return std::nullopt;
    }
    at += digits.size() + 1;
    return unit;
}

// The arguments of a script that is one call of the function: "AF...(1, "EUR", true);" gives 1, EUR and true.
// The result is empty for all other scripts, when an argument is a variable, and when an argument has an
// escape that isn't understood.
std::vector<std::u16string> argumentsOf(std::u16string_view script, std::u16string_view function) {
    constexpr std::u16string_view blanks = u" \t\r\n";
    script.remove_prefix(std::min(script.find_first_not_of(blanks), script.size()));
    script = script.substr(0, script.find_last_not_of(u" \t\r\n;") + 1);
    if (!script.starts_with(function) || !script.ends_with(u')')) {
        return {};
    }
    script = script.substr(function.size(), script.size() - function.size() - 1);
    std::vector<std::u16string> arguments(1);
    std::u16string unquoted;
    char16_t quote = 0;
    for (std::size_t at = 0; at < script.size(); ++at) {
        const char16_t c = script[at];
        if (c == u'\\') {
            const std::optional<char16_t> character = readEscape(script, at);
            if (quote == 0 || !character) {
                return {};
            }
            arguments.back() += *character;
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
            unquoted += c;
        } else if (blanks.find(c) == blanks.npos) {
            arguments.back() += c;
            unquoted += c;
        }
    }
    for (const std::u16string_view constant : {u"true", u"false", u"null"}) {
        for (std::size_t at = 0; (at = unquoted.find(constant, at)) != unquoted.npos;) {
            unquoted.erase(at, constant.size());
        }
    }
    const bool hasVariable = unquoted.find_first_not_of(u"0123456789,-") != unquoted.npos;
    return hasVariable ? std::vector<std::u16string>() : arguments;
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

// What a call of AFNumber_Format or AFPercent_Format asks for.
struct NumberFormat {
    bool isPercentage = false;
    std::size_t decimals = 0;
    std::size_t style = 0;  // as for written()
    std::u16string negative, currency;
    bool isCurrencyFirst = false;
};

std::optional<NumberFormat> readFormat(std::u16string_view script) {
    constexpr std::size_t longest = 100, styles = 5;
    if (script.size() > longest) {
        return std::nullopt;
    }
    const std::vector<std::u16string> amount = argumentsOf(script, u"AFNumber_Format(");
    const std::vector<std::u16string> percentage = argumentsOf(script, u"AFPercent_Format(");
    const bool isAmount = amount.size() == 6;
    const std::vector<std::u16string>& arguments = isAmount ? amount : percentage;
    const auto decimals = arguments.size() < 2 ? std::nullopt : smallNumber(arguments[0]);
    const auto style = arguments.size() < 2 ? std::nullopt : smallNumber(arguments[1]);
    if (!decimals || !style || *style >= styles) {
        return std::nullopt;
    }
    return isAmount ? NumberFormat{false, *decimals, *style, amount[2], amount[4], amount[5] == u"true"}
                    : NumberFormat{true, *decimals, *style, {}, {}, false};
}

// A number that people may read in a text.
struct Reading {
    double number = 0;
    char16_t point = 0;  // what stands in front of the decimals; 0 when nothing does
    std::size_t decimals = 0;
};

// Reads the digits in front of the decimals. They may stand in groups of three: 1,234,567. There is no value
// for any other text.
std::optional<std::string> wholeDigits(std::u16string_view text) {
    constexpr std::u16string_view separators = u".,'\u2019 \u00A0\u202F";
    std::string digits;
    char16_t separator = 0;
    std::size_t group = 0;  // how many digits the last group has
    for (const char16_t c : text) {
        if (isDigit(c)) {
            digits += static_cast<char>(c);
            ++group;
        } else if (separators.find(c) != separators.npos &&
                   (separator == 0 ? group >= 1 && group <= 3 && digits[0] != '0'
                                   : c == separator && group == 3)) {
            separator = c;
            group = 0;
        } else {
            return std::nullopt;
        }
    }
    return separator == 0 || group == 3 ? std::optional(digits) : std::nullopt;
}

// Whether the texts in front of a number and behind it make it negative: "-$ 5", "(5)" or "5-". The dollars
// in "US-$ 5" and "(US) $ 5" don't.
bool isMadeNegative(std::u16string_view front, std::u16string_view behind) {
    constexpr std::u16string_view minus = u"-\u2013";
    bool isNegative =
        !behind.empty() && minus.find(behind[0]) != minus.npos && (behind.size() == 1 || behind[1] == u' ');
    for (std::size_t at = 0; at < front.size(); ++at) {
        const bool isHyphen = at > 0 && at + 1 < front.size() && front[at - 1] > u'@' && front[at + 1] > u' ';
        isNegative |= (minus.find(front[at]) != minus.npos && !isHyphen) ||
                      (front[at] == u'(' && front.find(u')', at) == front.npos);
    }
    return isNegative;
}

// The numbers that people may read in a text: "1,234" has two, "1,234.50" and "12 EUR" have one, and "1/2"
// has none.
std::vector<Reading> readingsOf(std::u16string_view text) {
    constexpr std::u16string_view allDigits = u"0123456789", points = u".,";
    constexpr std::size_t longest = 100;
    std::size_t begin = text.find_first_of(allDigits);
    if (begin == text.npos || text.size() > longest) {
        return {};
    }
    std::size_t end = text.find_last_of(allDigits) + 1;
    const bool isNegative = isMadeNegative(text.substr(0, begin), text.substr(end));
    // ".5" begins with its point, but "Rs.500" doesn't.
    begin -= begin > 0 && points.find(text[begin - 1]) != points.npos &&
                     (begin == 1 || text[begin - 2] <= u' ' || text[begin - 2] == u'-')
                 ? 1
                 : 0;
    end += end < text.size() && points.find(text[end]) != points.npos ? 1 : 0;
    const std::u16string_view number = text.substr(begin, end - begin);
    std::vector<Reading> readings;
    const auto add = [&](const std::string& digits, char16_t point, std::size_t decimals) {
        Reading reading{0, point, decimals};
        const char* const last = digits.data() + digits.size();
        if (std::from_chars(digits.data(), last, reading.number).ptr == last) {
            reading.number = isNegative ? -reading.number : reading.number;
            readings.push_back(reading);
        }
    };
    for (const char16_t point : points) {
        const std::size_t at = std::min(number.find(point), number.size());
        const std::u16string_view decimals = number.substr(std::min(at + 1, number.size()));
        const std::optional<std::string> whole = wholeDigits(number.substr(0, at));
        if (whole && std::ranges::all_of(decimals, isDigit)) {
            add(*whole + "." + std::string(decimals.begin(), decimals.end()),
                at < number.size() ? point : u'\0', decimals.size());
        }
    }
    if (number.find(u'e') != number.npos) {  // calculated values may be like "5.6e-14"
        add(std::string(number.begin(), number.end()), u'.', 0);
    }
    return readings;
}

// When the text can be read as a number with this many decimals, "1.234" doesn't mean more than a thousand.
void expectDecimals(std::vector<Reading>& readings, std::size_t decimals) {
    const auto hasDecimals = [&](const Reading& reading) {
        return reading.point != 0 && reading.decimals == decimals;
    };
    if (std::ranges::any_of(readings, hasDecimals)) {
        std::erase_if(readings, std::not_fn(hasDecimals));
    }
}

}  // namespace

std::optional<std::u16string> formattedNumber(const std::u16string& value, std::u16string_view script) {
    constexpr std::size_t longest = 100;
    const std::optional<NumberFormat> format = readFormat(script);
    std::optional<Number> number = value.size() <= longest ? readNumber(value) : std::nullopt;
    if (!number || !format) {
        return std::nullopt;
    }
    if (isAmbiguous(value, *number, hasDecimalComma(format->style))) {
        return std::nullopt;
    }
    if (format->isPercentage) {
        number->decimals.resize(std::max<std::size_t>(number->decimals.size(), 2), u'0');
        number->whole += number->decimals.substr(0, 2);
        number->decimals.erase(0, 2);
    }
    // Some scripts write a negative number in red, and most viewers then leave out the minus.
    const bool mayLackMinus = format->negative == u"1" || format->negative == u"Red";
    if (isHalf(*number, format->decimals) || (number->isNegative && mayLackMinus)) {
        return std::nullopt;
    }
    round(*number, format->decimals);
    const std::u16string digits = written(*number, format->style);
    if (format->isPercentage) {
        return (number->isNegative ? u"-" : u"") + digits + u'%';
    }
    const std::u16string text =
        format->isCurrencyFirst ? format->currency + digits : digits + format->currency;
    const bool hasBrackets =
        format->negative == u"2" || format->negative == u"3" || format->negative.starts_with(u"Parens");
    return !number->isNegative ? text : hasBrackets ? u'(' + text + u')' : u'-' + text;
}

bool showsNumber(std::u16string_view look, std::u16string_view value, std::u16string_view script) {
    if (value.find_first_not_of(u"0123456789.,'\u2019-+eE \u00A0\u202F") != value.npos) {
        return false;  // the value has words, too
    }
    const std::optional<NumberFormat> format = readFormat(script);
    if (!format && value.size() > 1 && value[0] == u'0' && isDigit(value[1])) {
        return false;  // "01234" is a postal code, and an older look may show "1234"
    }
    std::vector<Reading> wanted = readingsOf(value), readings = readingsOf(look);
    const std::optional<Number> stored = format ? readNumber(value) : std::nullopt;
    if (stored && !isAmbiguous(value, *stored, hasDecimalComma(format->style))) {
        expectDecimals(wanted, stored->decimals.size());
    }
    if (format) {
        expectDecimals(readings, format->decimals);
    }
    const auto shows = [&](const Reading& shown) {
        // Some viewers always write a comma, or always a point. Then the number of decimals has to be right.
        if (format && shown.point != 0 && (shown.point == u',') != hasDecimalComma(format->style) &&
            shown.decimals != format->decimals) {
            return false;
        }
        const double unit = std::pow(10.0, -static_cast<double>(shown.decimals));
        // "12.5" may be an older look of 12.54.
        const bool isRounded = format ? shown.decimals == format->decimals : shown.decimals >= 2;
        return std::ranges::any_of(wanted, [&](const Reading& reading) {
            const double number = reading.number * (format && format->isPercentage ? 100 : 1);
            const double inaccuracy = std::abs(number) * 1e-14 + unit * 1e-6;
            return std::abs(shown.number - number) <= inaccuracy + (isRounded ? unit / 2 : 0);
        });
    };
    return std::ranges::any_of(readings, shows);
}

}  // namespace PDF_Acroform
