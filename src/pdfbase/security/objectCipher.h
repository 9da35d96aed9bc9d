#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/export.h"

namespace PDF_Base {

// How a string or the data of a stream is encrypted.
enum B_EncryptType { ENCRYPT_NONE = 0, ENCRYPT_RC4 = 1, ENCRYPT_AES = 2 };

// Only the functions in this file know how an encrypted document stores its strings and streams. Each object
// has its own key, made from the document's file key. AES contents begin with their initialisation vector.

// The key for the strings and the stream of one object.
PDFCORE_EXPORT std::string objectKey(std::string_view fileKey, unsigned number, unsigned generation,
                                     B_EncryptType method);

// Returns the encrypted bytes, as they stand in the file. Throws a Failure when encrypting fails.
PDFCORE_EXPORT std::string encryptContent(B_EncryptType method, std::string_view key, std::string_view bytes);

// The length that a content of `length` bytes has when it is encrypted.
PDFCORE_EXPORT std::int64_t encryptedLength(B_EncryptType method, std::int64_t length);

// Returns the decrypted bytes. No value when `bytes` can't be decrypted, for example because their length
// is wrong.
PDFCORE_EXPORT std::optional<std::string> decryptContent(B_EncryptType method, std::string_view key,
                                                         std::string_view bytes);

}  // namespace PDF_Base
