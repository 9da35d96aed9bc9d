#include "forms/valueFormat.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

namespace PDF_Acroform {

namespace {

bool isDigit(char16_t c) {
    return c >= u'0' && c <= u'9';
}

bool isLetter(char16_t c) {
    return (c >= u'a' && c <= u'z') || c > 0xA0;
}

std::u16string withoutBlanks(std::u16string_view text) {
    std::u16string result(text);
    std::erase_if(result, [](char16_t c) { return c <= u' ' || c == 0xA0; });
    return result;
}

// The text without what stands between the parts of a telephone number or postal code.
std::u16string withoutSeparators(std::u16string_view text) {
    std::u16string result = withoutBlanks(text);
    std::erase_if(result,
                  [](char16_t c) { return c == u'-' || c == u'.' || c == u'(' || c == u')' || c == u'/'; });
    return result;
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
    std::u16string_view half;  // of the day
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
        } else if (word == u"am" || word == u"pm") {
            half = word;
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
    const auto hour = std::ranges::find(parts, u'z', &DateParts::value_type::first);
    if (!half.empty() && hour != parts.end()) {
        hour->second = hour->second % 12 + (half == u"pm" ? 12 : 0);
    }
    std::ranges::stable_sort(parts, {}, &DateParts::value_type::first);
    return parts;
}

// Whether both texts are the same date. The format in the script decides whether 01/02 is in January or in
// February. The last "d" in a format counts, because "dddd" in front of the date is a day of the week.
bool isSameDate(std::u16string_view one, std::u16string_view other, std::u16string_view script) {
    const std::u16string_view format = script.substr(0, script.find(u')'));
    std::u16string order = script.starts_with(u"AFTime") ? u"" : u"mdy";
    std::ranges::stable_sort(order, {}, [&](char16_t part) { return format.rfind(part); });
    const DateParts parts = partsOfDate(one, order), others = partsOfDate(other, order);
    // People type "1.2.24" for 01.02.2024.
    const auto isSamePart = [](const auto& part, const auto& otherPart) {
        const bool isShort = part.first == u'y' && std::min(part.second, otherPart.second) < 100;
        return part == otherPart ||
               (isShort && part.first == otherPart.first && part.second % 100 == otherPart.second % 100);
    };
    return parts.size() >= (order.empty() ? 2 : 3) && std::ranges::equal(parts, others, isSamePart);
}

bool isDateFormat(std::u16string_view script) {
    return script.starts_with(u"AFDate_Format") || script.starts_with(u"AFTime_Format");
}

constexpr std::u16string_view specialFormat = u"AFSpecial_Format(";

// Writes the digits of an American postal code, telephone number or social security number as the script
// asks. A text with another number of digits, or with letters, stays as it is.
FormattedText specialText(std::u16string_view value, std::u16string_view script) {
    constexpr std::array<std::pair<char16_t, std::u16string_view>, 5> forms = {{{u'0', u"99999"},
                                                                                {u'1', u"99999-9999"},
                                                                                {u'2', u"(999) 999-9999"},
                                                                                {u'2', u"999-9999"},
                                                                                {u'3', u"999-99-9999"}}};
    const std::u16string digits = digitsOf(value);
    const char16_t kind =
        script.substr(specialFormat.size(), 1).empty() ? u'\0' : script[specialFormat.size()];
    for (const auto& [kindOfForm, form] : forms) {
        if (kind == kindOfForm && std::ranges::count(form, u'9') == std::ssize(digits) &&
            value.find_first_not_of(u"0123456789-.() ") == value.npos) {
            std::u16string text(form);
            auto digit = digits.begin();
            std::ranges::for_each(text, [&](char16_t& c) { c = c == u'9' ? *digit++ : c; });
            return {text};
        }
    }
    return {std::u16string(value), false};
}

}  // namespace

FormattedText formattedValue(const std::u16string& value, std::u16string_view script, NumberStyle wanted) {
    constexpr std::u16string_view known = u"AF";  // what all functions begin with that viewers have
    if (script.empty() || isDateFormat(script) || (value.empty() && script.starts_with(known))) {
        return {value};
    }
    return script.starts_with(specialFormat) ? specialText(value, script)
                                             : formattedNumber(value, script, wanted);
}

bool isSameText(std::u16string_view one, std::u16string_view other) {
    return withoutBlanks(one) == withoutBlanks(other);
}

bool showsFormatted(std::u16string_view look, std::u16string_view value, std::u16string_view script) {
    const std::u16string shown = withSmallLetters(look), wanted = withSmallLetters(value);
    if (withoutBlanks(wanted).empty()) {
        return false;  // the text may be that of an older value
    }
    if (isSameText(shown, wanted)) {
        return true;
    }
    if (script.starts_with(specialFormat)) {
        return !digitsOf(wanted).empty() && withoutSeparators(wanted) == withoutSeparators(shown);
    }
    return isDateFormat(script) ? isSameDate(wanted, shown, script) : showsNumber(look, value, script);
}

}  // namespace PDF_Acroform
