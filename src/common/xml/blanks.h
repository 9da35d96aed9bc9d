#pragma once

namespace TrelCommon {

// Blanks separate names in XML, and quotes enclose literals.
inline bool isBlank(char16_t unit) {
    return unit <= u' ' && (unit == u' ' || unit == u'\n' || unit == u'\t' || unit == u'\r');
}

inline bool isQuote(char16_t unit) {
    return unit == u'"' || unit == u'\'';
}

}  // namespace TrelCommon
