#include "signmodule/records/wideString.h"

#include <algorithm>
#include <string_view>

#include "platform/textEncoding.h"

namespace PdfDigSigSub {

namespace {

std::u16string_view viewOf(const char16_t* text) {
    return text ? std::u16string_view(text) : std::u16string_view();
}

}  // namespace

WynWString::WynWString(const char16_t* text) {
    *this = text;
}

WynWString& WynWString::operator=(const char16_t* text) {
    // The new text may be part of the old one.
    const std::u16string_view source = viewOf(text);
    char16_t* copy = nullptr;
    if (!source.empty()) {
        copy = new char16_t[source.size() + 1];
        std::copy_n(source.data(), source.size() + 1, copy);
    }
    clear();
    text_ = copy;
    return *this;
}

std::size_t WynWString::size() const {
    return viewOf(text_).size();
}

void WynWString::clear() {
    delete[] text_;
    text_ = nullptr;
}

int WynWString::compare(const char16_t* other) const {
    return viewOf(text_).compare(viewOf(other));
}

std::size_t WynWString::getUTF8(char* bytes, std::size_t size) const {
    const std::string text = quillmark::encodeText(viewOf(text_), "UTF-8").value();
    if (size >= text.size()) {
        std::copy(text.begin(), text.end(), bytes);
    }
    return text.size();
}

WynErrCode WynWString::setUTF8(const char* bytes, std::size_t size) {
    *this = quillmark::decodeText({bytes, size}, "UTF-8").value().c_str();
    return WYN_SUCCESS;
}

}  // namespace PdfDigSigSub
