#pragma once

#include <cstdint>
#include <ios>
#include <span>
#include <streambuf>
#include <vector>

#include "common/export.h"

namespace TrelCommon {

// A buffer for reading what a source hands out in pieces of any size, such as data that is unpacked on the
// way. Cannot be sought; the last 16 bytes can be put back. When the source throws, the stream gives all the
// bytes before that place and then becomes bad.
class TRELCOMMON_EXPORT PieceStreamBuf : public std::streambuf {
public:
    // `stream` uses this buffer: it is told when a long read ends in an error.
    explicit PieceStreamBuf(std::ios* stream = nullptr) : stream_(stream) {}
    void reportTo(std::ios* stream) { stream_ = stream; }
    PieceStreamBuf(const PieceStreamBuf&) = delete;
    PieceStreamBuf& operator=(const PieceStreamBuf&) = delete;

protected:
    // Valid until the next call. Empty at the end; throws, also when asked again, when data is missing.
    virtual std::span<const std::uint8_t> nextPiece() = 0;
    void forgetPiece() { setg(nullptr, nullptr, nullptr); }  // before beginning anew

    int_type underflow() override;
    std::streamsize xsgetn(char* target, std::streamsize size) override;

private:
    void show(std::span<const std::uint8_t> piece);

    std::ios* stream_;
    std::vector<char> buffer_;
};

}  // namespace TrelCommon
