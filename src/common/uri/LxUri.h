#pragma once

#include <unicode/unistr.h>

#include <string_view>

#include "common/export.h"

namespace TrelCommon {

using icu::UnicodeString;

// A name for a resource: whatever a person or a document gave (a path, a file: URI, a web address, a CSS
// url(...)) as one normalised URI text. A relative path stays relative and is not escaped. No operation on
// the text fails; malformed input stays as it is.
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

private:
    UnicodeString text_;
};

}  // namespace TrelCommon
