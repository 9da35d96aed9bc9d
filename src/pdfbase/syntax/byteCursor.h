#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <istream>
#include <limits>
#include <memory>
#include <string>
#include <string_view>

#include "pdfbase/export.h"
#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

// Reads bytes one by one from any position of a stream, through a buffer of its own. Other code may read the
// same stream in between: the cursor never relies on the stream's position or state. The cursor can also read
// bytes in memory.
class PDFCORE_EXPORT ByteCursor {
public:
    static constexpr int atEnd = -1;

    explicit ByteCursor(std::istream& source, std::int64_t position = 0);
    explicit ByteCursor(std::string_view bytes);  // the bytes aren't copied
    ByteCursor(const ByteCursor&) = delete;
    ByteCursor& operator=(const ByteCursor&) = delete;

    // A byte from 0 to 255, or atEnd.
    int peek() { return next_ != end_ || fillWindow() ? static_cast<unsigned char>(*next_) : atEnd; }
    int get() {
        const int c = peek();
        next_ += c != atEnd;
        return c;
    }
    // Steps over the next byte if it is the expected one.
    bool skip(int expected) {
        const bool found = peek() == expected && expected != atEnd;
        next_ += found;
        return found;
    }
    // Appends bytes to `text` until `isStop(char)` is true for the next byte, or until the end.
    template <typename Condition>
    void appendUntil(std::string& text, Condition isStop) {
        while (peek() != atEnd) {
            const char* const stop = std::find_if(next_, end_, isStop);
            text.append(next_, stop);
            next_ = stop;
            if (stop != end_) {
                return;
            }
        }
    }
    // Like appendUntil(), but steps over the bytes without keeping them.
    template <typename Condition>
    void skipUntil(Condition isStop) {
        while (peek() != atEnd && (next_ = std::find_if(next_, end_, isStop)) == end_) {
        }
    }
    void skipWhite() {
        while (isWhite(peek())) {
            ++next_;
        }
    }
    // Steps behind the next place where `word` stands. Returns false when `limit` or the end comes first. A
    // word may be missed when a part of the same word stands directly in front of it, such as "aab" in
    // "aaab". With words such as "endstream", this hardly ever happens.
    bool skipBehind(std::string_view word, std::int64_t limit = std::numeric_limits<std::int64_t>::max());

    std::int64_t position() const { return windowStart_ + (next_ - begin_); }
    void seek(std::int64_t position);

    // True when reading the source failed, which isn't the same as reaching its end.
    bool failed() const { return failed_; }

private:
    bool fillWindow();

    std::istream* source_ = nullptr;
    std::unique_ptr<char[]> window_;
    const char* begin_ = nullptr;
    const char* next_ = nullptr;
    const char* end_ = nullptr;
    std::int64_t windowStart_ = 0;
    bool failed_ = false;
};

// Takes the cursor back to its old position when the guard is destroyed.
class PositionGuard {
public:
    explicit PositionGuard(ByteCursor& cursor) : cursor_(cursor), position_(cursor.position()) {}
    ~PositionGuard() { cursor_.seek(position_); }
    PositionGuard(const PositionGuard&) = delete;
    PositionGuard& operator=(const PositionGuard&) = delete;

private:
    ByteCursor& cursor_;
    std::int64_t position_;
};

}  // namespace PDF_Base
