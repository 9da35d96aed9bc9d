#include "common/streams/LxFileStream.h"

#include <filesystem>

namespace TrelCommon {

namespace {

// Returns the mode for std::filebuf, which refuses some combinations of flags. `ate` is never passed on,
// because std::filebuf would delete the old content for `out | ate`.
std::ios_base::openmode standardMode(std::ios_base::openmode mode) {
    using std::ios_base;
    ios_base::openmode result = (mode & (ios_base::in | ios_base::out)) | ios_base::binary;
    if (mode & ios_base::out) {
        // A file that is opened for reading and writing gets everything at its end. Callers rely on it.
        const bool append = mode & (ios_base::in | ios_base::ate | ios_base::app);
        result |= append && !(mode & ios_base::trunc) ? ios_base::app : ios_base::trunc;
    }
    return result;
}

}  // namespace

LxFileStreamBuf* LxFileStreamBuf::open(const std::string& path, std::ios_base::openmode mode) {
    // The system would cut a path at a zero character, and open another file.
    if (is_open() || path.find('\0') != std::string::npos) {
        return nullptr;
    }
    // std::filebuf would open a directory, and only reading it would fail.
    std::error_code ignored;
    if (std::filesystem::is_directory(path, ignored)) {
        return nullptr;
    }
    return std::filebuf::open(path, standardMode(mode)) ? this : nullptr;
}

LxFileStreamBuf* LxFileStreamBuf::close() {
    return std::filebuf::close() ? this : nullptr;
}

}  // namespace TrelCommon
