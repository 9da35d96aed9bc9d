#include "platform/paths.h"

#include <dirent.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <memory>

#include "platform/fileShortage.h"
#include "platform/textEncoding.h"

namespace quillmark {

namespace {

constexpr const char* configVariable = "XDG_CONFIG_HOME";

bool namesFolder(const char* variable) {
    const char* const folder = std::getenv(variable);
    return folder && *folder == '/';
}

// anyPathToUtf16() writes the byte 0x80 as U+DC80, and so on. These are halves of letters, which no text has
// alone.
constexpr UChar32 byteShift = 0xDC00;
constexpr UChar32 firstByte = byteShift + 0x80;
constexpr UChar32 lastByte = byteShift + 0xFF;

std::string userFolder(const char* variable, const char* belowHome) {
    if (namesFolder(variable)) {
        return std::getenv(variable);
    }
    const char* home = std::getenv("HOME");
    return home && *home ? std::string(home) + belowHome : std::string();
}

// Whether the folder is the home that the system knows for the user.
bool isHomeOf(uid_t owner, const char* folder) {
    passwd user{};
    passwd* found = nullptr;
    std::string texts(1 << 16, '\0');  // room for any entry
    getpwuid_r(owner, &user, texts.data(), texts.size(), &found);
    const auto placeOf = [](const char* path) {
        return (std::filesystem::path(path) / "").lexically_normal();
    };
    return found && placeOf(folder) == placeOf(found->pw_dir);
}

// Whether somebody else lives in this folder. A folder that belongs to root was made for this user, unless it
// is the home of root.
bool isHomeOfOther(const char* folder) {
    constexpr uid_t root = 0;
    struct stat status {};
    if (isHomeOf(geteuid(), folder)) {
        return false;
    }
    return stat(folder, &status) != 0 ||
           (status.st_uid != geteuid() && (status.st_uid != root || isHomeOf(root, folder)));
}

}  // namespace

std::optional<std::string> pathFromUtf16(std::u16string_view text) {
    std::string path;
    for (std::size_t index = 0; index < text.size();) {
        UChar32 letter;
        U16_NEXT(text, index, text.size(), letter);
        std::array<char, U8_MAX_LENGTH> bytes;
        std::size_t length = 0;
        if (letter >= firstByte && letter <= lastByte) {
            bytes[length++] = static_cast<char>(letter - byteShift);
        } else if (letter != 0 && !U_IS_SURROGATE(letter)) {
            U8_APPEND_UNSAFE(bytes, length, letter);
        } else {
            return std::nullopt;
        }
        path.append(bytes.data(), length);
    }
    return path;
}

std::optional<std::u16string> pathToUtf16(std::string_view path) {
    if (path.find('\0') != std::string_view::npos) {
        return std::nullopt;
    }
    return decodeText(path, "UTF-8", Unmappable::refuse);
}

std::u16string anyPathToUtf16(std::string_view path) {
    std::u16string text;
    for (std::size_t index = 0; index < path.size();) {
        const std::size_t start = index;
        UChar32 letter;
        U8_NEXT(path, index, path.size(), letter);
        if (letter >= 0) {
            std::array<char16_t, U16_MAX_LENGTH> units;
            std::size_t length = 0;
            U16_APPEND_UNSAFE(units, length, letter);
            text.append(units.data(), length);
            continue;
        }
        for (const char byte : path.substr(start, index - start)) {
            text += static_cast<char16_t>(byteShift + static_cast<unsigned char>(byte));
        }
    }
    return text;
}

std::string userConfigFolder() {
    return userFolder(configVariable, "/.config");
}

std::string userDataFolder() {
    return userFolder("XDG_DATA_HOME", "/.local/share");
}

ClosedHome closedHomeOf(const std::string& file) {
    const char* const home = std::getenv("HOME");
    struct stat status {};
    if (!home || !*home || namesFolder(configVariable) || stat(file.c_str(), &status) == 0) {
        return ClosedHome::NONE;
    }
    // systemd puts an empty folder without any permissions in front of a home, and root can enter even that.
    const bool isClosed = errno == EACCES || (stat(home, &status) == 0 && (status.st_mode & 0777) == 0);
    return !isClosed ? ClosedHome::NONE : isHomeOfOther(home) ? ClosedHome::OTHER : ClosedHome::OWN;
}

const std::string& temporaryFolder() {
    static const std::string& folder = *new std::string([] {
        const char* const wish = std::getenv("TMPDIR");
        std::string path = wish && *wish == '/' && pathToUtf16(wish) ? wish : "/tmp";
        return path.back() == '/' ? path : path + "/";
    }());
    return folder;
}

bool isFolder(const std::string& path) {
    struct stat status {};
    return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

std::vector<std::string> namesIn(const std::string& folder) {
    const auto close = [](DIR* opened) { closedir(opened); };
    const std::unique_ptr<DIR, decltype(close)> opened(opendir(folder.c_str()));
    if (!opened) {
        FileShortage::note();
    }
    std::vector<std::string> names;
    while (const dirent* const entry = opened ? readdir(opened.get()) : nullptr) {
        const std::string_view name = entry->d_name;
        if (name != "." && name != "..") {
            names.emplace_back(name);
        }
    }
    std::ranges::sort(names);
    return names;
}

bool createFolders(const std::string& path, mode_t mode) {
    // Makes the parents one after the other. A parent may exist already, or another program may make it at
    // the same time.
    for (std::size_t end = path.find('/', 1); end != std::string::npos; end = path.find('/', end + 1)) {
        const std::string parent = path.substr(0, end);
        if (mkdir(parent.c_str(), mode) != 0 && !isFolder(parent)) {
            return false;
        }
    }
    return mkdir(path.c_str(), mode) == 0 || isFolder(path);
}

}  // namespace quillmark
