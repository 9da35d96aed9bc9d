#include "apps/cmd/documents.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "apps/cmd/reporter.h"

namespace quillmark::cmd {

namespace {

// Whether files can be made in the folder. The system lets root write everywhere, so the folder's mode is
// checked, too: the folder's owner must be allowed to write.
bool isWritableFolder(const std::string& folder) {
    struct stat status {};
    return access(folder.c_str(), W_OK | X_OK) == 0 && stat(folder.c_str(), &status) == 0 &&
           (status.st_mode & S_IWUSR) != 0;
}

const ToolError* checkInput(const std::string& path) {
    if (access(path.c_str(), R_OK) != 0) {
        return errno == EACCES                            ? &inputDenied
               : errno == ENOENT || errno == ENAMETOOLONG ? &inputMissing
                                                          : &inputNotOpened;
    }
    struct stat status {};
    if (stat(path.c_str(), &status) != 0) {
        return &inputMissing;
    }
    if (!S_ISREG(status.st_mode)) {
        return &inputNotOpened;
    }
    return status.st_mode & S_IRUSR ? nullptr : &inputDenied;
}

const ToolError* checkNewOutput(const std::string& path) {
    const std::filesystem::path parent = std::filesystem::path(path).parent_path();
    const std::string folder = parent.empty() ? "." : parent.native();
    std::error_code error;
    if (path.empty() || !std::filesystem::is_directory(folder, error)) {
        return &outputNotOpened;
    }
    return isWritableFolder(folder) ? nullptr : &outputDenied;
}

const ToolError* checkOutput(const std::string& path) {
    if (access(path.c_str(), R_OK | W_OK) != 0) {
        return errno == EACCES ? &outputDenied : errno == ENOENT ? checkNewOutput(path) : &outputNotOpened;
    }
    struct stat status {};
    if (stat(path.c_str(), &status) == 0) {
        if (!S_ISREG(status.st_mode)) {
            return &outputNotOpened;
        }
        if (!(status.st_mode & S_IWUSR)) {
            return &outputDenied;
        }
    }
    const int descriptor = open(path.c_str(), O_WRONLY | O_CLOEXEC);
    if (descriptor < 0) {
        return &outputDenied;
    }
    close(descriptor);
    return nullptr;
}

}  // namespace

const ToolError* checkFileAccess(const std::string& path, bool forInput) {
    return forInput ? checkInput(path) : checkOutput(path);
}

bool isSameFile(const std::string& path, const std::string& other) {
    struct stat first {};
    struct stat second {};
    return stat(path.c_str(), &first) == 0 && stat(other.c_str(), &second) == 0 && S_ISREG(first.st_mode) &&
           first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

void removeOldResult(const std::string& path) {
    // Only a regular file is deleted. When the path is a link, the file behind the link stays, because it may
    // belong to somebody else. The file to which the shell sends the program's output stays, too.
    struct stat status {};
    if (lstat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) && !isSameFile(path, "/dev/stdout") &&
        !isSameFile(path, "/dev/stderr")) {
        unlink(path.c_str());
    }
}

bool WatchedFile::isBroken(const std::istream& stream) {
    const auto* const file = dynamic_cast<const WatchedFile*>(stream.rdbuf());
    return file && file->isBroken_;
}

WatchedFile::int_type WatchedFile::underflow() try { return std::filebuf::underflow(); } catch (...) {
    isBroken_ = true;
    throw;
}

std::streamsize WatchedFile::xsgetn(char* bytes, std::streamsize count) try {
    return std::filebuf::xsgetn(bytes, count);
} catch (...) {
    isBroken_ = true;
    throw;
}

InputDocument::InputDocument(const std::string& path, std::istream& standardInput) {
    if (path.empty()) {
        standardInput_.emplace(std::make_unique<std::istream>(standardInput.rdbuf()));
    } else {
        file_.open(path, std::ios_base::in | std::ios_base::binary);
    }
}

OutputDocument::OutputDocument(const std::string& path, std::ostream& standardOutput) {
    if (path.empty()) {
        standardOutput_.emplace(standardOutput);
    } else {
        file_.emplace(path);
    }
}

bool OutputDocument::commit() {
    return file_ ? file_->commit() : standardOutput_->handOut();
}

}  // namespace quillmark::cmd
