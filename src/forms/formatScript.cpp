#include "forms/formatScript.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <set>
#include <span>

namespace PDF_Acroform {

namespace {

// Reads the character behind a backslash at the position `at`, and moves `at` to its end: "u20AC", "x80" or a
// character that stands for itself. There is no value for other escapes.
std::optional<char16_t> readEscape(std::u16string_view text, std::size_t& at) {
    const char16_t kind = at + 1 < text.size() ? text[at + 1] : u'\0';
    if (kind == u'"' || kind == u'\'' || kind == u'\\') {
        ++at;
        return kind;
    }
    const std::size_t length = kind == u'u' ? 4 : kind == u'x' ? 2 : 0;
    const std::u16string_view code = text.substr(std::min(at + 2, text.size()), length);
    const std::string digits(code.begin(), code.end());
    std::uint16_t unit = 0;
    const char* const end = std::from_chars(digits.data(), digits.data() + digits.size(), unit, 16).ptr;
    if (length == 0 || digits.size() < length || end != digits.data() + length) {
        return std::nullopt;
    }
    at += length + 1;
    return unit;
}

constexpr std::u16string_view comparisons = u"=!<>";

bool isPartOfName(char16_t c) {
    return u_isalnum(c) || c == u'.' || c == u'_' || c == u'$';
}

bool isText(std::u16string_view word) {
    return word.starts_with(u'"') || word.starts_with(u'\'');
}

// Divides a script into names, numbers, texts and signs. A text has the quote in front, but not the one
// behind. The signs of a comparison, such as "==", are one word.
std::vector<std::u16string_view> wordsOf(std::u16string_view script) {
    std::vector<std::u16string_view> words;
    for (std::size_t at = 0, next = 0; at < script.size(); at = next) {
        const char16_t c = script[at];
        std::size_t end = at + 1;
        if (isPartOfName(c)) {
            while (end < script.size() && isPartOfName(script[end])) {
                ++end;
            }
        } else if (comparisons.find(c) != comparisons.npos) {
            end = std::min(script.find_first_not_of(comparisons, at), script.size());
        } else if (isText(script.substr(at))) {
            while (end < script.size() && script[end] != c) {
                end += script[end] == u'\\' ? 2 : 1;
            }
            end = std::min(end, script.size());
        }
        if (!u_isUWhiteSpace(c)) {
            words.push_back(script.substr(at, end - at));
        }
        next = end + (isText(script.substr(at)) ? 1 : 0);
    }
    return words;
}

// The characters that a text of wordsOf() stands for. There is no value when one of its escapes isn't
// understood.
std::optional<std::u16string> charactersOf(std::u16string_view text) {
    std::u16string characters;
    for (std::size_t at = 1; at < text.size(); ++at) {
        const std::optional<char16_t> character = text[at] == u'\\' ? readEscape(text, at) : text[at];
        if (!character) {
            return std::nullopt;
        }
        characters += *character;
    }
    return characters;
}

// Whether the script gives the value a text of dashes, or an empty one, as in `event.value = ""` and
// `event.value = event.value == 0 ? "-" : ...`, perhaps by way of a variable. Texts that become part of
// another one don't count, as in `(event.value < 0 ? "-" : "") + ...`.
bool givesDashOrNothing(const std::vector<std::u16string_view>& words) {
    const auto wordAt = [&](std::size_t i) { return i < words.size() ? words[i] : u";"; };
    std::set<std::u16string_view> names{u"event.value"};  // what the value is, or becomes
    for (std::size_t i = 0; i < words.size(); ++i) {
        if (words[i] == u"event.value" && wordAt(i + 1) == u"=" &&
            (wordAt(i + 3) == u";" || wordAt(i + 3) == u"}")) {
            names.insert(wordAt(i + 2));
        }
    }
    struct Bracket {
        bool isAdded;  // whether its content becomes part of a text in front of it
        bool hasText;  // whether it has a text that counts, unless the content becomes part of another one
    };
    std::vector<Bracket> brackets{{false, false}};  // the open ones, in the whole script
    bool isGiven = false;                           // whether the value gets what comes next
    for (std::size_t i = 1; i < words.size(); ++i) {
        const std::u16string_view word = words[i], before = words[i - 1], behind = wordAt(i + 1);
        if (word == u"=") {
            isGiven = names.contains(before);
        } else if (word == u";" || word == u"{" || word == u"}") {
            isGiven = false;
        } else if (word == u"(") {
            brackets.push_back({before == u"+", false});
        } else if (word == u")" && brackets.size() > 1) {
            const Bracket closed = brackets.back();
            brackets.pop_back();
            brackets.back().hasText |= closed.hasText && !closed.isAdded && behind != u"+";
        } else if (isGiven && isText(word) && (before == u"=" || before == u"?" || before == u":") &&
                   behind != u"+") {
            const std::u16string text = charactersOf(word).value_or(u"?");
            brackets.back().hasText |= text.find_first_not_of(u"- \u2013") == text.npos;
        }
    }
    return std::ranges::any_of(brackets, &Bracket::hasText);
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

bool hasPoundsOrYen(std::u16string_view script) {
    return script.find(u"\"\\ua3\"") != script.npos || script.find(u"\"\\ua5\"") != script.npos;
}

std::vector<std::u16string> argumentsOf(std::u16string_view script, std::u16string_view function) {
    std::vector<std::u16string_view> words = wordsOf(script);
    while (!words.empty() && words.back() == u";") {
        words.pop_back();
    }
    if (words.size() < 3 || words[0] != function || words[1] != u"(" || words.back() != u")") {
        return {};
    }
    std::vector<std::u16string> arguments(1);
    for (const std::u16string_view word : std::span(words).subspan(2, words.size() - 3)) {
        const bool isConstant = word == u"true" || word == u"false" || word == u"null" ||
                                word.find_first_not_of(u"0123456789-") == word.npos;
        const std::optional<std::u16string> text = isText(word) ? charactersOf(word) : std::nullopt;
        if (word == u",") {
            arguments.emplace_back();
        } else if (text || isConstant) {
            arguments.back() += text ? *text : std::u16string(word);
        } else {
            return {};
        }
    }
    return arguments;
}

bool mayHideZero(std::u16string_view script) {
    const std::vector<std::u16string_view> words = wordsOf(script);
    // An assignment of 0 counts, too: some scripts compare with a variable.
    const auto isComparedWithZero = [](std::u16string_view word, std::u16string_view next) {
        return comparisons.find(word[0]) != comparisons.npos &&
               next.substr(isText(next) ? 1 : 0).starts_with(u'0');
    };
    return std::ranges::adjacent_find(words, isComparedWithZero) != words.end() && givesDashOrNothing(words);
}

bool writesPercentage(std::u16string_view script) {
    const std::size_t hundred = script.find(u"100");
    const std::size_t sign = script.substr(0, hundred).find_last_not_of(u' ');
    return hundred == script.rfind(u"100") && sign != script.npos && script[sign] == u'*';
}

}  // namespace PDF_Acroform
