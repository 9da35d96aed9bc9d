#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdfcommon/deniedRights.h"
#include "platform/cryptoHandle.h"

// How documents are protected: records for the protection of a source, and for the protection that an output
// shall get.

namespace PdfCommon {

// Tells which of the document's passwords was given. When there is no user password, any password opens the
// document. Callers rely on it.
enum PassWordTypeOU : std::int32_t {
    PASSWORD_NONE_FITS = 1,       // the document can't be opened, for another reason than its password
    PASSWORD_OWNER_NO_USER = 2,   // the owner's; there is no user password
    PASSWORD_OWNER = 3,           // the owner's; there is a user password, too
    PASSWORD_USER = 4,            // the user's, which is not the owner's
    PASSWORD_WRONG = 5,           // neither of the two, so the document doesn't open
    PASSWORD_WRONG_NO_USER = 6,   // not the owner's; there is no user password, so the document opens
    PASSWORD_USER_AND_OWNER = 7,  // both are the same
    PASSWORD_NOT_TESTED = 8,      // the document isn't encrypted, or is protected for recipients
};

// A password of at most 32 bytes, which may contain zeros. When somebody has typed the password that a
// document shall get, these are the bytes that PDF_Base::passwordBytes() returns: otherwise other viewers
// refuse it.
struct PassWordTD {
    static constexpr std::size_t limit = 32;

    unsigned char bytes[limit + 1] = {};
    std::int32_t length = 0;

    // When the length is 0, the text ends in front of the first zero.
    std::string_view text() const {
        const char* const begin = reinterpret_cast<const char*>(bytes);
        return {begin,
                length > 0 ? std::min(static_cast<std::size_t>(length), limit) : strnlen(begin, limit)};
    }
    void assign(std::string_view text) {
        *this = {};
        length = static_cast<std::int32_t>(text.substr(0, limit).copy(reinterpret_cast<char*>(bytes), limit));
    }
};
static_assert(sizeof(PassWordTD) == 40);

// The keys that open a protected document. A key that doesn't fit the kind of protection has no effect.
struct DocumentKey {
    std::string password = {};
    CryptoHandle privateKey = 0;  // a recipient's key, which works only together with his certificate
    CryptoHandle certificate = 0;
};

struct Recipient {
    CryptoHandle certificate;
    // The recipient's rights: the bits of /P, with the four bytes in reverse order. The function
    // PDF_Base::recipientPermission() reverses them.
    std::int32_t permissions;
};

enum EncryptionMethod : std::int32_t { METHOD_RC4 = 1, METHOD_AES = 2, METHOD_NONE = 3 };

// The passwords of a source that a rewritten document keeps.
enum SourcePasswords : std::int32_t {
    KEEP_NO_PASSWORD = 0,
    KEEP_OWNER_PASSWORD = 1,
    KEEP_USER_PASSWORD = 2,
    KEEP_BOTH_PASSWORDS = 3,
};

struct EncryptOptionTD {
    PassWordTD ownerPassword;
    PassWordTD userPassword;
    std::int32_t permissions = 60;  // the bits of the granted rights, as in /P; -4 grants all
    std::int32_t keyLength = 40;    // in bits
    std::int32_t revision = 2;      // the revision of the security handler; 0 when unknown
    // 0 leaves the metadata unencrypted, so that everybody can read title and author there. In an output, 0
    // has an effect only with AES, or when the output is protected for recipients.
    std::int32_t encryptMetadata = 1;
    std::int32_t sourcePasswords = KEEP_NO_PASSWORD;
    std::int32_t method = METHOD_RC4;
    const Recipient* recipients = nullptr;  // used instead of passwords when forRecipients is 1
    std::int32_t recipientCount = 0;
    std::int32_t forRecipients = 0;
};

// The protection that an output shall get, in place of the protection of its source. A new record stands for
// no protection.
struct Protection {
    std::string userPassword = {};  // bytes, as in PassWordTD; only the first 32 of each password count
    std::string ownerPassword = {};
    DeniedRights denied = {};
    // The recipients, in place of passwords. Nobody else can open the output, so there must be at least one.
    std::optional<std::vector<Recipient>> recipients = {};
    EncryptionMethod method = METHOD_RC4;  // from PDF 1.6 on, AES is used in any case
    // The metadata contain title and author, too. They can stay unencrypted only with AES, or when the output
    // is protected for recipients.
    bool encryptsMetadata = true;

    bool isPlain() const {
        return !recipients && userPassword.empty() && ownerPassword.empty() && denied == DeniedRights();
    }
};

// Returns the value of /P that grants the rights whose bits are set in `rights`. When `revision` is below 2,
// the value grants no rights. Revision 2 of the security handler ignores some of the bits. They are set all
// the same, because a file may get a later revision than was asked for.
constexpr std::int32_t permissionWord(std::int32_t rights, std::int32_t revision) {
    constexpr std::int32_t none = -3904;
    if (revision < 2) {
        return none;
    }
    const bool isPrintable = (rights & 4) != 0;  // needed for printing in high quality
    return none + (rights & (4 | 8 | 16 | 32 | 256 | 512 | 1024 | (isPrintable ? 2048 : 0)));
}

// A protection by passwords, with the rights that are denied.
struct EncryptionTD {
    DeniedRights denied;
    PassWordTD userPassword;
    PassWordTD ownerPassword;
    std::int32_t keyLength = 0;
    bool encryptMetadata = true;
};
static_assert(sizeof(EncryptionTD) == 96);

}  // namespace PdfCommon

namespace PDF_Base {

using B_PassWordTypeOU = PdfCommon::PassWordTypeOU;
using PdfCommon::DocumentKey;
using enum PdfCommon::PassWordTypeOU;

}  // namespace PDF_Base
