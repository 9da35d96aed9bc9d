#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace quillmark::cmd {

// ASCII only: the bytes of other letters stay as they are.
std::string toLowerCase(std::string text);

// As far as the text is a number, with blanks and a sign in front; otherwise 0. Those that are too large
// become the largest. For int, float and std::uint32_t.
template <typename Number = int>
Number decimalNumber(std::string_view text);

// Which words begin an option, and what becomes of words without one.
enum class OptionRules {
    // "-" and a letter. "-1" and "-" are values. An option that is repeated has several values.
    current,
    // Every word with "-" in front. The last value of a repeated option counts. There always is a value for
    // the
    // empty name: the words before the first option.
    older,
};

// The options of a command line: names without "-" and in lower case, each with the words that follow it,
// joined by blanks. Words before the first option belong to the empty name.
class CommandLine {
public:
    explicit CommandLine(OptionRules rules = OptionRules::current) : rules_(rules) {}

    // The words behind the program's name. False when there are none.
    bool parse(std::span<const std::string> words);

    bool isEmpty() const { return options_.empty(); }
    std::size_t size() const { return options_.size(); }
    bool has(const std::string& name) const { return options_.contains(name); }
    // The first value. False, and an empty value, when the option wasn't given.
    bool get(const std::string& name, std::string& value) const;
    std::string get(const std::string& name) const;  // empty when it wasn't given
    std::vector<std::string> getAll(const std::string& name) const;
    // The names that aren't known, sorted, as often as they were given.
    std::vector<std::string> findUnknown(std::span<const std::string_view> known) const;
    // Those with different values.
    std::vector<std::string> findRepeated() const;

private:
    bool isOption(const std::string& word) const;
    void store(const std::string& name, const std::string& value);

    OptionRules rules_;
    std::multimap<std::string, std::string> options_;
};

}  // namespace quillmark::cmd
