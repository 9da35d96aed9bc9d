#pragma once

// Texts and dates in certificates, for the project's own sources; not installed.

#include <openssl/asn1.h>

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/export.h"

namespace quillmark {

// Over the stored length: the bytes may hold zeros and end without one. None for null.
inline std::span<const unsigned char> bytesOfAsn1(const ASN1_STRING* value) {
    const int length = value ? ASN1_STRING_length(value) : 0;
    return length > 0 ? std::span(ASN1_STRING_get0_data(value), static_cast<std::size_t>(length))
                      : std::span<const unsigned char>();
}

// The same bytes as a string of their own.
inline std::string copyOfAsn1(const ASN1_STRING* value) {
    const auto bytes = bytesOfAsn1(value);
    return {bytes.begin(), bytes.end()};
}

// Text of a type that carries no encoding of its own (PrintableString, T61String, ...): in narrowEncoding(),
// or in Latin-1 when it can't be that, as in older certificates.
QUILLMARK_PLATFORM_EXPORT std::u16string textOfPlainAsn1(std::string_view bytes);

// The text of a value by its string type, over its stored length: zero characters are kept. Empty for null.
QUILLMARK_PLATFORM_EXPORT std::u16string textOfAsn1(const ASN1_STRING* value);

// The last text of its type in a name; empty when there is none. Directories put groups before the person, as
// in "CN=Users,CN=John Doe".
QUILLMARK_PLATFORM_EXPORT std::u16string lastTextOf(const X509_NAME* name, int type);

// "CN", or the number of a type that libcrypto doesn't know.
QUILLMARK_PLATFORM_EXPORT std::string typeNameOfAsn1(const ASN1_OBJECT* type);

// Seconds since 1970 in UTC; nothing for null and for what is no date. X509_cmp_time answers 0, the same as
// for an unreadable date, where this tells the two apart.
QUILLMARK_PLATFORM_EXPORT std::optional<std::int64_t> secondsOfAsn1(const ASN1_TIME* time);

// "20060307090501Z", in UTC.
QUILLMARK_PLATFORM_EXPORT std::u16string generalizedTimeNow();

}  // namespace quillmark
