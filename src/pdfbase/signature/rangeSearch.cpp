/*
 * Searches a file that comes in pieces for a word and reads up to four numbers in brackets behind
 * it. take() leaves the last 512 bytes of the text for the next search, so that no border cuts a
 * word from its numbers. finish() searches these, too, and moves the result out, so it has to come
 * last.
 */
#include "pdfbase/signature/rangeSearch.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "pdfbase/syntax/tokens.h"

namespace PDF_Base {

namespace {

constexpr std::size_t longest = 512;  // how many bytes the word and the numbers behind it may take

}  // namespace

void RangeSearch::take(std::string_view bytes) {
    constexpr std::size_t blockSize = 256 * 1024;
    while (!bytes.empty()) {
        const std::string_view part = bytes.substr(0, blockSize);
        text_ += part;
        bytes.remove_prefix(part.size());
        if (text_.size() > longest) {
            search(text_.size() - longest);
        }
    }
}

std::vector<StatedRange> RangeSearch::finish() {
    search(text_.size());
    return std::move(found_);
}

// Searches for words that begin before `end`.
void RangeSearch::search(std::size_t end) {
    const std::string_view word = place_ == BEHIND_NAME ? "/ByteRange" : " obj";
    const char* const start = text_.data();
    // A match begins at `end - 1` at the latest. A word at `end` is left to the next call, so none
    // is found twice.
    const std::size_t reached = std::min(end + word.size() - 1, text_.size());
    const char* at = start;
    while (const void* const next =
               memmem(at, reached - static_cast<std::size_t>(at - start), word.data(), word.size())) {
        at = static_cast<const char*>(next) + word.size();
        const auto behind = static_cast<std::size_t>(at - start);
        ByteCursor cursor(std::string_view(text_).substr(behind, longest - word.size()));
        skipSpace(cursor);
        std::int64_t numbers[4] = {-1, -1, -1, -1};
        if (cursor.skip('[')) {
            for (std::int64_t& number : numbers) {
                number = readInteger(cursor).value_or(-1);
            }
        }
        // A name counts even without numbers, which are then -1; an object counts only where the
        // fourth number was read.
        if (place_ == BEHIND_NAME || numbers[3] >= 0) {
            found_.push_back(
                {textStart_ + static_cast<std::int64_t>(behind), numbers[1], numbers[2], numbers[3]});
        }
    }
    text_.erase(0, end);
    textStart_ += static_cast<std::int64_t>(end);
}

}  // namespace PDF_Base
