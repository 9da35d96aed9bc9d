/*
 * Opens a path for reading and keeps the descriptor only when fstat() confirms a regular file. The
 * size is taken once, at that moment; read() asks the file itself, so the two can differ once the
 * file changes.
 */
#include "platform/regularFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/fileShortage.h"

namespace quillmark {

RegularFile::RegularFile(const char* path)
    // O_NONBLOCK, because opening a pipe would otherwise wait for its other end.
    : descriptor_(path ? open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK) : -1) {
    if (path && descriptor_ < 0) {
        FileShortage::note();
    }
    struct stat status {};
    if (descriptor_ >= 0 && (fstat(descriptor_, &status) != 0 || !S_ISREG(status.st_mode))) {
        close(descriptor_);
        descriptor_ = -1;
    }
    size_ = isOpen() ? status.st_size : 0;
}

RegularFile::~RegularFile() {
    if (isOpen()) {
        close(descriptor_);
    }
}

std::size_t RegularFile::read(std::int64_t offset, std::span<std::uint8_t> bytes) const {
    std::size_t done = 0;
    while (done < bytes.size()) {
        const ssize_t count =
            pread(descriptor_, bytes.data() + done, bytes.size() - done, offset + static_cast<off_t>(done));
        // Zero is the end of the file and -1 an error, such as a descriptor that isn't open; both
        // just shorten the result.
        if (count <= 0) {
            break;
        }
        done += static_cast<std::size_t>(count);
    }
    return done;
}

std::string RegularFile::content(std::int64_t longest) const {
    std::string bytes(isOpen() && size_ <= longest ? static_cast<std::size_t>(size_) : 0, '\0');
    // Cuts off the zeros that are left when the file has shrunk since it was opened.
    bytes.resize(read(0, {reinterpret_cast<std::uint8_t*>(bytes.data()), bytes.size()}));
    return bytes;
}

}  // namespace quillmark
