#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "apps/cmd/commandLine.h"
#include "apps/cmd/reporter.h"
#include "signmodule/records/choices.h"

// Functions that read the values of options. When an option doesn't know a word in its value, these functions
// only print a warning. For options with Option::isStrict, checkRequests() has refused such a word before.
// The only exception is the word "date" in -sign-flag.
namespace quillmark::cmd {

// Splits the text at the separators. Several separators in a row count as one. Blanks and line ends around
// the words are removed. When a separator stands behind the last word, an empty word is added at the end.
std::vector<std::string> splitWords(std::string_view text, std::string_view separators = " ");

// A value such as "<password> <path>", split into its first word and the unchanged rest. When the value is a
// single word, `word` is empty and `rest` has that word.
struct LeadingWord {
    std::string word;
    std::string rest;
};
LeadingWord splitLeadingWord(std::string_view text);

// The text as a number. Blanks and a sign may stand in front of the number. The result is empty when the text
// has anything else, such as "300,5" or "10pt". `Number` is int or float.
template <typename Number = int>
std::optional<Number> wholeNumber(std::string_view text);
// The text as a whole number, which may have the prefixes of C: 10, 0x1f, 017, -1. Only the lowest 32 bits of
// the number count. The result is empty when the text has no number, or anything behind it.
std::optional<int> numberWithBase(const std::string& text);

// Sets `target` to the number of the word that is the option's value. When the option isn't given, or when
// the word is unknown, `target` stays as it is.
void choose(const CommandLine& options, std::string_view name, std::span<const PdfDigSigSub::Choice> words,
            int& target, Reporter& reporter);
// The bits of all words in the option's value. When a word stands for 0, the whole result is 0.
unsigned int flagsOf(const CommandLine& options, std::string_view name, std::string_view separators,
                     std::span<const PdfDigSigSub::Choice> words, Reporter& reporter);

inline constexpr std::string_view blanksAndBars = " |";

}  // namespace quillmark::cmd
