#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/security/cryptFilters.h"
#include "pdfcommon/protection.h"

namespace PDF_Base {

class PDFDictionary;

enum B_ENCRYPT_FILTER_TYPE {
    FILTER_STANDARD = 0,     // passwords
    FILTER_PUBLIC_KEY = 1,   // certificates
    FILTER_UNSUPPORTED = 2,  // another handler, or an unknown cipher
};

// How the strings and streams of one file are encrypted.
struct PDFCORE_EXPORT ContentSecurity {
    std::string fileKey = {};
    std::string identifier = {};               // the first element of /ID; `fileKey` may depend on it
    std::optional<CryptFilters> filters = {};  // empty when nothing is encrypted

    // Returns the method for the strings of an object. When `stream` is given, returns the method for the
    // data of the object's stream; `stream` is the dictionary of this stream.
    B_EncryptType methodFor(const IndirectObj& object, const PDFDictionary* stream = nullptr) const;
};

// The security of a file that was read, and all that is known of its protection.
struct PDFCORE_EXPORT SourceSecurity : ContentSecurity {
    B_ENCRYPT_FILTER_TYPE handler = FILTER_STANDARD;
    int revision = 0;
    int permissions = -1;  // /P, or the permissions in the recipient's envelope
    int keyLength = 0;     // in bits
    B_EncryptType cipher = ENCRYPT_RC4;
    bool encryptsMetadata = true;

    B_PassWordTypeOU passwordState = PASSWORD_NOT_TESTED;
    bool hasUserPassword = false;
    bool hasOwnerPassword = false;
    std::string userPassword = {};  // known also when only the owner's password was given
    std::string ownerPassword = {};
    bool hasMatchingKey = false;  // the given key is that of a recipient

    // Returns the decrypted bytes. No value when `bytes` can't be encrypted data of this document.
    std::optional<std::string> decrypt(const IndirectObj& object, std::string_view bytes,
                                       const PDFDictionary* stream = nullptr) const;
};

// Reads an /Encrypt dictionary, whose strings must be as stored in the file. `object` is the object number of
// this dictionary, or 0 0 when it has none.
PDFCORE_EXPORT SourceSecurity readSecurity(const PDFDictionary& encrypt, const IndirectObj& object,
                                           std::string_view identifier, const DocumentKey& key);

// The security of a file that is to be written. The file gets the security of its source, a new security, or
// no encryption.
struct PDFCORE_EXPORT OutputSecurity : ContentSecurity {
    // Returns the bytes as they are to be written. For the data of a stream, `stream` is the stream's
    // dictionary as it will be written. For a string, `stream` is null.
    std::string encrypt(const IndirectObj& object, std::string_view bytes,
                        const PDFDictionary* stream = nullptr) const;
};

// Fills the empty dictionary `encrypt`, which will be written as `object`. AES and recipients always get
// revision 4. Passwords with RC4 get `revision` when it is 2 or 4, and otherwise revision 3. Throws a Failure
// when the list of recipients is empty, or when encrypting for a recipient fails.
PDFCORE_EXPORT OutputSecurity makeSecurity(const PdfCommon::Protection& protection, int revision,
                                           std::string_view identifier, const IndirectObj& object,
                                           PDFDictionary& encrypt);

}  // namespace PDF_Base
