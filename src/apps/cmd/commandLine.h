#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace quillmark::cmd {

// Changes ASCII letters only: the bytes of other letters stay as they are.
std::string toLowerCase(std::string text);

// The number at the start of the text. Blanks and a sign may stand in front of the number. Returns 0 when
// there is no number, and for a negative number when `Number` is unsigned. A number that `Number` can't hold
// becomes the largest or lowest one that it can hold. `Number` is int, float or std::uint32_t.
template <typename Number = int>
Number decimalNumber(std::string_view text);

// Which words begin an option, and what happens when an option is repeated.
enum class OptionRules {
    // "-" and a letter begin an option; "-1" and "-" are values. An option that is repeated has several
    // values.
    current,
    // Every word with "-" in front begins an option. The last value of a repeated option counts. The words
    // before the first option are the value of the empty name. This name always has a value, which may be an
    // empty text.
    older,
};

// The options of a command line: names without "-" and in lower case, each with the words that follow it,
// joined by blanks. Words before the first option belong to the empty name.
class CommandLine {
public:
    explicit CommandLine(OptionRules rules = OptionRules::current) : rules_(rules) {}

    // Takes the words behind the program's name. Returns false when there are no words. `known` are names of
    // options, which findMistyped() needs.
    bool parse(std::span<const std::string> words, std::span<const std::string_view> known = {});

    bool isEmpty() const { return options_.empty(); }
    std::size_t size() const { return options_.size(); }
    bool has(const std::string& name) const { return options_.contains(name); }
    // Stores the option's first value in `value`. When the option wasn't given, returns false and makes
    // `value` empty.
    bool get(const std::string& name, std::string& value) const;
    std::string get(const std::string& name) const;  // empty when it wasn't given
    std::vector<std::string> getAll(const std::string& name) const;
    // The names of the given options that aren't known, sorted. An option that was given several times is
    // listed several times.
    std::vector<std::string> findUnknown(std::span<const std::string_view> known) const;
    // The names of the options that were given with different values.
    std::vector<std::string> findRepeated() const;
    // The name of a known option that was spelled as other programs do, such as "--user-password=secret" for
    // "-user-passwd". Empty when there is none. Refuse such a command: get() and the other functions return
    // what it probably means.
    const std::string& findMistyped() const { return mistyped_; }

private:
    bool isOption(const std::string& word) const;
    void store(const std::string& name, const std::string& value);

    OptionRules rules_;
    std::multimap<std::string, std::string> options_;
    std::string mistyped_;
};

}  // namespace quillmark::cmd
