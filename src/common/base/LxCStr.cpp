#include "common/base/LxCStr.h"

#include <string_view>

#include "platform/textEncoding.h"

namespace TrelCommon {

namespace {

std::string resolve(const char* encoding) {
    return encoding ? encoding : quillmark::narrowEncoding();
}

icu::UnicodeString decode(std::string_view bytes, const std::string& encoding) {
    const std::u16string text = quillmark::decodeText(bytes, encoding).value_or(std::u16string());
    return {text.data(), static_cast<int32_t>(text.size())};
}

}  // namespace

LxCStr::LxCStr(const icu::UnicodeString& text) : icu::UnicodeString(text) {}

LxCStr::LxCStr(const char* bytes) : bytes_(bytes ? bytes : ""), encoding_(quillmark::narrowEncoding()) {
    snapshot_ = decode(bytes_, encoding_);
    *this = snapshot_;
}

const std::string& LxCStr::getCString(const char* encoding) const {
    return encoding_ == resolve(encoding) && snapshot_ == *this ? bytes_ : convert(encoding);
}

const std::string& LxCStr::convert(const char* encoding) const {
    std::string name = resolve(encoding);
    const std::u16string_view text(getBuffer(), static_cast<std::size_t>(length()));
    bytes_ = quillmark::encodeText(text, name).value_or(std::string());
    encoding_ = std::move(name);
    snapshot_ = *this;
    return bytes_;
}

}  // namespace TrelCommon
