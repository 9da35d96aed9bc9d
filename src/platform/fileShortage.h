#pragma once

#include "platform/export.h"

// For the project's own sources; not installed.

namespace quillmark {

// Tells whether this thread failed to open a file since the object was made, because the program or the
// system has too many files open. What stands in such a file isn't missing: it is unknown.
class QUILLMARK_PLATFORM_EXPORT FileShortage {
public:
    FileShortage() : before_(count()) {}

    bool hasHappened() const { return count() != before_; }
    // Call this when opening a file or folder has failed, before errno changes.
    static void note();

private:
    static unsigned count();

    unsigned before_;
};

}  // namespace quillmark
