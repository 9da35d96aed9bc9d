#include "common/streams/PieceStreamBuf.h"

#include <algorithm>
#include <cstring>

#include "common/streams/readSome.h"

namespace TrelCommon {

namespace {

constexpr std::ptrdiff_t putbackSize = 16;

}  // namespace

// Puts the piece into the get area. The last bytes that were read stay in front of it, so that they can be
// put back.
void PieceStreamBuf::show(std::span<const std::uint8_t> piece) {
    const auto kept = static_cast<std::size_t>(std::min(putbackSize, gptr() - eback()));
    const std::size_t consumed = static_cast<std::size_t>(gptr() - eback()) - kept;
    if (buffer_.size() < kept + piece.size()) {
        buffer_.resize(putbackSize + piece.size());
    }
    std::copy_n(buffer_.data() + consumed, kept, buffer_.data());
    std::memcpy(buffer_.data() + kept, piece.data(), piece.size());
    setg(buffer_.data(), buffer_.data() + kept, buffer_.data() + kept + piece.size());
}

PieceStreamBuf::int_type PieceStreamBuf::underflow() {
    if (gptr() == egptr()) {
        const std::span<const std::uint8_t> piece = nextPiece();
        if (piece.empty()) {
            return traits_type::eof();
        }
        show(piece);
    }
    return traits_type::to_int_type(*gptr());
}

std::streamsize PieceStreamBuf::xsgetn(char* target, std::streamsize size) {
    return readUpToFailure(stream_, size, [&](std::streamsize done) {
        std::streamsize direct = 0;
        if (gptr() == egptr()) {
            const std::span<const std::uint8_t> piece = nextPiece();
            if (piece.empty()) {
                return direct;
            }
            // Most bytes go directly to the target. The last 16 go through the buffer, so that they can be
            // put back.
            direct = std::max<std::streamsize>(std::min(size - done, std::ssize(piece)) - putbackSize, 0);
            std::memcpy(target + done, piece.data(), static_cast<std::size_t>(direct));
            show(piece.subspan(static_cast<std::size_t>(direct)));
        }
        const std::streamsize part = std::min<std::streamsize>(size - done - direct, egptr() - gptr());
        std::copy_n(gptr(), part, target + done + direct);
        gbump(static_cast<int>(part));
        return direct + part;
    });
}

}  // namespace TrelCommon
