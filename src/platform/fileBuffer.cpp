#include "platform/fileBuffer.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace quillmark {

FileBuffer::FileBuffer(int descriptor, bool canSeek)
    : descriptor_(descriptor), canSeek_(canSeek), buffer_(65536) {}

bool FileBuffer::finish() {
    return leave() && error_ == 0;
}

std::int64_t FileBuffer::position() const {
    return start_ + (pptr() ? pptr() - pbase() : gptr() ? gptr() - eback() : 0);
}

bool FileBuffer::leave() {
    const char* next = pbase();
    const char* end = pptr();
    const std::int64_t target = position();
    while (next != end) {
        const auto length = static_cast<std::size_t>(end - next);
        const ssize_t written =
            canSeek_ ? pwrite(descriptor_, next, length, start_) : write(descriptor_, next, length);
        if (written < 0 && errno == EINTR) {
            continue;
        }
        if (written <= 0) {
            error_ = error_ != 0 ? error_ : written < 0 ? errno : EIO;
            break;
        }
        next += written;
        start_ += written;
    }
    start_ = target;
    setp(nullptr, nullptr);
    setg(nullptr, nullptr, nullptr);
    return next == end;
}

FileBuffer::int_type FileBuffer::overflow(int_type character) {
    if (!leave() || error_ != 0) {
        return traits_type::eof();
    }
    if (!traits_type::eq_int_type(character, traits_type::eof())) {
        setp(buffer_.data(), buffer_.data() + buffer_.size());
        sputc(traits_type::to_char_type(character));
    }
    return traits_type::not_eof(character);
}

FileBuffer::int_type FileBuffer::underflow() {
    if (gptr() != egptr()) {
        return traits_type::to_int_type(*gptr());
    }
    if (!leave() || !canSeek_) {
        return traits_type::eof();
    }
    ssize_t length;
    do {
        length = pread(descriptor_, buffer_.data(), buffer_.size(), start_);
    } while (length < 0 && errno == EINTR);
    if (length <= 0) {
        error_ = error_ == 0 && length < 0 ? errno : error_;
        return traits_type::eof();
    }
    setg(buffer_.data(), buffer_.data(), buffer_.data() + length);
    return traits_type::to_int_type(*gptr());
}

int FileBuffer::sync() {
    return leave() ? 0 : -1;
}

FileBuffer::pos_type FileBuffer::seekoff(off_type offset, std::ios_base::seekdir direction,
                                         std::ios_base::openmode) {
    // A pipe's writers may ask where they are, but cannot move.
    if (!canSeek_) {
        return direction == std::ios_base::cur && offset == 0 ? pos_type(position()) : pos_type(off_type(-1));
    }
    if (direction == std::ios_base::cur && offset == 0) {
        return pos_type(position());
    }
    if (!leave()) {
        return pos_type(off_type(-1));
    }
    std::int64_t base = direction == std::ios_base::cur ? start_ : 0;
    if (direction == std::ios_base::end) {
        struct stat status {};
        if (fstat(descriptor_, &status) != 0) {
            return pos_type(off_type(-1));
        }
        base = status.st_size;
    }
    std::int64_t target;
    if (__builtin_add_overflow(base, std::int64_t{offset}, &target) || target < 0) {
        return pos_type(off_type(-1));
    }
    start_ = target;
    return pos_type(target);
}

FileBuffer::pos_type FileBuffer::seekpos(pos_type position, std::ios_base::openmode which) {
    return seekoff(off_type(position), std::ios_base::beg, which);
}

}  // namespace quillmark
