#include "platform/folderLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <thread>

namespace quillmark {

FolderLock::FolderLock(const std::string& folder, std::chrono::milliseconds patience)
    : descriptor_(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    constexpr std::chrono::milliseconds pause(10);
    while (descriptor_ >= 0 && !(isHeld_ = flock(descriptor_, LOCK_EX | LOCK_NB) == 0) &&
           patience > patience.zero()) {
        std::this_thread::sleep_for(pause);
        patience -= pause;
    }
}

FolderLock::~FolderLock() {
    if (descriptor_ >= 0) {
        flock(descriptor_, LOCK_UN);  // after close() alone, a process forked meanwhile would keep the lock
        close(descriptor_);
    }
}

}  // namespace quillmark
