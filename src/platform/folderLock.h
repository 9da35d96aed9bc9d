#pragma once

#include <chrono>
#include <string>

#include "platform/export.h"

namespace quillmark {

// A lock on a folder, for programs that change several of its files together. The lock ends with its program.
class QUILLMARK_PLATFORM_EXPORT FolderLock {
public:
    // Any number of programs can have a SHARED lock at the same time, but none beside an EXCLUSIVE one.
    enum class Kind { EXCLUSIVE, SHARED };

    // Waits for the lock, but no longer than `patience`: somebody may hold it for ever.
    FolderLock(const std::string& folder, std::chrono::milliseconds patience, Kind kind = Kind::EXCLUSIVE);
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
