#include "pdfbase/syntax/tokens.h"

#include <array>

#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

constexpr std::size_t longestToken = 4096;  // only ever compared with short words

// Between keywords some control characters count as white space, too.
constexpr bool isKeywordSpace(int c) {
    return isWhite(c) || c == '\a' || c == '\b' || c == '\v';
}

constexpr std::array<bool, 256> wordParts = [] {
    std::array<bool, 256> parts{};
    for (int c = 0; c < 256; ++c) {
        parts[static_cast<std::size_t>(c)] = isRegular(c) && !isKeywordSpace(c);
    }
    return parts;
}();

bool isWordPart(char c) {
    return wordParts[static_cast<unsigned char>(c)];
}

constexpr bool isNumberPart(char c) {
    return isDecimalDigit(c) || c == '.' || c == '-' || c == '+';
}

void skipComment(ByteCursor& cursor) {
    for (int c = cursor.peek(); c != '\n' && c != '\r' && c != ByteCursor::atEnd; c = cursor.peek()) {
        cursor.get();
    }
}

char readOctalDigits(ByteCursor& cursor) {  // one to three, modulo 256
    int value = 0;
    for (int digits = 0; digits < 3 && cursor.peek() >= '0' && cursor.peek() <= '7'; ++digits) {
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
    for (skipSpace(cursor); isKeywordSpace(cursor.peek()); skipSpace(cursor)) {
        cursor.get();
    }
}

}  // namespace

char skipWord(ByteCursor& cursor, std::string_view letters) {
    skipKeywordSpace(cursor);
    const std::int64_t start = cursor.position();
    const auto first = static_cast<char>(cursor.get());
    bool isPassed = false;
    if (first == '/') {
        isPassed = letters.find(static_cast<char>(cursor.peek())) == std::string_view::npos;
        cursor.skipUntil([](char c) { return !isWordPart(c); });
    } else if (first == 'R') {
        isPassed = !isRegular(cursor.peek());
    } else if (isNumberPart(first)) {
        cursor.skipUntil([](char c) { return !isNumberPart(c); });
        isPassed = !isRegular(cursor.peek());
    }
    if (!isPassed) {
        cursor.seek(start);
    }
    return isPassed ? first : '\0';
}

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
        isNumber = isNumber && !__builtin_mul_overflow(value, 10, &value) &&
                   !__builtin_add_overflow(value, sign * (c - '0'), &value);
    }
    return isNumber ? std::optional(value) : std::nullopt;
}

bool skipLineEnd(ByteCursor& cursor) {
    while (cursor.skip(' ') || cursor.skip('\t')) {
    }
    const bool hasReturn = cursor.skip('\r');
    return cursor.skip('\n') || hasReturn;
}

bool skipText(ByteCursor& cursor) {
    bool seemsToEnd = false;
    for (int open = 1; open > 0 && cursor.peek() != ByteCursor::atEnd;) {
        cursor.skipUntil([](char c) { return c == '(' || c == ')' || c == '\\'; });
        const int c = cursor.get();
        if (c == '\\') {
            cursor.get();
        } else {
            open += c == '(' ? 1 : -1;
            seemsToEnd = seemsToEnd || (c == ')' && open > 0 && seemsToEndText(cursor));
        }
    }
    return !seemsToEnd;
}

bool seemsToEndText(ByteCursor& cursor) {
    const PositionGuard guard(cursor);
    if (!cursor.skip('\r')) {
        return false;
    }
    cursor.skip('\n');
    return cursor.peek() == '/' || cursor.peek() == '>';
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
        text += known == std::string_view::npos ? static_cast<char>(c) : "\n\r\t\b\f"[known];
    }
}

}  // namespace PDF_Base
