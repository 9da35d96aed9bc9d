#pragma once

// For the project's own sources; not installed.

#include <cstdint>
#include <string_view>

#include "platform/cryptoObjects.h"
#include "platform/export.h"

namespace quillmark {

// The memory and time that libcrypto needs to decode certificates, signatures, revocation lists or answers of
// servers. One unit is about 100 bytes or 100 nanoseconds. Two bytes of such data can take a hundred bytes
// of memory. A key on a curve that somebody has made up can keep libcrypto busy for half a second, even when
// nobody uses the key.
QUILLMARK_PLATFORM_EXPORT std::int64_t decodingCost(std::string_view der);

// The cost of decoding a private key and of signing with it. To decode a DSA or DH key, libcrypto also
// calculates the public key. This cost is included.
QUILLMARK_PLATFORM_EXPORT std::int64_t decodingCost(const PKCS8_PRIV_KEY_INFO& key);

// mayDecode() tells whether libcrypto may decode these bytes. Always call it before decoding bytes from
// outside. Honest lists of revoked certificates pass, however long they are.
constexpr std::int64_t mostDecodingCost = 4'000'000;
QUILLMARK_PLATFORM_EXPORT bool mayDecode(std::string_view der);

// The limit for an OCSP answer or a time stamp from a server. It is lower than mostDecodingCost, since a
// document may have hundreds of signatures, and each needs its own answers. Real answers, which hold a few
// certificates, need a twentieth of this limit.
constexpr std::int64_t mostCostOfAnswer = 300'000;

// Decodes a certificate. Null when the bytes are no certificate, or when decoding them costs too much.
QUILLMARK_PLATFORM_EXPORT X509Owner certificateFrom(std::string_view der);

}  // namespace quillmark
