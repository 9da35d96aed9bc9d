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

// The bytes of a value. They may contain zeros, and needn't end with a zero. Empty for null.
inline std::span<const unsigned char> bytesOfAsn1(const ASN1_STRING* value) {
    const int length = value ? ASN1_STRING_length(value) : 0;
    return length > 0 ? std::span(ASN1_STRING_get0_data(value), static_cast<std::size_t>(length))
                      : std::span<const unsigned char>();
}

// The bytes of a value, copied into a string.
inline std::string copyOfAsn1(const ASN1_STRING* value) {
    const auto bytes = bytesOfAsn1(value);
    return {bytes.begin(), bytes.end()};
}

// The text of a string whose type doesn't say the encoding (PrintableString, T61String, ...). The bytes are
// read in the encoding that narrowEncoding() returns, such as "WINDOWS31J" or "UTF-8". When they aren't valid
// in this encoding, they are read as Latin-1, which some older certificates use.
QUILLMARK_PLATFORM_EXPORT std::u16string textOfPlainAsn1(std::string_view bytes);

// The text of a value, decoded as its string type says. A null character doesn't end the text. Empty when
// `value` is null.
QUILLMARK_PLATFORM_EXPORT std::u16string textOfAsn1(const ASN1_STRING* value);

// The last text of this type in a name; empty when there is none. The last one names the person: directories
// put groups in front, as in "CN=Users,CN=John Doe".
QUILLMARK_PLATFORM_EXPORT std::u16string lastTextOf(const X509_NAME* name, int type);

// The names by which people know the owner of a certificate and its issuer. This is the first that is there:
// common name, given name with surname, unit, organisation, e-mail address. The address may also stand among
// the alternative names. Empty when there is nothing of this.
QUILLMARK_PLATFORM_EXPORT std::u16string ownerName(const X509& certificate);
QUILLMARK_PLATFORM_EXPORT std::u16string issuerName(const X509& certificate);

// The short name of a type, such as "CN", or its number when libcrypto doesn't know the type.
QUILLMARK_PLATFORM_EXPORT std::string typeNameOfAsn1(const ASN1_OBJECT* type);

// The time in seconds since 1970, UTC; no value for null, or when the value is no date.
QUILLMARK_PLATFORM_EXPORT std::optional<std::int64_t> secondsOfAsn1(const ASN1_TIME* time);

// The current time in UTC, as "20060307090501Z".
QUILLMARK_PLATFORM_EXPORT std::u16string generalizedTimeNow();

}  // namespace quillmark
