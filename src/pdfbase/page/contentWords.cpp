/*
 * Divides the contents of a page or form into words without copying them: start_ and next_ mark
 * the last word inside the caller's text, which must outlive this object. next() passes over white
 * space and comments, chooses the kind by the first byte and lets the skip methods move next_
 * behind the word. Behind the operator "ID" the caller needs skipPicture() instead, since next()
 * would take picture data for words.
 */
#include "pdfbase/page/contentWords.h"

#include <algorithm>

#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

// Functions by themselves would be called for each byte.
constexpr auto isWhiteByte = [](char c) { return isWhite(static_cast<unsigned char>(c)); };
constexpr auto isRegularByte = [](char c) { return isRegular(static_cast<unsigned char>(c)); };
constexpr auto isDigit = [](char c) { return isDecimalDigit(c); };

// Most words are short: quicker than the standard algorithms.
template <typename Condition>
const char* behind(const char* at, const char* end, Condition isMeant) {
    while (at != end && isMeant(*at)) {
        ++at;
    }
    return at;
}

}  // namespace

ContentWords::Kind ContentWords::next() {
    next_ = behind(next_, end_, isWhiteByte);
    while (current() == '%') {
        start_ = next_;
        next_ = std::find_if(next_, end_, [](char c) { return c == '\r' || c == '\n'; });
        if (next_ == end_) {
            return BROKEN;
        }
        next_ = behind(next_, end_, isWhiteByte);
    }
    start_ = next_;
    if (next_ == end_) {
        return END;
    }
    if (isRegularByte(*next_)) {
        if (skipNumber()) {
            return NUMBER;
        }
        // skipNumber() has moved next_ but not start_. For "5-3" it stops at "-", the word goes on
        // from there, and text() gives the whole "5-3".
        skipRegular();
        return REGULAR;
    }
    switch (*next_++) {
        case '/':
            skipRegular();
            return NAME;
        case '(':
            return skipText();
        case '[':
            return ARRAY;
        case ']':
            return ARRAY_END;
        case '<':
            if (skip('<')) {
                return DICTIONARY;
            }
            next_ = std::find(next_, end_, '>');
            return skip('>') ? HEX_TEXT : BROKEN;
        case '>':
            return skip('>') ? DICTIONARY_END : STRAY;
        default:
            return STRAY;
    }
}

bool ContentWords::skipPicture() {
    const std::string_view data = rest();
    const auto byteAt = [&data](std::size_t position) {
        return position < data.size() ? static_cast<unsigned char>(data[position]) : -1;
    };
    for (std::size_t at = data.find("EI"); at != std::string_view::npos; at = data.find("EI", at + 2)) {
        // Packed data may touch "EI" without a blank, so control bytes and bytes from 0x7F on may
        // stand before it, and so may ">", which ends hexadecimal data.
        const int before = at > 0 ? byteAt(at - 1) : ' ';
        const bool isInWord = (before > ' ' && before < 0x7F && before != '>') || isRegular(byteAt(at + 2));
        next_ = data.data() + at + 2;
        if (!isInWord && isTextNext()) {
            return true;
        }
    }
    next_ = end_;
    return false;
}

// Near the end fewer than 12 bytes are tested. With none left the answer is true, so an "EI" that
// ends the contents counts.
bool ContentWords::isTextNext() const {
    constexpr std::size_t enough = 12;
    const std::string_view next = rest().substr(0, enough);
    return std::all_of(next.begin(), next.end(),
                       [](char c) { return (c > ' ' && c < 0x7F) || isWhiteByte(c); });
}

void ContentWords::skipRegular() {
    next_ = behind(next_, end_, isRegularByte);
}

// Stops at what makes it something else.
bool ContentWords::skipNumber() {
    // One digit on either side of the point is enough: "-.5" is a number, "-." is none, and
    // "1.2.3" fails at its second point.
    const char* const digits = next_ + (*next_ == '-' || *next_ == '+' ? 1 : 0);
    next_ = behind(digits, end_, isDigit);
    auto count = next_ - digits;
    if (skip('.')) {
        const char* const decimals = next_;
        next_ = behind(decimals, end_, isDigit);
        count += next_ - decimals;
    }
    return count > 0 && !isRegular(current());
}

ContentWords::Kind ContentWords::skipText() {
    const auto isSpecial = [](char c) { return c == '(' || c == ')' || c == '\\'; };
    int depth = 1;
    while (depth > 0 && (next_ = std::find_if(next_, end_, isSpecial)) != end_) {
        const char c = *next_++;
        // The byte behind a backslash is passed over, so "\)" closes nothing. In "(a(b)c)" the
        // depth goes 1, 2, 1, 0.
        next_ += c == '\\' && next_ != end_ ? 1 : 0;
        depth += c == '(' ? 1 : c == ')' ? -1 : 0;
    }
    return depth == 0 ? TEXT : BROKEN;
}

}  // namespace PDF_Base
