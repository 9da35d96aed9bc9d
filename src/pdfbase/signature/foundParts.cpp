#include "pdfbase/signature/foundParts.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <string>
#include <string_view>

#include "pdfbase/signature/byteRange.h"
#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

// Many readers take "1 +0 obj" and "1 0%\nobj", too, but none goes without a number. In other words and in
// the sources of programs "obj" stands often.
bool mayFollowNumber(std::string_view before) {
    const auto isBlank = [](char c) {
        return static_cast<unsigned char>(c) <= ' ' || c == '\x80' || c == '\xFF';
    };
    const std::size_t end = static_cast<std::size_t>(
        std::find_if_not(before.rbegin(), before.rend(), isBlank).base() - before.begin());
    const std::string_view text = before.substr(0, end);
    if (text.empty() || std::string_view("0123456789.+-").find(text.back()) != std::string_view::npos) {
        return true;
    }
    if (before.substr(end).find_first_of("\r\n") == std::string_view::npos) {
        return false;
    }
    const std::size_t lineStart = text.find_last_of("\r\n");
    return lineStart == std::string_view::npos || text.find('%', lineStart) != std::string_view::npos;
}

// Looks for the letter at `rare` first, which is rare in all kinds of files.
std::size_t findWord(std::string_view text, std::string_view word, std::size_t rare, std::size_t from) {
    for (std::size_t at = text.find(word[rare], from + rare); at != std::string_view::npos;
         at = text.find(word[rare], at + 1)) {
        if (text.substr(at - rare, word.size()) == word) {
            return at - rare;
        }
    }
    return std::string_view::npos;
}

unsigned integerAt(const std::string& text, std::size_t at) {
    unsigned value = std::numeric_limits<unsigned>::max();  // stays where it is too large
    std::from_chars(text.data() + at, text.data() + text.size(), value);
    return value;
}

}  // namespace

bool findParts(std::istream& file, FoundParts& found, PartsToFind wanted) {
    constexpr std::string_view keyword = "obj", table = "xref", range = "/ByteRange";
    constexpr std::size_t longestHead = 256;  // the numbers with the blanks and comments between them
    std::string text;
    std::int64_t textStart = 0;
    const auto passBack = [&](std::size_t& at, auto&& isPart) {
        const std::size_t before = at;
        while (at > 0 && isPart(static_cast<unsigned char>(text[at - 1]))) {
            --at;
        }
        return at < before;
    };
    return readRange(file, 0, lengthOf(file), [&](std::string_view block) {
        const std::size_t kept = std::min(text.size(), longestHead);
        const auto firstNew = [kept](std::string_view word) {
            return kept < word.size() ? 0 : kept - word.size() + 1;
        };
        textStart += static_cast<std::int64_t>(text.size() - kept);
        text.erase(0, text.size() - kept);
        text += block;
        for (std::size_t at = findWord(text, keyword, 2, firstNew(keyword)); at != std::string::npos;
             at = findWord(text, keyword, 2, at + 1)) {
            const std::size_t farthest = at - std::min(at, longestHead);
            if (!mayFollowNumber(std::string_view(text).substr(farthest, at - farthest))) {
                continue;
            }
            FoundObject object{textStart + static_cast<std::int64_t>(at + keyword.size())};
            std::size_t generation = at, number;
            if (passBack(generation, isWhite) && passBack(generation, isDecimalDigit) &&
                (number = generation, passBack(number, isWhite)) && passBack(number, isDecimalDigit)) {
                object.head = textStart + static_cast<std::int64_t>(number);
                object.number = integerAt(text, number);
                object.generation = integerAt(text, generation);
            }
            found.objects.push_back(object);
        }
        const auto findBehind = [&](std::string_view word, std::size_t rareLetter,
                                    std::vector<std::int64_t>& places) {
            for (std::size_t at = findWord(text, word, rareLetter, firstNew(word)); at != std::string::npos;
                 at = findWord(text, word, rareLetter, at + 1)) {
                places.push_back(textStart + static_cast<std::int64_t>(at + word.size()));
            }
        };
        if (wanted == PartsToFind::ALL) {
            findBehind(table, 0, found.tables);
            findBehind(range, 1, found.ranges);
        }
        return true;
    });
}

}  // namespace PDF_Base
