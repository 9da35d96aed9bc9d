/*
 * Splits and joins paths, lists the names that match a pattern, creates temporary files and passes
 * simple folder operations on to the system. The narrow and the UTF-16 functions share the same
 * templates and the same search, which works on narrow names; the UTF-16 side converts at its
 * edges. A search is opened, read until the result is 0, and closed; the names are all collected
 * at the opening and belong to the KvlDir until then. Output buffers come without a size, so the
 * caller must provide enough room.
 */
#include <fnmatch.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/newFile.h"
#include "platform/paths.h"
#include "portability/kvl.h"

namespace {

// The limit for the whole path of a temporary file, folder included, without the final zero.
// Callers' buffers therefore need 260 units.
constexpr std::size_t longestName = 259;

// Writes the text and a final zero. A null buffer is skipped, so callers can leave out parts that
// they don't want.
template <typename Unit>
void put(Unit* buffer, std::basic_string_view<Unit> text) {
    if (buffer) {
        std::copy(text.begin(), text.end(), buffer);
        buffer[text.size()] = 0;
    }
}

// Cuts the path into parts that give the path again when joined: "/a/b.c/d.tar.gz" becomes
// "/a/b.c/", "d.tar" and ".gz". The folder keeps its last "/", the extension its dot. The drive is
// always empty.
template <typename Unit>
void split(const Unit* path, Unit* drive, Unit* folder, Unit* name, Unit* extension) {
    constexpr std::size_t none = std::basic_string_view<Unit>::npos;
    const std::basic_string_view<Unit> text(path);
    const std::size_t start = text.rfind(Unit('/')) + 1;  // 0 when there is no "/"
    const std::size_t dot = text.rfind(Unit('.'));
    // A dot in front of `start` belongs to a folder name, so the file then has no extension. A
    // name such as ".profile" is all extension.
    const std::size_t end = dot == none || dot < start ? text.size() : dot;
    put(drive, text.substr(0, 0));
    put(folder, text.substr(0, start));
    put(name, text.substr(start, end - start));
    put(extension, text.substr(end));
}

// Joins the parts and adds a missing "/" or dot: "a", "b" and "c" give "a/b.c". Null parts are
// left out. The text is complete before it is written, so `path` may be the same buffer as one of
// the parts.
template <typename Unit>
void make(Unit* path, const Unit* folder, const Unit* name, const Unit* extension) {
    std::basic_string<Unit> text;
    if (folder) {
        text = folder;
    }
    // An empty folder gets no "/", which would turn a relative path into an absolute one.
    if (!text.empty() && text.back() != Unit('/')) {
        text += Unit('/');
    }
    if (name) {
        text += name;
    }
    if (extension && *extension) {
        if (*extension != Unit('.')) {
            text += Unit('.');
        }
        text += extension;
    }
    put(path, std::basic_string_view<Unit>(text));
}

// The names found when the search was opened, and the index of the one to return next. Later
// changes in the folder don't alter the list.
struct Search {
    std::vector<std::string> names;
    std::size_t next = 0;
};

// Finds the files and folders that match. Only "*" and "?" have a special meaning in the pattern.
std::vector<std::string> findNames(const std::string& pattern) {
    // Wildcards count just behind the last "/"; the folder in front is taken literally.
    const std::size_t start = pattern.rfind('/') + 1;
    std::string wanted;
    for (const char character : pattern.substr(start)) {
        // fnmatch would read "[" as the start of a set and a backslash as an escape, so both get a
        // backslash in front: "a[1]*" becomes "a\[1]*".
        wanted += character == '[' || character == '\\' ? "\\" : "";
        wanted += character;
    }
    std::vector<std::string> names = quillmark::namesIn(start == 0 ? "." : pattern.substr(0, start));
    // Without flags, "*" and "?" also match a dot at the start of a name.
    std::erase_if(names,
                  [&](const std::string& name) { return fnmatch(wanted.c_str(), name.c_str(), 0) != 0; });
    return names;
}

// Overwrites `scan`, so a search that is still open there must be closed first. When nothing
// matches, the result is 0 and the search stays null, which reading and closing accept.
int openSearch(std::vector<std::string> names, KvlDir* scan) {
    *scan = {nullptr, 1};
    if (names.empty()) {
        return 0;
    }
    // The ownership passes to `scan`; KVL_closedir deletes the object.
    scan->search = std::make_unique<Search>(Search{std::move(names)}).release();
    return 1;
}

// The pointer is valid until the search is closed. At the end of the list the result is null, also
// when called again.
const std::string* nextName(KvlDir* scan) {
    auto* const search = static_cast<Search*>(scan->search);
    scan->first = 0;
    return search && search->next < search->names.size() ? &search->names[search->next++] : nullptr;
}

// The name consists of "s", the number of the process, a dot and a running number. Both numbers are written
// with the digits 0 to v. The first name has no running number.
std::string nextTemporaryName() {
    // Shared by all threads; the atomic increment gives each call its own number.
    static std::atomic<std::uint64_t> counter = 0;
    const auto digits = [](std::uint64_t value) {
        std::string text;
        // Zero gives no digits. In process 1000, which is 31 * 32 + 8, the names are "sv8.",
        // "sv8.1" and, for the number 32, "sv8.10".
        for (; value > 0; value /= 32) {
            text.insert(text.begin(), "0123456789abcdefghijklmnopqrstuv"[value % 32]);
        }
        return text;
    };
    return "s" + digits(static_cast<std::uint64_t>(getpid())) + "." + digits(counter++);
}

// Creates the file together with its name, so the name is already taken when the caller gets it.
// The caller has to remove the file.
std::optional<std::string> makeTemporaryFile(const std::string& folder) {
    for (;;) {
        std::string path = folder + nextTemporaryName();
        // Checked before the creation, so that no file is left behind whose path is too long to
        // return.
        if (path.size() > longestName) {
            return std::nullopt;
        }
        const std::error_code error = quillmark::createNewFile(path);
        if (!error) {
            return path;
        }
        // Just a name that is already taken is worth another try. Other errors, such as a missing
        // folder, would come back with each new name.
        if (error != std::errc::file_exists) {
            return std::nullopt;
        }
    }
}

char* giveTemporaryFile(const std::string& folder, char* buffer) {
    const std::optional<std::string> path = makeTemporaryFile(folder);
    if (path) {
        put(buffer, std::string_view(*path));
    }
    return path ? buffer : nullptr;
}

}  // namespace

void KVL_splitpath(const char* path, char* drive, char* folder, char* name, char* extension) {
    split(path, drive, folder, name, extension);
}

void KVL_makepath(char* path, const char* /*drive*/, const char* folder, const char* name,
                  const char* extension) {
    make(path, folder, name, extension);
}

void KVL_WIN_ASC_splitpath(const char* path, char* drive, char* folder, char* name, char* extension) {
    split(path, drive, folder, name, extension);
}

void KVL_WIN_ASC_makepath(char* path, const char* /*drive*/, const char* folder, const char* name,
                          const char* extension) {
    make(path, folder, name, extension);
}

// "/" and "." are single units and never half of a surrogate pair, so the cuts can't split a
// character.
void KVL_WIN_splitpath(const char16_t* path, char16_t* drive, char16_t* folder, char16_t* name,
                       char16_t* extension) {
    split(path, drive, folder, name, extension);
}

void KVL_WIN_makepath(char16_t* path, const char16_t* /*drive*/, const char16_t* folder, const char16_t* name,
                      const char16_t* extension) {
    make(path, folder, name, extension);
}

// Without a "/" the result is the length of the path, the index of its final zero.
int KVL_nextPathDelimiter(const char* path) {
    return static_cast<int>(std::strcspn(path, "/"));
}

int KVL_nextDrivePathDelimiter(const char* path) {
    return static_cast<int>(std::strcspn(path, "/:"));
}

// The result is 3 for "a/b/c". It is 0 both without a "/" and when the only one is at the start.
int KVL_getPathBreak(const char* path) {
    const char* const last = std::strrchr(path, '/');
    return last ? static_cast<int>(last - path) : 0;
}

int KVL_opendir(const char16_t* pattern, KvlDir* scan) {
    const std::optional<std::string> path = quillmark::pathFromUtf16(pattern);
    std::vector<std::string> names = path ? findNames(*path) : std::vector<std::string>();
    // Drops names that have no UTF-16 form, so that value() in KVL_readdir finds one for each name
    // left.
    std::erase_if(names, [](const std::string& name) { return !quillmark::pathToUtf16(name); });
    return openSearch(std::move(names), scan);
}

// At the end of the list the result is 0 and `entry` stays unchanged.
int KVL_readdir(KvlDir* scan, KvlDirEntry* entry) {
    const std::string* const name = nextName(scan);
    if (name) {
        put(entry->name, std::u16string_view(quillmark::pathToUtf16(*name).value()));
    }
    return name ? 1 : 0;
}

int KVL_closedir(KvlDir* scan) {
    delete static_cast<Search*>(scan->search);
    // A second close then deletes null, which does nothing.
    scan->search = nullptr;
    return 0;
}

int KVL_ASC_opendir(const char* pattern, KvlDir* scan) {
    return openSearch(findNames(pattern), scan);
}

int KVL_ASC_readdir(KvlDir* scan, KvlNarrowDirEntry* entry) {
    const std::string* const name = nextName(scan);
    if (name) {
        put(entry->name, std::string_view(*name));
    }
    return name ? 1 : 0;
}

int KVL_ASC_closedir(KvlDir* scan) {
    return KVL_closedir(scan);
}

// Returns 0 when at least one name matches, otherwise -1.
int KVL_FindFile(const char* pattern) {
    return findNames(pattern).empty() ? -1 : 0;
}

int KVL_STAT(const char* path, struct stat* status) {
    return stat(path, status);
}

int KVL_MkDir(const char* path) {
    // The process's umask removes permissions from 0777.
    return mkdir(path, 0777);
}

int KVL_RmDir(const char* path) {
    return rmdir(path);
}

int KVL_ChDir(const char* path) {
    return chdir(path);
}

char* KVL_GetCwd(char* buffer, int size) {
    return getcwd(buffer, static_cast<std::size_t>(std::max(size, 0)));
}

int KVL_ASC_remove(const char* path) {
    // Unlike the C function remove(), unlink() doesn't delete empty folders.
    return unlink(path);
}

char16_t* KVL_tmpnam(char16_t* buffer) {
    // Used when the caller gives no buffer. The next such call in the same thread overwrites the
    // text.
    thread_local std::array<char16_t, longestName + 1> ofThread;
    const std::optional<std::string> path = makeTemporaryFile(quillmark::temporaryFolder());
    if (!path) {
        return nullptr;
    }
    char16_t* const target = buffer ? buffer : ofThread.data();
    put(target, std::u16string_view(quillmark::pathToUtf16(*path).value()));
    return target;
}

char* KVL_ASC_tmpnam(char* buffer) {
    // The buffer is checked first, so a null buffer leaves no file behind.
    return buffer ? giveTemporaryFile(quillmark::temporaryFolder(), buffer) : nullptr;
}

char* KVL_ASC_tmpnam1(const char* path, char* buffer) {
    if (!buffer || !path || !*path) {
        return nullptr;
    }
    const std::string_view text(path);
    // The file is created beside `path`: "a/b.txt" gives the folder "a/". Without a "/" the folder
    // is empty, which means the current one.
    return giveTemporaryFile(std::string(text.substr(0, text.rfind('/') + 1)), buffer);
}
