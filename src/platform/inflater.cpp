// zlib writes into one buffer of fixed size, which is handed out as soon as something is in it. Near the
// limit, zlib gets room for one byte more than is allowed. If zlib fills this byte, too, the data is longer
// than the limit.
#include "platform/inflater.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <limits>

namespace quillmark {

struct Inflater::Impl {
    Impl(Format format, std::uint64_t limit) : left(limit) {
        const int windowBits = format == Format::ZLIB   ? MAX_WBITS
                               : format == Format::GZIP ? MAX_WBITS + 16
                                                        : -MAX_WBITS;
        if (inflateInit2(&stream, windowBits) != Z_OK) {
            state = State::NO_MEMORY;
        }
    }
    ~Impl() { inflateEnd(&stream); }
    Impl(const Impl&) = delete;
    Impl& operator=(const Impl&) = delete;

    bool isOver() const { return state != State::HUNGRY && state != State::BUSY; }
    std::span<const std::uint8_t> next();

    z_stream stream{};
    State state = State::HUNGRY;
    std::uint64_t left;
    std::span<const std::uint8_t> input;
    std::array<std::uint8_t, 65536> buffer;
};

std::span<const std::uint8_t> Inflater::Impl::next() {
    std::size_t written = 0;
    while (written == 0 && !isOver()) {
        const std::size_t offered = std::min<std::size_t>(input.size(), std::numeric_limits<uInt>::max());
        const std::size_t room = left < buffer.size() ? static_cast<std::size_t>(left) + 1 : buffer.size();
        stream.next_in = const_cast<Bytef*>(input.data());
        stream.avail_in = static_cast<uInt>(offered);
        stream.next_out = buffer.data();
        stream.avail_out = static_cast<uInt>(room);
        const int result = inflate(&stream, Z_NO_FLUSH);
        input = input.subspan(offered - stream.avail_in);
        written = room - stream.avail_out;
        if (result == Z_STREAM_END) {
            state = State::END;
        } else if (result == Z_MEM_ERROR) {
            state = State::NO_MEMORY;
        } else if (result != Z_OK && result != Z_BUF_ERROR) {
            state = State::DAMAGED;
        } else if (input.empty() && stream.avail_out > 0) {
            state = State::HUNGRY;  // not when the buffer is full: zlib may then have more output
            break;
        }
    }
    if (written > left) {
        written = static_cast<std::size_t>(left);
        state = State::OVER_LIMIT;
    }
    left -= written;
    return std::span(buffer).first(written);
}

Inflater::Inflater(Format format, std::uint64_t limit) : impl_(std::make_unique<Impl>(format, limit)) {}
Inflater::~Inflater() = default;
Inflater::Inflater(Inflater&&) noexcept = default;
Inflater& Inflater::operator=(Inflater&&) noexcept = default;

void Inflater::give(std::span<const std::uint8_t> input) {
    impl_->input = input;
    if (!impl_->isOver()) {
        impl_->state = State::BUSY;
    }
}

std::span<const std::uint8_t> Inflater::next() {
    return impl_->next();
}

Inflater::State Inflater::state() const {
    return impl_->state;
}

std::span<const std::uint8_t> Inflater::rest() const {
    return impl_->input;
}

}  // namespace quillmark
