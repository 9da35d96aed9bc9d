/*
 * Splits the input into words and decodes literal strings, one byte ahead at a time through the
 * cursor. The functions share no state but the cursor, which they leave behind what they have
 * read, so their calls can follow one another. Most reading of words begins with skipSpace(),
 * while the string functions start inside the parentheses and count the nested ones.
 */
#include "pdfbase/syntax/tokens.h"

#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

constexpr std::size_t longestToken = 4096;  // no useful word is longer

// Between keywords some control characters count as white space, too.
constexpr bool isKeywordSpace(int c) {
    return isWhite(c) || c == '\a' || c == '\b' || c == '\v';
}

void skipComment(ByteCursor& cursor) {
    // Stops before the line end, which skipSpace() then passes as white space.
    for (int c = cursor.peek(); c != '\n' && c != '\r' && c != ByteCursor::atEnd; c = cursor.peek()) {
        cursor.get();
    }
}

char readOctalDigits(ByteCursor& cursor) {  // reads one to three digits; the value counts modulo 256
    int value = 0;
    for (int digits = 0; digits < 3 && cursor.peek() >= '0' && cursor.peek() <= '7'; ++digits) {
        // `\0053` gives the byte 5, and the 3 stays as an ordinary character. `\777` is 511 and
        // becomes 255.
        value = value * 8 + (cursor.get() - '0');
    }
    return static_cast<char>(value);
}

}  // namespace

void skipSpace(ByteCursor& cursor) {
    for (cursor.skipWhite(); cursor.peek() == '%'; cursor.skipWhite()) {
        skipComment(cursor);
    }
}

namespace {

void skipKeywordSpace(ByteCursor& cursor) {
    // Comments and control characters may alternate, so comments are looked for again after each
    // such character.
    for (skipSpace(cursor); isKeywordSpace(cursor.peek()); skipSpace(cursor)) {
        cursor.get();
    }
}

}  // namespace

std::string readToken(ByteCursor& cursor) {
    skipKeywordSpace(cursor);
    const int first = cursor.get();
    if (first == ByteCursor::atEnd) {
        return {};
    }
    std::string token(1, static_cast<char>(first));
    if ((first == '<' || first == '>') && cursor.skip(first)) {
        token += static_cast<char>(first);
    } else if (first == '/' || isRegular(first)) {
        // The extra control characters are regular ones for isRegular(), so they need their own
        // test to end a word. The rest of a word that is too long stays at the cursor, for the
        // next call.
        while (isRegular(cursor.peek()) && !isKeywordSpace(cursor.peek()) && token.size() < longestToken) {
            token += static_cast<char>(cursor.get());
        }
    }
    return token;
}

std::optional<std::int64_t> readInteger(ByteCursor& cursor) {
    skipSpace(cursor);
    const int sign = cursor.skip('-') ? -1 : 1;
    std::int64_t value = 0;
    bool isNumber = isDecimalDigit(cursor.peek());
    for (int c = cursor.peek(); isDecimalDigit(c); c = cursor.peek()) {
        cursor.get();
        // Each digit is added with the sign, so the smallest 64-bit number can be read, though its
        // positive counterpart doesn't fit. After an overflow the loop still passes the remaining
        // digits.
        isNumber = isNumber && !__builtin_mul_overflow(value, 10, &value) &&
                   !__builtin_add_overflow(value, sign * (c - '0'), &value);
    }
    return isNumber ? std::optional(value) : std::nullopt;
}

bool skipLineEnd(ByteCursor& cursor) {
    while (cursor.skip(' ') || cursor.skip('\t')) {
    }
    const bool hasReturn = cursor.skip('\r');
    // The line feed has to be tried first: with `hasReturn` in front, the second byte of "\r\n"
    // would stay unread.
    return cursor.skip('\n') || hasReturn;
}

void skipText(ByteCursor& cursor) {
    for (int open = 1; open > 0 && cursor.peek() != ByteCursor::atEnd;) {
        // In `a(b)c)` the count goes from 1 to 2, back to 1, and reaches 0 at the last
        // parenthesis.
        cursor.skipUntil([](char c) { return c == '(' || c == ')' || c == '\\'; });
        const int c = cursor.get();
        if (c == '\\') {
            cursor.get();
        } else {
            open += c == '(' ? 1 : -1;
        }
    }
}

std::string readNameText(ByteCursor& cursor) {
    std::string text;
    if (cursor.skip('/')) {
        text = '/';
        while (isRegular(cursor.peek())) {
            text += static_cast<char>(cursor.get());
        }
    }
    return text;
}

void readEscape(ByteCursor& cursor, std::string& text) {
    if (cursor.peek() >= '0' && cursor.peek() <= '7') {
        text += readOctalDigits(cursor);
    } else if (const int c = cursor.get(); c != ByteCursor::atEnd) {
        constexpr std::string_view letters = "nrtbf";
        const std::size_t known = letters.find(static_cast<char>(c));
        // The two lists match by position. Any other character stands for itself, which covers
        // parentheses and the backslash.
        text += known == std::string_view::npos ? static_cast<char>(c) : "\n\r\t\b\f"[known];
    }
}

std::optional<std::string> readLiteralString(ByteCursor& cursor) {
    std::string text;
    for (int open = 1;;) {
        cursor.appendUntil(text, [](char c) { return c == '(' || c == ')' || c == '\\'; });
        const int c = cursor.get();
        if (c == ByteCursor::atEnd) {
            return std::nullopt;
        }
        if (c == '\\') {
            const bool hasReturn = cursor.skip('\r');
            // "\r\n" counts as one line end, so both bytes are tried before the escape is read.
            if (!cursor.skip('\n') && !hasReturn) {  // an escaped line end stands for nothing
                readEscape(cursor, text);
            }
            continue;
        }
        open += c == '(' ? 1 : c == ')' ? -1 : 0;
        // The test comes before the character is added, so inner parentheses become part of the
        // text and the closing one doesn't.
        if (open == 0) {
            return text;
        }
        text += static_cast<char>(c);
    }
}

}  // namespace PDF_Base
