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

    // Changes the position. `offset` counts from the start when `origin` is 0, from the present position when
    // `origin` is 1, and backwards from the end when `origin` is 2. The position never leaves the stream.
    // Returns the new position, or -1 after a failure.
    virtual std::int64_t OLEseek(std::int64_t offset, int origin);
    virtual std::int64_t OLEtell() { return position_; }
    virtual int OLEread(unsigned char* buffer, unsigned length);
    virtual std::int64_t GetStreamSize();
    // Writes the stream's content to a file, without the header at its start. The first two bytes of the
    // stream tell where the content begins. Callers rely on it. Returns false after a failure; an old file
    // then stays. The path is UTF-8.
    virtual bool CopyToFile(const unsigned char* path);
    // Opens the entry with this id, which must be a stream.
    virtual bool GetStreamChain(std::int64_t id);
    // Whether the list of the stream's sectors is sound up to the sector with this index. When the whole list
    // is sound, returns true even for an index behind the last sector.
    virtual bool GetStreamChainIndex(std::int64_t index);

private:
    OleCompFile* file_;
    std::shared_ptr<const quillmark::CompoundStream> stream_;
    std::int64_t position_ = -1;
};

class TRELCOMMON_EXPORT LxOleStreamBuf : public PieceStreamBuf {
public:
    // Reads `source` from its present position: at most `limit` bytes, or everything up to the end when
    // `limit` is negative. `source` has to outlive this buffer.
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
