#include "forms/lookText.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "pdfbase/syntax/hexText.h"
#include "pdfbase/syntax/tokens.h"

namespace PDF_Acroform {

using namespace PDF_Base;

namespace {

bool isDigit(char16_t c) {
    return c >= u'0' && c <= u'9';
}

bool isLetter(char16_t c) {
    return (c >= u'a' && c <= u'z') || c > 0xA0;
}

std::u16string withoutBlanks(std::u16string text) {
    std::erase_if(text, [](char16_t c) { return c <= u' ' || c == 0xA0; });
    return text;
}

std::u16string digitsOf(std::u16string_view text) {
    std::u16string digits;
    std::ranges::copy_if(text, std::back_inserter(digits), isDigit);
    return digits;
}

// Whether the text is the value. When the value is a number, other text may stand around it, as in "$12", but
// nothing that could change the number, as in "-12".
bool isValue(std::u16string_view text, std::u16string_view value) {
    constexpr std::u16string_view ofNumbers = u"0123456789.,'-(";
    const std::size_t at = text.find(value);
    return text == value || (at != text.npos && value.find_first_not_of(ofNumbers) == value.npos &&
                             text.substr(0, at).find_first_of(ofNumbers) == text.npos &&
                             text.substr(at + value.size()).find_first_of(ofNumbers) == text.npos);
}

std::u16string withSmallLetters(std::u16string_view text) {
    std::u16string result(text);
    for (char16_t& c : result) {
        c = c >= u'A' && c <= u'Z' ? static_cast<char16_t>(c + 32) : c;
    }
    return result;
}

// The parts of a date: "d" for its day, "m" for its month, "y" for its year, and "z" for the numbers of a
// time.
using DateParts = std::vector<std::pair<char16_t, int>>;

// Returns the parts in the order of their letters. The English name of a month counts as its number. `order`
// has the letters of a day, a month and a year in the order that the script asks for.
DateParts partsOfDate(std::u16string_view text, std::u16string order) {
    constexpr std::u16string_view months = u"janfebmaraprmayjunjulaugsepoctnovdec";
    constexpr char16_t unknown = 0;
    DateParts parts;
    const auto add = [&](char16_t part, int value) {
        const bool isNew = std::erase(order, part) > 0;
        parts.emplace_back(isNew ? part : unknown, value);
    };
    for (std::size_t at = 0; at < text.size();) {
        const auto isSame = isDigit(text[at]) ? isDigit : isLetter;
        std::size_t end = at;
        while (end < text.size() && isSame(text[end])) {
            ++end;
        }
        const std::u16string_view word = text.substr(at, end - at);
        if (isSame == isDigit && word.size() <= 4) {
            const bool isYear = word.size() == 4;
            if (isYear && parts.empty()) {
                order = u"ymd";  // nobody writes the day between the year and the month
            }
            add(isYear ? u'y' : unknown, std::stoi(std::string(word.begin(), word.end())));
        } else if (const std::size_t month = months.find(word.substr(0, 3));
                   word.size() >= 3 && month != months.npos && month % 3 == 0) {
            add(u'm', static_cast<int>(month / 3) + 1);
        }
        at = std::max(end, at + 1);
    }
    order += u'z';
    for (auto& [part, value] : parts) {
        if (part == unknown) {
            part = order.front();
            order.erase(0, order.size() > 1 ? 1 : 0);
        }
    }
    std::ranges::stable_sort(parts, {}, &DateParts::value_type::first);
    return parts;
}

// Whether both texts are the same date. The format in the script decides whether 01/02 is in January or in
// February. The last "d" in a format counts, because "dddd" in front of the date is a day of the week.
bool isSameDate(std::u16string_view one, std::u16string_view other, std::u16string_view script) {
    const std::u16string_view format = script.substr(0, script.find(u')'));
    std::u16string order = u"mdy";
    std::ranges::stable_sort(order, {}, [&](char16_t part) { return format.rfind(part); });
    const DateParts parts = partsOfDate(one, order);
    return parts.size() >= 3 && parts == partsOfDate(other, order);
}

}  // namespace

std::u16string textOfLook(std::string_view content) {
    std::string text;
    ByteCursor cursor(content);
    for (std::string token = readToken(cursor); !token.empty(); token = readToken(cursor)) {
        if (token == "<") {
            std::string digits;
            cursor.appendUntil(digits, [](char c) { return c == '>'; });
            std::erase_if(digits, [](char c) { return hexDigitValue(c) < 0; });
            text += readHexText(digits, false);
        } else if (token == "(") {
            text += readLiteralString(cursor).value_or(std::string());
        }
    }
    std::u16string units;
    for (const char c : text) {
        units += static_cast<unsigned char>(c);
    }
    return units;
}

std::set<std::string> fontsOfLook(std::string_view content) {
    std::set<std::string> fonts;
    std::string name;
    ByteCursor cursor(content);
    for (std::string token = readToken(cursor); !token.empty(); token = readToken(cursor)) {
        if (token == "(") {
            skipText(cursor);
        } else if (token == "Tf") {
            fonts.insert(name);
        } else if (token.front() == '/') {
            name = token;
        }
    }
    return fonts;
}

bool showsFormatted(std::u16string_view look, std::u16string_view value, std::u16string_view script) {
    const std::u16string lookWords = withSmallLetters(look), valueWords = withSmallLetters(value);
    const std::u16string shown = withoutBlanks(lookWords), wanted = withoutBlanks(valueWords);
    if (wanted.empty()) {
        return false;  // the text may be that of an older value
    }
    if (isValue(shown, wanted)) {
        return true;
    }
    if (script.starts_with(u"AFSpecial_Format")) {  // for telephone numbers and the like
        const std::u16string digits = digitsOf(wanted);
        return !digits.empty() && digits == digitsOf(shown);
    }
    return script.starts_with(u"AFDate_Format") && isSameDate(valueWords, lookWords, script);
}

}  // namespace PDF_Acroform
