#pragma once

#include <cstdint>
#include <deque>
#include <istream>
#include <memory>
#include <streambuf>

#include "pdfbase/export.h"

namespace PDF_Base {

// A stream buffer in memory, which grows in blocks of equal size. It may get a source, whose bytes become a
// part of its content. They are read block by block when they are needed. So a source that can only be read
// forward, such as a pipe, gets a length and can be read at any position. Reading and writing have positions
// of their own, from 0 to the length.
//
// When the source breaks off (badbit), the bytes that arrived stay readable. Reading beyond them throws
// std::ios_base::failure, which a stream turns into badbit. Seeks from the end fail.
class PDFCORE_EXPORT PDFMemStreamBuf : public std::streambuf {
public:
    explicit PDFMemStreamBuf(std::istream* source = nullptr, int blockSize = 8192, bool ownsSource = false);
    ~PDFMemStreamBuf() override;
    PDFMemStreamBuf(const PDFMemStreamBuf&) = delete;
    PDFMemStreamBuf& operator=(const PDFMemStreamBuf&) = delete;

    // When `keep` is false, blocks in front of the reading position are given up as soon as a new block is
    // needed. Their bytes can't be read again. A stream that is also written keeps the blocks from the
    // writing position on.
    void setKeepMemory(bool keep) { keepMemory_ = keep; }
    // Adds the bytes of this source to the end of the content. If there was another source, its unread bytes
    // are lost.
    void setSource(std::istream* source, bool ownsSource);
    // Sets both positions to 0. When memory isn't kept, also drops the content and reads the source anew from
    // its start. This needs a source that can seek and hasn't been read to its end. Otherwise the content
    // stays as it is, and reading fails when the first block has been given up.
    void initialize();
    // The length of the whole content. Reads the rest of the source first.
    std::int64_t length();
    bool isBroken() const { return broken_; }

protected:
    int_type underflow() override;
    int_type overflow(int_type character) override;
    int_type pbackfail(int_type character) override;
    pos_type seekoff(off_type offset, std::ios_base::seekdir direction,
                     std::ios_base::openmode which) override;
    pos_type seekpos(pos_type position, std::ios_base::openmode which) override;

private:
    std::int64_t getPosition() const { return getStart_ + (gptr() - eback()); }
    std::int64_t putPosition() const { return putStart_ + (pptr() - pbase()); }
    std::int64_t endOfBlocks() const;
    void flushBuffer();
    void appendBuffer();
    void readSource();
    void readSourceTo(std::int64_t position);
    void dropSource();
    bool holds(std::int64_t position) const;
    std::int64_t blockOf(std::int64_t position) const;
    char* block(std::int64_t start) const;
    void setGetArea(std::int64_t position);
    void setPutArea(std::int64_t position);

    std::deque<std::unique_ptr<char[]>> blocks_;
    std::int64_t firstStart_ = 0;  // position of the first block that is still held
    std::int64_t length_ = 0;      // without what was just written into the put area
    std::int64_t getStart_ = 0;    // where the get area begins
    std::int64_t putStart_ = 0;    // where the put area begins
    int blockSize_;
    std::istream* source_;
    bool ownsSource_;
    bool keepMemory_ = true;
    bool broken_ = false;
};

class PDFCORE_EXPORT PDFMemStream : public std::iostream {
public:
    explicit PDFMemStream(std::istream* source = nullptr, int blockSize = 8192, bool ownsSource = false);

    // When the source broke off, sets badbit and returns the length of the part that arrived.
    std::int64_t length();
    void setKeepMemory(bool keep) { buffer_.setKeepMemory(keep); }
    void setSource(std::istream* source, bool ownsSource) { buffer_.setSource(source, ownsSource); }
    void initializeBuffer() { buffer_.initialize(); }
    void close() const {}  // no effect

private:
    PDFMemStreamBuf buffer_;
};

}  // namespace PDF_Base
