#pragma once

#include <unicode/unistr.h>

#include <string>

#include "common/export.h"

namespace TrelCommon {

// A text that can also be read as bytes in an encoding. The bytes are kept, and are made again only when the
// text or the encoding has changed. A null encoding stands for the encoding of the product's narrow texts.
// Never make a file path with this class: paths are always UTF-8.
class TRELCOMMON_EXPORT LxCStr : public icu::UnicodeString {
public:
    explicit LxCStr(const icu::UnicodeString& text);
    // Takes bytes in the encoding of the product's narrow texts. getCString() returns these bytes unchanged,
    // even if they are malformed.
    explicit LxCStr(const char* bytes);

    using icu::UnicodeString::operator=;

    // Characters that the encoding lacks are replaced by its substitute character. An unknown encoding gives
    // an empty string.
    const std::string& getCString(const char* encoding = nullptr) const;
    const std::string& convert(const char* encoding = nullptr) const;  // converts even if nothing has changed

private:
    mutable std::string bytes_;
    mutable std::string encoding_;         // the encoding of bytes_; empty before the first conversion
    mutable icu::UnicodeString snapshot_;  // the text that bytes_ was made from
};

}  // namespace TrelCommon
