/*
 * Checks an object by recursive descent and keeps nothing of it but the keys of the open
 * dictionaries. value() looks at the first byte and passes control to the method for that kind of
 * object; array() and dictionary() call value() again for their contents. A reference isn't one
 * step but three calls of value(), connected by `integers_`, which counts the whole numbers in a
 * row, and by `isZero_`. The first false ends the whole check.
 */
#include "pdfbase/syntax/plainSyntax.h"

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <vector>

#include "pdfbase/syntax/hexText.h"

namespace PDF_Base {

namespace {

class PlainReader {
public:
    explicit PlainReader(ByteCursor& cursor) : cursor_(cursor) {}

    // False where it isn't plain; the cursor is somewhere in it then.
    bool value(int depth) {
        constexpr int deepest = 50;
        cursor_.skipWhite();
        const int c = cursor_.peek();
        const int integers = integers_;
        // Whatever comes now ends the row of numbers, unless it is a whole number itself. word()
        // gets the old count, because an R needs it.
        integers_ = 0;
        if (isDecimalDigit(c) || c == '-' || c == '.') {
            integers_ = number() ? integers + 1 : 0;
            return !isRegular(cursor_.peek()) && hasDigits_;
        }
        if (isRegular(c)) {
            return word(integers);
        }
        cursor_.get();
        switch (c) {
            case '/':
                cursor_.skipUntil([](char part) { return !isRegular(static_cast<unsigned char>(part)); });
                return true;
            case '(':
                return text();
            case '[':
                // The outermost object has depth 0, so 50 levels may be open at once. This limits
                // the recursion.
                return depth < deepest && array(depth + 1);
            case '<':
                return cursor_.skip('<') ? depth < deepest && dictionary(depth + 1) : hexText();
            default:
                return false;
        }
    }

private:
    // Whether it is one that references consist of.
    bool number() {
        const bool isNegative = cursor_.skip('-');
        const bool beginsWithZero = cursor_.peek() == '0';
        int digits = 0;
        const auto passDigits = [&] {
            for (; isDecimalDigit(cursor_.peek()); cursor_.get()) {
                ++digits;
            }
        };
        passDigits();
        const bool isWhole = !cursor_.skip('.');
        constexpr int mostDigits = 9;
        // Only the digits before the point count here, as this comes before the second
        // passDigits().
        const bool isShort = digits <= mostDigits;
        passDigits();
        hasDigits_ = digits > 0 && isShort;
        isZero_ = beginsWithZero && digits == 1;
        return isWhole && !isNegative && hasDigits_;
    }

    bool word(int integers) {
        // One more than "false" has, so that "falsely" is read as "falsel" and doesn't match.
        constexpr std::size_t longest = 6;
        char letters[longest];
        std::size_t length = 0;
        for (; length < longest && isRegular(cursor_.peek()); ++length) {
            letters[length] = static_cast<char>(cursor_.get());
        }
        const std::string_view found(letters, length);
        // In `[7 12 0 R]` the count is 3, as the 7 belongs to the row too, so more than two is
        // fine.
        return found == "R" ? integers >= 2 && isZero_
                            : found == "true" || found == "false" || found == "null";
    }

    bool text() {
        for (int open = 1; open > 0;) {
            cursor_.skipUntil([](char c) { return c == '(' || c == ')' || c == '\\'; });
            const int c = cursor_.get();
            if (c == ByteCursor::atEnd) {
                return false;
            }
            if (c == '\\') {
                // The character behind a backslash is passed unseen, so `\)` doesn't close the
                // string.
                cursor_.get();
            } else {
                open += c == '(' ? 1 : -1;
            }
        }
        return true;
    }

    bool hexText() {
        cursor_.skipUntil(
            [](char c) { return hexDigitValue(c) < 0 && !isWhite(static_cast<unsigned char>(c)); });
        return cursor_.skip('>');
    }

    bool array(int depth) {
        // At the end of the input value() returns false, which ends this loop.
        for (cursor_.skipWhite(); !cursor_.skip(']'); cursor_.skipWhite()) {
            if (!value(depth)) {
                return false;
            }
        }
        // Otherwise the R in `[[12 0] R]` would take its numbers from the inner array.
        integers_ = 0;
        return true;
    }

    bool dictionary(int depth) {
        const std::size_t first = keys_.size();
        for (cursor_.skipWhite(); !cursor_.skip('>'); cursor_.skipWhite()) {
            if (!key(first) || !value(depth)) {
                return false;
            }
            cursor_.skipWhite();
            // "4" may be the beginning of "4 0 R".
            if (integers_ == 1 && isDecimalDigit(cursor_.peek()) && !restOfReference(depth)) {
                return false;
            }
            // In `/A 4 /B 12 0 R` the 4 would otherwise count with the 12, and the test above
            // would miss the reference.
            integers_ = 0;
        }
        // Leaves the keys of the outer dictionary at the end of the list, so that its search from
        // its own `first` doesn't meet the inner ones.
        keys_.resize(first);
        return cursor_.skip('>');
    }

    bool restOfReference(int depth) {
        if (!value(depth)) {
            return false;
        }
        cursor_.skipWhite();
        return cursor_.peek() == 'R' && value(depth);
    }

    // False for one that other readers may know by another name, and for one that comes again.
    bool key(std::size_t first) {
        constexpr std::size_t mostKeys = 100;  // more are quicker to parse
        if (!cursor_.skip('/')) {
            return false;
        }
        std::uint64_t name = 0;
        for (int c = cursor_.peek(); isRegular(c); c = cursor_.peek()) {
            if (c == '#' || c >= 0x80) {
                return false;
            }
            name = name * 1'000'003 + static_cast<std::uint64_t>(cursor_.get());
        }
        const auto own = keys_.begin() + static_cast<std::ptrdiff_t>(first);
        // The same key may occur in an outer or a closed dictionary; just those from `first` on
        // are compared.
        if (keys_.size() - first > mostKeys || std::find(own, keys_.end(), name) != keys_.end()) {
            return false;
        }
        keys_.push_back(name);
        return true;
    }

    ByteCursor& cursor_;
    std::vector<std::uint64_t> keys_;  // of the open dictionaries
    int integers_ = 0;                 // that came last
    bool hasDigits_ = false;           // the last number
    bool isZero_ = false;              // the same, as most generations
};

}  // namespace

bool isPlainSyntax(ByteCursor& cursor) {
    cursor.skipWhite();
    // A hexadecimal string begins with '<' too, and goes through the reader as well.
    return (cursor.peek() != '<' && cursor.peek() != '[') || PlainReader(cursor).value(0);
}

}  // namespace PDF_Base
