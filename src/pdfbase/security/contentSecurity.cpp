// Reads /Encrypt dictionaries and makes new ones. The algorithms live in standardHandler, publicKeyHandler
// and objectCipher.

#include "pdfbase/security/contentSecurity.h"

#include <algorithm>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/security/passwordBytes.h"
#include "pdfbase/security/publicKeyHandler.h"
#include "pdfbase/security/standardHandler.h"
#include "platform/passwordText.h"
#include "platform/textEncoding.h"

namespace PDF_Base {
namespace {

// Returns the integer under this key; no value when there is none. With `alsoReal`, a real number counts,
// too, without its fraction. The result is a long, because /P is often written as an unsigned number, which
// may be too large for an int.
std::optional<long> integerIn(const PDFDictionary& dictionary, const char* key, bool alsoReal = false) {
    const PDFNumeric* number = numberIn(dictionary.getValueOf(key));
    if (!number || (!alsoReal && !number->isA(OBJ_INTEGER))) {
        return std::nullopt;
    }
    return number->getInt();
}

// The value of /O or /U. Its first 32 bytes count, and a shorter value is filled up with zeros.
std::string passwordEntry(const PDFDictionary& dictionary, const char* key) {
    auto* value = objectAs<PDFString>(dictionary.getValueOf(key));
    std::string bytes;
    if (value) {
        value->setWirteNotToBigEndian(true);
        bytes = value->bytes();
    }
    bytes.resize(passwordLimit);
    return bytes;
}

void putPasswordEntry(PDFDictionary& dictionary, const char* key, const std::string& bytes) {
    const auto value = makeObject<PDFString>(std::string_view(bytes));
    value->setWirteNotToBigEndian(true);
    dictionary.put(key, value.get());
}

int defaultKeyLength(int version, int revision) {
    if (version == 1) {
        return 40;
    }
    if (version == 3) {
        return 128;
    }
    if (revision == 2) {
        return 40;
    }
    return revision >= 3 ? 128 : 0;
}

void testBytes(SourceSecurity& security, const PasswordEntries& entries, const std::string& password) {
    const auto regained = userPasswordFromOwner(entries, password);

    if (const auto key = keyForUserPassword(entries, "")) {
        security.fileKey = *key;
        security.hasOwnerPassword = true;
        security.ownerPassword = regained ? password : std::string();
        security.passwordState = regained ? PASSWORD_OWNER_NO_USER : PASSWORD_WRONG_NO_USER;
        return;
    }

    security.hasUserPassword = true;
    const auto usersKey = keyForUserPassword(entries, password);
    if (!usersKey && !regained) {
        security.passwordState = PASSWORD_WRONG;
        return;
    }
    security.fileKey = usersKey ? *usersKey : fileKey(entries, *regained);
    security.userPassword = usersKey ? password : *regained;
    security.ownerPassword = usersKey ? std::string() : password;
    security.hasOwnerPassword = !(usersKey && regained);
    security.passwordState = !usersKey ? PASSWORD_OWNER : regained ? PASSWORD_USER_AND_OWNER : PASSWORD_USER;
}

bool isWrong(const SourceSecurity& security) {
    return security.passwordState == PASSWORD_WRONG || security.passwordState == PASSWORD_WRONG_NO_USER;
}

// Tries the password in PDFDocEncoding first, then its bytes unchanged: some programs protect documents with
// the unchanged bytes, and some callers have a password that isn't text. When neither fits, the password may
// be too long, for one of two reasons:
// - The caller passed a whole buffer, in which a zero ends the password.
// - The caller's encoding lacks some letters of the password. Then `password` has three parts: the password
//   with substitutes for these letters, `passwordMark`, and the whole password in UTF-8. Some documents are
//   protected with the first part.
// So the part in front of the first zero or `passwordMark` is tried, too.
void testGivenBytes(SourceSecurity& security, const PasswordEntries& entries, const std::string& password) {
    testBytes(security, entries, passwordBytes(password));
    if (isWrong(security)) {
        testBytes(security, entries, password.substr(0, passwordLimit));
    }
    const std::size_t end = std::min(password.find('\0'), password.find(quillmark::passwordMark));
    if (isWrong(security) && end != std::string::npos) {
        testGivenBytes(security, entries, password.substr(0, end));
    }
}

// When PDFDocEncoding lacks a letter of the password, programs protect a document with the bytes that the
// password has in their own encoding. This may be another one than that of the caller. So the password is
// also tried in the usual encodings, but only where they have all of its letters.
void testPassword(SourceSecurity& security, const PasswordEntries& entries, const std::string& password) {
    testGivenBytes(security, entries, password);
    const auto letters = quillmark::lettersOfPassword(password.c_str());  // up to the first zero
    // The last two are Shift_JIS. They differ in the wave dash, the yen sign and a few other signs.
    for (const char* const encoding : {"UTF-8", "WINDOWS31J", "ibm-943_P130-1999"}) {
        if (!letters || !isWrong(security)) {
            return;
        }
        const auto bytes =
            quillmark::encodeText(letters->substr(0, passwordLimit), encoding, quillmark::Unmappable::refuse);
        if (bytes && *bytes != password) {
            testBytes(security, entries, bytes->substr(0, passwordLimit));
        }
    }
}

void testKey(SourceSecurity& security, const std::vector<std::string>& envelopes, const DocumentKey& key) {
    if (key.privateKey == 0 || key.certificate == 0 || envelopes.empty()) {
        return;
    }
    if (const auto opened =
            openEnvelopes(envelopes, key.certificate, key.privateKey, security.encryptsMetadata)) {
        security.permissions = opened->permissions;
        security.fileKey = opened->fileKey.substr(0, static_cast<std::size_t>(security.keyLength / 8));
        security.hasMatchingKey = true;
    }
}

// Puts the only crypt filter into the dictionary.
void putFilter(PDFDictionary& encrypt, const char* name, PDFDictionary& filter, bool usesAes) {
    filter.setValue("/CFM", usesAes ? "/AESV2" : "/V2", true);
    const auto filters = makeObject<PDFDictionary>();
    filters->put(name, &filter);
    encrypt.put("/CF", filters.get());
    encrypt.setValue("/StrF", name, true);
    encrypt.setValue("/StmF", name, true);
}

}  // namespace

B_EncryptType ContentSecurity::methodFor(const IndirectObj& object, const PDFDictionary* stream) const {
    return filters ? filters->methodFor(object, stream) : ENCRYPT_NONE;
}

std::optional<std::string> SourceSecurity::decrypt(const IndirectObj& object, std::string_view bytes,
                                                   const PDFDictionary* stream) const {
    const B_EncryptType method = methodFor(object, stream);
    return decryptContent(method, objectKey(fileKey, object.number, object.generation, method), bytes);
}

std::string OutputSecurity::encrypt(const IndirectObj& object, std::string_view bytes,
                                    const PDFDictionary* stream) const {
    const B_EncryptType method = methodFor(object, stream);
    return encryptContent(method, objectKey(fileKey, object.number, object.generation, method), bytes);
}

SourceSecurity readSecurity(const PDFDictionary& encrypt, const IndirectObj& object,
                            std::string_view identifier, const DocumentKey& key) {
    SourceSecurity security;
    security.identifier = identifier;
    const auto version = static_cast<int>(integerIn(encrypt, "/V").value_or(0));
    security.revision = static_cast<int>(integerIn(encrypt, "/R").value_or(0));
    security.permissions = static_cast<int>(integerIn(encrypt, "/P", true).value_or(-1));
    security.keyLength = static_cast<int>(integerIn(encrypt, "/Length").value_or(0));
    if (security.keyLength <= 0) {
        security.keyLength = defaultKeyLength(version, security.revision);
    }

    const std::string handler = nameIn(encrypt, "/Filter");
    if (handler == "/Adobe.PubSec" || handler == "/Adobe.PPKLite" || handler == "/Entrust.PPKEF") {
        security.handler = FILTER_PUBLIC_KEY;
    } else if (!handler.empty() && handler != "/Standard") {
        security.handler = FILTER_UNSUPPORTED;
    }
    if (version > 4) {  // for example 256-bit AES, which we can't decrypt
        security.handler = FILTER_UNSUPPORTED;
    }

    CryptFilters filters;
    filters.encryptObject = object;
    std::vector<std::string> envelopes;  // the source's /Recipients
    if (version == 4) {
        if (security.keyLength < 40 || security.keyLength > 128 || security.keyLength % 8 != 0) {
            security.keyLength = 128;
        }
        const auto readFlag = [&security](const PDFDictionary& dictionary) {
            if (const auto* flag = objectAs<PDFBoolean>(dictionary.getValueOf("/EncryptMetadata"))) {
                security.encryptsMetadata = flag->getValue();
            }
        };
        if (const auto named = readNamedFilters(encrypt)) {
            filters.strings = named->strings;
            filters.streams = named->streams;
            filters.methods = named->methods;
            filters.attachmentFilter = named->attachmentFilter;
            const PDFDictionary* const filter = named->streamFilter;
            const auto* const recipients =
                filter ? objectAs<PDFObjectArray>(filter->getValueOf("/Recipients")) : nullptr;
            if (filter) {
                readFlag(*filter);
            }
            if (recipients) {
                for (const auto& element : recipients->elements) {
                    if (const auto* envelope = objectAs<PDFString>(element.get())) {
                        envelopes.emplace_back(envelope->bytes());
                    }
                }
            }
        } else {
            security.handler = FILTER_UNSUPPORTED;
        }
        readFlag(encrypt);
    }
    filters.named = version == 4;
    filters.encryptMetadata = security.encryptsMetadata;
    security.cipher = filters.streams;
    security.filters = std::move(filters);

    if (security.handler == FILTER_STANDARD) {
        testPassword(
            security,
            {.revision = security.revision,
             .keyLength = security.keyLength % 8 == 0 ? static_cast<std::size_t>(security.keyLength / 8) : 0,
             .owner = passwordEntry(encrypt, "/O"),
             .user = passwordEntry(encrypt, "/U"),
             .permissions = security.permissions,
             .fileIdentifier = security.identifier,
             .encryptMetadata = security.encryptsMetadata},
            key.password);
    } else if (security.handler == FILTER_PUBLIC_KEY) {
        testKey(security, envelopes, key);
    }
    return security;
}

OutputSecurity makeSecurity(const PdfCommon::Protection& protection, int revision,
                            std::string_view identifier, const IndirectObj& object, PDFDictionary& encrypt) {
    const bool usesAes = protection.method == PdfCommon::METHOD_AES;
    const bool isForRecipients = protection.recipients.has_value();
    revision = usesAes || isForRecipients ? 4 : revision == 2 || revision == 4 ? revision : 3;
    const int version = revision == 4 ? 4 : revision - 1;
    const int keyLength = revision == 2 ? 40 : 128;
    const bool encryptsMetadata = version < 4 || protection.encryptsMetadata;
    const char* const filterName = isForRecipients ? "/DefaultCryptFilter" : "/StdCF";

    OutputSecurity security;
    security.identifier = identifier;
    const auto filter = makeObject<PDFDictionary>();
    // Other programs want this length in bits for recipients, and in bytes for passwords.
    filter->setValue("/Length", isForRecipients ? keyLength : keyLength / 8);
    if (isForRecipients) {
        std::map<int, std::vector<CryptoHandle>> recipients;  // by permissions
        for (const PdfCommon::Recipient& recipient : *protection.recipients) {
            recipients[recipient.permissions].push_back(recipient.certificate);
        }
        // The envelopes are sealed before `encrypt` is changed, because sealing may throw.
        const SealedEnvelopes sealed = sealEnvelopes(recipients, encryptsMetadata);
        security.fileKey = sealed.fileKey.substr(0, static_cast<std::size_t>(keyLength / 8));
        const auto envelopes = makeObject<PDFObjectArray>();
        for (const std::string& envelope : sealed.envelopes) {
            const auto text = makeObject<PDFString>(std::string_view(envelope));
            text->setWirteNotToBigEndian(true);
            appendTo(*envelopes, text.get());
        }
        if (!encryptsMetadata) {
            filter->setValue("/EncryptMetadata", false);
        }
        filter->put("/Recipients", envelopes.get());
        encrypt.setValue("/Filter", "/Adobe.PubSec", true);
        encrypt.setValue("/SubFilter", "/adbe.pkcs7.s5", true);
    } else {
        PasswordEntries entries{.revision = revision,
                                .keyLength = static_cast<std::size_t>(keyLength / 8),
                                .permissions = PdfCommon::permissionWord(protection.denied),
                                .fileIdentifier = security.identifier,
                                .encryptMetadata = encryptsMetadata};
        const std::string user = protection.userPassword.substr(0, passwordLimit);
        // An empty owner password would open the document to everybody, so the user password takes its
        // place.
        const std::string owner = protection.ownerPassword.substr(0, passwordLimit);
        entries.owner = ownerEntry(entries, owner.empty() ? user : owner, user);
        security.fileKey = fileKey(entries, user);
        putPasswordEntry(encrypt, "/O", entries.owner);
        putPasswordEntry(encrypt, "/U", userEntry(entries, security.fileKey));
        encrypt.setValue("/Filter", "/Standard", true);
        encrypt.setValue("/P", entries.permissions);
        encrypt.setValue("/EncryptMetadata", encryptsMetadata);
        filter->setValue("/AuthEvent", "/DocOpen", true);
    }
    if (version == 4) {
        putFilter(encrypt, filterName, *filter, usesAes);
    }
    encrypt.setValue("/Length", keyLength);
    encrypt.setValue("/R", revision);
    encrypt.setValue("/V", version);

    const B_EncryptType cipher = usesAes ? ENCRYPT_AES : ENCRYPT_RC4;
    security.filters = CryptFilters{.encryptObject = object,
                                    .named = version == 4,
                                    .encryptMetadata = encryptsMetadata,
                                    .strings = cipher,
                                    .streams = cipher,
                                    .methods = {{filterName, cipher}}};
    return security;
}

}  // namespace PDF_Base
