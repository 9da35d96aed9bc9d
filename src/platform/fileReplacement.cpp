// The steps: find the real target, open a new file beside it (or the target itself when it is no regular
// file), let the caller write, then in commit() flush, take over mode and owner, close and rename. Where the
// file system can do it, the new file has no name until the end, so that a killed program leaves nothing.
#include "platform/fileReplacement.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>
#include <istream>
#include <system_error>

#include "platform/fileBuffer.h"
#include "platform/hexText.h"
#include "platform/newFile.h"
#include "platform/randomBytes.h"

namespace quillmark {

namespace {

std::string folderOf(const std::string& path) {
    const std::size_t slash = path.rfind('/');
    return slash == std::string::npos ? std::string() : path.substr(0, slash + 1);
}

struct Target {
    std::string path;
    int openDescriptor = -1;  // set when the path names an open file of this process, such as /dev/stdout
};

// Follows symbolic links one by one. realpath() can't do this: the last link may point to a file that does
// not exist yet, and the links in /proc/self/fd may show a text that is no path.
Target resolve(std::string path) {
    for (int links = 0; links < 40; ++links) {
        for (std::string_view prefix : {"/proc/self/fd/", "/dev/fd/"}) {
            int descriptor = -1;
            const char* end = path.data() + path.size();
            if (path.starts_with(prefix) &&
                std::from_chars(path.data() + prefix.size(), end, descriptor).ptr == end) {
                return {path, descriptor};
            }
        }
        std::array<char, 4096> link;
        const ssize_t length = readlink(path.c_str(), link.data(), link.size());
        if (length <= 0 || length == static_cast<ssize_t>(link.size())) {
            return {path};
        }
        const std::string next(link.data(), static_cast<std::size_t>(length));
        path = next[0] == '/' ? next : folderOf(path) + next;
    }
    return {};
}

// Whether the way to `path` leads over a link that somebody else has put into a shared folder such as /tmp.
// Such a link may lead to a file that this user would not want to change.
bool followsForeignLink(const std::string& path) {
    std::string folder = path.starts_with('/') ? "/" : "";
    std::string rest = path;
    for (int links = 0; !rest.empty();) {
        const std::size_t slash = std::min(rest.find('/'), rest.size());
        const std::string name = folder + rest.substr(0, slash);
        rest.erase(0, slash + 1);
        struct stat link {};
        struct stat parent {};
        if (slash == 0 || lstat(name.c_str(), &link) != 0 || !S_ISLNK(link.st_mode)) {
            if (slash != 0) {
                folder = name + "/";
            }
            continue;
        }
        if (stat(folder.empty() ? "." : folder.c_str(), &parent) != 0 ||
            ((parent.st_mode & S_ISVTX) != 0 && link.st_uid != geteuid())) {
            return true;
        }
        std::array<char, 4096> target;
        const ssize_t length = readlink(name.c_str(), target.data(), target.size());
        if (length <= 0 || ++links > 40) {
            return true;
        }
        const std::string next(target.data(), static_cast<std::size_t>(length));
        if (next[0] == '/') {
            folder = "/";
        }
        rest = next + (rest.empty() ? "" : "/" + rest);
    }
    return false;
}

// The path through which an open file without a name can get a name.
std::string linkTo(int descriptor) {
    return "/proc/self/fd/" + std::to_string(descriptor);
}

constexpr std::string_view unfinished = ".qm-";

std::string temporaryName() {
    std::array<std::byte, 8> bits;
    if (!randomBytes(bits)) {
        return {};
    }
    std::string name(unfinished);
    for (std::byte value : bits) {
        appendHex(name, std::to_integer<unsigned char>(value), HexCase::lower);
    }
    return name;
}

// The attribute that holds a file's access control list. When a file has such a list, the group's bits in its
// mode are no rights of the group: they are the most that the list may give to anybody but the owner.
constexpr const char* accessListName = "system.posix_acl_access";

// Returns an empty text when the file has no list.
std::string accessListOf(const std::string& path) {
    std::string list(65536, '\0');  // no attribute is longer
    const ssize_t size = getxattr(path.c_str(), accessListName, list.data(), list.size());
    list.resize(size > 0 ? static_cast<std::size_t>(size) : 0);
    return list;
}

// Gives the file this list in place of the one that its folder gave to it. An empty text means no list.
bool setAccessList(int descriptor, const std::string& list) {
    if (list.empty()) {
        return fgetxattr(descriptor, accessListName, nullptr, 0) <= 0 ||
               fremovexattr(descriptor, accessListName) == 0;
    }
    return fsetxattr(descriptor, accessListName, list.data(), list.size(), 0) == 0;
}

// Takes from the group and from all others what only one of the two has.
mode_t withGroupLikeOthers(mode_t mode) {
    const mode_t common = mode >> 3 & mode & 07;
    return (mode & ~mode_t{077}) | common << 3 | common;
}

// Does the same in an access control list. Returns the mode that belongs to the list then.
mode_t makeGroupLikeOthers(std::string& list, mode_t mode) {
    // Behind a version of 4 bytes come entries of 8 bytes. The first byte of an entry tells its kind, and the
    // third holds the rights.
    char* ofGroup = nullptr;
    char* ofOthers = nullptr;
    for (std::size_t entry = 4; entry + 8 <= list.size(); entry += 8) {
        if (list[entry] == 0x04) {
            ofGroup = &list[entry + 2];
        } else if (list[entry] == 0x20) {
            ofOthers = &list[entry + 2];
        }
    }
    if (ofGroup && ofOthers) {
        const mode_t common = *ofGroup & mode >> 3 & *ofOthers;
        *ofGroup = *ofOthers = static_cast<char>(common);
        mode = (mode & ~mode_t{07}) | common;
    }
    return mode;
}

}  // namespace

struct FileReplacement::State {
    int descriptor = -1;
    std::string target;
    std::string temporary;    // empty when the target is written directly
    bool isNameless = false;  // the temporary file doesn't have its name yet
    int error = 0;            // set by commit(): the errno of the first failure
    std::optional<mode_t> mode;
    std::optional<struct stat> old;
    std::string oldAccessList;
    std::optional<FileBuffer> buffer;
    std::iostream stream{nullptr};

    void open(const std::string& path, Owner owner);
    void openBeside();
    bool giveName() const;
    bool takeOverAttributes();
    void discard();
};

void FileReplacement::State::open(const std::string& path, Owner owner) {
    struct stat status {};
    const bool isOwn = lstat(path.c_str(), &status) == 0 && status.st_uid == geteuid();
    const bool isProtected =
        !isOwn && S_ISREG(status.st_mode) && faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) != 0;
    const Target found = owner == Owner::AS_BEFORE || isOwn ? resolve(path) : Target{path};
    target = found.path;
    if (owner == Owner::THIS_USER && !target.empty() && !isProtected) {
        openBeside();
    } else if (found.openDescriptor >= 0) {
        descriptor = fcntl(found.openDescriptor, F_DUPFD_CLOEXEC, 3);
    } else if (target.empty() || path.find('\0') != std::string::npos || followsForeignLink(path)) {
        return;
    } else if (stat(target.c_str(), &status) != 0) {
        openBeside();
    } else if (S_ISREG(status.st_mode)) {
        if (faccessat(AT_FDCWD, target.c_str(), W_OK, AT_EACCESS) == 0) {
            old = status;
            oldAccessList = accessListOf(target);
            openBeside();
        }
    } else {
        descriptor = ::open(target.c_str(), O_WRONLY | O_CLOEXEC);  // this fails for a folder
    }
}

void FileReplacement::State::openBeside() {
    const std::string name = temporaryName();
    if (name.empty() || target.back() == '/') {
        return;
    }
    temporary = folderOf(target) + name;
    // When the file is new and the caller names no mode, the umask decides the mode here. In all other cases
    // the mode is set before the rename, and nobody else may read the file until then.
    const mode_t first = old || mode ? 0600 : 0666;
    const std::string folder = folderOf(target);
    descriptor = ::open(folder.empty() ? "." : folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, first);
    isNameless = descriptor >= 0 && access(linkTo(descriptor).c_str(), F_OK) == 0;
    if (!isNameless) {
        if (descriptor >= 0) {
            close(descriptor);
        }
        descriptor = openNewFile(temporary, first);
    }
    if (descriptor < 0) {
        temporary.clear();
    }
}

bool FileReplacement::State::giveName() const {
    return !isNameless ||
           linkat(AT_FDCWD, linkTo(descriptor).c_str(), AT_FDCWD, temporary.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

// Only the new file's owner has rights before the list or the mode is set.
bool FileReplacement::State::takeOverAttributes() {
    if (!old) {
        return !mode || fchmod(descriptor, *mode) == 0;
    }
    mode_t allowed = old->st_mode & 07777;
    if (fchown(descriptor, old->st_uid, old->st_gid) != 0) {
        // When the file gets another owner, it must not become a program that runs with that owner's rights.
        // When it gets another group, nobody gets more rights by being in the new group or in the old one.
        allowed &= 0777;
        if (fchown(descriptor, uid_t(-1), old->st_gid) != 0) {
            allowed = oldAccessList.empty() ? withGroupLikeOthers(allowed)
                                            : makeGroupLikeOthers(oldAccessList, allowed);
        }
    }
    if (!mode && !setAccessList(descriptor, oldAccessList)) {
        allowed &= ~mode_t{077};  // without the list, anybody else might get more rights than before
    }
    return fchmod(descriptor, mode.value_or(allowed)) == 0;
}

void FileReplacement::State::discard() {
    stream.exceptions(std::ios_base::goodbit);  // the caller's exceptions must not leave a destructor
    stream.setstate(std::ios_base::badbit);
    stream.rdbuf(nullptr);
    buffer.reset();
    if (descriptor >= 0) {
        close(descriptor);
        descriptor = -1;
    }
    if (!temporary.empty()) {
        unlink(temporary.c_str());
        temporary.clear();
    }
}

FileReplacement::FileReplacement(const std::string& path, std::optional<mode_t> mode, Owner owner)
    : state_(std::make_unique<State>()) {
    state_->mode = mode;
    state_->open(path, owner);
    if (state_->descriptor >= 0) {
        state_->buffer.emplace(state_->descriptor, !state_->temporary.empty());
        state_->stream.rdbuf(&*state_->buffer);  // this also clears the stream's state
    }
}

std::filesystem::path FileReplacement::placeOf(const std::string& path) {
    std::error_code error;
    return std::filesystem::weakly_canonical(std::filesystem::absolute(resolve(path).path, error), error);
}

bool FileReplacement::isUnfinished(const std::string& name) {
    return name.starts_with(unfinished);
}

FileReplacement::~FileReplacement() {
    state_->discard();
}

bool FileReplacement::isOpen() const {
    return state_->descriptor >= 0;
}

std::iostream& FileReplacement::stream() {
    return state_->stream;
}

bool FileReplacement::isHidden(const std::ostream& stream) {
    const auto* const buffer = dynamic_cast<const FileBuffer*>(stream.rdbuf());
    return buffer && buffer->canSeek();
}

bool FileReplacement::erase(std::ostream& stream) {
    return isHidden(stream) && static_cast<FileBuffer*>(stream.rdbuf())->erase();
}

bool FileReplacement::commit() {
    State& state = *state_;
    const auto noteFailure = [&](bool isDone) {
        if (!isDone && state.error == 0) {
            state.error = errno;
        }
        return isDone;
    };
    bool good = isOpen() && state.buffer->finish() && !state.buffer->isErased();
    if (state.buffer) {
        state.error = state.buffer->error();
    }
    if (good && !state.temporary.empty()) {
        good = noteFailure(fsync(state.descriptor) == 0 && state.takeOverAttributes() && state.giveName());
    }
    if (state.descriptor >= 0) {
        good = noteFailure(close(state.descriptor) == 0) && good;
        state.descriptor = -1;
    }
    if (good && !state.temporary.empty()) {
        good = noteFailure(rename(state.temporary.c_str(), state.target.c_str()) == 0);
        if (good) {
            state.temporary.clear();
        }
    }
    state.discard();
    return good;
}

std::string FileReplacement::failure() const {
    const int error = state_->buffer ? state_->buffer->error() : state_->error;
    return error == 0 ? std::string() : std::generic_category().message(error);
}

}  // namespace quillmark
