#include "forms/numberFormat.h"

#include <unicode/uchar.h>
#include <unicode/ucurr.h>

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "forms/formatScript.h"

namespace PDF_Acroform {

namespace {

constexpr std::u16string_view allDigits = u"0123456789";
constexpr std::size_t cents = 2;  // how many decimals they take

struct Number {
    bool isNegative;
    std::u16string whole, decimals;  // digits
};

bool isDigit(char16_t c) {
    return c >= u'0' && c <= u'9';
}

// Reads a number of one or two digits, such as the number of decimals in a script. There is no value for any
// other text.
std::optional<std::size_t> smallNumber(std::u16string_view digits) {
    const bool isSmall = !digits.empty() && digits.size() <= 2 && std::ranges::all_of(digits, isDigit);
    return isSmall ? std::optional<std::size_t>(std::stoul(std::string(digits.begin(), digits.end())))
                   : std::nullopt;
}

// Reads a number that has only digits, at most one point or comma, and perhaps a minus in front. Calculated
// numbers may be tiny, like "5.6e-14". There is no value for any other text. Scripts may calculate "-0.00",
// which viewers write without its minus.
std::optional<Number> readNumber(std::u16string_view text) {
    constexpr std::size_t longest = 100;
    const std::size_t end = std::min(text.find(u"e-"), text.size());
    const auto shift = end == text.size() ? std::optional<std::size_t>(0) : smallNumber(text.substr(end + 2));
    if (text.size() > longest || !shift) {
        return std::nullopt;
    }
    text = text.substr(0, end);
    const bool isNegative = text.starts_with(u'-') && text.find_first_of(u"123456789") != text.npos;
    text.remove_prefix(text.starts_with(u'-') ? 1 : 0);
    const std::size_t point = std::min(text.find_first_of(u".,"), text.size());
    const std::u16string_view decimals = text.substr(std::min(point + 1, text.size()));
    Number number{isNegative, std::u16string(text.substr(0, point)), std::u16string(decimals)};
    const std::u16string digits = number.whole + number.decimals;
    if (digits.empty() || !std::ranges::all_of(digits, isDigit)) {
        return std::nullopt;
    }
    number.whole.insert(0, *shift, u'0');
    number.decimals.insert(0, number.whole, number.whole.size() - *shift, *shift);
    number.whole.resize(number.whole.size() - *shift);
    return number;
}

// Whether people may have written the number for a thousand times as much, as in "1.234" and "1,234".
bool mayBeThousands(const Number& number) {
    return number.decimals.size() == 3 && !number.whole.empty() && number.whole.size() <= 3 &&
           number.whole[0] != u'0';
}

// Whether viewers may differ in how they round to this number of decimals, because half a unit is left over.
// They calculate with binary numbers, so that a tiny bit more or less counts as half a unit, too.
bool isHalf(const Number& number, std::size_t decimals) {
    std::u16string rest = number.decimals.substr(std::min(decimals, number.decimals.size()));
    rest.resize(8, u'0');
    return rest == u"50000000" || rest == u"49999999";
}

// The number with this many decimals, without zeros in front.
Number rounded(Number number, std::size_t decimals) {
    const bool goesUp = number.decimals.size() > decimals && number.decimals[decimals] >= u'5';
    number.decimals.resize(decimals, u'0');
    std::u16string all = u'0' + number.whole + number.decimals;
    for (std::size_t at = all.size(); goesUp && at-- > 0;) {
        all[at] = all[at] == u'9' ? u'0' : static_cast<char16_t>(all[at] + 1);
        if (all[at] != u'0') {
            break;
        }
    }
    const std::size_t point = all.size() - decimals;
    const std::size_t first = std::min(all.find_first_not_of(u'0'), point - 1);
    return {number.isNegative, all.substr(first, point - first), all.substr(point)};
}

constexpr std::size_t numberStyles = 5;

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
    constexpr std::size_t longest = 100;
    if (script.size() > longest) {
        return std::nullopt;
    }
    const std::vector<std::u16string> amount = argumentsOf(script, u"AFNumber_Format");
    const std::vector<std::u16string> percentage = argumentsOf(script, u"AFPercent_Format");
    const bool isAmount = amount.size() == 6;
    const std::vector<std::u16string>& arguments = isAmount ? amount : percentage;
    const auto decimals = arguments.size() < 2 ? std::nullopt : smallNumber(arguments[0]);
    const auto style = arguments.size() < 2 ? std::nullopt : smallNumber(arguments[1]);
    if (!decimals || !style || *style >= numberStyles) {
        return std::nullopt;
    }
    return isAmount ? NumberFormat{false, *decimals, *style, amount[2], amount[4], amount[5] == u"true"}
                    : NumberFormat{true, *decimals, *style, {}, {}, false};
}

// The number that a percentage shows: 19 for 0.19.
Number inPercent(Number number) {
    number.decimals.resize(std::max<std::size_t>(number.decimals.size(), 2), u'0');
    number.whole += number.decimals.substr(0, 2);
    number.decimals.erase(0, 2);
    return number;
}

bool isZero(const Number& number) {
    return (number.whole + number.decimals).find_first_not_of(u'0') == std::u16string::npos;
}

// Writes the number as the format asks, with all its decimals.
std::u16string formatted(const Number& number, const NumberFormat& format) {
    const std::u16string digits = written(number, format.style);
    const std::u16string text = format.isPercentage      ? digits + u'%'
                                : format.isCurrencyFirst ? format.currency + digits
                                                         : digits + format.currency;
    const bool hasBrackets =
        format.negative == u"2" || format.negative == u"3" || format.negative.starts_with(u"Parens");
    return !number.isNegative ? text : hasBrackets ? u'(' + text + u')' : u'-' + text;
}

// The first number in the text of a look, and what stands around it.
struct SeenNumber {
    std::u16string_view before, number, behind;
    std::u16string digits;  // those of the number

    bool isNegative() const;
    bool hasDigitsOf(const Number& other) const;
};

std::optional<SeenNumber> findNumber(std::u16string_view text) {
    constexpr std::u16string_view parts = u"0123456789.,' \u00A0\u2019\u202F\uFFFD";
    std::size_t begin = text.find_first_of(allDigits);
    if (begin == text.npos) {
        return std::nullopt;
    }
    const std::size_t last = text.substr(0, text.find_first_not_of(parts, begin)).find_last_of(allDigits);
    // The point in "$.50" belongs to the number, but not the one in "Rs.50".
    const bool hasPoint = begin > 0 && (text[begin - 1] == u'.' || text[begin - 1] == u',') &&
                          (begin == 1 || !u_isalpha(text[begin - 2]));
    begin -= hasPoint ? 1 : 0;
    const std::u16string_view number = text.substr(begin, last + 1 - begin);
    return SeenNumber{text.substr(0, begin), number, text.substr(last + 1), digitsOf(number)};
}

// Whether the number has a minus or stands in brackets. The minus may also be in front of a currency, as in
// "-EUR 12", or behind it. In "US-$ 12" and "12,-", the hyphen isn't a minus.
bool SeenNumber::isNegative() const {
    constexpr std::size_t longestCurrency = 6;  // with blanks, as in " Euro "
    constexpr std::u16string_view minuses = u"-\u2013\u2212";
    if (!behind.empty() &&
        (minuses.find(behind.front()) != minuses.npos ||
         (minuses.find(behind.back()) != minuses.npos && behind[0] != u',' && behind[0] != u'.'))) {
        return true;
    }
    const std::size_t sign = before.find_last_of(u"-\u2013\u2212(");
    if (sign == before.npos) {
        return false;
    }
    const std::u16string_view currency = before.substr(sign + 1);
    const bool beginsWord = sign == 0 || u_isblank(before[sign - 1]);
    return currency.empty() ||
           (beginsWord && currency.size() <= longestCurrency && currency.find(u')') == currency.npos);
}

// Whether both numbers have the same digits, with a point or comma in front of the decimals. Something else
// may stand between the digits of a large number, as in "12,34,567", but always in front of the last three.
bool SeenNumber::hasDigitsOf(const Number& other) const {
    if (digits != other.whole + other.decimals) {
        return false;
    }
    const std::size_t decimals = other.decimals.size();
    const std::size_t point = number.size() - (decimals == 0 ? 0 : std::min(number.size(), decimals + 1));
    const std::u16string_view whole = number.substr(0, point);
    const std::size_t separator = whole.find_last_not_of(allDigits);
    const bool isGrouped = whole.size() - separator == 4 && isDigit(whole[0]) &&
                           (whole.find(u'.') == whole.npos || whole.find(u',') == whole.npos);
    return (separator == whole.npos || isGrouped) &&
           (decimals == 0 || number[point] == u'.' || number[point] == u',');
}

// Whether the text is a currency: a symbol, a code such as "EUR", or another short name in a country where
// people write decimal commas.
bool isCurrency(std::u16string_view text) {
    constexpr std::u16string_view others = u" Euro Euros euro euros Fr SFr Kr kr zł Kč Ft lei Rp TL ";
    if (std::ranges::any_of(text, [](char16_t c) { return u_charType(c) == U_CURRENCY_SYMBOL; })) {
        return true;
    }
    std::u16string name(text);
    std::erase_if(name, [](char16_t c) { return !u_isalpha(c); });
    UErrorCode error = U_ZERO_ERROR;
    return (name.size() == 3 && std::ranges::all_of(name, u_isupper) &&
            ucurr_isAvailable(name.c_str(), U_DATE_MIN, U_DATE_MAX, &error)) ||
           (!name.empty() && others.find(u' ' + name + u' ') != others.npos);
}

// Whether the text has no other words than the number and perhaps its currency or unit.
bool isAmount(const SeenNumber& seen) {
    constexpr std::size_t longestUnit = 6;  // with a blank, as in " Std."
    const std::u16string_view behind = seen.behind;
    return (std::ranges::none_of(seen.before, u_isalpha) || isCurrency(seen.before)) &&
           behind.find_first_of(allDigits) == behind.npos &&
           (behind.size() <= longestUnit || isCurrency(behind.substr(0, behind.find(u' ', 1))));
}

}  // namespace

std::u16string digitsOf(std::u16string_view text) {
    std::u16string digits;
    std::ranges::copy_if(text, std::back_inserter(digits), isDigit);
    return digits;
}

bool writesDecimalComma(std::u16string_view script) {
    const std::optional<NumberFormat> format = readFormat(script);
    return format && hasDecimalComma(format->style);
}

bool mayHaveDecimalComma(std::u16string_view text) {
    const std::optional<SeenNumber> seen = findNumber(text);
    if (!seen || !isAmount(*seen)) {
        return false;
    }
    const std::u16string_view number = seen->number;
    const std::size_t comma = number.find(u','), point = number.find(u'.');
    if (comma != number.npos) {
        const std::u16string_view behind = number.substr(comma + 1);
        return std::ranges::all_of(behind, isDigit) && (behind.size() != 3 || point != number.npos);
    }
    bool areThousands = point != number.npos && point > 0 && point <= 3 && number[0] != u'0';
    for (std::size_t at = point; at < number.size() && areThousands; at += 4) {
        areThousands = number[at] == u'.' && digitsOf(number.substr(at + 1, 3)).size() == 3;
    }
    return areThousands;
}

FormattedText formattedNumber(const std::u16string& value, std::u16string_view script, NumberStyle wanted) {
    std::optional<NumberFormat> format = readFormat(script);
    const std::optional<Number> number = readNumber(value);
    if (!number || !format) {
        return {value, false};
    }
    const bool hasComma = value.find(u',') != value.npos, writesComma = hasDecimalComma(format->style);
    if (hasComma != writesComma && mayBeThousands(*number)) {
        return {value, false};
    }
    if (hasComma && !writesComma) {
        // People who type "99,50" have to find it again.
        return {value, wanted != NumberStyle::ROUNDED && !format->isPercentage};
    }
    // Some programs store 19 for 19 %, and most viewers show just that until somebody changes the field.
    if (format->isPercentage && number->whole.find_first_not_of(u'0') != number->whole.npos) {
        return {value, false};
    }
    if (wanted == NumberStyle::PLAIN && !writesComma) {
        constexpr std::size_t american = 0, withoutThousands = 1, thousands = 3;
        format->style = format->style == american ? withoutThousands : format->style;
        format->decimals = format->decimals == thousands ? 0 : format->decimals;
    }
    const Number shown = format->isPercentage ? inPercent(*number) : *number;
    std::size_t decimals = std::max(shown.decimals.size(), format->decimals);
    // "250.000" may be a quarter of a million.
    if (wanted == NumberStyle::ROUNDED || !mayBeThousands(*number)) {
        // Programs calculate numbers like 0.30000000000000004 and 5.6e-14. People type fewer decimals.
        constexpr std::size_t mostTyped = 9;
        const bool isCalculated = (decimals > mostTyped && !hasComma) || value.find(u'e') != value.npos;
        const bool isRounded = wanted == NumberStyle::ROUNDED || isCalculated;
        decimals = rounded(shown, isRounded ? cents : decimals).decimals.find_last_not_of(u'0') + 1;
        decimals = std::max(decimals, format->decimals);
        decimals += isHalf(shown, decimals) ? 1 : 0;
    }
    // Some scripts write a negative number in red, and most viewers then leave out the minus.
    const bool mayLackMinus = number->isNegative && (format->negative == u"1" || format->negative == u"Red");
    return {formatted(rounded(shown, decimals), *format), !mayLackMinus};
}

bool showsNumber(std::u16string_view look, std::u16string_view value, std::u16string_view script) {
    const std::optional<Number> number = readNumber(value);
    const std::optional<NumberFormat> format = readFormat(script);
    std::u16string text(look);
    if (const std::size_t at = format ? text.find(format->currency) : text.npos; at != text.npos) {
        text.erase(at, format->currency.size());  // it may have a hyphen of its own
    }
    const std::optional<SeenNumber> seen = findNumber(text);
    if (!seen) {
        return number && isZero(*number) && look.find_first_not_of(u"- \u2013") == look.npos &&
               mayHideZero(script);
    }
    // Other digits behind the number belong to the value, as in "10-20 EUR", unless the script writes them.
    const std::size_t other = seen->behind.find_first_of(allDigits);
    if (other != look.npos && script.find(seen->behind.substr(other)) == script.npos) {
        return false;
    }
    const bool isPercentage =
        format ? format->isPercentage : look.find(u'%') != look.npos && writesPercentage(script);
    // Some programs store an amount as people write it, such as "1.234,50". And numbers like "0012" are
    // codes.
    const bool isCode = number && number->whole.size() > 1 && number->whole[0] == u'0';
    if (!number || isCode) {
        return seen->number == value && !seen->isNegative() && !isPercentage;
    }
    // -0.004 may be written as 0.00, too.
    const bool hasSign = seen->number.find_first_of(u"123456789") != look.npos;
    if (hasSign && seen->isNegative() != number->isNegative) {
        return false;
    }
    const Number shown = isPercentage ? inPercent(*number) : *number;
    const std::size_t fewest = format ? format->decimals : std::min(shown.decimals.size(), cents);
    const std::size_t most = format ? format->decimals : std::max(shown.decimals.size(), cents);
    for (std::size_t decimals = fewest; decimals <= most; ++decimals) {
        Number up = shown, down = shown;
        if (isHalf(shown, decimals)) {
            up.decimals[decimals] = u'5';
            down.decimals[decimals] = u'4';
        }
        if (seen->hasDigitsOf(rounded(up, decimals)) || seen->hasDigitsOf(rounded(down, decimals))) {
            return true;
        }
    }
    return false;
}

}  // namespace PDF_Acroform
