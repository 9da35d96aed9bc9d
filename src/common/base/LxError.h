#pragma once

#include <unicode/unistr.h>

#include <exception>
#include <new>

#include "common/export.h"

namespace TrelCommon {

enum class LxErrorCategory : unsigned short {
    none = 0,
    library = 0x0800,      // converted exceptions, wrong use of the DOM, wrong order of calls
    inputOutput = 0x1000,  // files, streams, temporary files
    xml = 0x1800,          // XML parsing
};

// The exception that this library throws for its errors. It isn't derived from std::exception, so a handler
// for std::exception doesn't catch an LxError. A code with bit 0x0400 is a warning, and code 0 is no error.
class TRELCOMMON_EXPORT LxError {
public:
    LxError() = default;
    LxError(unsigned short code, const icu::UnicodeString& message, const icu::UnicodeString& source);
    LxError(const std::bad_alloc& exception, const icu::UnicodeString& source);
    LxError(const std::exception& exception, const icu::UnicodeString& source);

    unsigned short getErrorCode() const { return code_; }
    void setErrorCode(unsigned short code) { code_ = code; }
    LxErrorCategory getErrorCategory() const { return static_cast<LxErrorCategory>(code_ & 0xF800); }

    const icu::UnicodeString& getMessage() const { return message_; }
    void setMessage(const icu::UnicodeString& message) { message_ = message; }
    // Adds the text on a new line; an empty text changes nothing.
    void appendMessage(const icu::UnicodeString& text);

    // The operation that failed, such as "TrelCommon::LxNode::appendChild"; may be empty.
    const icu::UnicodeString& getSource() const { return source_; }
    void setSource(const icu::UnicodeString& source) { source_ = source; }

    // Throws a copy of this error. Does nothing for a warning, or when the code is 0.
    void throwFatalError() const;

private:
    unsigned short code_ = 0;
    icu::UnicodeString message_;
    icu::UnicodeString source_;
};

}  // namespace TrelCommon
