#include "signmodule/callback/LxNNStream.h"

#include <algorithm>
#include <cstring>
#include <ios>

namespace PdfDigSigSub {

namespace {

constexpr int blockSize = 8202;
constexpr int readSize = 8192;
constexpr int putBackSize = blockSize - readSize;
constexpr int writeSize = blockSize - 1;  // one byte is kept for the character that overflow() is given

}  // namespace

LxNNStreamBuf::LxNNStreamBuf(LxNNStreamIO* callback)
    : block_(std::make_unique<char[]>(blockSize)), callback_(callback) {
    setp(block_.get(), block_.get() + writeSize);
}

LxNNStreamBuf::~LxNNStreamBuf() {
    static_cast<void>(finish());
}

LxNNStreamBuf::int_type LxNNStreamBuf::underflow() {
    if (gptr() < egptr()) {
        return traits_type::to_int_type(*gptr());
    }
    const std::ptrdiff_t kept = std::min<std::ptrdiff_t>(gptr() - eback(), putBackSize);
    char* const start = block_.get() + kept;
    if (kept > 0) {
        std::memmove(block_.get(), gptr() - kept, static_cast<std::size_t>(kept));
    }
    const int count = callback_->read(start, readSize);
    if (count > readSize) {
        throw std::ios_base::failure("the caller's stream broke off");
    }
    if (count < 1) {
        setg(block_.get(), start, start);
        return traits_type::eof();
    }
    setg(block_.get(), start, start + count);
    return traits_type::to_int_type(*start);
}

LxNNStreamBuf::int_type LxNNStreamBuf::overflow(int_type character) {
    // The block has no free byte when an earlier call couldn't send it. Then it has to be sent first.
    if (pending() == blockSize && flushBuffer() < 0) {
        return traits_type::eof();
    }
    if (!traits_type::eq_int_type(character, traits_type::eof())) {
        const int used = pending();
        block_[static_cast<std::size_t>(used)] = traits_type::to_char_type(character);
        // The put area must not end before the write position. Otherwise the base class would compute a
        // negative size for the free part.
        setp(block_.get(), block_.get() + std::max(writeSize, used + 1));
        pbump(used + 1);
    }
    return flushBuffer() < 0 ? traits_type::eof() : traits_type::not_eof(character);
}

LxNNStreamBuf::pos_type LxNNStreamBuf::seekoff(off_type, std::ios_base::seekdir, std::ios_base::openmode) {
    return {delivered_ + pending()};
}

int LxNNStreamBuf::flushBuffer() {
    const int count = pending();
    if (count == 0) {
        return 0;
    }
    if (callback_->write(pbase(), count) != count) {
        return -1;
    }
    setp(block_.get(), block_.get() + writeSize);
    delivered_ += count;
    return count;
}

LxNNStream::LxNNStream(LxNNStreamIO* callback) : std::iostream(nullptr), buffer_(callback) {
    rdbuf(&buffer_);
}

LxNNStream::~LxNNStream() = default;

}  // namespace PdfDigSigSub
