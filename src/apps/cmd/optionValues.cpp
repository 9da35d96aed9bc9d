#include "apps/cmd/optionValues.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <cstdlib>

namespace quillmark::cmd {

using PdfDigSigSub::Choice;

namespace {

constexpr std::string_view blanks = " \t\r\n";

void dropLeading(std::string_view& text, std::string_view characters) {
    text.remove_prefix(std::min(text.find_first_not_of(characters), text.size()));
}

const Choice* find(std::span<const Choice> words, std::string_view word) {
    const auto found = std::ranges::find(words, word, &Choice::word);
    return word.empty() || found == words.end() ? nullptr : &*found;
}

}  // namespace

std::vector<std::string> splitWords(std::string_view text, std::string_view separators) {
    std::vector<std::string> words;
    const std::string skipped = std::string(blanks) + std::string(separators);
    dropLeading(text, skipped);
    while (!text.empty()) {
        const std::size_t end = std::min(text.find_first_of(separators), text.size());
        const std::string_view word = text.substr(0, end);
        words.emplace_back(word.substr(0, word.find_last_not_of(blanks) + 1));
        text.remove_prefix(end);
        if (!text.empty()) {
            dropLeading(text, skipped);
            if (text.empty()) {
                words.emplace_back();
            }
        }
    }
    return words;
}

LeadingWord splitLeadingWord(std::string_view text) {
    dropLeading(text, blanks);
    const std::size_t end = std::min(text.find(' '), text.size());
    std::string_view rest = text.substr(end);
    dropLeading(rest, blanks);
    if (rest.empty()) {
        return {"", std::string(text.substr(0, text.find_last_not_of(blanks) + 1))};
    }
    return {std::string(text.substr(0, end)), std::string(rest)};
}

template <typename Number>
std::optional<Number> wholeNumber(std::string_view text) {
    dropLeading(text, blanks);
    if (text.starts_with('+') && !text.starts_with("+-")) {
        text.remove_prefix(1);
    }
    Number number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    const bool isWhole = error == std::errc() && end == text.data() + text.size();
    return isWhole && std::isfinite(number) ? std::optional(number) : std::nullopt;
}
template std::optional<int> wholeNumber(std::string_view text);
template std::optional<float> wholeNumber(std::string_view text);

std::optional<int> numberWithBase(const std::string& text) {
    char* end = nullptr;
    const auto number = static_cast<std::uint32_t>(std::strtoull(text.c_str(), &end, 0));
    const bool isWhole = !text.empty() && end == text.c_str() + text.size();
    return isWhole ? std::optional(static_cast<int>(number)) : std::nullopt;
}

void choose(const CommandLine& options, std::string_view name, std::span<const Choice> words, int& target,
            Reporter& reporter) {
    const std::string value = options.get(std::string(name));
    if (const Choice* found = find(words, value)) {
        target = found->number;
    } else if (!value.empty()) {
        reporter.warnUnknownValue(name, value);
    }
}

unsigned int flagsOf(const CommandLine& options, std::string_view name, std::string_view separators,
                     std::span<const Choice> words, Reporter& reporter) {
    unsigned int flags = 0;
    for (const std::string& word : splitWords(options.get(std::string(name)), separators)) {
        if (const Choice* found = find(words, word)) {
            if (found->number == 0) {
                return 0;
            }
            flags |= static_cast<unsigned int>(found->number);
        } else if (!word.empty()) {
            reporter.warnUnknownValue(name, word);
        }
    }
    return flags;
}

}  // namespace quillmark::cmd
