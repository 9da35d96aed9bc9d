/*
 * Creates empty files under unused names, and ties the life of such a file to an object that holds
 * its name. getTempFile() makes the file, name_ keeps the name, and the destructor or a new name
 * deletes the file through removeTempFile(). releaseFileName() ends this tie. The inflate()
 * functions unpack compressed data into the named file or into another stream.
 */
#include "common/streams/LxTempFile.h"

#include <unistd.h>

#include <array>
#include <atomic>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <limits>
#include <optional>
#include <span>
#include <system_error>

#include "common/base/throwError.h"
#include "common/streams/LxFileStream.h"
#include "platform/inflater.h"
#include "platform/newFile.h"
#include "platform/paths.h"
#include "platform/randomBytes.h"

namespace TrelCommon {

namespace {

constexpr int sourceId = 27;

std::optional<std::string> toPath(const icu::UnicodeString& text) {
    return quillmark::pathFromUtf16({text.getBuffer(), static_cast<std::size_t>(text.length())});
}

// Null becomes an empty string, so a null folder selects the temporary directory in getTempFile().
icu::UnicodeString fromUtf8(const char* text) {
    return text ? icu::UnicodeString::fromUTF8(text) : icu::UnicodeString();
}

std::uint32_t randomStart() {
    std::uint32_t start = 0;
    static_cast<void>(quillmark::randomBytes(std::as_writable_bytes(std::span(&start, 1))));
    return start;  // without random bytes any number will do, since existing names are skipped
}

icu::UnicodeString errorText(int error) {
    return icu::UnicodeString::fromUTF8(std::generic_category().message(error));
}

}  // namespace

LxTempFile::LxTempFile(const char* folder, const char* prefix, const char* extension)
    : name_(getTempFile(folder, prefix, extension)) {}

LxTempFile::LxTempFile(const UnicodeString& folder, const UnicodeString& prefix,
                       const UnicodeString& extension)
    : name_(getTempFile(folder, prefix, extension)) {}

LxTempFile& LxTempFile::operator=(LxTempFile&& other) noexcept {
    LxTempFile taken(std::move(other));
    // After the swap, `taken` holds the previous name, and its destructor deletes that file
    // without throwing.
    name_.swap(taken.name_);
    return *this;
}

LxTempFile::~LxTempFile() {
    if (isTempFile()) {
        // A failure is ignored here, because a destructor must not throw. remove() is the variant
        // that reports it.
        static_cast<void>(removeTempFile(name_));
    }
}

const icu::UnicodeString& LxTempFile::setFileName(const char* name) {
    return setFileName(fromUtf8(name));
}

const icu::UnicodeString& LxTempFile::setFileName(const UnicodeString& name) {
    const UnicodeString next = name;  // `name` may be our own name_
    // If this throws, name_ still names the old file.
    remove();
    return name_ = next;
}

const icu::UnicodeString& LxTempFile::setFileName(const char* folder, const char* prefix,
                                                  const char* extension) {
    return setFileName(fromUtf8(folder), fromUtf8(prefix), fromUtf8(extension));
}

const icu::UnicodeString& LxTempFile::setFileName(const UnicodeString& folder, const UnicodeString& prefix,
                                                  const UnicodeString& extension) {
    remove();
    // The old file is gone by now. If getTempFile() throws, the object must not keep its name.
    name_.remove();
    return name_ = getTempFile(folder, prefix, extension);
}

// The file stays on disk, and deleting it becomes the caller's task.
icu::UnicodeString LxTempFile::releaseFileName() {
    UnicodeString name;
    name.swap(name_);
    return name;
}

void LxTempFile::remove() const {
    if (isTempFile() && !removeTempFile(name_)) {
        throwIOError(4109, sourceId, name_ + errorText(errno));
    }
}

bool LxTempFile::inflate(const unsigned char* data, unsigned length) const {
    const std::optional<std::string> path = toPath(name_);
    LxOFileStream file;
    if (path) {
        file.open(*path);
    }
    const bool isComplete = file.is_open() && inflate(file, data, length);
    if (file.is_open()) {
        file.close();
    }
    // The state is checked after close(), so that an error while closing counts, too.
    return isComplete && file.good();
}

bool LxTempFile::inflate(std::ostream& out, const unsigned char* data, unsigned length) {
    quillmark::Inflater inflater(quillmark::Inflater::Format::RAW, std::numeric_limits<std::uint64_t>::max());
    inflater.give({data, length});
    for (auto piece = inflater.next(); !piece.empty() && out; piece = inflater.next()) {
        out.write(reinterpret_cast<const char*>(piece.data()), static_cast<std::streamsize>(piece.size()));
    }
    // An empty piece ends the loop, but that alone doesn't prove success. Data that breaks off
    // early leaves a state other than END.
    return inflater.state() == quillmark::Inflater::State::END && out.flush().good();
}

bool LxTempFile::removeTempFile(const char* path) {
    // A file that is already gone counts as removed, so removing twice does no harm.
    return unlink(path) == 0 || errno == ENOENT;
}

bool LxTempFile::removeTempFile(const UnicodeString& path) {
    const std::optional<std::string> bytes = toPath(path);
    // Gives remove() an error to report when the path can't be converted. It is set after
    // toPath(), which might change errno itself.
    errno = EINVAL;
    return bytes && removeTempFile(bytes->c_str());
}

icu::UnicodeString LxTempFile::getTempDirectory() {
    return UnicodeString::fromUTF8(quillmark::temporaryFolder());
}

icu::UnicodeString LxTempFile::getTempFile(const char* folder, const char* prefix, const char* extension) {
    return getTempFile(fromUtf8(folder), fromUtf8(prefix), fromUtf8(extension));
}

icu::UnicodeString LxTempFile::getTempFile(const UnicodeString& folder, const UnicodeString& prefix,
                                           const UnicodeString& extension) {
    // All calls in the process share this counter, so threads that run at the same time try
    // different numbers.
    static std::atomic<std::uint32_t> counter = randomStart();
    // No separator is added, so a given folder has to end with one: "/a" and "b" give "/ab", not
    // "/a/b".
    const UnicodeString stem = (folder.isEmpty() ? getTempDirectory() : folder) + prefix;
    for (;;) {
        std::array<char, 32> number{};
        // Process 26 with counter 10 gives "01a_000a". The widths are minimums, and two full
        // 32-bit numbers still fit, with 17 characters.
        std::snprintf(number.data(), number.size(), "%03x_%04x", static_cast<unsigned>(getpid()),
                      static_cast<unsigned>(counter++));
        UnicodeString name = stem + fromUtf8(number.data()) + extension;
        const std::optional<std::string> path = toPath(name);
        const std::error_code error =
            path ? quillmark::createNewFile(*path) : std::make_error_code(std::errc::invalid_argument);
        if (!error) {
            return name;
        }
        // Only a name that is taken leads to another try. Other errors, such as a missing folder,
        // would come back with each number and keep the loop running forever.
        if (error != std::errc::file_exists) {
            throwIOError(4110, sourceId, name + u" (cannot create)\n" + errorText(error.value()));
        }
    }
}

}  // namespace TrelCommon
