#pragma once

#include <unicode/unistr.h>

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

// Functions that make and read the texts of LxUri. Not part of the public interface.
namespace TrelCommon::uriText {

using icu::UnicodeString;

inline std::u16string_view view(const UnicodeString& text) {
    return {text.getBuffer(), static_cast<std::size_t>(text.length())};
}

inline UnicodeString toText(std::u16string_view units) {
    if (units.size() > INT32_MAX) {
        throw std::length_error("The text is too long.");
    }
    // Reserves room for exactly this text. The constructor that copies a text would reserve a quarter more.
    const auto length = static_cast<std::int32_t>(units.size());
    UnicodeString text(length, 0, 0);
    return text.append(units.data(), 0, length);
}

// A text from a person or a document, without the blanks, url(...) and quotes around it. A text that stood in
// url(...) is a URI reference. Any other text may also be a path.
struct Reference {
    UnicodeString text;
    bool inUrlForm = false;
};
Reference strip(const UnicodeString& text);

// The index of the colon behind the scheme, or -1. A drive letter is no scheme.
std::int32_t schemeColon(const UnicodeString& text);
bool startsWithFile(const UnicodeString& text);

UnicodeString unescape(const UnicodeString& text);
UnicodeString normalise(const Reference& reference);
UnicodeString resolve(const UnicodeString& base, const Reference& reference);

// Returns the folder of an address: the text up to its last "/", or "./" when it has no "/".
UnicodeString folder(const UnicodeString& text);

// Returns the path that a file: URI names, for showing and comparing: "/a b" for "file:///a%20b". A network
// path and a path with a drive letter get backslashes. A text that is no file: URI is returned as it is.
UnicodeString localPath(const UnicodeString& text);
// Returns the same path as bytes for the file system. Returns nothing when the text names no file, or when
// this system can't have such a path.
std::optional<std::string> openablePath(const UnicodeString& text);

// Whether this is a path of another system, "C:..." or "\\server...". Such a path must not become a file with
// an odd name in the current folder.
bool isForeignPath(std::u16string_view path);
bool isForeignPath(std::string_view path);

UnicodeString fromPath(std::string_view path);

}  // namespace TrelCommon::uriText
