#pragma once

#include <sys/types.h>

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/export.h"

namespace quillmark {

// A path is UTF-8 bytes, whatever the locale. The first two functions return no value for a text with U+0000
// or an unpaired surrogate, and for bytes that are not UTF-8. If other characters took their place, the path
// could name another file. anyPathToUtf16() is for paths that users type, which may have names of older
// systems. It writes bytes that are not UTF-8 as surrogates that only pathFromUtf16() understands.
QUILLMARK_PLATFORM_EXPORT std::optional<std::string> pathFromUtf16(std::u16string_view text);
QUILLMARK_PLATFORM_EXPORT std::optional<std::u16string> pathToUtf16(std::string_view path);
QUILLMARK_PLATFORM_EXPORT std::u16string anyPathToUtf16(std::string_view path);

// The user's folders by the XDG rules; empty when neither the XDG variable nor HOME names one.
QUILLMARK_PLATFORM_EXPORT std::string userConfigFolder();
QUILLMARK_PLATFORM_EXPORT std::string userDataFolder();

// Whose home folder keeps this user from a file.
enum class ClosedHome {
    NONE,   // he can get to the file, or it lies elsewhere
    OWN,    // a service may be shut out of its home, and so may everybody whose ticket for it has run out
    OTHER,  // a service may keep the HOME of the user who started it
};
// `file` lies in userConfigFolder().
QUILLMARK_PLATFORM_EXPORT ClosedHome closedHomeOf(const std::string& file);

// The folder for temporary files, with "/" at its end: TMPDIR when that is an absolute path in UTF-8, else
// /tmp. The variable is read only once.
QUILLMARK_PLATFORM_EXPORT const std::string& temporaryFolder();

// True also for a link to a folder.
QUILLMARK_PLATFORM_EXPORT bool isFolder(const std::string& path);

// The names of the files and folders in this folder, sorted; empty when it can't be read. std::filesystem
// isn't used, since it ends the program when there is no memory for a name.
QUILLMARK_PLATFORM_EXPORT std::vector<std::string> namesIn(const std::string& folder);

// Makes the folder and its missing parents. An existing folder is no error.
QUILLMARK_PLATFORM_EXPORT bool createFolders(const std::string& path, mode_t mode = 0777);

}  // namespace quillmark
