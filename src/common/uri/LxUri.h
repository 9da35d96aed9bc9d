#pragma once

#include <unicode/unistr.h>

#include <iosfwd>
#include <string_view>

#include "common/export.h"

namespace TrelCommon {

using icu::UnicodeString;

// Installed by an application to open URIs of its own. Null lets the usual opening go on.
class TRELCOMMON_EXPORT LxUriReferenceResolver {
public:
    virtual ~LxUriReferenceResolver();
    virtual std::istream* resolveStream(const UnicodeString& uriText) const = 0;
};

// A name for a resource: whatever a person or a document gave (a path, a file: URI, a web address, a CSS
// url(...)) as one normalised URI text. A relative path stays relative and is not escaped. No operation on
// the text fails; malformed input stays as it is. Streams belong to the caller.
class TRELCOMMON_EXPORT LxUri {
public:
    LxUri() = default;
    explicit LxUri(const UnicodeString& text);
    LxUri(const LxUri& base, const UnicodeString& reference);
    // Narrow text would be read in the encoding of the locale: say u"..." or use fromPath().
    explicit LxUri(const char* text) = delete;
    LxUri(const LxUri&) = default;
    LxUri& operator=(const LxUri&) = default;
    virtual ~LxUri();

    // The file at exactly this path (UTF-8, or whatever bytes its name has). The other constructors read a
    // name such as "report:final.pdf" as a URI, and trim blanks and quotes.
    static LxUri fromPath(std::string_view path);

    operator const UnicodeString&() const { return text_; }
    const UnicodeString& toString() const { return text_; }
    bool isEmpty() const { return text_.isEmpty(); }

    bool isAbsolute() const;
    // True for plain paths too.
    bool isFile() const;
    bool isFileExists() const;
    static bool isFileExists(const char* path);
    static bool isFileExists(const char16_t* path);
    bool isSameFile(const LxUri& other) const;

    UnicodeString getScheme() const;
    // For showing and comparing; getStream() and createOStream() open files. Paths with a drive letter and
    // network paths come with backslashes and never exist here.
    UnicodeString getLocalPath() const;
    // The directory, with its last separator.
    UnicodeString getBaseString() const;
    UnicodeString getFileName() const;
    // With its ".", or empty.
    UnicodeString getExtension() const;
    static UnicodeString unescape(const UnicodeString& text);

    // These change the text. The first two return what they cut off.
    UnicodeString removeFragment();
    // Null only removes. A text without a last segment stays, and the result is bogus.
    UnicodeString setExtension(const UnicodeString* extension);
    UnicodeString setExtension(const UnicodeString& extension) { return setExtension(&extension); }
    UnicodeString toDirectory();
    static UnicodeString toDirectory(UnicodeString& text, char16_t separator);

    // Opens a file, a web address, or a member of an archive (jar:ADDRESS!/MEMBER); null on failure. The
    // content type is that of a web server's reply, without parameters. The error text tells why a web
    // address failed, if there is something to tell. A stream that breaks off before its end gets badbit.
    std::istream* getStream(UnicodeString* contentType, UnicodeString* errorText) const;
    std::istream* getStream(UnicodeString* contentType = nullptr) const {
        return getStream(contentType, nullptr);
    }
    // Compressed by gzip, judged by the first two bytes. A given stream is set to its start before and stands
    // behind those bytes afterwards.
    bool isGzip() const;
    static bool isGzip(std::istream& stream);
    // Unpack on the way what gzip has compressed, and pass other data on. The first is for files; null when
    // it cannot be opened. A given stream is read from its start and has to outlive the result.
    std::istream* getGzipStream() const;
    static std::istream* getGzipStream(std::istream& source);

    // Asked first for every URI. Not owned; install it before other threads open URIs. Gives the previous
    // one.
    static LxUriReferenceResolver* setUriReferenceResolver(LxUriReferenceResolver* resolver);
    static LxUriReferenceResolver* getUriReferenceResolver() { return s_resolver; }
    std::istream* getStreamFromResolver() const;

    // A stream that writes the file named by `target`, a URI or path; null on failure. The file changes only
    // in releaseOStream(), and only when everything went well: false means that the old file is still there.
    // Deletes the stream in every case.
    virtual std::ostream* createOStream(const UnicodeString& target);
    [[nodiscard]] virtual bool releaseOStream(std::ostream* stream);

    // Where to look for a file that comes with the product: in the path that the environment variable gives,
    // if it exists, else beside the loaded library of that file name, else beside the program. Without a file
    // name the folder itself. All three may be null.
    static LxUri getModuleUri(const char* moduleName, const char* fileName, const char* envVariable);
    // Null on failure. A bare file name is searched for where the system looks for libraries.
    void* loadLibrary() const;
    static void* getProcAddress(void* module, const char* name);
    static void freeLibrary(void* module);

private:
    static LxUriReferenceResolver* s_resolver;

    UnicodeString text_;
};

}  // namespace TrelCommon
