#pragma once

// For the library's own sources.

#include "platform/fileReplacement.h"

namespace PDF_Base {

// Calls `write(stream)` to write a file. Returns the result of this call, 0 or 1, or -1 when the file can't
// be written. Unless the result is 1, the old file stays as it was.
template <typename Write>
int writeFile(const char* path, Write&& write) {
    quillmark::FileReplacement file(path);
    if (!file.isOpen()) {
        return -1;
    }
    if (!write(file.stream())) {
        return 0;
    }
    return file.commit() ? 1 : -1;
}

}  // namespace PDF_Base
