#pragma once

#include <sys/types.h>

#include <cstdint>
#include <streambuf>
#include <vector>

namespace quillmark {

// A stream buffer over a file descriptor that remembers every failure, also when the stream's state is
// cleared afterwards. Reads and writes share one position, as in std::filebuf. Does not own the descriptor.
class FileBuffer : public std::streambuf {
public:
    FileBuffer(int descriptor, bool canSeek);

    // Writes what is pending; false when that or anything before it failed.
    [[nodiscard]] bool finish();
    // The errno of the first failure, or 0.
    int error() const { return error_; }
    bool canSeek() const { return canSeek_; }
    bool erase();  // everything so far; only what can be sought

protected:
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
    bool writeAll(const char* bytes, std::size_t count);  // from start_ on, which moves
    ssize_t readSome(char* bytes, std::size_t count);     // at start_, which stays
    bool leave();  // writes pending bytes, forgets read ones; both areas are empty afterwards

    int descriptor_;
    bool canSeek_;
    int error_ = 0;
    std::int64_t start_ = 0;  // file position of the buffer's first byte
    std::vector<char> buffer_;
};

}  // namespace quillmark
