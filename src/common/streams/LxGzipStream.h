#pragma once

#include <unicode/unistr.h>

#include <array>
#include <istream>
#include <memory>
#include <ostream>
#include <string>

#include "common/streams/PieceStreamBuf.h"

namespace TrelCommon {

// The buffer of LxGzipStream.
class TRELCOMMON_EXPORT LxGzipStreamBuf : public PieceStreamBuf {
public:
    explicit LxGzipStreamBuf(const icu::UnicodeString& path, std::ios* stream = nullptr);
    explicit LxGzipStreamBuf(const char* path, std::ios* stream = nullptr);
    explicit LxGzipStreamBuf(std::istream& source, std::ios* stream = nullptr);
    ~LxGzipStreamBuf() override;

    bool is_open() const { return reader_ != nullptr; }

protected:
    std::span<const std::uint8_t> nextPiece() override;

private:
    class Reader;
    std::unique_ptr<Reader> reader_;
};

// Unpacks data that gzip has compressed. Such data may have several members: compressed parts that follow
// each other. Other bytes behind the last member are ignored. Data that gzip hasn't compressed is given
// unchanged. When the data is damaged or cut short, this stream gives the good bytes and then gets badbit. A
// source stream has to outlive this stream, and is read from its start if it can go back there. Narrow paths
// are UTF-8.
class TRELCOMMON_EXPORT LxGzipStream : public std::istream {
public:
    explicit LxGzipStream(const icu::UnicodeString& path);
    explicit LxGzipStream(const char* path);
    explicit LxGzipStream(std::istream& source);
    ~LxGzipStream() override;

    bool is_open() const { return buffer_.is_open(); }

private:
    LxGzipStreamBuf buffer_;
};

// The buffer of LxGzipOStream.
class TRELCOMMON_EXPORT LxGzipOStreamBuf : public std::streambuf {
public:
    explicit LxGzipOStreamBuf(const icu::UnicodeString& path);
    explicit LxGzipOStreamBuf(std::ostream& target);
    ~LxGzipOStreamBuf() override;  // calls close()
    LxGzipOStreamBuf(const LxGzipOStreamBuf&) = delete;
    LxGzipOStreamBuf& operator=(const LxGzipOStreamBuf&) = delete;

    // Completes the compressed data, and also the file when a path was given. Returns false when anything has
    // failed since the beginning.
    [[nodiscard]] bool close();

protected:
    int_type overflow(int_type character) override;
    int sync() override;

private:
    class Writer;
    bool compress(bool finish);

    std::unique_ptr<Writer> writer_;
    std::array<char, 65536> input_;
};

// Compresses data as gzip does, and writes the result. Each flush completes a member, so that the target
// holds a whole gzip file; later data begins a new member. When a path was given, the file appears only when
// the stream is closed, and only if nothing failed.
class TRELCOMMON_EXPORT LxGzipOStream : public std::ostream {
public:
    explicit LxGzipOStream(const icu::UnicodeString& path);
    explicit LxGzipOStream(std::ostream& target);
    ~LxGzipOStream() override;  // calls close(), but can't report a failure

    void close();  // sets failbit when anything failed

private:
    LxGzipOStreamBuf buffer_;
};

}  // namespace TrelCommon
