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

// Bytes in memory for an LxInflaterStream, which unpacks them when they are deflated. `limit`, `size` and
// `checksum` are about the bytes that the stream gives.
struct PackedContent {
    std::shared_ptr<const std::uint8_t[]> owner;  // null: the bytes belong to somebody else
    std::span<const std::uint8_t> bytes;
    bool isDeflated = true;
    std::uint64_t limit = UINT64_MAX;  // longer content is an error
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

// Reads "deflate" data without header, as ZIP files have it, from memory. The second constructor also takes
// data that isn't compressed. When the data is damaged or cut short, the stream gives the good bytes and then
// gets badbit. Without `copy` the bytes have to outlive the stream.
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
