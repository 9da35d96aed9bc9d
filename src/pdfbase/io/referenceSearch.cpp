// Most of a large file is compressed data. So the text is searched for the sign "R", which is fast, and the
// numbers in front of it are read. A comment may stand behind each of these numbers, so "%" is searched for
// as well.

#include "pdfbase/io/referenceSearch.h"

#include <algorithm>
#include <utility>

#include "pdfbase/io/crossReference.h"
#include "pdfbase/syntax/tokens.h"

namespace PDF_Base {

namespace {

// Tells whether the rest of a reference may follow a comment.
class CommentEnds {
public:
    explicit CommentEnds(std::string_view text) : text_(text) {}

    bool mayGoOnBehind(std::size_t comment) {
        if (comment >= lineEnd_) {  // all comments on one line have the same answer
            const auto* const end = std::find_if(text_.begin() + comment, text_.end(),
                                                 [](char c) { return c == '\n' || c == '\r'; });
            lineEnd_ = static_cast<std::size_t>(end - text_.begin());
            ByteCursor cursor(text_.substr(lineEnd_));
            static_cast<void>(readInteger(cursor));  // the generation, when it isn't in front of the comment
            skipSpace(cursor);
            mayGoOn_ = cursor.peek() == 'R' || cursor.peek() == ByteCursor::atEnd;
        }
        return mayGoOn_;
    }

private:
    std::string_view text_;
    std::size_t lineEnd_ = 0;
    bool mayGoOn_ = false;
};

// Calls `visit(at, numbers)` for each place of the sign, with the numbers in front of it.
template <class Numbers, class Visitor>
void forEachSign(char sign, std::string_view text, Numbers& numbers, Visitor visit) {
    std::size_t start = 0;
    for (std::size_t at = text.find(sign); at != std::string_view::npos; at = text.find(sign, start)) {
        numbers.read(text.substr(start, at - start));
        visit(at, std::exchange(numbers, {}).values);
        start = at + 1;
    }
    numbers.read(text.substr(start));
}

}  // namespace

void ReferenceSearch::take(std::string_view piece) {
    forEachSign('R', piece, beforeSign_, [this](std::size_t, const auto& numbers) { add(numbers[0]); });
    CommentEnds ends(piece);
    forEachSign('%', piece, beforeComment_, [&](std::size_t at, const auto& numbers) {
        if (numbers != std::array<unsigned, 2>() && ends.mayGoOnBehind(at)) {
            add(numbers[0]);
            add(numbers[1]);
        }
    });
}

void ReferenceSearch::add(unsigned number) {
    if (number > 0 && number <= highestObjectNumber) {
        named_.resize(std::max<std::size_t>(named_.size(), number + 1));
        named_[number] = true;
    }
}

// Reads the numbers at the end of the text. When the text has only digits and white space, it continues the
// numbers that were read before.
void ReferenceSearch::Numbers::read(std::string_view text) {
    const auto start = std::find_if_not(text.rbegin(), text.rend(), [](char c) {
                           return isDecimalDigit(c) || isWhite(c);
                       }).base();
    if (start != text.begin()) {
        *this = {};
    }
    for (const char c : text.substr(static_cast<std::size_t>(start - text.begin()))) {
        if (!isDecimalDigit(c)) {
            isOpen = false;
            continue;
        }
        if (!std::exchange(isOpen, true)) {
            values = {values[1], 0};
        }
        values[1] = std::min(values[1] * 10 + static_cast<unsigned>(c - '0'), 2 * highestObjectNumber);
    }
}

}  // namespace PDF_Base
