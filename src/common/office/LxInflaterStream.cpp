#include "common/office/LxInflaterStream.h"

#include <zlib.h>

#include <algorithm>
#include <cstring>

#include "platform/inflater.h"

namespace TrelCommon {

namespace {

PackedContent takeBytes(const char* data, std::size_t length, bool copy) {
    PackedContent content;
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(data);
    if (copy) {
        auto owner = std::make_shared_for_overwrite<std::uint8_t[]>(length);
        std::copy_n(bytes, length, owner.get());
        bytes = owner.get();
        content.owner = std::move(owner);
    }
    content.bytes = {bytes, length};
    return content;
}

}  // namespace

LxInflaterStreamBuf::LxInflaterStreamBuf(const char* data, std::size_t length, bool copy, std::ios* stream)
    : LxInflaterStreamBuf(takeBytes(data, length, copy), stream) {}

LxInflaterStreamBuf::LxInflaterStreamBuf(PackedContent content, std::ios* stream)
    : PieceStreamBuf(stream), content_(std::move(content)) {
    reset();
}

LxInflaterStreamBuf::~LxInflaterStreamBuf() = default;

void LxInflaterStreamBuf::reset() {
    forgetPiece();
    done_ = 0;
    checksum_ = 0;
    if (content_.isDeflated) {
        // The stored size is a limit, too, because longer content is an error.
        const std::uint64_t limit = std::min(content_.limit, content_.size.value_or(UINT64_MAX));
        inflater_ = std::make_unique<quillmark::Inflater>(quillmark::Inflater::Format::RAW, limit);
        inflater_->give(content_.bytes);
    }
}

std::span<const std::uint8_t> LxInflaterStreamBuf::nextPiece() {
    constexpr std::size_t pieceSize = 65536;
    std::span<const std::uint8_t> piece;
    bool isWhole = true;
    if (inflater_) {
        piece = inflater_->next();
        isWhole = inflater_->state() == quillmark::Inflater::State::END;
    } else {
        piece = content_.bytes.subspan(std::min<std::uint64_t>(done_, content_.bytes.size()));
        piece = piece.first(std::min<std::uint64_t>({piece.size(), pieceSize, content_.limit - done_}));
        isWhole = content_.bytes.size() <= content_.limit;
    }
    done_ += piece.size();
    if (content_.checksum) {
        checksum_ = static_cast<std::uint32_t>(crc32_z(checksum_, piece.data(), piece.size()));
    }
    if (piece.empty() && (!isWhole || done_ != content_.size.value_or(done_) ||
                          checksum_ != content_.checksum.value_or(checksum_))) {
        throw std::ios_base::failure("The packed data is damaged or cut short.");
    }
    return piece;
}

LxInflaterStream::LxInflaterStream(const char* data, std::size_t length, bool copy)
    : std::istream(nullptr), buffer_(data, length, copy, this) {
    rdbuf(&buffer_);
}

LxInflaterStream::LxInflaterStream(PackedContent content)
    : std::istream(nullptr), buffer_(std::move(content), this) {
    rdbuf(&buffer_);
}

LxInflaterStream::~LxInflaterStream() = default;

void LxInflaterStream::reset() {
    buffer_.reset();
    clear();
}

}  // namespace TrelCommon
