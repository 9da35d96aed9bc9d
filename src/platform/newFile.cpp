#include "platform/newFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

namespace quillmark {

int openNewFile(const std::string& path, mode_t mode) {
    if (path.find('\0') != std::string::npos) {
        errno = EINVAL;  // the system would cut the name at the zero
        return -1;
    }
    return ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, mode);
}

std::error_code createNewFile(const std::string& path) {
    const int descriptor = openNewFile(path);
    if (descriptor < 0) {
        return {errno, std::generic_category()};
    }
    close(descriptor);
    return {};
}

}  // namespace quillmark
