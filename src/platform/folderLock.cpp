#include "platform/folderLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <thread>

namespace quillmark {

FolderLock::FolderLock(const std::string& folder, std::chrono::milliseconds patience, Kind kind)
    : descriptor_(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)), error_(errno) {
    constexpr std::chrono::milliseconds pause(10);
    const auto isTaken = [&] {
        error_ = flock(descriptor_, (kind == Kind::SHARED ? LOCK_SH : LOCK_EX) | LOCK_NB) == 0 ? 0 : errno;
        return !isBusy();
    };
    for (; descriptor_ >= 0 && !isTaken() && patience > patience.zero(); patience -= pause) {
        std::this_thread::sleep_for(pause);
    }
}

bool FolderLock::isBusy() const {
    return error_ == EWOULDBLOCK || error_ == EINTR;
}

FolderLock::~FolderLock() {
    if (descriptor_ >= 0) {
        flock(descriptor_, LOCK_UN);  // after close() alone, a process forked meanwhile would keep the lock
        close(descriptor_);
    }
}

}  // namespace quillmark
