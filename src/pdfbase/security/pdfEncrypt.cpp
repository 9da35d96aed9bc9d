// The algorithms live in standardHandler, publicKeyHandler and objectCipher. This class reads and writes the
// encryption dictionary and keeps what belongs to the source apart from what belongs to the output: while a
// document is saved, objects of its source are still being read.

#include "pdfbase/security/pdfEncrypt.h"

#include <algorithm>
#include <cstring>

#include "pdfbase/document/informationRecord.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/security/digests.h"
#include "pdfbase/security/publicKeyHandler.h"
#include "pdfbase/security/standardHandler.h"

namespace PDF_Base {
namespace {

std::string passwordFrom(const unsigned char* password, std::size_t length) {
    if (!password) {
        return {};
    }
    return {reinterpret_cast<const char*>(password), std::min(length, passwordLimit)};
}

// An integer, also one that exceeds 32 bits: /P is often written unsigned.
std::optional<long> integerIn(const PDFDictionary& dictionary, const char* key, bool alsoReal = false) {
    const PDFNumeric* number = numberIn(dictionary.getValueOf(key));
    if (!number || (!alsoReal && !number->isA(OBJ_INTEGER))) {
        return std::nullopt;
    }
    return number->getInt();
}

// /O and /U: 32 bytes count, and short ones are filled with zeros.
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

}  // namespace

int recipientPermission(int p) {
    return static_cast<int>(__builtin_bswap32(static_cast<unsigned>(p)));
}

PDFEncrypt::AUTHORIZATION PDFEncrypt::setOpenPwd(const unsigned char* password, unsigned length) {
    if (password) {
        const std::size_t known =
            length != 0 ? length : strnlen(reinterpret_cast<const char*>(password), passwordLimit);
        openPassword_ = passwordFrom(password, known);
    }
    return AUTHORIZATION_STORED;
}

bool PDFEncrypt::setPKIDekey(CryptoHandle privateKey, CryptoHandle certificate) {
    const bool complete = privateKey != 0 && certificate != 0;
    privateKey_ = complete ? privateKey : 0;
    certificate_ = complete ? certificate : 0;
    return true;
}

void PDFEncrypt::clearOutputRequest() {
    requested_ = 0;
    settingsChanged_ = false;
    clearRecipients();
}

bool PDFEncrypt::setUserPwd(const unsigned char* password, unsigned length) {
    userPassword_ = passwordFrom(password, length);
    requested_ |= requestUserPassword;
    return true;
}

bool PDFEncrypt::setOwnerPwd(const unsigned char* password, unsigned length) {
    ownerPassword_ = passwordFrom(password, length);
    requested_ |= requestOwnerPassword;
    return true;
}

void PDFEncrypt::setPermission(int permissions) {
    permissions_ = permissions;
    requested_ |= requestPermissions;
    settingsChanged_ = true;
}

bool PDFEncrypt::setPKIEnkey(const B_PKIProperty* recipients, int count) {
    for (int i = 0; recipients && i < count; ++i) {
        recipients_[recipients[i].permissions].push_back(recipients[i].certificate);
    }
    requested_ |= requestPermissions;
    settingsChanged_ = true;
    return true;
}

void PDFEncrypt::setRevision(int revision) {
    revision_ = revision;
    settingsChanged_ = true;
}

void PDFEncrypt::setKeyLength(int bits) {
    output_.keyLength = bits;
    settingsChanged_ = true;
}

void PDFEncrypt::setMetaDataflag(bool encrypt) {
    encryptMetadata_ = encrypt;
    settingsChanged_ = true;
}

void PDFEncrypt::setEncryptMode(B_EncryptType cipher) {
    output_.cipher = cipher;
    settingsChanged_ = true;
}

void PDFEncrypt::initParams(std::string_view firstIdentifier) {
    source_.identifier = firstIdentifier;
}

void PDFEncrypt::setDictionary(PDFDictionary* encrypt) {
    if (!encrypt) {
        return;
    }
    CryptFilters filters;
    filters.encryptObject = getReference();
    userEntry_ = passwordEntry(*encrypt, "/U");
    ownerEntry_ = passwordEntry(*encrypt, "/O");
    version_ = static_cast<int>(integerIn(*encrypt, "/V").value_or(version_));
    revision_ = static_cast<int>(integerIn(*encrypt, "/R").value_or(revision_));
    permissions_ = static_cast<int>(integerIn(*encrypt, "/P", true).value_or(permissions_));
    source_.keyLength = static_cast<int>(integerIn(*encrypt, "/Length").value_or(0));
    if (source_.keyLength <= 0) {
        source_.keyLength = defaultKeyLength(version_, revision_);
    }

    const std::string handler = nameIn(*encrypt, "/Filter");
    if (handler == "/Standard") {
        filterType_ = FILTER_STANDARD;
    } else if (handler == "/Adobe.PubSec" || handler == "/Adobe.PPKLite" || handler == "/Entrust.PPKEF") {
        filterType_ = FILTER_PUBLIC_KEY;
    } else if (!handler.empty()) {
        filterType_ = FILTER_UNSUPPORTED;
    }
    if (version_ > 4) {  // 256-bit AES, for example: no password could be tried
        filterType_ = FILTER_UNSUPPORTED;
    }

    if (version_ == 4) {
        if (source_.keyLength < 40 || source_.keyLength > 128 || source_.keyLength % 8 != 0) {
            source_.keyLength = 128;
        }
        const auto readFlag = [this](const PDFDictionary& dictionary) {
            if (const auto* flag = objectAs<PDFBoolean>(dictionary.getValueOf("/EncryptMetadata"))) {
                encryptMetadata_ = flag->getValue();
            }
        };
        if (const auto named = readNamedFilters(*encrypt)) {
            filters.strings = named->strings;
            filters.streams = named->streams;
            filters.methods = named->methods;
            if (named->streamFilter) {
                readFlag(*named->streamFilter);
                const auto* recipients =
                    objectAs<PDFObjectArray>(named->streamFilter->getValueOf("/Recipients"));
                if (recipients) {
                    for (const auto& element : recipients->elements) {
                        if (const auto* envelope = objectAs<PDFString>(element.get())) {
                            envelopes_.emplace_back(envelope->bytes());
                        }
                    }
                }
            }
        } else {
            filterType_ = FILTER_UNSUPPORTED;
        }
        readFlag(*encrypt);
    }
    filters.named = version_ == 4;
    filters.encryptMetadata = encryptMetadata_;
    source_.cipher = filters.streams;
    source_.filters = std::move(filters);
}

int PDFEncrypt::calPassWordState() {
    source_.fileKey.clear();
    if (!source_.filters) {
        return passwordState_ = PASSWORD_NONE_FITS;
    }

    const PasswordEntries entries{
        .revision = revision_,
        .keyLength = source_.keyLength % 8 == 0 ? static_cast<std::size_t>(source_.keyLength / 8) : 0,
        .owner = ownerEntry_,
        .user = userEntry_,
        .permissions = permissions_,
        .fileIdentifier = source_.identifier,
        .encryptMetadata = encryptMetadata_};
    const std::string regained = userPasswordFromOwner(entries, openPassword_);
    const auto ownersKey = keyForUserPassword(entries, regained);

    if (const auto key = keyForUserPassword(entries, "")) {
        source_.fileKey = *key;
        hasOwnerPassword_ = true;
        hasUserPassword_ = false;
        if (!ownersKey) {
            return passwordState_ = PASSWORD_WRONG_NO_USER;
        }
        userPassword_.clear();
        ownerPassword_ = openPassword_;
        return passwordState_ = PASSWORD_OWNER_NO_USER;
    }

    hasUserPassword_ = true;
    const auto usersKey = keyForUserPassword(entries, openPassword_);
    if (!usersKey && !ownersKey) {
        return passwordState_ = PASSWORD_WRONG;
    }
    source_.fileKey = usersKey ? *usersKey : *ownersKey;
    userPassword_ = usersKey ? openPassword_ : regained;
    ownerPassword_ = usersKey ? std::string() : openPassword_;
    hasOwnerPassword_ = !(usersKey && ownersKey);
    if (usersKey) {
        return passwordState_ = ownersKey ? PASSWORD_USER_AND_OWNER : PASSWORD_USER;
    }
    return passwordState_ = PASSWORD_OWNER;
}

void PDFEncrypt::calcPKIKeyState() {
    publicKeyState_ = false;
    source_.fileKey.clear();
    if (privateKey_ == 0 || envelopes_.empty()) {
        return;
    }
    const auto opened = openEnvelopes(envelopes_, certificate_, privateKey_, encryptMetadata_);
    if (!opened) {
        return;
    }
    permissions_ = opened->permissions;
    source_.fileKey = opened->fileKey.substr(0, static_cast<std::size_t>(source_.keyLength / 8));
    publicKeyState_ = true;
}

B_EncryptType PDFEncrypt::sourceMethod(const IndirectObj& object, const PDFDictionary* stream) const {
    return source_.filters ? source_.filters->methodFor(object, stream) : ENCRYPT_NONE;
}

std::optional<std::string> PDFEncrypt::decrypt(const IndirectObj& object, std::string_view bytes,
                                               const PDFDictionary* stream) const {
    const B_EncryptType method = sourceMethod(object, stream);
    return decryptContent(method, objectKey(source_.fileKey, object.number, object.generation, method),
                          bytes);
}

void PDFEncrypt::keepSourceSecurity() {
    const Side asked = std::move(output_);
    output_ = source_;
    // With settings of its own the output only borrows the source's security until doEncryption.
    if (settingsChanged_ || !source_.filters) {
        output_.cipher = asked.cipher;
        output_.keyLength = asked.keyLength;
    }
}

void PDFEncrypt::calcFileID(std::string& id, std::string& date) {
    PDFInfoObj::getCurrentDate(date);
    const auto digest = md5({date});
    id.assign(digest.data(), digest.size());
}

void PDFEncrypt::calcFileID(std::string_view storedIdentifier, PDFDictionary& information) {
    output_.identifier = storedIdentifier;
    if (!storedIdentifier.empty()) {
        return;
    }

    std::string date;
    PDFInfoObj::getCurrentDate(date);
    std::string texts;
    for (const char* key : {"/Author", "/Creator", "/Keywords", "/Subject", "/Title"}) {
        if (const auto* value = objectAs<PDFString>(information.getValueOf(key))) {
            const std::string_view text = value->bytes().substr(0, value->bytes().find('\0'));
            if (texts.size() + text.size() + date.size() < 256) {
                texts += text;
            }
        }
    }
    const auto digest = md5({date, texts});
    output_.identifier.assign(digest.data(), digest.size());
    if (!information.getValueOf("/CreationDate")) {
        information.setValue("/CreationDate", date.c_str(), false);
    }
    information.setValue("/ModDate", date.c_str(), false);
}

void PDFEncrypt::doEncryption(PDFDictionary& encrypt) {
    if (output_.cipher != ENCRYPT_AES) {
        output_.cipher = ENCRYPT_RC4;
    }
    if (filterType_ == FILTER_PUBLIC_KEY) {
        doPKIEncryption(encrypt);
    } else {
        doStandardEncryption(encrypt);
    }
    encrypt.setValue("/R", revision_);
    encrypt.setValue("/V", version_);
}

void PDFEncrypt::setOutputFilters(const char* filterName) {
    output_.filters = CryptFilters{.encryptObject = getReference(),
                                   .named = version_ == 4,
                                   .encryptMetadata = encryptMetadata_,
                                   .strings = output_.cipher,
                                   .streams = output_.cipher,
                                   .methods = {{filterName, output_.cipher}}};
}

void PDFEncrypt::doStandardEncryption(PDFDictionary& encrypt) {
    encrypt.setValue("/Filter", "/Standard", true);
    encrypt.setValue("/P", permissions_);

    if (output_.cipher == ENCRYPT_AES) {
        revision_ = 4;
    }
    if (revision_ < 2 || revision_ > 4) {
        revision_ = 3;
    }
    version_ = revision_ == 4 ? 4 : revision_ - 1;
    output_.keyLength = revision_ == 2 ? 40 : 128;
    if (version_ == 4) {
        const auto filter = makeObject<PDFDictionary>();
        filter->setValue("/Length", 16);
        filter->setValue("/AuthEvent", "/DocOpen", true);
        filter->setValue("/CFM", output_.cipher == ENCRYPT_AES ? "/AESV2" : "/V2", true);
        const auto filters = makeObject<PDFDictionary>();
        filters->put("/StdCF", filter.get());
        encrypt.put("/CF", filters.get());
        encrypt.setValue("/StrF", "/StdCF", true);
        encrypt.setValue("/StmF", "/StdCF", true);
    } else {
        encryptMetadata_ = true;
    }

    if ((requested_ & requestUserPassword) == 0) {
        userPassword_.clear();
    }
    PasswordEntries entries{.revision = revision_,
                            .keyLength = static_cast<std::size_t>(output_.keyLength / 8),
                            .permissions = permissions_,
                            .fileIdentifier = output_.identifier,
                            .encryptMetadata = encryptMetadata_};
    const bool ownOwner = (requested_ & requestOwnerPassword) != 0;
    entries.owner = ownerEntry(entries, ownOwner ? ownerPassword_ : userPassword_, userPassword_);
    output_.fileKey = fileKey(entries, userPassword_);
    putPasswordEntry(encrypt, "/O", entries.owner);
    putPasswordEntry(encrypt, "/U", userEntry(entries, output_.fileKey));
    encrypt.setValue("/Length", output_.keyLength);
    encrypt.setValue("/EncryptMetadata", encryptMetadata_);
    setOutputFilters("/StdCF");
}

void PDFEncrypt::doPKIEncryption(PDFDictionary& encrypt) {
    // First, as it throws when there is nobody who could open the output.
    const SealedEnvelopes sealed = sealEnvelopes(recipients_, encryptMetadata_);

    revision_ = std::max(revision_, 4);
    version_ = 4;
    output_.keyLength = 128;
    output_.fileKey = sealed.fileKey.substr(0, 16);

    const auto envelopes = makeObject<PDFObjectArray>();
    for (const std::string& envelope : sealed.envelopes) {
        const auto text = makeObject<PDFString>(std::string_view(envelope));
        text->setWirteNotToBigEndian(true);
        appendTo(*envelopes, text.get());
    }
    const auto filter = makeObject<PDFDictionary>();
    if (!encryptMetadata_) {
        filter->setValue("/EncryptMetadata", false);
    }
    filter->put("/Recipients", envelopes.get());
    // Without a length other readers take 40 bits for granted.
    filter->setValue("/Length", output_.keyLength);
    filter->setValue("/CFM", output_.cipher == ENCRYPT_AES ? "/AESV2" : "/V2", true);
    const auto filters = makeObject<PDFDictionary>();
    filters->put("/DefaultCryptFilter", filter.get());

    encrypt.setValue("/Filter", "/Adobe.PubSec", true);
    encrypt.setValue("/SubFilter", "/adbe.pkcs7.s5", true);
    encrypt.setValue("/Length", output_.keyLength);
    encrypt.put("/CF", filters.get());
    encrypt.setValue("/StrF", "/DefaultCryptFilter", true);
    encrypt.setValue("/StmF", "/DefaultCryptFilter", true);
    setOutputFilters("/DefaultCryptFilter");
}

void PDFEncrypt::setOutputObject(const IndirectObj& reference) {
    if (output_.filters) {
        output_.filters->encryptObject = reference;
    }
}

const std::string& PDFEncrypt::fileIdentifier() const {
    return output_.identifier;
}

B_EncryptType PDFEncrypt::outputMethod(const IndirectObj& object, const PDFDictionary* stream) const {
    return output_.filters && !wantsPlainOutput() ? output_.filters->methodFor(object, stream) : ENCRYPT_NONE;
}

std::string PDFEncrypt::encrypt(const IndirectObj& object, std::string_view bytes,
                                const PDFDictionary* stream) const {
    const B_EncryptType method = outputMethod(object, stream);
    return encryptContent(method, objectKey(output_.fileKey, object.number, object.generation, method),
                          bytes);
}

}  // namespace PDF_Base
