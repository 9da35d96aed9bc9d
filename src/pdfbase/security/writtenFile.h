#pragma once

// For the library's own sources.

#include "platform/fileReplacement.h"

namespace PDF_Base {

// Writes a file: `write(stream)` writes the content, and returns 0 when it fails. Then writeFile() returns 0,
// too. It returns -1 when the file can't be written, and 1 after a success. After a failure, the old file is
// as it was.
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
