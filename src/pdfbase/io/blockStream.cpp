#include "pdfbase/io/blockStream.h"

#include <algorithm>
#include <array>
#include <limits>
#include <new>

#include "pdfbase/io/sourceReading.h"

namespace PDF_Base {

MemStrStreamBuf::MemStrStreamBuf(std::istream* source, int blockSize) : blockSize_(std::max(1, blockSize)) {
    std::array<char, 4096> piece;
    while (source != nullptr && source->good()) {
        const std::streamsize count = readUntilInterrupted(*source, piece.data(), piece.size());
        if (xsputn(piece.data(), count) < 0) {
            throw std::bad_alloc();
        }
    }
    put_ = 0;
}

MemStrStreamBuf::int_type MemStrStreamBuf::underflow() {
    if (get_ >= size_) {
        return traits_type::eof();
    }
    return traits_type::to_int_type(
        blocks_[static_cast<std::size_t>(get_ / blockSize_)][static_cast<std::size_t>(get_ % blockSize_)]);
}

MemStrStreamBuf::int_type MemStrStreamBuf::uflow() {
    const int_type result = underflow();
    if (!traits_type::eq_int_type(result, traits_type::eof())) {
        ++get_;
    }
    return result;
}

MemStrStreamBuf::int_type MemStrStreamBuf::pbackfail(int_type character) {
    if (get_ == 0 || traits_type::eq_int_type(character, traits_type::eof())) {
        return traits_type::eof();
    }
    --get_;
    return character;
}

std::streamsize MemStrStreamBuf::xsputn(const char* bytes, std::streamsize count) {
    try {
        while (static_cast<std::int64_t>(blocks_.size()) * blockSize_ < put_ + count) {
            blocks_.push_back(std::make_unique<char[]>(static_cast<std::size_t>(blockSize_)));
        }
    } catch (const std::bad_alloc&) {
        return -1;
    }
    for (std::streamsize done = 0; done < count;) {
        const std::int64_t offset = put_ % blockSize_;
        const std::streamsize piece = std::min<std::streamsize>(count - done, blockSize_ - offset);
        std::copy_n(bytes + done, piece, blocks_[static_cast<std::size_t>(put_ / blockSize_)].get() + offset);
        done += piece;
        put_ += piece;
    }
    size_ = std::max(size_, put_);
    return count;
}

MemStrStreamBuf::int_type MemStrStreamBuf::overflow(int_type character) {
    if (traits_type::eq_int_type(character, traits_type::eof())) {
        return traits_type::not_eof(character);
    }
    const char byte = traits_type::to_char_type(character);
    return xsputn(&byte, 1) == 1 ? character : traits_type::eof();
}

MemStrStreamBuf::pos_type MemStrStreamBuf::seekoff(off_type offset, std::ios_base::seekdir direction,
                                                   std::ios_base::openmode which) {
    const std::int64_t base = direction == std::ios_base::beg   ? 0
                              : direction == std::ios_base::end ? size_
                              : which == std::ios_base::in      ? get_
                                                                : put_;
    if (offset < -base || offset > size_ - base) {
        return pos_type(off_type(-1));
    }
    if (which == std::ios_base::in) {
        get_ = base + offset;
    } else if (which == std::ios_base::out) {
        put_ = base + offset;
    }
    return pos_type(base + offset);
}

MemStrStreamBuf::pos_type MemStrStreamBuf::seekpos(pos_type position, std::ios_base::openmode which) {
    return seekoff(position, std::ios_base::beg, which);
}

MemStrStream::MemStrStream(std::istream* source) : std::iostream(nullptr), buffer_(source, 4132) {
    rdbuf(&buffer_);
    if (source != nullptr && source->bad()) {
        setstate(std::ios_base::badbit);
    }
}

std::iostream* MemStrStream::getGzipStream() {
    seekg(0);
    seekp(0);
    return nullptr;
}

}  // namespace PDF_Base
