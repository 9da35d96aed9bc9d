#include "forms/formatScript.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>

namespace PDF_Acroform {

namespace {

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

bool comparesWithZero(std::u16string_view script) {
    for (std::size_t at = script.find(u'0'); at != script.npos; at = script.find(u'0', at + 1)) {
        const std::size_t sign = script.substr(0, at).find_last_not_of(u" \"'");
        if (sign != script.npos && (script[sign] == u'=' || script[sign] == u'<' || script[sign] == u'>')) {
            return true;
        }
    }
    return false;
}

// Whether the script gives the value a text of dashes, or an empty one, as in `event.value = ""` and
// `event.value = event.value == 0 ? "-" : ...`, perhaps by way of a variable. Texts that become part of
// another one don't count.
bool givesDashOrNothing(std::u16string_view script) {
    constexpr std::u16string_view assignment = u"event.value=";
    constexpr std::size_t mostNames = 8;
    std::u16string blankless(script);
    std::erase_if(blankless, u_isUWhiteSpace);
    const std::u16string_view code = blankless;
    std::vector<std::u16string_view> names{u"event.value"};  // what the value is, or becomes
    for (std::size_t at = 0; (at = code.find(assignment, at)) != code.npos && names.size() < mostNames;) {
        at += assignment.size();
        const std::size_t begin = at;
        while (at < code.size() && u_isalnum(code[at])) {
            ++at;
        }
        if (at > begin && (at == code.size() || code[at] == u';' || code[at] == u'}')) {
            names.push_back(code.substr(begin, at - begin));
        }
    }
    bool isGiven = false;  // whether the value gets what comes next
    for (std::size_t at = 1; at < code.size(); ++at) {
        const char16_t c = code[at], before = code[at - 1];
        const bool isAssigned = c == u'=' && code.substr(at + 1, 1) != u"=" && before != u'=' &&
                                before != u'!' && before != u'<' && before != u'>';
        if (c == u'"' || c == u'\'') {
            const std::size_t end = std::min(code.find(c, at + 1), code.size() - 1);
            const std::u16string_view text = code.substr(at + 1, end - at - 1), behind = code.substr(end + 1);
            const std::u16string_view front = code.substr(0, at);
            const bool isWhole = (before == u'=' || before == u'?' || before == u':') &&
                                 !front.ends_with(u"==") && !front.ends_with(u"!=") &&
                                 !behind.starts_with(u'+');
            if (isGiven && isWhole &&
                (text.find_first_not_of(u"-\u2013") == text.npos || text == u"\\u2013")) {
                return true;
            }
            at = end;
        } else if (isAssigned) {
            isGiven =
                std::ranges::any_of(names, [&](auto name) { return code.substr(0, at).ends_with(name); });
        } else {
            isGiven = isGiven && c != u';' && c != u'{' && c != u'}';
        }
    }
    return false;
}

}  // namespace

std::u16string withoutComments(std::u16string_view script) {
    std::u16string code;
    char16_t quote = 0;
    for (std::size_t at = 0; at < script.size(); ++at) {
        const char16_t c = script[at];
        const std::u16string_view two = quote == 0 ? script.substr(at, 2) : std::u16string_view();
        if (two == u"//" || two == u"/*") {
            const std::size_t end =
                two == u"//" ? script.find_first_of(u"\r\n", at) : script.find(u"*/", at + 2);
            at = end == script.npos ? script.size() : two == u"//" ? end : end + 1;
            code += u' ';
            continue;
        }
        code += c;
        if (c == u'\\' && at + 1 < script.size()) {
            code += script[++at];
        } else if (c == quote) {
            quote = 0;
        } else if (quote == 0 && (c == u'"' || c == u'\'')) {
            quote = c;
        }
    }
    return code;
}

bool isRunnable(std::u16string_view script) {
    for (std::size_t at = script.find(u'\\'); at != script.npos; at = script.find(u'\\', at + 2)) {
        const std::u16string_view escape = script.substr(at + 1, 5);
        // Newer viewers also know "\u{24}".
        if (escape.starts_with(u'u') && !escape.starts_with(u"u{") &&
            escape.find_first_not_of(u"0123456789abcdefABCDEF", 1) != escape.npos) {
            return false;
        }
    }
    return true;
}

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

bool mayHideZero(std::u16string_view script) {
    return comparesWithZero(script) && givesDashOrNothing(script);
}

bool writesPercentage(std::u16string_view script) {
    const std::size_t hundred = script.find(u"100");
    const std::size_t sign = script.substr(0, hundred).find_last_not_of(u' ');
    return hundred == script.rfind(u"100") && sign != script.npos && script[sign] == u'*';
}

}  // namespace PDF_Acroform
