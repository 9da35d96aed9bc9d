#pragma once

#include <concepts>
#include <cstddef>
#include <istream>
#include <ostream>
#include <string>

#include "signmodule/api/wholeStream.h"
#include "signmodule/export.h"
#include "signmodule/records/resultCodes.h"

namespace PdfDigSigSub {

// A UTF-16 text that the module's functions take and return. The text ends with a zero; c_str() of an empty
// text is null. Callers may be built with another compiler or standard library. So the only member is a
// pointer, and the functions that take streams are inline: the caller compiles them.
class SIGNMODULE_EXPORT WynWString {
public:
    WynWString() = default;
    WynWString(const char16_t* text);  // NOLINT(google-explicit-constructor): so that u"text" can be passed
    WynWString(const WynWString& other) : WynWString(other.text_) {}
    WynWString& operator=(const char16_t* text);
    WynWString& operator=(const WynWString& other) { return *this = other.text_; }
    // Assigns the text that `other` points to. A null pointer of this type changes nothing. But nullptr
    // itself counts as an empty text.
    template <std::same_as<WynWString> Same>
    WynWString& operator=(const Same* other) {
        return other ? *this = *other : *this;
    }
    ~WynWString() { clear(); }

    const char16_t* c_str() const { return text_; }
    operator const char16_t*() const { return text_; }  // NOLINT(google-explicit-constructor)
    bool empty() const { return text_ == nullptr; }
    std::size_t size() const;
    void clear();

    // Texts are compared by code units.
    bool operator==(const WynWString& other) const { return compare(other.text_) == 0; }
    bool operator==(const char16_t* other) const { return compare(other) == 0; }
    bool operator<(const WynWString& other) const { return compare(other.text_) < 0; }

    // Writes the whole text, without a terminator or byte-order mark.
    WynErrCode getUTF8(std::ostream& output) const {
        std::string bytes(getUTF8(nullptr, 0), '\0');
        getUTF8(bytes.data(), bytes.size());
        output.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
        return WYN_SUCCESS;
    }
    // Reads the stream from its beginning to its end. When the stream can't be read completely, or can't tell
    // its length (a pipe can't), the text becomes empty, and the result is still WYN_SUCCESS.
    WynErrCode setUTF8(std::istream& input) {
        std::string bytes;
        return readWhole(input, bytes) ? setUTF8(bytes.data(), bytes.size()) : setUTF8(nullptr, 0);
    }

    // Fills the buffer when the buffer is large enough. Always returns the number of bytes that the text
    // needs.
    std::size_t getUTF8(char* bytes, std::size_t size) const;
    WynErrCode setUTF8(const char* bytes, std::size_t size);

private:
    int compare(const char16_t* other) const;

    char16_t* text_ = nullptr;
};

}  // namespace PdfDigSigSub
