#include "common/uri/LxUri.h"

#include <filesystem>

#include "common/base/sharedTexts.h"
#include "common/uri/uriText.h"
#include "platform/paths.h"

namespace TrelCommon {

namespace {

bool exists(const std::optional<std::string>& path) {
    std::error_code error;
    return path && std::filesystem::exists(*path, error);
}

// The index of the "." that starts the extension, or the text's length.
std::int32_t findExtension(const UnicodeString& text) {
    const std::int32_t dot = text.lastIndexOf(u'.');
    return dot > text.lastIndexOf(u'/') ? dot : text.length();
}

}  // namespace

LxUri::LxUri(const UnicodeString& text) : text_(uriText::normalise(uriText::strip(text))) {}

LxUri::LxUri(const LxUri& base, const UnicodeString& reference)
    : text_(uriText::resolve(base.text_, uriText::strip(reference))) {}

LxUri::~LxUri() = default;

LxUri LxUri::fromPath(std::string_view path) {
    LxUri uri;
    uri.text_ = uriText::fromPath(path);
    return uri;
}

bool LxUri::isAbsolute() const {
    return uriText::schemeColon(text_) >= 0;
}

bool LxUri::isFile() const {
    return uriText::startsWithFile(text_) || !isAbsolute();
}

bool LxUri::isFileExists() const {
    return exists(uriText::openablePath(text_));
}

bool LxUri::isFileExists(const char* path) {
    return path && !uriText::isForeignPath(std::string_view(path)) && exists(path);
}

bool LxUri::isFileExists(const char16_t* path) {
    return path && !uriText::isForeignPath(std::u16string_view(path)) &&
           exists(quillmark::pathFromUtf16(path));
}

bool LxUri::isSameFile(const LxUri& other) const {
    return isFile() && other.isFile() && getLocalPath() == other.getLocalPath();
}

UnicodeString LxUri::getScheme() const {
    return isAbsolute() ? UnicodeString(text_, 0, uriText::schemeColon(text_)) : UnicodeString();
}

UnicodeString LxUri::getLocalPath() const {
    return uriText::localPath(text_);
}

UnicodeString LxUri::getBaseString() const {
    return uriText::localPath(uriText::folder(text_));
}

UnicodeString LxUri::getFileName() const {
    const bool isFileUri = uriText::startsWithFile(text_);
    const UnicodeString path = isFileUri ? getLocalPath() : text_;
    const bool isForeign = isFileUri && uriText::isForeignPath(uriText::view(path));
    return UnicodeString(path, path.lastIndexOf(isForeign ? u'\\' : u'/') + 1);
}

UnicodeString LxUri::getExtension() const {
    return UnicodeString(text_, findExtension(text_));
}

UnicodeString LxUri::unescape(const UnicodeString& text) {
    return uriText::unescape(text);
}

UnicodeString LxUri::removeFragment() {
    const std::int32_t start = text_.indexOf(u'#');
    if (start < 0) {
        return {};
    }
    const UnicodeString fragment(text_, start);
    text_.truncate(start);
    return fragment;
}

UnicodeString LxUri::setExtension(const UnicodeString* extension) {
    if (text_.isEmpty() || text_.endsWith(u"/")) {
        return LxBogusString::BOGUS_VALUE;
    }
    const UnicodeString old = getExtension();
    text_.truncate(text_.length() - old.length());
    if (extension) {
        text_.append(*extension);
    }
    return old;
}

UnicodeString LxUri::toDirectory() {
    return toDirectory(text_, u'/');
}

UnicodeString LxUri::toDirectory(UnicodeString& text, char16_t separator) {
    if (text.isEmpty() || text.charAt(text.length() - 1) != separator) {
        text.append(separator);
    }
    return text;
}

}  // namespace TrelCommon
