#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/export.h"
#include "pdfcommon/protection.h"

namespace PDF_Base {

// What the functions below need to know of a document: entries of its /Encrypt dictionary, and its
// identifier. These functions are the password algorithms of the standard security handler, revisions 2 to 4.
// Only the first 32 bytes of a password count.
struct PasswordEntries {
    int revision = 0;           // /R
    std::size_t keyLength = 0;  // 5 to 16 bytes; with any other length, no password fits
    std::string owner = {};     // /O, 32 bytes
    std::string user = {};      // /U, 32 bytes
    std::int32_t permissions = -1;
    std::string fileIdentifier = {};  // the first element of /ID
    bool encryptMetadata = true;
};

inline constexpr std::size_t passwordLimit = PdfCommon::PassWordTD::limit;

// Calculates the file key from a user password. Doesn't check whether the document has this password.
PDFCORE_EXPORT std::string fileKey(const PasswordEntries& entries, std::string_view userPassword);

// Returns the file key, or no value when this isn't the document's user password.
PDFCORE_EXPORT std::optional<std::string> keyForUserPassword(const PasswordEntries& entries,
                                                             std::string_view userPassword);

// Returns the document's user password, or no value when `ownerPassword` isn't the document's owner password.
PDFCORE_EXPORT std::optional<std::string> userPasswordFromOwner(const PasswordEntries& entries,
                                                                std::string_view ownerPassword);

// The values of /O and /U for new passwords. userEntry() needs the file key, which depends on /O.
PDFCORE_EXPORT std::string ownerEntry(const PasswordEntries& entries, std::string_view ownerPassword,
                                      std::string_view userPassword);
PDFCORE_EXPORT std::string userEntry(const PasswordEntries& entries, std::string_view key);

}  // namespace PDF_Base
