#pragma once

#include <cstdint>
#include <iostream>
#include <memory>
#include <streambuf>

#include "signmodule/callback/LxNNStreamIO.h"
#include "signmodule/export.h"

namespace PdfDigSigSub {

// The buffer of LxNNStream.
class SIGNMODULE_EXPORT LxNNStreamBuf : public std::streambuf {
public:
    explicit LxNNStreamBuf(LxNNStreamIO* callback);
    ~LxNNStreamBuf() override;

    bool is_open() const { return block_ != nullptr; }
    [[nodiscard]] bool finish() noexcept {
        try {
            return flushBuffer() >= 0;
        } catch (...) {  // the caller's code may throw anything
            return false;
        }
    }

protected:
    int_type underflow() override;
    int_type overflow(int_type character) override;
    // Returns the number of bytes written so far, whatever the arguments say. The position can't be changed.
    pos_type seekoff(off_type offset, std::ios_base::seekdir direction,
                     std::ios_base::openmode which) override;

private:
    int pending() const { return static_cast<int>(pptr() - pbase()); }
    int flushBuffer();

    std::unique_ptr<char[]> block_;  // shared by reading and writing
    LxNNStreamIO* callback_;
    std::int64_t delivered_ = 0;
};

// A standard stream over a caller's LxNNStreamIO, for either reading or writing. The caller gets output in
// blocks of 8202 bytes; flushing the stream doesn't send a smaller block. finish() sends the rest. The
// destructor sends what finish() hasn't sent, but it can't report a failure.
class SIGNMODULE_EXPORT LxNNStream : public std::iostream {
public:
    explicit LxNNStream(LxNNStreamIO* callback);
    ~LxNNStream() override;

    bool is_open() const { return buffer_.is_open(); }
    // Hands over the rest of the output. Returns false when this or an earlier write failed.
    [[nodiscard]] bool finish() { return buffer_.finish() && !bad(); }

private:
    LxNNStreamBuf buffer_;
};

}  // namespace PdfDigSigSub
