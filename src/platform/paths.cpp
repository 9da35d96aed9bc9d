#include "platform/paths.h"

#include <dirent.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <memory>

#include "platform/textEncoding.h"

namespace quillmark {

namespace {

constexpr const char* configVariable = "XDG_CONFIG_HOME";

bool namesFolder(const char* variable) {
    const char* const folder = std::getenv(variable);
    return folder && *folder == '/';
}

std::string userFolder(const char* variable, const char* belowHome) {
    if (namesFolder(variable)) {
        return std::getenv(variable);
    }
    const char* home = std::getenv("HOME");
    return home && *home ? std::string(home) + belowHome : std::string();
}

}  // namespace

std::optional<std::string> pathFromUtf16(std::u16string_view text) {
    if (text.find(u'\0') != std::u16string_view::npos) {
        return std::nullopt;
    }
    return encodeText(text, "UTF-8", Unmappable::refuse);
}

std::optional<std::u16string> pathToUtf16(std::string_view path) {
    if (path.find('\0') != std::string_view::npos) {
        return std::nullopt;
    }
    return decodeText(path, "UTF-8", Unmappable::refuse);
}

std::string userConfigFolder() {
    return userFolder(configVariable, "/.config");
}

std::string userDataFolder() {
    return userFolder("XDG_DATA_HOME", "/.local/share");
}

std::string closedHomeFolder() {
    const char* const home = std::getenv("HOME");
    struct stat status {};
    const bool isClosed = home && !namesFolder(configVariable) &&
                          stat((std::string(home) + "/.").c_str(), &status) != 0 && errno == EACCES;
    return isClosed ? home : std::string();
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
