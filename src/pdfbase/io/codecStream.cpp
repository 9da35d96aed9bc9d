#include "pdfbase/io/codecStream.h"

#include <cstdint>
#include <cstdio>
#include <limits>
#include <memory>
#include <new>

#include "pdfbase/codecs/filterTypes.h"

namespace {

constexpr unsigned usualBlockSize = 8192;

std::streamsize byteCount(std::size_t size, std::size_t count) {
    std::streamsize bytes = 0;
    return __builtin_mul_overflow(size, count, &bytes) ? 0 : bytes;
}

}  // namespace

unsigned PDF_Base::codecBlockSize(unsigned sizeHint) {
    if (sizeHint == 0) {
        return usualBlockSize;
    }
    const auto rounded = [](std::uint64_t size) { return static_cast<unsigned>((size / 32 + 1) * 32); };
    if (sizeHint < usualBlockSize) {
        return rounded(sizeHint);
    }
    const std::uint64_t blocks = (std::uint64_t{sizeHint} + usualBlockSize - 1) / usualBlockSize;
    return rounded((sizeHint + blocks - 1) / blocks);
}

FtCMemStream* FtCMemStreamOpen() {
    return FtCMemStreamCreate(0);
}

FtCMemStream* FtCMemStreamCreate(unsigned sizeHint) {
    try {
        return new FtCMemStream(static_cast<int>(PDF_Base::codecBlockSize(sizeHint)));
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

int FtCMemStreamClose(FtCMemStream* stream) {
    delete stream;
    return 0;
}

std::size_t FtCMemStreamRead(void* destination, std::size_t size, std::size_t count, FtCMemStream* stream) {
    if (stream->eof()) {
        return 0;
    }
    stream->read(static_cast<char*>(destination), byteCount(size, count));
    return static_cast<std::size_t>(stream->gcount());
}

std::size_t FtCMemStreamWrite(const void* source, std::size_t size, std::size_t count, FtCMemStream* stream) {
    const std::streamsize bytes = byteCount(size, count);
    return stream->write(static_cast<const char*>(source), bytes) ? static_cast<std::size_t>(bytes) : 0;
}

// This function seeks in the stream's buffer: a refused seek in the stream itself would put the stream into
// a failed state.
int FtCMemStreamSeek(FtCMemStream* stream, long offset, int whence) {
    if (whence != SEEK_SET && whence != SEEK_CUR && whence != SEEK_END) {
        return 1;
    }
    const auto direction = whence == SEEK_SET   ? std::ios_base::beg
                           : whence == SEEK_CUR ? std::ios_base::cur
                                                : std::ios_base::end;
    if (!stream->fail()) {
        stream->rdbuf()->pubseekoff(offset, direction, std::ios_base::in);
    }
    return 0;
}

long FtCMemStreamTell(FtCMemStream* stream) {
    if (stream->fail()) {
        return -1;
    }
    return static_cast<long>(stream->rdbuf()->pubseekoff(0, std::ios_base::cur, std::ios_base::in));
}

int FtCMemStreamFlush(FtCMemStream* stream) {
    if (stream->good()) {
        stream->flush();
    }
    return 0;
}

int FtCMemStreamError(FtCMemStream* stream) {
    return stream->bad() ? 1 : 0;
}

int FtCMemBlockAppendStream(FtCMemBlockTD* block, FtCMemStream* stream) {
    const std::int64_t start = FtCMemStreamTell(stream);
    FtCMemStreamSeek(stream, 0, SEEK_END);
    const std::int64_t count = FtCMemStreamTell(stream) - start;
    FtCMemStreamSeek(stream, start, SEEK_SET);
    if (start < 0 || count > std::numeric_limits<std::int32_t>::max()) {
        return FILTER_NO_MEMORY;
    }
    const auto size = static_cast<std::size_t>(count);
    const std::unique_ptr<char[]> bytes(new (std::nothrow) char[size]);
    const std::size_t read = bytes ? FtCMemStreamRead(bytes.get(), 1, size, stream) : 0;
    const int result = FtCMemBlockAppend(block, bytes.get(), static_cast<int>(read));
    return read == size ? result : FILTER_NO_MEMORY;
}
