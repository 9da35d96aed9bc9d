#pragma once

#include <cstddef>
#include <cstdint>
#include <istream>
#include <memory>
#include <optional>

#include "common/export.h"
#include "common/streams/PieceStreamBuf.h"

namespace quillmark {
class Inflater;
}

namespace TrelCommon {

// Bytes in memory, and what is known about the content that they are unpacked to.
struct PackedContent {
    std::shared_ptr<const std::uint8_t[]> owner;  // null: the bytes belong to somebody else
    std::span<const std::uint8_t> bytes;
    bool isDeflated = true;
    std::uint64_t limit = UINT64_MAX;
    std::optional<std::uint64_t> size;
    std::optional<std::uint32_t> checksum;  // CRC-32
};

// The buffer of LxInflaterStream.
class TRELCOMMON_EXPORT LxInflaterStreamBuf : public PieceStreamBuf {
public:
    LxInflaterStreamBuf(const char* data, std::size_t length, bool copy, std::ios* stream = nullptr);
    explicit LxInflaterStreamBuf(PackedContent content, std::ios* stream = nullptr);
    ~LxInflaterStreamBuf() override;

    void reset();

protected:
    std::span<const std::uint8_t> nextPiece() override;

private:
    PackedContent content_;
    std::unique_ptr<quillmark::Inflater> inflater_;
    std::uint64_t done_ = 0;
    std::uint32_t checksum_ = 0;
};

// Reads "deflate" data without header, as ZIP files have it, from memory. For data that is damaged or cut
// short, it gives the good bytes and then sets badbit. Without `copy` the bytes have to outlive the stream.
class TRELCOMMON_EXPORT LxInflaterStream : public std::istream {
public:
    LxInflaterStream(const char* data, std::size_t length, bool copy);
    explicit LxInflaterStream(PackedContent content);
    ~LxInflaterStream() override;

    void reset();  // begins again at the start

private:
    LxInflaterStreamBuf buffer_;
};

}  // namespace TrelCommon
