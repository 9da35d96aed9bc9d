#pragma once

#include <cstdint>
#include <ios>
#include <span>
#include <streambuf>
#include <vector>

#include "common/export.h"

namespace TrelCommon {

// A buffer for reading a source that gives its data in pieces of any size, for example data that is unpacked
// while it is read. Seeking isn't possible, but the last 16 bytes can be put back. When the source throws,
// the stream first gives all the bytes that came before, and then gets badbit.
class TRELCOMMON_EXPORT PieceStreamBuf : public std::streambuf {
public:
    // `stream` is the stream that uses this buffer. When a read fails after some bytes have arrived, this
    // stream gives these bytes and gets badbit. When `stream` is null, the read throws, and the bytes are
    // lost.
    explicit PieceStreamBuf(std::ios* stream = nullptr) : stream_(stream) {}
    void reportTo(std::ios* stream) { stream_ = stream; }
    PieceStreamBuf(const PieceStreamBuf&) = delete;
    PieceStreamBuf& operator=(const PieceStreamBuf&) = delete;

protected:
    // Returns the next piece, which is valid until the next call. An empty piece means the end. When data is
    // missing, this call and all later calls must throw.
    virtual std::span<const std::uint8_t> nextPiece() = 0;
    // Drops the bytes that wait in the buffer. A derived class calls this when its source begins again.
    void forgetPiece() { setg(nullptr, nullptr, nullptr); }

    int_type underflow() override;
    std::streamsize xsgetn(char* target, std::streamsize size) override;

private:
    void show(std::span<const std::uint8_t> piece);

    std::ios* stream_;
    std::vector<char> buffer_;
};

}  // namespace TrelCommon
