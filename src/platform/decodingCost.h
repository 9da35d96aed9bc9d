#pragma once

// For the project's own sources; not installed.

#include <cstdint>
#include <string_view>

#include "platform/cryptoObjects.h"
#include "platform/export.h"

namespace quillmark {

// What libcrypto needs to take apart certificates, lists, answers or signatures of strangers, in about 100
// bytes or 100 nanoseconds. Two bytes can become a hundred, and a key on a curve of somebody's own choice
// keeps it busy for half a second, before anybody has asked for it.
QUILLMARK_PLATFORM_EXPORT std::int64_t decodingCost(std::string_view der);

// The same for a private key, with what signing takes. From parameters libcrypto works out the public key.
QUILLMARK_PLATFORM_EXPORT std::int64_t decodingCost(const PKCS8_PRIV_KEY_INFO& key);

// Everybody who gives libcrypto such bytes from outside asks here before. However long they are, lists of
// revoked certificates pass.
constexpr std::int64_t mostDecodingCost = 4'000'000;
QUILLMARK_PLATFORM_EXPORT bool mayDecode(std::string_view der);

// For the answer of a server of revocations or time stamps: a document may have hundreds of signatures, and
// each needs its own. Real ones, which hold a few certificates, need a twentieth of this.
constexpr std::int64_t mostCostOfAnswer = 300'000;

// Null when the bytes are something else, or take too long.
QUILLMARK_PLATFORM_EXPORT X509Owner certificateFrom(std::string_view der);

}  // namespace quillmark
