#pragma once

#include <istream>
#include <memory>
#include <streambuf>

#include "platform/temporaryStream.h"
#include "signmodule/callback/LxNNStream.h"

namespace PdfDigSigSub {

// Reads the caller's bytes without copying them, because documents may be large.
class BytesInPlace : public std::streambuf {
public:
    BytesInPlace(const char* bytes, int length) {
        char* const start = const_cast<char*>(bytes);  // nothing writes there
        setg(start, start, start + length);
    }

protected:
    pos_type seekoff(off_type offset, std::ios_base::seekdir direction, std::ios_base::openmode) override {
        const off_type base = direction == std::ios_base::beg   ? 0
                              : direction == std::ios_base::cur ? gptr() - eback()
                                                                : egptr() - eback();
        if (offset < -base || offset > egptr() - eback() - base) {
            return pos_type(off_type(-1));
        }
        setg(eback(), eback() + base + offset, egptr());
        return {base + offset};
    }
    pos_type seekpos(pos_type position, std::ios_base::openmode mode) override {
        return seekoff(position, std::ios_base::beg, mode);
    }
};

// Turns a caller's callback or bytes into a std::istream that can seek. Operations take a CallbackInput in
// place of a std::istream. For the library's own sources.
class CallbackInput {
public:
    explicit CallbackInput(LxNNStreamIO* callback)
        : stream_(std::make_unique<quillmark::TemporaryStream>(std::make_unique<LxNNStream>(callback))) {}
    // When `bytes` is null, the input is empty.
    CallbackInput(const char* bytes, int length)
        : bytes_(std::make_unique<BytesInPlace>(bytes, bytes && length > 0 ? length : 0)),
          stream_(std::make_unique<std::istream>(bytes_.get())) {}

    operator std::istream&() { return *stream_; }  // NOLINT(google-explicit-constructor)

private:
    std::unique_ptr<BytesInPlace> bytes_;
    std::unique_ptr<std::istream> stream_;
};

}  // namespace PdfDigSigSub
