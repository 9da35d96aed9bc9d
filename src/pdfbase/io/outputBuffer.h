#pragma once

#include <algorithm>
#include <cstdint>
#include <ostream>
#include <streambuf>
#include <string_view>
#include <vector>

#include "pdfbase/export.h"

namespace PDF_Base {

// Collects output for a stream and counts the bytes, so that the position is known even when the stream
// can't tell it. Throws a Failure as soon as the stream refuses bytes. When the buffer is destroyed without
// finish(), the bytes that it still holds are lost: the output counts as failed then.
class PDFCORE_EXPORT OutputBuffer : public std::streambuf {
public:
    explicit OutputBuffer(std::ostream& target) : OutputBuffer(&target) {}
    // Without a target, the buffer only counts.
    explicit OutputBuffer(std::ostream* target);

    void put(std::string_view bytes) {
        if (std::ssize(bytes) <= epptr() - pptr()) {  // most texts are short
            std::copy(bytes.begin(), bytes.end(), pptr());
            pbump(static_cast<int>(bytes.size()));
        } else {
            sputn(bytes.data(), std::ssize(bytes));
        }
    }
    // The number of bytes so far.
    std::int64_t position() const { return passedOn_ + (pptr() - pbase()); }
    // Counts bytes that the caller doesn't have. Only without a target.
    void skip(std::int64_t count) { passedOn_ += count; }
    // Passes everything on and flushes the stream. If the stream held a longer file before, the rest of that
    // file is overwritten with blanks, and the last lines are repeated behind them.
    void finish();

protected:
    int_type overflow(int_type character) override;

private:
    void passOn();
    void coverRest();

    // The number of bytes that stay known after they were passed on. They stand in front of the area for new
    // bytes.
    static constexpr std::ptrdiff_t tail_ = 64;
    std::ostream* target_;
    std::vector<char> area_;
    std::int64_t passedOn_ = 0;
};

}  // namespace PDF_Base
