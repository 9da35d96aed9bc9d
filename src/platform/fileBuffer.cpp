#include "platform/fileBuffer.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <ios>

namespace quillmark {

FileBuffer::FileBuffer(int descriptor, bool canSeek)
    : descriptor_(descriptor), canSeek_(canSeek), buffer_(65536) {}

ssize_t FileBuffer::writeAt(const char* bytes, std::size_t count, std::int64_t position) {
    return canSeek_ ? pwrite(descriptor_, bytes, count, position) : write(descriptor_, bytes, count);
}

ssize_t FileBuffer::readAt(char* bytes, std::size_t count, std::int64_t position) {
    return pread(descriptor_, bytes, count, position);
}

std::int64_t FileBuffer::length() {
    struct stat status {};
    return fstat(descriptor_, &status) == 0 ? status.st_size : -1;
}

bool FileBuffer::cutOff() {
    return ftruncate(descriptor_, 0) == 0;
}

bool FileBuffer::finish() {
    return leave() && error_ == 0;
}

bool FileBuffer::erase() {
    const bool isErased = leave() && cutOff();
    start_ = 0;
    isErased_ = true;
    return isErased;
}

std::int64_t FileBuffer::position() const {
    return start_ + (pptr() ? pptr() - pbase() : gptr() ? gptr() - eback() : 0);
}

bool FileBuffer::writeAll(const char* bytes, std::size_t count) {
    isErased_ = false;
    while (count > 0) {
        const ssize_t written = writeAt(bytes, count, start_);
        if (written < 0 && errno == EINTR) {
            continue;
        }
        if (written <= 0) {
            if (error_ == 0) {
                error_ = written < 0 ? errno : EIO;
            }
            return false;
        }
        bytes += written;
        count -= static_cast<std::size_t>(written);
        start_ += written;
    }
    return true;
}

ssize_t FileBuffer::readSome(char* bytes, std::size_t count) {
    ssize_t length;
    do {
        length = readAt(bytes, count, start_);
    } while (length < 0 && errno == EINTR);
    if (length < 0) {
        if (error_ == 0) {
            error_ = errno;
        }
        throw std::ios_base::failure("the file can't be read");  // returning 0 would mean the end of the file
    }
    return length;
}

bool FileBuffer::leave() {
    const std::int64_t target = position();
    const bool isWritten = pptr() == pbase() || writeAll(pbase(), static_cast<std::size_t>(pptr() - pbase()));
    start_ = target;
    setp(nullptr, nullptr);
    setg(nullptr, nullptr, nullptr);
    return isWritten;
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
    const ssize_t length = readSome(buffer_.data(), buffer_.size());
    if (length <= 0) {
        return traits_type::eof();
    }
    setg(buffer_.data(), buffer_.data(), buffer_.data() + length);
    return traits_type::to_int_type(*gptr());
}

// Data that is at least as long as the buffer is written directly.
std::streamsize FileBuffer::xsputn(const char* bytes, std::streamsize count) {
    if (count < static_cast<std::streamsize>(buffer_.size())) {
        return std::streambuf::xsputn(bytes, count);
    }
    return leave() && error_ == 0 && writeAll(bytes, static_cast<std::size_t>(count)) ? count : 0;
}

std::streamsize FileBuffer::xsgetn(char* bytes, std::streamsize count) {
    if (count < static_cast<std::streamsize>(buffer_.size()) || !canSeek_) {
        return std::streambuf::xsgetn(bytes, count);
    }
    std::streamsize taken = std::streambuf::xsgetn(bytes, egptr() - gptr());
    const bool isReady = leave();
    while (isReady && taken < count) {
        const ssize_t length = readSome(bytes + taken, static_cast<std::size_t>(count - taken));
        if (length <= 0) {
            break;
        }
        taken += length;
        start_ += length;
    }
    return taken;
}

int FileBuffer::sync() {
    return finish() ? 0 : -1;  // -1 also after an earlier failure
}

FileBuffer::pos_type FileBuffer::seekoff(off_type offset, std::ios_base::seekdir direction,
                                         std::ios_base::openmode) {
    // The position in a pipe can be asked for, but not changed.
    if (!canSeek_) {
        return direction == std::ios_base::cur && offset == 0 ? pos_type(position()) : pos_type(off_type(-1));
    }
    if (direction == std::ios_base::cur && offset == 0) {
        return pos_type(position());
    }
    if (pptr() && !leave()) {
        return pos_type(off_type(-1));
    }
    std::int64_t base = direction == std::ios_base::cur ? position() : 0;
    if (direction == std::ios_base::end) {
        base = length();
        if (base < 0) {
            return pos_type(off_type(-1));
        }
    }
    std::int64_t target;
    if (__builtin_add_overflow(base, std::int64_t{offset}, &target) || target < 0) {
        return pos_type(off_type(-1));
    }
    if (target >= start_ && target - start_ <= egptr() - eback()) {  // the buffer still has these bytes
        setg(eback(), eback() + (target - start_), egptr());
    } else {
        leave();
        start_ = target;
    }
    return pos_type(target);
}

FileBuffer::pos_type FileBuffer::seekpos(pos_type position, std::ios_base::openmode which) {
    return seekoff(off_type(position), std::ios_base::beg, which);
}

}  // namespace quillmark
