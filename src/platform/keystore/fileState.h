#pragma once

// For the library's own sources.

#include <sys/stat.h>

#include <cstdint>
#include <ctime>
#include <string>
#include <tuple>

namespace quillmark {

// Values that change when a file or folder changes. The time of the last change also tells of a new owner
// or mode.
using FileState = std::tuple<std::string, dev_t, ino_t, off_t, std::int64_t, std::int64_t>;

inline FileState stateOf(const std::string& path) {
    struct stat status {};
    if (stat(path.c_str(), &status) != 0) {
        return {path, 0, 0, 0, 0, 0};
    }
    return {path,           status.st_dev,         status.st_ino,
            status.st_size, status.st_ctim.tv_sec, status.st_ctim.tv_nsec};
}

// False when the file has changed in the last two seconds. Another change could then leave the state the
// same, because some file systems store times in whole seconds.
inline bool isSettled(const FileState& state) {
    return std::get<4>(state) + 2 < std::time(nullptr);
}

}  // namespace quillmark
