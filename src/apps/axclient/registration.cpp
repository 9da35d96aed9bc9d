#include "apps/axclient/registration.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <istream>

#include "platform/fileReplacement.h"
#include "platform/paths.h"

namespace quillmark::client {

namespace {

std::string applicationsFolder() {
    const std::string data = userDataFolder();
    return data.empty() ? data : data + "/applications";
}

std::string entryOf(const std::string& folder) {
    return folder + "/WynAxClient.desktop";
}

// The program's path as the first word of Exec= in the desktop entry. The path stands in quotes only when it
// needs them, because some programs that open links don't understand quotes. Inside quotes, a backslash
// stands in front of some characters. Each backslash is then written twice, because the desktop drops one of
// the two when it reads the file.
std::string commandWord(const std::string& path) {
    std::string word;
    bool needsQuotes = false;
    for (const char character : path) {
        needsQuotes = needsQuotes || std::strchr(" \"'\\><~|&;$*?#()`", character) != nullptr;
        if (std::strchr("\"`$", character)) {
            word += "\\\\";
        } else if (character == '\\') {
            word += "\\\\\\";
        } else if (character == '%') {
            word += '%';
        }
        word += character;
    }
    return needsQuotes ? '"' + word + '"' : word;
}

// Tells the desktop that the entry has changed. Does nothing when update-desktop-database isn't installed,
// because the desktop then doesn't need it.
void updateDatabase(std::string folder) {
    std::string name = "update-desktop-database";
    char* const words[] = {name.data(), folder.data(), nullptr};
    pid_t process = 0;
    if (posix_spawnp(&process, name.c_str(), nullptr, nullptr, words, environ) == 0) {
        while (waitpid(process, nullptr, 0) < 0 && errno == EINTR) {
        }
    }
}

}  // namespace

std::string registerProgram(const std::string& program) {
    const std::string folder = applicationsFolder();
    if (folder.empty()) {
        return "The user's data folder is unknown: HOME is not set.";
    }
    for (const char character : program) {
        if (static_cast<unsigned char>(character) < 0x20) {
            return "The program's path holds a control character.";
        }
    }
    if (!createFolders(folder, 0700)) {
        return "The folder " + folder + " cannot be made.";
    }
    FileReplacement file(entryOf(folder));
    file.stream() << "[Desktop Entry]\nType=Application\nName=WynAxClient\nExec=" << commandWord(program)
                  << " %u\nNoDisplay=true\nMimeType=x-scheme-handler/wynsign;\n";
    if (!file.commit()) {
        return "The file " + entryOf(folder) + " cannot be written.";
    }
    updateDatabase(folder);
    return {};
}

std::string unregisterProgram() {
    const std::string folder = applicationsFolder();
    if (folder.empty()) {
        return "The user's data folder is unknown: HOME is not set.";
    }
    if (unlink(entryOf(folder).c_str()) == 0) {
        updateDatabase(folder);
    } else if (errno != ENOENT && errno != ENOTDIR) {
        return "The file " + entryOf(folder) + " cannot be deleted: " + std::strerror(errno) + ".";
    }
    return {};
}

}  // namespace quillmark::client
