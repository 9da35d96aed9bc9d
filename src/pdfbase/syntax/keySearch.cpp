/*
 * Runs over the bytes of one object without building it, and stops with true at the first thing
 * that needs the parser. isDoubtful() keeps a stack of the open arrays and dictionaries instead of
 * recursing. It hands keys to passKey() and words to passWord(), which work on the top of the same
 * stack. passWord() also remembers the last two words, so that an R can be checked against the
 * numbers before it. Each search starts with an empty stack, no keys and both positions at 0.
 */
#include "pdfbase/syntax/keySearch.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "pdfbase/syntax/tokens.h"

namespace PDF_Base {

namespace {

constexpr std::uint64_t withNext(std::uint64_t name, char next) {
    // The factor makes the order of the characters count, and overflow simply wraps. Keys from the
    // input and the constants both come here as char, so they agree whether or not char is signed.
    return name * 1'000'003 + static_cast<std::uint64_t>(next);
}

constexpr std::uint64_t keyOf(std::string_view text) {
    std::uint64_t name = 0;
    for (const char c : text) {
        name = withNext(name, c);
    }
    return name;
}

}  // namespace

bool KeySearch::isDoubtful(ByteCursor& cursor) {
    open_.clear();
    keys_.clear();
    lengthPosition_ = filterPosition_ = 0;
    do {
        cursor.skipWhite();
        if (cursor.peek() == '%') {
            skipSpace(cursor);
        }
        const int c = cursor.peek();
        if (isRegular(c)) {
            if (passWord(cursor)) {
                return true;
            }
            continue;
        }
        cursor.get();
        // In `[12 /A 0 R]` this makes the R find no object number, because the 12 stands before
        // another value.
        digits_ = 0;
        const bool isDictionary = c == '<' && cursor.skip('<');
        if (c == '/') {
            // A dictionary starts with `parts` at 1, as if a value had just ended, so its first
            // name is a key. After a key the count is 0, and the next name is a value. It is 2 in
            // `/A 12 0 /B`, where the R is missing.
            if (!open_.empty() && open_.back().isDictionary && open_.back().parts > 0) {
                if (open_.back().parts == 2 || passKey(cursor)) {
                    return true;
                }
                open_.back().parts = 0;
                continue;
            }
            cursor.skipUntil([](char part) { return !isRegular(static_cast<unsigned char>(part)); });
        } else if (c == '[' || isDictionary) {
            constexpr std::size_t deepest = 1000;  // the parser gives up before
            if (open_.size() == deepest) {
                return true;
            }
            open_.push_back({keys_.size(), isDictionary});
            continue;
        } else if (c == '(') {
            if (!skipText(cursor)) {
                return true;
            }
        } else if (c == '<') {
            cursor.skipUntil([](char part) { return part == '>'; });
            cursor.get();
        } else if (c == ']' || (c == '>' && cursor.skip('>'))) {
            // The count is 0 in `<</A>>`, where the key has no value.
            if (open_.empty() || open_.back().isDictionary != (c == '>') || open_.back().parts % 2 == 0) {
                return true;
            }
            // The keys of the dictionary around this one are at the end of the list again, where
            // passKey() looks for them.
            keys_.resize(open_.back().firstKey);
            open_.pop_back();
        } else {
            return c != ByteCursor::atEnd || !open_.empty();
        }
        if (!open_.empty() && open_.back().isDictionary && ++open_.back().parts > 1) {
            return true;
        }
    } while (!open_.empty());
    return false;
}

// A number, a word or a part of a reference.
bool KeySearch::passWord(ByteCursor& cursor) {
    constexpr int mostDigits = 9;  // for some, larger numbers start again with 0
    int digits = 0;
    const int first = cursor.peek();
    const std::int64_t start = cursor.position();
    std::int64_t number = 0;
    for (int c = first; isRegular(c); c = cursor.peek()) {
        digits = isDecimalDigit(c) && digits >= 0 ? digits + 1 : -1;
        number = digits > 0 && digits <= mostDigits ? 10 * number + c - '0' : number;
        cursor.get();
    }
    // For `12 0 R`, `isZero_` belongs to the 0 and `numberBefore_` is 12, since the fields still
    // describe the two words before the R.
    if (first == 'R' && (cursor.position() > start + 1 || !isZero_ || digitsBefore_ < 1 ||
                         digitsBefore_ > mostDigits || numberBefore_ >= firstMissing_)) {
        return true;
    }
    digitsBefore_ = std::exchange(digits_, digits);
    numberBefore_ = std::exchange(number_, number);
    isZero_ = first == '0' && digits == 1;
    if (open_.empty()) {
        return digits < 1;  // where one is all there is
    }
    if (!open_.back().isDictionary) {
        return false;
    }
    const int parts = ++open_.back().parts;
    // A second word may only be a number or the like, and a third must be the R.
    return parts > 3 || (parts > 1 && (parts == 3) != (first == 'R'));
}

// True for one that was there already, or may be, as some readers see other names in it.
bool KeySearch::passKey(ByteCursor& cursor) {
    constexpr std::ptrdiff_t mostKeys = 100;  // more are quicker to parse
    std::uint64_t name = 0;
    for (int c = cursor.peek(); isRegular(c); c = cursor.peek()) {
        if (c == '#' || c == 0x80 || c == 0xFF) {
            return true;
        }
        name = withNext(name, static_cast<char>(cursor.get()));
    }
    const auto own = keys_.begin() + static_cast<std::ptrdiff_t>(open_.back().firstKey);
    // Names are compared by their numbers alone. Should two different names share one, the result
    // is just another visit to the parser.
    if (keys_.end() - own > mostKeys || std::find(own, keys_.end(), name) != keys_.end()) {
        return true;
    }
    keys_.push_back(name);
    if (open_.size() == 1 && name == keyOf("Length")) {
        lengthPosition_ = cursor.position();
    } else if (open_.size() == 1 && name == keyOf("Filter")) {
        filterPosition_ = cursor.position();
    }
    return false;
}

}  // namespace PDF_Base
