#pragma once

#include <chrono>
#include <string>

#include "platform/export.h"

namespace quillmark {

// A lock on a folder, for programs that change several of its files together. The lock ends with its program.
class QUILLMARK_PLATFORM_EXPORT FolderLock {
public:
    // Waits for the lock, but no longer than `patience`: somebody may hold it for ever.
    FolderLock(const std::string& folder, std::chrono::milliseconds patience);
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

    // False when another program has the lock, and also when the folder can't be locked at all.
    bool isHeld() const { return isHeld_; }

private:
    int descriptor_;
    bool isHeld_ = false;
};

}  // namespace quillmark
