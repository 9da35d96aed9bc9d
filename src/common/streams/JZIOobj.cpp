/*
 * Offers reading and seeking in the manner of C over two sources: a file opened by its path, which
 * can also be written, and an input stream lent by the caller. For a file, Open() chooses by the
 * writable flag between a plain descriptor and a replacement file; afterwards the other methods go
 * by newFile_, not by the flag. Written data takes effect when Close() commits it. Seek() adds
 * dataStart() to offsets from the start and Tell() subtracts it, so both agree on positions.
 */
#include "common/streams/JZIOobj.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <istream>
#include <optional>

#include "platform/fileReplacement.h"
#include "platform/silentStream.h"

namespace TrelCommon {

namespace {

constexpr std::array directions = {std::ios_base::beg, std::ios_base::cur, std::ios_base::end};

bool isDirection(int whence) {
    return whence >= 0 && whence < static_cast<int>(directions.size());
}

// `whence` must have passed isDirection(), because it is used as an index without a check.
std::int64_t moveTo(std::streambuf& buffer, std::int64_t offset, int whence) {
    return buffer.pubseekoff(offset, directions[static_cast<std::size_t>(whence)], std::ios_base::in);
}

}  // namespace

JZIOobj::~JZIOobj() = default;

JZFileIOobj::JZFileIOobj(const char* path, const char* mode) : path_(path ? path : "") {
    // Later letters override earlier ones and unknown ones are skipped: "wb" sets both flags, "wr"
    // ends up reading.
    for (; mode && *mode; ++mode) {
        switch (*mode) {
            case 'b':
                flags_ |= binary;
                break;
            case 't':
                flags_ &= ~binary;
                break;
            case 'w':
                flags_ |= writable;
                break;
            case 'r':
                flags_ &= ~writable;
                break;
            default:
                break;
        }
    }
}

JZFileIOobj::JZFileIOobj(const JZFileIOobj& other) : JZIOobj(other), path_(other.path_) {
    // Drops the opened flag, because neither descriptor nor new file is copied, and the mark of
    // SetMACBinary() as well.
    flags_ &= binary | writable;
}

JZFileIOobj::~JZFileIOobj() {
    // A failed commit goes unnoticed here; code that has to know must call Close() itself.
    JZFileIOobj::Close();
}

bool JZFileIOobj::Open() {
    if (IsOpened()) {
        return true;
    }
    struct stat status {};
    if (IsWritable()) {
        const bool isNew = stat(path_.c_str(), &status) != 0;
        newFile_ = std::make_unique<quillmark::FileReplacement>(
            path_, isNew ? std::optional<mode_t>(0600) : std::nullopt);
        if (!newFile_->isOpen()) {
            newFile_.reset();
            return false;
        }
    } else {
        descriptor_ = ::open(path_.c_str(), O_RDONLY | O_CLOEXEC);
        // open() accepts a directory for reading, and only read() would fail.
        if (descriptor_ >= 0 && (fstat(descriptor_, &status) != 0 || S_ISDIR(status.st_mode))) {
            close(descriptor_);
            descriptor_ = -1;
        }
        if (descriptor_ < 0) {
            return false;
        }
    }
    SetOpened();
    return true;
}

bool JZFileIOobj::Close() {
    bool isComplete = true;
    if (newFile_) {
        isComplete = newFile_->commit();
        newFile_.reset();
    }
    if (descriptor_ >= 0) {
        close(descriptor_);
        descriptor_ = -1;
    }
    flags_ &= ~opened;
    return isComplete;
}

int JZFileIOobj::Read(char* buffer, int size) {
    if (size < 0) {
        return -1;
    }
    if (newFile_) {
        return static_cast<int>(newFile_->stream().rdbuf()->sgetn(buffer, size));
    }
    return static_cast<int>(read(descriptor_, buffer, static_cast<std::size_t>(size)));
}

int JZFileIOobj::Write(const char* data, int size) {
    if (!newFile_ || size < 0) {
        return -1;
    }
    const std::streamsize written = newFile_->stream().rdbuf()->sputn(data, size);
    // A partial write returns its count; -1 means that nothing of a non-empty request was written.
    return written == 0 && size > 0 ? -1 : static_cast<int>(written);
}

bool JZFileIOobj::Seek(std::int64_t offset, int whence) {
    // Only offsets from the start are shifted: behind a header, offset 0 becomes 128.
    if (!isDirection(whence) || __builtin_add_overflow(offset, whence == 0 ? dataStart() : 0, &offset)) {
        return false;
    }
    return newFile_ ? moveTo(*newFile_->stream().rdbuf(), offset, whence) != -1
                    : lseek(descriptor_, offset, whence) != -1;
}

std::int64_t JZFileIOobj::Tell() {
    const std::int64_t position =
        newFile_ ? moveTo(*newFile_->stream().rdbuf(), 0, 1) : lseek(descriptor_, 0, SEEK_CUR);
    // A failure stays -1 instead of becoming -129.
    return position < 0 ? position : position - dataStart();
}

JZStreamIOobj::~JZStreamIOobj() = default;

bool JZStreamIOobj::Open() {
    if (!IsOpened()) {
        // Some sources load their data only as far as it is read. Going to the end and back makes such a
        // source load all its data.
        Seek(0, 2);
        // Cancels the shift in Seek(), since -128 + 128 is 0, and so reaches the first byte of the
        // source.
        Seek(-dataStart(), 0);
        SetOpened();
    }
    return true;
}

int JZStreamIOobj::Read(char* buffer, int size) {
    if (size < 0) {
        return -1;
    }
    int count = 0;
    if (source_->good()) {
        const quillmark::SilentStream silent(*source_);
        source_->read(buffer, size);
        count = static_cast<int>(source_->gcount());
    }
    return count == 0 && source_->bad() ? -1 : count;
}

bool JZStreamIOobj::Seek(std::int64_t offset, int whence) {
    if (!isDirection(whence) || source_->bad() ||
        __builtin_add_overflow(offset, whence == 0 ? dataStart() : 0, &offset)) {
        return false;
    }
    const quillmark::SilentStream silent(*source_);
    // Removes eofbit and failbit, so that Read() works again after the end was reached. Badbit was
    // refused above and is never cleared.
    source_->clear();
    try {
        // The buffer is called directly, without the stream's own handling of exceptions, so they
        // are turned into badbit here.
        return moveTo(*source_->rdbuf(), offset, whence) != -1;
    } catch (...) {
        source_->setstate(std::ios_base::badbit);
        return false;
    }
}

std::int64_t JZStreamIOobj::Tell() {
    // After a read that ran past the end, failbit makes this -1 until the next Seek().
    const std::int64_t position = source_->fail() ? -1 : moveTo(*source_->rdbuf(), 0, 1);
    return position < 0 ? position : position - dataStart();
}

}  // namespace TrelCommon
