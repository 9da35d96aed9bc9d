#pragma once

#include <array>
#include <cstdint>
#include <istream>
#include <memory>

#include "common/export.h"
#include "common/streams/PieceStreamBuf.h"

namespace quillmark {
class CompoundStream;
}

namespace TrelCommon {

class OleCompFile;

// A stream in a compound file, opened by OleCompFile::OLEopenStream(). When its sectors are damaged, it can
// be read up to the damage.
class TRELCOMMON_EXPORT OleStream {
public:
    explicit OleStream(OleCompFile* file) : file_(file) {}
    virtual ~OleStream();

    // Moves from the start (0) or the position (1), or backwards from the end (2). Returns the new position,
    // which always lies within the stream, or -1.
    virtual std::int64_t OLEseek(std::int64_t offset, int origin);
    virtual std::int64_t OLEtell() { return position_; }
    virtual int OLEread(unsigned char* buffer, unsigned length);
    virtual std::int64_t GetStreamSize();
    // Writes a file with the bytes that follow an inner header, whose length the first two bytes tell. False
    // when anything failed; an old file then stays. The path is UTF-8.
    virtual bool CopyToFile(const unsigned char* path);
    // Opens the entry with this id, which must be a stream.
    virtual bool GetStreamChain(std::int64_t id);
    // Whether the stream has this sector: false when its sectors end before, or are damaged.
    virtual bool GetStreamChainIndex(std::int64_t index);

private:
    OleCompFile* file_;
    std::shared_ptr<const quillmark::CompoundStream> stream_;
    std::int64_t position_ = -1;
};

class TRELCOMMON_EXPORT LxOleStreamBuf : public PieceStreamBuf {
public:
    // Reads at most `limit` bytes, or all when it is negative. The stream has to outlive this buffer.
    LxOleStreamBuf(OleStream* source, int limit, std::ios* stream = nullptr)
        : PieceStreamBuf(stream), source_(source), left_(limit < 0 ? INT64_MAX : limit) {}
    ~LxOleStreamBuf() override;

protected:
    std::span<const std::uint8_t> nextPiece() override;

private:
    OleStream* source_;
    std::int64_t left_;
    std::array<std::uint8_t, 65536> block_;
};

// Reads a stream of a compound file as a standard stream, from its present position. Sets badbit where the
// data is damaged.
class TRELCOMMON_EXPORT LxOleStream : public std::istream {
public:
    LxOleStream(OleStream* source, int limit) : std::istream(nullptr), buffer_(source, limit, this) {
        rdbuf(&buffer_);
    }
    ~LxOleStream() override;

private:
    LxOleStreamBuf buffer_;
};

}  // namespace TrelCommon
