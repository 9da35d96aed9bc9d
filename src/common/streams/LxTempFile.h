#pragma once

#include <unicode/unistr.h>

#include <iosfwd>

#include "common/export.h"

namespace TrelCommon {

// Owns a temporary file and deletes it in the end, unless releaseFileName() gives the file to the caller. New
// files are empty, have a name that did not exist before, and nobody else may read them. Narrow arguments are
// UTF-8. The name of a folder must end in "/". When this name is empty, the file is made in the temporary
// folder.
class TRELCOMMON_EXPORT LxTempFile {
public:
    using UnicodeString = icu::UnicodeString;

    LxTempFile() = default;
    // These constructors throw an LxError when no file can be made.
    LxTempFile(const char* folder, const char* prefix, const char* extension);
    LxTempFile(const UnicodeString& folder, const UnicodeString& prefix, const UnicodeString& extension);
    LxTempFile(LxTempFile&& other) noexcept { name_.swap(other.name_); }
    LxTempFile& operator=(LxTempFile&& other) noexcept;
    ~LxTempFile();

    const UnicodeString& getFileName() const { return name_; }
    bool isTempFile() const { return !name_.isEmpty(); }

    // setFileName() first deletes the file that this object has owned so far. When a whole file name is
    // given, the object then owns that file and deletes it in the end, even if the file existed before.
    const UnicodeString& setFileName(const char* name);
    const UnicodeString& setFileName(const UnicodeString& name);
    const UnicodeString& setFileName(const char* folder, const char* prefix, const char* extension);
    const UnicodeString& setFileName(const UnicodeString& folder, const UnicodeString& prefix,
                                     const UnicodeString& extension);
    UnicodeString releaseFileName();

    // Deletes the file, but keeps its name. Throws an LxError when the file exists but cannot be deleted.
    void remove() const;

    // Unpacks "deflate" data without header (as in ZIP files) into the file or `out`. Returns true when the
    // data was complete and all of it was written. Otherwise only a part of the data, or nothing, was
    // written.
    [[nodiscard]] bool inflate(const unsigned char* data, unsigned length) const;
    [[nodiscard]] static bool inflate(std::ostream& out, const unsigned char* data, unsigned length);

    // Deletes the file. Returns true when there is no such file afterwards, also if there was none before.
    [[nodiscard]] static bool removeTempFile(const char* path);
    [[nodiscard]] static bool removeTempFile(const UnicodeString& path);

    static UnicodeString getTempDirectory();  // ends in "/", the same for the life of the process
    // Both functions make a new file and return its name. The caller has to delete the file.
    static UnicodeString getTempFile(const char* folder, const char* prefix, const char* extension);
    static UnicodeString getTempFile(const UnicodeString& folder, const UnicodeString& prefix,
                                     const UnicodeString& extension);

private:
    UnicodeString name_;
};

}  // namespace TrelCommon
