#include "pdfbase/syntax/byteCursor.h"

#include <algorithm>

#include "platform/silentStream.h"

namespace PDF_Base {

namespace {

// The window, which is the cursor's buffer, is small: objects are read from positions all over a file, and
// most are short.
constexpr std::size_t windowSize = 16 * 1024;

}  // namespace

ByteCursor::ByteCursor(std::istream& source, std::int64_t position)
    : source_(&source), window_(new char[windowSize]), begin_(window_.get()), next_(begin_), end_(begin_) {
    seek(position);
}

ByteCursor::ByteCursor(std::string_view bytes)
    : begin_(bytes.data()), next_(begin_), end_(begin_ + bytes.size()) {}

bool ByteCursor::fillWindow() {
    if (!source_) {
        return false;
    }
    const quillmark::SilentStream silent(*source_);
    const std::int64_t start = position();
    source_->clear();
    source_->seekg(start);
    source_->read(window_.get(), windowSize);
    std::streamsize count = source_->gcount();  // 0 after a failed seek
    if (source_->bad()) {
        // When a source fails in the middle, read() doesn't give the bytes that came before the failure. So
        // they are read again, byte by byte.
        failed_ = true;
        source_->clear();
        source_->seekg(start);
        for (count = 0; count < static_cast<std::streamsize>(windowSize) && source_->get(window_[count]);
             ++count) {
        }
    }
    end_ = begin_ + count;
    source_->clear();
    windowStart_ = start;
    next_ = begin_;
    return next_ != end_;
}

void ByteCursor::seek(std::int64_t position) {
    position = std::max<std::int64_t>(position, 0);
    if (position >= windowStart_ && position <= windowStart_ + (end_ - begin_)) {
        next_ = begin_ + (position - windowStart_);
    } else if (source_) {
        windowStart_ = position;
        next_ = end_ = begin_;
    } else {
        next_ = end_;
    }
}

// Where one window ends and the next begins, a word may be missed when a part of the same word stands
// directly in front of it, as in "aaab" for the word "aab".
bool ByteCursor::skipBehind(std::string_view word, std::int64_t limit) {
    std::size_t matched = 0;
    while (matched < word.size() && position() < limit && peek() != atEnd) {
        const auto ready = static_cast<std::size_t>(std::min<std::int64_t>(end_ - next_, limit - position()));
        if (matched == 0 && ready > word.size()) {  // skips bytes at which the word can't begin
            next_ += std::min(std::string_view(next_, ready).find(word), ready - word.size());
        }
        const auto c = static_cast<char>(get());
        matched = c == word[matched] ? matched + 1 : c == word[0] ? 1 : 0;
    }
    return matched == word.size();
}

}  // namespace PDF_Base
