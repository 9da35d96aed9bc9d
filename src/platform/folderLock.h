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

    bool isHeld() const { return error_ == 0; }
    // Whether another program has the lock. Some file systems have no locks: then neither is true.
    bool isBusy() const;

private:
    int descriptor_;
    int error_;
};

}  // namespace quillmark
