/*
 * Scans the bytes of a file for the words that begin objects, tables, byte ranges and pictures,
 * and notes where each of them ends in the file. take() gathers bytes until a block is full,
 * search() goes through it, and finish() searches the rest and hands out the result. search()
 * first marks rare pairs of letters and compares whole words only at the marks; addObject() then
 * looks back from "obj" for the numbers. Between blocks a tail of the text stays for what crosses
 * the border. partsOf() does all this once for a document and keeps the result.
 */
#include "pdfbase/signature/foundParts.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <limits>
#include <memory>
#include <utility>

#include "pdfbase/document/documentState.h"
#include "pdfbase/signature/byteRange.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/hexText.h"

namespace PDF_Base {

namespace {

// Many readers take "1 +0 obj" and "1 0%\nobj", too, but none goes without a number. In other words and in
// the sources of programs "obj" stands often.
bool mayFollowNumber(std::string_view before) {
    const auto isBlank = [](char c) {
        return static_cast<unsigned char>(c) <= ' ' || c == '\x80' || c == '\xFF';
    };
    // The blanks stay apart from the text before them, since a line break among them matters
    // below.
    const std::size_t end = static_cast<std::size_t>(
        std::find_if_not(before.rbegin(), before.rend(), isBlank).base() - before.begin());
    const std::string_view text = before.substr(0, end);
    // Where only blanks stand before the keyword, nothing speaks against a number farther ahead,
    // so the word passes.
    if (text.empty() || std::string_view("0123456789.+-").find(text.back()) != std::string_view::npos) {
        return true;
    }
    // In "an obj" no line ends between the two, so "an" can't be the end of a comment and the word
    // is no keyword.
    if (before.substr(end).find_first_of("\r\n") == std::string_view::npos) {
        return false;
    }
    // The last line may be a comment behind the number. Where the beginning of this line is cut
    // off, a "%" may stand there unseen, so the word passes, too.
    const std::size_t lineStart = text.find_last_of("\r\n");
    return lineStart == std::string_view::npos || text.find('%', lineStart) != std::string_view::npos;
}

constexpr std::string_view keyword = "obj", table = "xref", range = "/ByteRange", picture = "BI";

constexpr std::size_t longestHead = 256;  // the numbers with the blanks and comments between them

// Where one of these words may stand: each has two letters that seldom follow each other elsewhere. Compilers
// make vector instructions of this loop, since its length is fixed.
using Marks = std::array<char, 4096>;
// Reads one byte more than there are marks, so 4097 bytes must be readable from `text` on.
void markRareLetters(const char* text, Marks& marks) {
    for (std::size_t i = 0; i < std::tuple_size_v<Marks>; ++i) {
        const char first = text[i], second = text[i + 1];
        marks[i] = static_cast<char>(((first == 'b') & (second == 'j')) | ((first == 'x') & (second == 'r')) |
                                     ((first == 'e') & (second == 'R')) | ((first == 'B') & (second == 'I')) |
                                     ((first == '#') & (second == '6')));
    }
}

// The keyword where the text begins with it, as it is written: some readers undo its escapes.
std::string_view keywordIn(std::string_view text) {
    std::size_t size = 0;
    for (const char letter : keyword) {
        const std::string_view rest = text.substr(size);
        // The second digit is the low half of the letter's code: F for "o", 2 for "b" and A for
        // "j".
        const bool isEscaped =
            rest.size() > 2 && rest.starts_with("#6") && hexDigitValue(rest[2]) == (letter & 0xF);
        if (!isEscaped && !rest.starts_with(letter)) {
            return {};
        }
        size += isEscaped ? 3 : 1;
    }
    return text.substr(0, size);
}

unsigned integerAt(std::string_view text, std::size_t at) {
    unsigned value = std::numeric_limits<unsigned>::max();  // stays where it is too large
    std::from_chars(text.data() + at, text.data() + text.size(), value);
    return value;
}

}  // namespace

void PartsSearch::take(std::string_view bytes) {
    constexpr std::size_t blockSize = 256 * 1024;
    while (!bytes.empty()) {
        // Fills the text up to one block of new bytes behind the searched ones. search() leaves
        // nothing but searched bytes, so there is room again after each call.
        const std::string_view part = bytes.substr(0, searched_ + blockSize - text_.size());
        text_ += part;
        bytes.remove_prefix(part.size());
        if (text_.size() == searched_ + blockSize) {
            search();
        }
    }
}

// Moves the result out, so it may be called only once, behind the last take().
FoundParts PartsSearch::finish(bool isComplete) {
    search();
    found_.isComplete = isComplete;
    return std::move(found_);
}

void PartsSearch::search() {
    const std::size_t size = text_.size();
    Marks marks;
    const std::string_view marked(marks.data(), marks.size());
    text_.resize(size + marks.size());  // the last step may reach over the end
    // Taken after resize(), which may move the bytes. It ends at the real size, so that the
    // filling never counts as text.
    const std::string_view text(text_.data(), size);
    // Words that end in what was searched before are known. A mark is at the first of the two letters.
    const auto isNewWord = [&](std::string_view word, std::size_t start) {
        return start < size && start + word.size() > searched_ && text.substr(start, word.size()) == word;
    };
    const auto isAlone = [&](std::string_view word, std::size_t start) {
        const std::size_t end = start + word.size();
        return (start == 0 || !isRegular(static_cast<unsigned char>(text[start - 1]))) &&
               (end == size || !isRegular(static_cast<unsigned char>(text[end])));
    };
    const auto placeBehind = [&](std::string_view word, std::size_t start) {
        return textStart_ + static_cast<std::int64_t>(start + word.size());
    };
    // Begins up to ten bytes before the border, the length of the longest word, so that the marks
    // of words that cross it are seen again.
    for (std::size_t step = searched_ - std::min(searched_, range.size()); step < size;
         step += marks.size()) {
        markRareLetters(text.data() + step, marks);
        for (std::size_t mark = marked.find('\1'); mark != marked.npos; mark = marked.find('\1', mark + 1)) {
            const std::size_t at = step + mark;
            // Where `at` is 0, the difference wraps to a huge number, which the first comparison
            // in isNewWord() rejects. The same holds for `at - 4` below.
            if (isNewWord(keyword, at - 1)) {
                addObject(text, at - 1, keyword.size());
            } else if (at < size && text[at] == '#') {
                // Any of the three letters may be the escaped one, so the word may begin up to two
                // bytes earlier.
                for (std::size_t start = at - std::min<std::size_t>(at, 2); start <= at; ++start) {
                    const std::string_view word = keywordIn(text.substr(start));
                    // Where no keyword begins, `word` is empty. isNewWord() alone could accept
                    // that, but an empty word has no "#" to be found.
                    if (word.find('#') == at - start && isNewWord(word, start)) {
                        addObject(text, start, word.size());
                    }
                }
            } else if (isNewWord(table, at)) {
                found_.tables.push_back(placeBehind(table, at));
            } else if (isNewWord(range, at - 4)) {
                found_.ranges.push_back(placeBehind(range, at - 4));
            } else if (isNewWord(picture, at) && isAlone(picture, at)) {
                found_.pictures.push_back(placeBehind(picture, at));
            }
        }
    }
    // Keeps as many bytes as addObject() looks at before a keyword. textStart_ moves along, so
    // that places still count from the beginning of the file.
    searched_ = std::min(size, longestHead);
    textStart_ += static_cast<std::int64_t>(size - searched_);
    text_ = text.substr(size - searched_);
}

void PartsSearch::addObject(std::string_view text, std::size_t keywordStart, std::size_t keywordSize) {
    const std::size_t farthest = keywordStart - std::min(keywordStart, longestHead);
    if (!mayFollowNumber(text.substr(farthest, keywordStart - farthest))) {
        return;
    }
    // Moves `at` back over bytes of one kind and tells whether there was at least one.
    const auto passBack = [text](std::size_t& at, auto&& isPart) {
        const std::size_t before = at;
        while (at > 0 && isPart(static_cast<unsigned char>(text[at - 1]))) {
            --at;
        }
        return at < before;
    };
    FoundObject object{textStart_ + static_cast<std::int64_t>(keywordStart + keywordSize)};
    std::size_t generation = keywordStart, number;
    // Goes from the keyword to the left. In "12 0 obj" the keyword begins at 5, `generation` moves
    // to 4 and 3, and `number` from there to 2 and 0. In "12 0obj" the blank is missing, so the
    // object gets no head but is still added.
    if (passBack(generation, isWhite) && passBack(generation, isDecimalDigit) &&
        (number = generation, passBack(number, isWhite)) && passBack(number, isDecimalDigit)) {
        object.head = textStart_ + static_cast<std::int64_t>(number);
        object.number = integerAt(text, number);
        object.generation = integerAt(text, generation);
    }
    found_.objects.push_back(object);
}

const FoundParts& partsOf(PDFDocument& document, std::istream& file) {
    auto& known = document.getDocImpl()->source.parts;
    if (!known) {
        PartsSearch search;
        const bool isRead = readRange(file, 0, lengthOf(file), [&search](std::string_view block) {
            search.take(block);
            return true;
        });
        // Kept even where reading failed; later callers then get the same part of the result, with
        // isComplete false.
        known = std::make_shared<const FoundParts>(search.finish(isRead));
    }
    return *known;
}

}  // namespace PDF_Base
