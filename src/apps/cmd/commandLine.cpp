#include "apps/cmd/commandLine.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <limits>

#include "platform/textEncoding.h"

namespace quillmark::cmd {

namespace {

char lowerCase(char character) {
    return character >= 'A' && character <= 'Z' ? static_cast<char>(character - 'A' + 'a') : character;
}

// The known option that a word means, but spells as other programs do: "--name", "–name", "--name=value".
// Text programs make long dashes of short ones. With one dash, only passwords count: "-user-password" and
// "-user-passwd=secret" mean "user-passwd". Empty for any other word, such as "- see annex", and for options
// that are written correctly.
std::string meantOption(const std::string& word, std::span<const std::string_view> known) {
    constexpr std::u16string_view dashes = u"-\u2010\u2011\u2012\u2013\u2014\u2015\u2212\uFE58\uFE63\uFF0D";
    const std::u16string text = *decodeText(word, narrowEncoding());
    const std::size_t start = std::min(text.find_first_not_of(dashes), text.size());
    const std::u16string_view front = std::u16string_view(text).substr(0, start);
    if (front.empty()) {
        return {};
    }
    std::string name = toLowerCase(*encodeText(text.substr(start, text.find(u'=') - start), "UTF-8"));
    constexpr std::string_view inFull = "password", passwd = "passwd";
    if (const std::size_t place = name.find(inFull); place != std::string::npos) {
        name.replace(place, inFull.size(), passwd);
    }
    const bool isMisspelled = front != u"-" || (name.ends_with(passwd) && toLowerCase(word) != "-" + name);
    return isMisspelled && std::ranges::find(known, name) != known.end() ? name : std::string();
}

}  // namespace

std::string toLowerCase(std::string text) {
    std::transform(text.begin(), text.end(), text.begin(), lowerCase);
    return text;
}

template <typename Number>
Number decimalNumber(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n\v\f"), text.size()));
    if (text.starts_with('+')) {
        text.remove_prefix(1);
        if (text.starts_with('-')) {
            return 0;
        }
    }
    Number number = 0;
    const auto error = std::from_chars(text.data(), text.data() + text.size(), number).ec;
    if (error == std::errc::result_out_of_range) {
        using Limits = std::numeric_limits<Number>;
        return text.starts_with('-') ? Limits::lowest() : Limits::max();
    }
    return number;
}
template int decimalNumber(std::string_view text);
template float decimalNumber(std::string_view text);
template std::uint32_t decimalNumber(std::string_view text);

bool CommandLine::isOption(const std::string& word) const {
    if (!word.starts_with('-')) {
        return false;
    }
    const char next = word.size() > 1 ? lowerCase(word[1]) : '\0';
    return rules_ == OptionRules::older || (next >= 'a' && next <= 'z');
}

void CommandLine::store(const std::string& name, const std::string& value) {
    if (rules_ == OptionRules::older) {
        options_.erase(name);
    }
    options_.emplace(name, value);
}

bool CommandLine::parse(std::span<const std::string> words, std::span<const std::string_view> known) {
    options_.clear();
    mistyped_.clear();
    if (words.empty()) {
        return false;
    }
    std::string name;
    std::string value;
    bool isPending = rules_ == OptionRules::older;
    for (const std::string& word : words) {
        const std::string meant = meantOption(word, known);
        mistyped_ = mistyped_.empty() ? meant : mistyped_;
        if (isOption(word) || !meant.empty()) {
            if (isPending) {
                store(name, value);
            }
            name = meant.empty() ? toLowerCase(word.substr(1)) : meant;
            value.clear();
        } else {
            value += (value.empty() ? "" : " ") + word;
        }
        isPending = true;
    }
    store(name, value);
    return true;
}

bool CommandLine::get(const std::string& name, std::string& value) const {
    const auto found = options_.lower_bound(name);
    const bool isGiven = found != options_.end() && found->first == name;
    value = isGiven ? found->second : std::string();
    return isGiven;
}

std::string CommandLine::get(const std::string& name) const {
    std::string value;
    get(name, value);
    return value;
}

std::vector<std::string> CommandLine::getAll(const std::string& name) const {
    std::vector<std::string> values;
    const auto [first, last] = options_.equal_range(name);
    for (auto option = first; option != last; ++option) {
        values.push_back(option->second);
    }
    return values;
}

std::vector<std::string> CommandLine::findUnknown(std::span<const std::string_view> known) const {
    std::vector<std::string> names;
    for (const auto& [name, value] : options_) {
        if (std::find(known.begin(), known.end(), name) == known.end()) {
            names.push_back(name);
        }
    }
    return names;
}

std::vector<std::string> CommandLine::findRepeated() const {
    std::vector<std::string> names;
    for (auto first = options_.begin(); first != options_.end();) {
        const auto next = options_.upper_bound(first->first);
        if (std::any_of(first, next, [&](const auto& option) { return option.second != first->second; })) {
            names.push_back(first->first);
        }
        first = next;
    }
    return names;
}

}  // namespace quillmark::cmd
