#pragma once

#include <sys/types.h>

#include <cstdint>
#include <streambuf>
#include <vector>

namespace quillmark {

// A stream buffer over a file descriptor. It remembers that reading or writing has failed, also when the
// stream's state is cleared afterwards. Reads and writes share one position, as in std::filebuf. The buffer
// doesn't own the descriptor.
class FileBuffer : public std::streambuf {
public:
    FileBuffer(int descriptor, bool canSeek);

    // Writes the bytes that are still in the buffer. Returns false when this or an earlier operation failed.
    [[nodiscard]] bool finish();
    // The errno of the first failure, or 0.
    int error() const { return error_; }
    bool canSeek() const { return canSeek_; }
    bool erase();  // deletes the whole content; call it only when canSeek() is true
    bool isErased() const { return isErased_; }  // true from erase() until something is written

protected:
    // Only these functions use the file; derived classes may replace them. writeAt() and readAt() return what
    // pwrite() and pread() return, and set errno as they do.
    virtual ssize_t writeAt(const char* bytes, std::size_t count, std::int64_t position);
    virtual ssize_t readAt(char* bytes, std::size_t count, std::int64_t position);
    virtual std::int64_t length();  // -1 when the length is unknown
    virtual bool cutOff();          // deletes the whole content

    bool writeAll(const char* bytes, std::size_t count);  // writes at start_, and moves start_ on

    int descriptor_;
    std::int64_t start_ = 0;  // file position of the buffer's first byte

    int_type overflow(int_type character) override;
    int_type underflow() override;
    std::streamsize xsputn(const char* bytes, std::streamsize count) override;
    std::streamsize xsgetn(char* bytes, std::streamsize count) override;
    int sync() override;
    pos_type seekoff(off_type offset, std::ios_base::seekdir direction,
                     std::ios_base::openmode which) override;
    pos_type seekpos(pos_type position, std::ios_base::openmode which) override;

private:
    std::int64_t position() const;
    ssize_t readSome(char* bytes, std::size_t count);  // reads at start_; throws when reading fails
    // Writes the bytes that wait in the buffer, and empties the buffer. Returns false when writing fails.
    bool leave();

    bool canSeek_;
    int error_ = 0;
    bool isErased_ = false;
    std::vector<char> buffer_;
};

}  // namespace quillmark
