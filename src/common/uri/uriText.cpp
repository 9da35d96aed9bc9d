// How a URI text is made: strip() removes blanks, quotes and url(...) around the given text. Then resolve()
// combines the text with a base. When there is no base, normalise() makes a URI of the text alone, but a
// relative path stays a relative path. Nothing here depends on the locale. Only fromPath() uses the file
// system: it asks for the current folder.
#include "common/uri/uriText.h"

#include <unicode/locid.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <filesystem>

#include "platform/hexText.h"
#include "platform/paths.h"

namespace TrelCommon::uriText {

using quillmark::hexDigitValue;

namespace {

bool isLetter(char32_t c) {
    return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

bool isDigit(char32_t c) {
    return c >= '0' && c <= '9';
}

bool isUriCharacter(char32_t c) {
    return isLetter(c) || isDigit(c) || c >= 0xA0 ||
           (c != 0 && c < 0x80 &&
            std::string_view("!#$&'()*+,-./:;=?@[]_~").find(static_cast<char>(c)) != std::string_view::npos);
}

// Upper and lower case count as equal. `prefix` must be lower-case ASCII.
bool startsWith(const UnicodeString& text, std::string_view prefix, std::int32_t from = 0) {
    for (std::size_t i = 0; i < prefix.size(); ++i) {
        const char16_t unit = text.charAt(from + static_cast<std::int32_t>(i));
        if ((isLetter(unit) ? unit | 0x20 : unit) != static_cast<unsigned char>(prefix[i])) {
            return false;
        }
    }
    return true;
}

bool hasDriveLetter(const UnicodeString& text, std::int32_t at) {
    return isLetter(text.charAt(at)) && text.charAt(at + 1) == u':';
}

void appendEscapedByte(UnicodeString& text, unsigned char byte) {
    const auto digit = [](unsigned value) -> char16_t {
        return quillmark::hexDigit(value, quillmark::HexCase::upper);
    };
    text.append(u'%').append(digit(byte >> 4U)).append(digit(byte));
}

// Appends a character as escapes such as "%20", one for each of its bytes in UTF-8.
void appendEscaped(UnicodeString& text, char32_t c) {
    std::uint8_t bytes[U8_MAX_LENGTH];
    std::int32_t length = 0;
    U8_APPEND_UNSAFE(bytes, length, c);
    for (std::int32_t i = 0; i < length; ++i) {
        appendEscapedByte(text, bytes[i]);
    }
}

UnicodeString escape(const UnicodeString& text) {
    UnicodeString result;
    for (std::int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
        const auto c = static_cast<char32_t>(text.char32At(i));
        if (isUriCharacter(c)) {
            result.append(static_cast<UChar32>(c));
        } else {
            appendEscaped(result, c);
        }
    }
    return result;
}

bool isEscaped(const UnicodeString& text) {
    if (schemeColon(text) >= 0) {
        return true;
    }
    for (std::int32_t i = 0; i < text.length(); ++i) {
        const char16_t unit = text.charAt(i);
        if (unit == u'%' && hexDigitValue(text.charAt(i + 1)) >= 0 &&
            hexDigitValue(text.charAt(i + 2)) >= 0) {
            i += 2;
        } else if (!isUriCharacter(unit)) {
            return false;
        }
    }
    return true;
}

// Turns the backslashes of a path into slashes. Network paths and paths with a drive letter also become file:
// URIs. An absolute path of this system isn't changed, since a backslash is an ordinary character of a
// name there.
UnicodeString pathToUri(UnicodeString text) {
    if (text.charAt(0) != u'/' || text.charAt(1) == u'/') {
        text.findAndReplace(u"\\", u"/");
    }
    if (hasDriveLetter(text, 0)) {
        return u"file:///" + escape(text);
    }
    return text.startsWith(u"//") ? u"file:" + escape(text) : text;
}

// Removes each "./" and "../" at the start, and a reference that is only "." or "..". Returns how many levels
// the removed text goes up.
int takeLeadingDots(UnicodeString& reference) {
    if (reference == u"." || reference == u"..") {
        const int up = reference.length() - 1;
        reference.remove();
        return up;
    }
    int up = 0;
    std::int32_t start = 0;
    for (;;) {
        if (reference.compare(start, 2, u"./") == 0) {
            start += 2;
        } else if (reference.compare(start, 3, u"../") == 0) {
            start += 3;
            ++up;
        } else {
            break;
        }
    }
    reference.remove(0, start);
    return up;
}

int takeTrailingDots(UnicodeString& base) {
    int up = 0;
    for (;;) {
        std::int32_t length = 0;
        for (const char16_t* ending : {u"/.", u"/..", u"/./", u"/../"}) {
            if (base.endsWith(ending)) {
                const UnicodeString dots(ending);
                length = dots.length() - 1;
                up += dots.startsWith(u"/..");
                break;
            }
        }
        if (length == 0) {
            return up;
        }
        base.truncate(base.length() - length);
    }
}

// Each "../" cuts the base at its last "/". Returns the index in front of which the base must not be cut, so
// that scheme, host, drive and the address of an archive stay. Returns -1 when the base may be cut at every
// "/". The function also removes the query of a web address and the host "localhost" of a file URI.
std::int32_t findRoot(UnicodeString& base) {
    const std::int32_t colon = schemeColon(base);
    if (startsWith(base, "http://") || startsWith(base, "https://")) {
        const std::int32_t query = base.indexOf(u'?');
        if (query >= 0) {
            base.truncate(query);
        }
        return colon + 3;
    }
    constexpr std::int32_t localhostLength = 17;
    if (base.startsWith(u"file://localhost/")) {
        base.replace(0, localhostLength, u"file:///");
    }
    if (base.compare(colon + 1, 2, u"//") == 0) {
        return base.startsWith(u"file:///") && hasDriveLetter(base, 8) ? 10 : colon + 3;
    }
    if (startsWith(base, "jar:")) {
        const std::int32_t entry = base.lastIndexOf(u"!/", 2, 0);
        return entry < 0 ? -1 : entry + 1;
    }
    return -1;
}

UnicodeString resolveAgainstUri(UnicodeString base, UnicodeString reference, bool inUrlForm) {
    int up = 0;
    if (reference.charAt(0) == u'.') {
        up = takeLeadingDots(reference);
    } else if (reference.charAt(0) == u'/' && reference.charAt(1) != u'/') {
        reference.remove(0, 1);
        up = base.length();  // goes up to the root
    }
    if (!inUrlForm) {
        reference = escape(reference);
    }
    const std::int32_t colon = schemeColon(base);
    base.replace(0, colon, UnicodeString(base, 0, colon).toLower(icu::Locale::getRoot()));
    const std::int32_t root = findRoot(base);
    up += takeTrailingDots(base);
    for (; up >= 0; --up) {
        const std::int32_t slash = base.lastIndexOf(u'/');
        if (slash < 0 || slash < root) {
            break;
        }
        base.truncate(slash);
    }
    return base + u'/' + reference;
}

// Resolves a reference against a path without a scheme, such as the name of a part in an office document. A
// "../" that leads above the start of a relative path stays in the result.
UnicodeString resolveAgainstPath(UnicodeString base, UnicodeString reference) {
    if (reference.charAt(0) == u'/' && reference.charAt(1) != u'/') {
        return reference;
    }
    int up = takeLeadingDots(reference) + takeTrailingDots(base);
    base.truncate(base.lastIndexOf(u'/') + 1);
    while (up > 0 && !base.isEmpty() && base != u"/") {
        const std::int32_t start = base.lastIndexOf(u'/', 0, base.length() - 1) + 1;
        const UnicodeString segment(base, start, base.length() - 1 - start);
        if (segment == u"..") {
            break;
        }
        base.truncate(start);
        up -= !segment.isEmpty() && segment != u".";
    }
    if (base != u"/") {
        for (; up > 0; --up) {
            base.append(u"../");
        }
    }
    base.append(reference);
    // "./" is put in front of a name such as "ab:c", which would look like a URI, or "a:b", which would look
    // like a path with a drive letter.
    const bool looksAbsolute = schemeColon(base) >= 0 || hasDriveLetter(base, 0);
    return base.isEmpty() || looksAbsolute ? u"./" + base : base;
}

UnicodeString resolveOne(const UnicodeString& base, UnicodeString reference, bool inUrlForm) {
    if (reference.isEmpty()) {
        return {};
    }
    if (inUrlForm) {
        if (!isEscaped(reference)) {
            reference = escape(reference);
        }
    } else if (schemeColon(reference) < 0) {
        reference = pathToUri(reference);
    }
    if (startsWithFile(reference)) {
        if (reference.charAt(5) == u'/') {
            if (reference.charAt(6) != u'/' && hasDriveLetter(reference, 6)) {
                reference.insert(6, u'/');
            }
            if (reference.charAt(6) == u'/' && hasDriveLetter(reference, 7)) {
                reference.insert(7, u'/');
            }
            return reference;
        }
        reference.remove(0, 5);
    }
    if (schemeColon(reference) >= 0 || base == u"./" || base.indexOf(u'/') < 0) {
        return reference;
    }
    return schemeColon(base) >= 0 ? resolveAgainstUri(base, reference, inUrlForm)
                                  : resolveAgainstPath(base, reference);
}

// The path that a text names. Both flags are only set for file: URIs: `escaped` tells that the path may have
// escapes such as "%20", and `foreign` that it is a path of another system.
struct Location {
    UnicodeString path;
    bool escaped = false;
    bool foreign = false;
};

Location locate(const UnicodeString& text) {
    if (!startsWithFile(text)) {
        return {text};
    }
    constexpr std::int32_t start = 5;
    std::int32_t rest = start;
    while (text.charAt(rest) == u'/') {
        ++rest;
    }
    const std::int32_t slashes = rest - start;
    if (hasDriveLetter(text, rest)) {
        return {UnicodeString(text, rest), true, true};
    }
    if (slashes == 2) {
        const std::int32_t hostEnd = text.indexOf(u'/', rest);
        if (hostEnd >= 0 &&
            UnicodeString(text, rest, hostEnd - rest).toLower(icu::Locale::getRoot()) == u"localhost") {
            return {UnicodeString(text, hostEnd), true};
        }
        return {u"\\\\" + UnicodeString(text, rest), true, true};
    }
    return {slashes > 2 ? u"/" + UnicodeString(text, rest) : UnicodeString(text, start), true};
}

template <typename Text>
bool isForeign(const Text& path) {
    return path.size() >= 2 && ((isLetter(static_cast<unsigned>(path[0])) && path[1] == ':') ||
                                (path[0] == '\\' && path[1] == '\\'));
}

}  // namespace

Reference strip(const UnicodeString& text) {
    Reference result{text};
    UnicodeString& inner = result.text;
    inner.trim();
    if (inner.startsWith(u"url(") && inner.endsWith(u")")) {
        result.inUrlForm = true;
        inner.truncate(inner.length() - 1);
        inner.remove(0, 4);
        inner.trim();
    }
    const char16_t first = inner.charAt(0);
    if ((first == u'"' || first == u'\'') && inner.charAt(inner.length() - 1) == first) {
        inner.truncate(inner.length() - 1);
        inner.remove(0, 1);
    }
    return result;
}

std::int32_t schemeColon(const UnicodeString& text) {
    std::int32_t i = 0;
    if (!isLetter(text.charAt(0))) {
        return -1;
    }
    for (char16_t unit = text.charAt(0);
         isLetter(unit) || isDigit(unit) || unit == u'+' || unit == u'-' || unit == u'.';
         unit = text.charAt(++i)) {
    }
    return text.charAt(i) == u':' && i >= 2 ? i : -1;
}

bool startsWithFile(const UnicodeString& text) {
    return startsWith(text, "file:");
}

UnicodeString unescape(const UnicodeString& text) {
    if (text.indexOf(u'%') < 0) {
        return text;
    }
    std::string bytes;
    text.toUTF8String(bytes);
    return UnicodeString::fromUTF8(quillmark::withoutEscapes(bytes));
}

UnicodeString normalise(const Reference& reference) {
    UnicodeString text = reference.text;
    text.trim();
    if (reference.inUrlForm) {
        return isEscaped(text) ? text : escape(text);
    }
    if (schemeColon(text) >= 0) {
        return text;
    }
    text = pathToUri(text);
    return text.startsWith(u"/") ? u"file:" + escape(text) : text;
}

UnicodeString resolve(const UnicodeString& base, const Reference& reference) {
    UnicodeString text = reference.text;
    text.trim();
    UnicodeString packages;
    std::int32_t start = 0;
    while (startsWith(text, "jar:", start)) {
        packages.append(u"jar:");
        start += 4;
        while (start < text.length() && u_isWhitespace(text.char32At(start))) {
            start = text.moveIndex32(start, 1);
        }
    }
    return packages + resolveOne(base, text.remove(0, start), reference.inUrlForm);
}

UnicodeString folder(const UnicodeString& text) {
    const std::int32_t slash = text.lastIndexOf(u'/');
    return slash < 0 ? UnicodeString(u"./") : UnicodeString(text, 0, slash + 1);
}

UnicodeString localPath(const UnicodeString& text) {
    const Location location = locate(text);
    UnicodeString path = location.escaped ? unescape(location.path) : location.path;
    return location.foreign ? path.findAndReplace(u"/", u"\\") : path;
}

std::optional<std::string> openablePath(const UnicodeString& text) {
    const Location location = locate(text);
    if (location.foreign || (!location.escaped && schemeColon(text) >= 0)) {
        return std::nullopt;
    }
    std::optional<std::string> path = quillmark::pathFromUtf16(view(location.path));
    // localPath() isn't used here: it would turn a name that is not UTF-8 into the name of another file.
    if (path && location.escaped) {
        path = quillmark::withoutEscapes(*path);
    }
    if (!path || path->empty() || path->find('\0') != std::string::npos || isForeignPath(*path)) {
        return std::nullopt;
    }
    return path;
}

bool isForeignPath(std::u16string_view path) {
    return isForeign(path);
}

bool isForeignPath(std::string_view path) {
    return isForeign(path);
}

UnicodeString fromPath(std::string_view path) {
    if (path.empty()) {
        return {};
    }
    std::string absolute;
    if (path[0] != '/') {
        // When the current folder can't be found, the path stays relative.
        std::error_code error;
        absolute = std::filesystem::current_path(error).string();
        absolute += error ? "" : "/";
    }
    absolute += path;
    const std::size_t slashes = absolute.find_first_not_of('/');
    absolute.erase(0, slashes == std::string::npos ? absolute.size() - 1 : slashes > 0 ? slashes - 1 : 0);

    UnicodeString text(u"file:");
    const auto length = static_cast<std::int32_t>(absolute.size());
    for (std::int32_t i = 0; i < length;) {
        const std::int32_t start = i;
        UChar32 c;
        U8_NEXT(absolute.data(), i, length, c);
        // All kinds of Unicode blanks are escaped, because LxUri removes them from the end of a text. A colon
        // near the start is escaped, because LxUri takes "/a:" for a drive.
        const bool kept = c >= 0 && isUriCharacter(static_cast<char32_t>(c)) && c != '#' && c != '?' &&
                          !u_isWhitespace(c) && !(c == ':' && start <= 2);
        if (kept) {
            text.append(c);
            continue;
        }
        for (std::int32_t byte = start; byte < i; ++byte) {
            appendEscapedByte(text, static_cast<unsigned char>(absolute[static_cast<std::size_t>(byte)]));
        }
    }
    return text;
}

}  // namespace TrelCommon::uriText
