/*
 * Provides streams and replacements of C library functions that fail at a chosen access. They all
 * ask the same kind of counter, Faults::isNow(), which counts the access and tells whether it is
 * the one to fail. The two streams hold a reference to their counter, while FaultyDisk publishes
 * its own through diskFaults, where the replaced functions find it. While a FaultyDisk exists,
 * these functions also keep a set of the files that were written to but not flushed, which
 * rename() checks.
 */
#include "support/faults.h"

#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <ios>
#include <memory>
#include <mutex>
#include <set>
#include <streambuf>
#include <utility>

namespace {

class InputBuffer : public std::streambuf {
public:
    InputBuffer(Faults& faults, std::string content) : faults_(faults), content_(std::move(content)) {}

protected:
    int_type underflow() override {
        // Content of 1300 bytes comes in blocks at 0, 512 and 1024, the last with 276 bytes. The
        // end of the content is reported before isNow() is asked, so it doesn't count as an
        // access.
        const auto at = static_cast<std::size_t>(position());
        if (at >= content_.size()) {
            return traits_type::eof();
        }
        if (faults_.isNow()) {
            throw std::ios_base::failure("no block");  // the stream becomes bad
        }
        show(at, std::min<std::size_t>(512, content_.size() - at));
        return traits_type::to_int_type(*gptr());
    }

    // tellg() arrives here as a move by 0 from the current place. It goes through seekpos() too
    // and is counted there.
    pos_type seekoff(off_type offset, std::ios_base::seekdir from, std::ios_base::openmode) override {
        const off_type start = from == std::ios_base::beg   ? 0
                               : from == std::ios_base::cur ? position()
                                                            : static_cast<off_type>(content_.size());
        return seekpos(start + offset, std::ios_base::in);
    }

    pos_type seekpos(pos_type place, std::ios_base::openmode) override {
        const off_type wanted = place;
        if (wanted < 0 || wanted > static_cast<off_type>(content_.size()) || faults_.isNow()) {
            return pos_type(off_type(-1));
        }
        // The empty block keeps the position, but makes the next read call underflow(), which
        // counts as a further access.
        show(static_cast<std::size_t>(wanted), 0);
        return place;
    }

private:
    // There is no block before the first read or seek, and the position is 0 then.
    off_type position() const { return gptr() ? gptr() - content_.data() : 0; }
    void show(std::size_t at, std::size_t length) {
        char* const first = content_.data() + at;
        setg(first, first, first + length);
    }

    Faults& faults_;
    std::string content_;
};

class OutputBuffer : public std::streambuf {
public:
    explicit OutputBuffer(Faults& faults) : faults_(faults) {}

    std::string bytes;

protected:
    // No put area is ever set, so single characters end up here, and each counts as one access.
    int_type overflow(int_type character) override {
        const char byte = traits_type::to_char_type(character);
        return xsputn(&byte, 1) == 1 ? character : traits_type::eof();
    }
    std::streamsize xsputn(const char* from, std::streamsize count) override {
        // A failing write takes none of the bytes, so `bytes` never holds part of a block.
        if (faults_.isNow()) {
            return 0;
        }
        bytes.append(from, static_cast<std::size_t>(count));
        return count;
    }
    int sync() override { return faults_.isNow() ? -1 : 0; }
    pos_type seekoff(off_type offset, std::ios_base::seekdir from, std::ios_base::openmode) override {
        // Only asking for the position works, and it isn't counted. The position is the size,
        // because bytes are only ever appended.
        const bool isTell = offset == 0 && from != std::ios_base::beg;
        return isTell ? pos_type(static_cast<off_type>(bytes.size())) : pos_type(off_type(-1));
    }

private:
    Faults& faults_;
};

// Null while no FaultyDisk exists; the replaced functions then pass straight through to the
// kernel.
std::atomic<Faults*> diskFaults = nullptr;

bool failsOnDisk() {
    Faults* const faults = diskFaults;
    if (faults && faults->isNow()) {
        // Callers look at errno after a failure, as they would with a real disk error.
        errno = EIO;
        return true;
    }
    return false;
}

// Files that were written to, but not flushed.
std::mutex access;
// Device and inode identify a file whatever its path or descriptor is.
std::set<std::pair<dev_t, ino_t>> unsafeFiles;

void noteWrite(int descriptor) {
    struct stat file {};
    if (diskFaults && fstat(descriptor, &file) == 0) {
        const std::lock_guard lock(access);
        unsafeFiles.emplace(file.st_dev, file.st_ino);
    }
}

void noteFlush(int descriptor) {
    struct stat file {};
    if (diskFaults && fstat(descriptor, &file) == 0) {
        const std::lock_guard lock(access);
        unsafeFiles.erase({file.st_dev, file.st_ino});
    }
}

void expectFlushed(const char* path) {
    struct stat file {};
    if (diskFaults && stat(path, &file) == 0) {
        const std::lock_guard lock(access);
        // This marks the test as failed, but the renaming goes on.
        EXPECT_FALSE(unsafeFiles.contains({file.st_dev, file.st_ino})) << path << " isn't on the disk yet";
    }
}

}  // namespace

FaultyInput::FaultyInput(Faults& faults, std::string content)
    : std::istream(new InputBuffer(faults, std::move(content))) {}
FaultyInput::~FaultyInput() {
    // std::istream doesn't own its buffer, so the `new` of the constructor needs this.
    delete rdbuf();
}

FaultyOutput::FaultyOutput(Faults& faults) : std::ostream(new OutputBuffer(faults)) {}
FaultyOutput::~FaultyOutput() {
    delete rdbuf();
}
const std::string& FaultyOutput::bytes() const {
    // The cast relies on the buffer still being the one from the constructor.
    return static_cast<const OutputBuffer*>(rdbuf())->bytes;
}

FaultyDisk::FaultyDisk(Faults& faults) {
    diskFaults = &faults;
}
FaultyDisk::~FaultyDisk() {
    diskFaults = nullptr;
    // Otherwise files left over from one test could fail a rename in the next.
    unsafeFiles.clear();
}

// The libraries call these functions instead of those of the C library, because symbols of the program come
// first.
#define INSTEAD_OF_LIBC extern "C" __attribute__((visibility("default")))

INSTEAD_OF_LIBC ssize_t read(int descriptor, void* bytes, size_t count) {
    // Standard input, output and error neither fail nor count. The direct system call is needed
    // because read() would call this function again.
    return descriptor > STDERR_FILENO && failsOnDisk() ? -1 : syscall(SYS_read, descriptor, bytes, count);
}
INSTEAD_OF_LIBC ssize_t write(int descriptor, const void* bytes, size_t count) {
    // Noted before the fault is decided, so a file whose write failed also needs a flush before it
    // is renamed.
    noteWrite(descriptor);
    return descriptor > STDERR_FILENO && failsOnDisk() ? -1 : syscall(SYS_write, descriptor, bytes, count);
}
INSTEAD_OF_LIBC ssize_t pwrite(int descriptor, const void* bytes, size_t count, off_t offset) {
    noteWrite(descriptor);
    return failsOnDisk() ? -1 : syscall(SYS_pwrite64, descriptor, bytes, count, offset);
}
INSTEAD_OF_LIBC int fsync(int descriptor) {
    // After a failed flush the file stays in the set, and renaming it fails the test.
    if (failsOnDisk()) {
        return -1;
    }
    noteFlush(descriptor);
    return static_cast<int>(syscall(SYS_fsync, descriptor));
}
INSTEAD_OF_LIBC int rename(const char* from, const char* to) noexcept {
    // Has to come first, because the old path no longer exists after the renaming.
    expectFlushed(from);
    return failsOnDisk() ? -1 : static_cast<int>(syscall(SYS_rename, from, to));
}
