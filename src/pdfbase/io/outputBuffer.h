#pragma once

#include <algorithm>
#include <cstdint>
#include <ostream>
#include <streambuf>
#include <string_view>
#include <vector>

#include "pdfbase/export.h"

namespace PDF_Base {

// Collects output for a stream and counts the bytes, so that the position is known even when the stream can't
// tell it. Throws a Failure when the stream refuses bytes. Call finish() at the end: the destructor doesn't
// pass on the bytes that the buffer still holds.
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
    // Counts bytes that aren't written. Call it only when there is no target.
    void skip(std::int64_t count) { passedOn_ += count; }
    // Passes everything on and flushes the stream. If the stream held a longer PDF file before, blanks
    // overwrite the rest of that file. Behind the blanks, the new file's last lines from "startxref" on are
    // repeated, because programs look for them at the end.
    void finish();

protected:
    int_type overflow(int_type character) override;

private:
    void passOn();
    void coverRest();

    // finish() needs the last bytes that were passed on. This many of them are kept, in front of the area for
    // new bytes.
    static constexpr std::ptrdiff_t tail_ = 64;
    std::ostream* target_;
    std::vector<char> area_;
    std::int64_t passedOn_ = 0;
};

}  // namespace PDF_Base
