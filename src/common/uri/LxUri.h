#pragma once

#include <unicode/unistr.h>

#include <iosfwd>
#include <string_view>

#include "common/export.h"

namespace TrelCommon {

using icu::UnicodeString;

// An application's own way to open URIs. When resolveStream() returns null, the URI is opened in the usual
// way.
class TRELCOMMON_EXPORT LxUriReferenceResolver {
public:
    virtual ~LxUriReferenceResolver();
    virtual std::istream* resolveStream(const UnicodeString& uriText) const = 0;
};

// The address of a file or another resource, stored as the text of a URI. It is made from what a person or a
// document gave: a path, a file: URI, a web address, a CSS url(...). The constructor without a base leaves a
// relative path relative, and escapes it only when it stood in url(...). Malformed input causes no error. The
// caller has to delete the input streams that functions return.
class TRELCOMMON_EXPORT LxUri {
public:
    LxUri() = default;
    explicit LxUri(const UnicodeString& text);
    LxUri(const LxUri& base, const UnicodeString& reference);
    // Deleted, since a narrow text would be read in the encoding of the locale: write u"..." or use
    // fromPath().
    explicit LxUri(const char* text) = delete;
    LxUri(const LxUri&) = default;
    LxUri& operator=(const LxUri&) = default;
    virtual ~LxUri();

    // Returns the URI of the file with exactly this path. The path has the bytes that the file system uses,
    // which are usually UTF-8. The constructors would take a name such as "report:final.pdf" for a URI, and
    // would remove blanks and quotes around a name.
    static LxUri fromPath(std::string_view path);

    operator const UnicodeString&() const { return text_; }
    const UnicodeString& toString() const { return text_; }
    bool isEmpty() const { return text_.isEmpty(); }

    bool isAbsolute() const;
    // True for file: URIs and for plain paths.
    bool isFile() const;
    bool isFileExists() const;
    static bool isFileExists(const char* path);
    static bool isFileExists(const char16_t* path);
    bool isSameFile(const LxUri& other) const;

    UnicodeString getScheme() const;
    // Returns the path of a file, for showing and comparing. Any other address is returned as it is. To open
    // the file, use getStream() or createOStream(). Paths with a drive letter and network paths have
    // backslashes, and never exist on this system.
    UnicodeString getLocalPath() const;
    // The directory, with a separator at its end.
    UnicodeString getBaseString() const;
    UnicodeString getFileName() const;
    // The extension with its ".", or an empty text.
    UnicodeString getExtension() const;
    static UnicodeString unescape(const UnicodeString& text);

    // Removes the part from "#" on, and returns this part.
    UnicodeString removeFragment();
    // Replaces the extension, or removes it when `extension` is null. Returns the old extension. A text that
    // is empty or ends in "/" isn't changed, and isBogus() is then true for the result.
    UnicodeString setExtension(const UnicodeString* extension);
    UnicodeString setExtension(const UnicodeString& extension) { return setExtension(&extension); }
    // Both functions add a separator at the end of the text, unless there is one, and return the text.
    UnicodeString toDirectory();
    static UnicodeString toDirectory(UnicodeString& text, char16_t separator);

    // Opens a file, a web address, or a member of an archive (jar:ADDRESS!/MEMBER). Returns null on failure.
    // `contentType` gets the type that a web server has sent, without parameters. `errorText` gets the reason
    // why a web address failed, if that is known. A stream that breaks off before its end gets badbit.
    std::istream* getStream(UnicodeString* contentType, UnicodeString* errorText) const;
    std::istream* getStream(UnicodeString* contentType = nullptr) const {
        return getStream(contentType, nullptr);
    }
    // Returns whether the first two bytes are those of gzip data. A given stream is read from its start if it
    // can go back there, and then stands behind these two bytes.
    bool isGzip() const;
    static bool isGzip(std::istream& stream);
    // Both functions return a stream that unpacks gzip data, and gives other data as it is. The first
    // function is for files; it returns null when the file cannot be opened. A given stream has to outlive
    // the result, and is read from its start if it can go back there.
    std::istream* getGzipStream() const;
    static std::istream* getGzipStream(std::istream& source);

    // Sets the resolver, and returns the previous one. getStream() asks the resolver first for every URI. The
    // caller still owns the resolver, and must set it before other threads open URIs.
    static LxUriReferenceResolver* setUriReferenceResolver(LxUriReferenceResolver* resolver);
    static LxUriReferenceResolver* getUriReferenceResolver() { return s_resolver; }
    std::istream* getStreamFromResolver() const;

    // Opens a file for writing, and returns null on failure. `target` is the path or the URI of the file. The
    // file changes only in releaseOStream(), and only when everything was written. When releaseOStream()
    // returns false, the old file is still there. releaseOStream() always deletes the stream.
    virtual std::ostream* createOStream(const UnicodeString& target);
    [[nodiscard]] virtual bool releaseOStream(std::ostream* stream);

    // Returns the address of a file that comes with the product. The file's folder is the one that the
    // environment variable `envVariable` names. When the variable names no existing folder, the folder of the
    // loaded library `moduleName` is used. When no such library is loaded, the folder of the program is used.
    // Without a file name, the result is the folder itself. All three arguments may be null.
    static LxUri getModuleUri(const char* moduleName, const char* fileName, const char* envVariable);
    // Loads this file as a library. Returns null on failure. When the file name has no folder, the system
    // looks for the library.
    void* loadLibrary() const;
    static void* getProcAddress(void* module, const char* name);
    static void freeLibrary(void* module);

private:
    static LxUriReferenceResolver* s_resolver;

    UnicodeString text_;
};

}  // namespace TrelCommon
