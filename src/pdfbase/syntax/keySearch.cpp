#include "pdfbase/syntax/keySearch.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "pdfbase/syntax/tokens.h"

namespace PDF_Base {

namespace {

constexpr std::uint64_t withNext(std::uint64_t name, char next) {
    return name * 1'000'003 + static_cast<std::uint64_t>(next);
}

constexpr std::uint64_t lengthKey = [] {
    std::uint64_t name = 0;
    for (const char c : std::string_view("Length")) {
        name = withNext(name, c);
    }
    return name;
}();

}  // namespace

bool KeySearch::isDoubtful(ByteCursor& cursor) {
    const auto skipRegular = [&cursor] {
        cursor.skipUntil([](char part) { return !isRegular(static_cast<unsigned char>(part)); });
    };
    open_.clear();
    keys_.clear();
    lengthPosition_ = -1;
    bool isBehindZero = false;
    std::int64_t number = 0, numberBefore = 0;
    do {
        cursor.skipWhite();
        if (cursor.peek() == '%') {
            skipSpace(cursor);
        }
        const int c = cursor.get();
        const bool wasBehindZero = std::exchange(isBehindZero, c == '0' && !isRegular(cursor.peek()));
        const bool isDictionary = c == '<' && cursor.skip('<');
        if (isRegular(c)) {
            if (c == 'R' && (!wasBehindZero || numberBefore >= firstMissing_)) {
                return true;
            }
            numberBefore = std::exchange(number, isDecimalDigit(c) ? c - '0' : 0);
            for (; isDecimalDigit(cursor.peek()) && number < firstMissing_; cursor.get()) {
                number = 10 * number + cursor.peek() - '0';
            }
            skipRegular();
        } else if (c == '/') {
            if (!open_.empty() && open_.back().isDictionary && !open_.back().wantsValue) {
                if (passKey(cursor)) {
                    return true;
                }
                open_.back().wantsValue = true;
                continue;
            }
            skipRegular();
        } else if (c == '[' || isDictionary) {
            open_.push_back({keys_.size(), isDictionary, false});
            continue;
        } else if (c == '(') {
            skipText(cursor);
        } else if (c == '<') {
            cursor.skipUntil([](char part) { return part == '>'; });
            cursor.get();
        } else if (c == ']' || (c == '>' && cursor.skip('>'))) {
            if (!open_.empty()) {
                keys_.resize(open_.back().firstKey);
                open_.pop_back();
            }
        } else if (c == ByteCursor::atEnd) {
            return false;
        }
        if (!open_.empty()) {
            open_.back().wantsValue = false;
        }
    } while (!open_.empty());
    return false;
}

// True for one that was there already, or may be, as it has escapes.
bool KeySearch::passKey(ByteCursor& cursor) {
    constexpr std::ptrdiff_t mostKeys = 100;  // more are quicker to parse
    std::uint64_t name = 0;
    for (int c = cursor.peek(); isRegular(c); c = cursor.peek()) {
        if (c == '#') {
            return true;
        }
        name = withNext(name, static_cast<char>(cursor.get()));
    }
    const auto own = keys_.begin() + static_cast<std::ptrdiff_t>(open_.back().firstKey);
    if (keys_.end() - own > mostKeys || std::find(own, keys_.end(), name) != keys_.end()) {
        return true;
    }
    keys_.push_back(name);
    if (name == lengthKey && open_.size() == 1) {
        lengthPosition_ = cursor.position();
    }
    return false;
}

}  // namespace PDF_Base
