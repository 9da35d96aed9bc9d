#include "common/base/LxError.h"

#include "common/base/LxCStr.h"

namespace TrelCommon {

LxError::LxError(unsigned short code, const icu::UnicodeString& message, const icu::UnicodeString& source)
    : code_(code), message_(message), source_(source) {}

LxError::LxError(const std::bad_alloc&, const icu::UnicodeString& source)
    : LxError(2049, u"Out of memory.", source) {}

LxError::LxError(const std::exception& exception, const icu::UnicodeString& source)
    : LxError(2048, LxCStr(exception.what()), source) {}

void LxError::appendMessage(const icu::UnicodeString& text) {
    if (text.isEmpty()) {
        return;
    }
    if (!message_.isEmpty()) {
        message_ += u'\n';
    }
    message_ += text;
}

void LxError::throwFatalError() const {
    constexpr unsigned short warning = 0x0400;
    if (code_ != 0 && (code_ & warning) == 0) {
        throw LxError(*this);
    }
}

}  // namespace TrelCommon
