#pragma once

#include <cstdint>
#include <istream>
#include <memory>
#include <streambuf>
#include <vector>

#include "pdfbase/export.h"

namespace PDF_Base {

// A simple memory stream in blocks: each byte is read and written directly at its position, without the get
// and put areas of other stream buffers. The constructor copies the source from its current position to its
// end. A seek of both positions at once moves neither of them; it only returns the position that they would
// get.
class PDFCORE_EXPORT MemStrStreamBuf : public std::streambuf {
public:
    MemStrStreamBuf(std::istream* source, int blockSize);
    MemStrStreamBuf(const MemStrStreamBuf&) = delete;
    MemStrStreamBuf& operator=(const MemStrStreamBuf&) = delete;

    void initialize() { put_ = get_ = size_ = 0; }
    void setKeepMemory(bool) {}  // no effect: everything is kept
    char* getcharpos() const { return pptr(); }
    std::int64_t pcount() const { return size_; }

protected:
    int_type underflow() override;
    int_type uflow() override;
    int_type pbackfail(int_type character) override;
    std::streamsize xsputn(const char* bytes, std::streamsize count) override;
    int_type overflow(int_type character) override;
    pos_type seekoff(off_type offset, std::ios_base::seekdir direction,
                     std::ios_base::openmode which) override;
    pos_type seekpos(pos_type position, std::ios_base::openmode which) override;

private:
    std::vector<std::unique_ptr<char[]>> blocks_;
    std::int64_t put_ = 0;
    std::int64_t get_ = 0;
    std::int64_t size_ = 0;  // the length of the content
    std::int64_t blockSize_;
};

class PDFCORE_EXPORT MemStrStream : public std::iostream {
public:
    // When the source breaks off (badbit), this stream gets badbit, too.
    explicit MemStrStream(std::istream* source = nullptr);

    void initializeBuffer() { buffer_.initialize(); }
    void setKeepMemory(bool keep) { buffer_.setKeepMemory(keep); }
    char* getcharpos() const { return buffer_.getcharpos(); }
    std::int64_t pcount() const { return buffer_.pcount(); }
    void close() const {}  // no effect
    // Always returns null, because there is no compressed form. Moves the stream back to its start.
    std::iostream* getGzipStream();

private:
    MemStrStreamBuf buffer_;
};

}  // namespace PDF_Base
