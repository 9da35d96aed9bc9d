#pragma once

// For the library's own sources.

#include <sys/stat.h>

#include <cstdint>
#include <ctime>
#include <string>
#include <tuple>

namespace quillmark {

// What tells one state of a file or folder from another. The time of its last change is also that of a change
// of its owner or mode.
using FileState = std::tuple<std::string, dev_t, ino_t, off_t, std::int64_t, std::int64_t>;

inline FileState stateOf(const std::string& path) {
    struct stat status {};
    if (stat(path.c_str(), &status) != 0) {
        return {path, 0, 0, 0, 0, 0};
    }
    return {path,           status.st_dev,         status.st_ino,
            status.st_size, status.st_ctim.tv_sec, status.st_ctim.tv_nsec};
}

// False while another change could follow that gives the same state: some file systems count in seconds.
inline bool isSettled(const FileState& state) {
    return std::get<4>(state) + 2 < std::time(nullptr);
}

}  // namespace quillmark
