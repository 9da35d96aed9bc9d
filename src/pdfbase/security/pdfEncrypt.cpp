/*
 * Keeps the security that a document was read with next to the security wanted for its output. On
 * reading, the password or key is stored first, and setDictionary() then tries it and copies the
 * source's settings as defaults for the output. Setters record what callers ask for in request
 * bits and a flag for changed settings, and request() turns these into a protection. On writing,
 * keepSourceSecurity() starts from the source, and doEncryption() replaces that with newly made
 * security. A request for plain output overrides both when contents are encrypted.
 */
#include "pdfbase/security/pdfEncrypt.h"

#include <openssl/x509.h>

#include <algorithm>
#include <cstring>
#include <span>

#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/security/digests.h"
#include "pdfbase/security/standardHandler.h"
#include "pdfcommon/date.h"
#include "platform/randomBytes.h"

namespace PDF_Base {
namespace {

// A null password counts as empty. Zeros within the given length are kept.
std::string passwordFrom(const unsigned char* password, std::size_t length) {
    if (!password) {
        return {};
    }
    return {reinterpret_cast<const char*>(password), std::min(length, passwordLimit)};
}

}  // namespace

// Swapping twice gives the first value back, so this converts in both directions: -4, which is
// 0xFFFFFFFC, becomes 0xFCFFFFFF.
int recipientPermission(int p) {
    return static_cast<int>(__builtin_bswap32(static_cast<unsigned>(p)));
}

// --- the source

PDFEncrypt::AUTHORIZATION PDFEncrypt::setOpenPwd(const unsigned char* password, unsigned length) {
    if (password) {
        // The search for the final zero stops at the limit, so a password that fills all of it
        // needs no zero at its end.
        const std::size_t known =
            length != 0 ? length : strnlen(reinterpret_cast<const char*>(password), passwordLimit);
        key_.password = passwordFrom(password, known);
    }
    return AUTHORIZATION_STORED;
}

void PDFEncrypt::setKey(const DocumentKey& key) {
    auto* const privateKey = reinterpret_cast<EVP_PKEY*>(key.privateKey);
    auto* const certificate = reinterpret_cast<X509*>(key.certificate);
    // The new references are taken before the old holders let go. Setting the same key again
    // therefore can't free it in between. Either handle may be null.
    if (privateKey) {
        EVP_PKEY_up_ref(privateKey);
    }
    if (certificate) {
        X509_up_ref(certificate);
    }
    heldKey_ = std::shared_ptr<EVP_PKEY>(privateKey, EVP_PKEY_free);
    heldCertificate_ = std::shared_ptr<X509>(certificate, X509_free);
    key_ = key;
}

bool PDFEncrypt::setPKIDekey(CryptoHandle privateKey, CryptoHandle certificate) {
    // Starts from the stored key so that the password survives.
    DocumentKey key = key_;
    key.privateKey = privateKey;
    key.certificate = certificate;
    setKey(key);
    return true;
}

int PDFEncrypt::getOpenPwdLength() const {
    // setKey() can store a longer password, hence the limit here.
    return static_cast<int>(std::min(key_.password.size(), passwordLimit));
}

void PDFEncrypt::initParams(std::string_view firstIdentifier) {
    identifier_ = firstIdentifier;
}

void PDFEncrypt::setDictionary(PDFDictionary* encrypt) {
    if (!encrypt) {
        return;
    }
    // The object number, the identifier and the password or key must be set by now, because they
    // are used in this call and not again later. The values copied below overwrite settings and
    // passwords that a caller has set before. The cipher and the key length are left to
    // keepSourceSecurity().
    source_ = readSecurity(*encrypt, getReference(), identifier_, key_);
    filterType_ = source_.handler;
    revision_ = source_.revision;
    permissions_ = source_.permissions;
    encryptMetadata_ = source_.encryptsMetadata;
    userPassword_ = source_.userPassword;
    ownerPassword_ = source_.ownerPassword;
}

// Nothing is left to do here: setDictionary() has already tried the password and the key.
void PDFEncrypt::calcPKIKeyState() {}
int PDFEncrypt::calPassWordState() {
    // Without filters there is no security that was read, so no password can fit.
    return source_.filters ? source_.passwordState : PASSWORD_NONE_FITS;
}

B_EncryptType PDFEncrypt::sourceMethod(const IndirectObj& object, const PDFDictionary* stream) const {
    return source_.methodFor(object, stream);
}

std::optional<std::string> PDFEncrypt::decrypt(const IndirectObj& object, std::string_view bytes,
                                               const PDFDictionary* stream) const {
    return source_.decrypt(object, bytes, stream);
}

// --- the output

void PDFEncrypt::clearOutputRequest() {
    // The passwords stay stored, but without their bits request() ignores them.
    requested_ = 0;
    settingsChanged_ = false;
    clearRecipients();
}

bool PDFEncrypt::setUserPwd(const unsigned char* password, unsigned length) {
    // Unlike in setOpenPwd(), a length of 0 means an empty password here. Setting a password
    // doesn't mark the settings as changed, so the output can still use the source's cipher.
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
    // A null pointer or a negative count adds nothing, but the call still asks for a new
    // protection.
    recipients_.insert(recipients_.end(), recipients, recipients + (recipients ? std::max(count, 0) : 0));
    requested_ |= requestPermissions;
    settingsChanged_ = true;
    return true;
}

void PDFEncrypt::setRevision(int revision) {
    // This and the next three setters ask for no protection by themselves: they only change how a
    // requested one is made.
    revision_ = revision;
    settingsChanged_ = true;
}

void PDFEncrypt::setKeyLength(int bits) {
    keyLength_ = bits;
    settingsChanged_ = true;
}

void PDFEncrypt::setMetaDataflag(bool encrypt) {
    encryptMetadata_ = encrypt;
    settingsChanged_ = true;
}

void PDFEncrypt::setEncryptMode(B_EncryptType cipher) {
    cipher_ = cipher;
    settingsChanged_ = true;
}

std::optional<PdfCommon::Protection> PDFEncrypt::request() const {
    if (requested_ == 0) {
        return std::nullopt;
    }
    PdfCommon::Protection protection;
    // Plain output wins over all other requests, and gets a protection with its default values.
    if (wantsPlainOutput()) {
        return protection;
    }
    // When a caller has changed a setting, the output doesn't take its cipher from the source.
    const B_EncryptType cipher = settingsChanged_ || !source_.filters ? cipher_ : source_.cipher;
    protection.method = cipher == ENCRYPT_AES ? PdfCommon::METHOD_AES : PdfCommon::METHOD_RC4;
    protection.encryptsMetadata = encryptMetadata_;
    const bool hasPassword = (requested_ & (requestUserPassword | requestOwnerPassword)) != 0;
    // With the public key filter the recipients are used even if there are none or passwords are
    // set. With another filter they are used only if no password was asked for.
    if (filterType_ == FILTER_PUBLIC_KEY || (!recipients_.empty() && !hasPassword)) {
        protection.recipients = recipients_;
        return protection;
    }
    // The stored password may be one found in the source, so it counts only if a caller has set
    // it.
    protection.userPassword = (requested_ & requestUserPassword) != 0 ? userPassword_ : std::string();
    protection.ownerPassword = (requested_ & requestOwnerPassword) != 0 ? ownerPassword_ : std::string();
    protection.denied = PdfCommon::deniedRights(permissions_);
    return protection;
}

void PDFEncrypt::keepSourceSecurity() {
    // Assigns only the ContentSecurity part; members that belong to OutputSecurity alone keep
    // their values.
    static_cast<ContentSecurity&>(output_) = source_;
    // Once a caller has changed any setting, the cipher and the key length stay as they are, even
    // if the change was to another setting.
    if (!settingsChanged_ && source_.filters) {
        cipher_ = source_.cipher;
        keyLength_ = source_.keyLength;
    }
}

std::string PDFEncrypt::newIdentifier(std::string_view date, std::string_view texts) {
    // The random part is made once and then reused, so later identifiers of this object differ
    // only through the date and the texts.
    if (randomPart_.empty()) {
        randomPart_.resize(16);
        if (!quillmark::randomBytes(std::as_writable_bytes(std::span(randomPart_)))) {
            throw Failure(Failure::SECURITY, "No random bytes for the identifier of a document");
        }
    }
    const auto digest = md5({date, texts, randomPart_});
    return {digest.data(), digest.size()};
}

void PDFEncrypt::calcFileID(std::string& id, std::string& date) {
    date = PdfCommon::currentDateText();
    // Hands the identifier to the caller without storing it for the output.
    id = newIdentifier(date, {});
}

void PDFEncrypt::calcFileID(std::string_view storedIdentifier, PDFDictionary& information) {
    output_.identifier = storedIdentifier;
    // With a stored identifier, the information dictionary stays untouched.
    if (!storedIdentifier.empty()) {
        return;
    }

    const std::string date = PdfCommon::currentDateText();
    std::string texts;
    for (const char* key : {"/Author", "/Creator", "/Keywords", "/Subject", "/Title"}) {
        if (const auto* value = objectAs<PDFString>(information.getValueOf(key))) {
            const std::string_view text = value->bytes().substr(0, value->bytes().find('\0'));
            // A text that would bring the sum to 256 bytes or more is left out whole, but a
            // shorter one after it can still be added. With 20 bytes of date and 100 of texts, 135
            // more fit and 136 don't.
            if (texts.size() + text.size() + date.size() < 256) {
                texts += text;
            }
        }
    }
    output_.identifier = newIdentifier(date, texts);
    if (!information.getValueOf("/CreationDate")) {
        information.setValue("/CreationDate", date.c_str(), false);
    }
    information.setValue("/ModDate", date.c_str(), false);
}

void PDFEncrypt::doEncryption(PDFDictionary& encrypt) {
    PdfCommon::Protection protection =
        request().value_or(PdfCommon::Protection{.encryptsMetadata = encryptMetadata_});
    // Overrides the cipher that request() chose, so cipher_ must be final by now, either from
    // keepSourceSecurity() or from setEncryptMode().
    protection.method = cipher_ == ENCRYPT_AES ? PdfCommon::METHOD_AES : PdfCommon::METHOD_RC4;
    // The identifier is passed as a copy because the result replaces the object that holds it.
    output_ = makeSecurity(protection, revision_, std::string(output_.identifier), getReference(), encrypt);
    // Reads the revision and the key length back from the finished dictionary, so that the getters
    // report what it contains. Both entries must be numbers.
    const auto number = [&encrypt](const char* key) {
        return static_cast<int>(numberIn(encrypt.getValueOf(key))->getInt());
    };
    revision_ = number("/R");
    keyLength_ = number("/Length");
}

void PDFEncrypt::setOutputObject(const IndirectObj& reference) {
    // Without filters nothing is encrypted by number, and the call has no effect.
    if (output_.filters) {
        output_.filters->encryptObject = reference;
    }
}

const std::string& PDFEncrypt::fileIdentifier() const {
    return output_.identifier;
}

B_EncryptType PDFEncrypt::outputMethod(const IndirectObj& object, const PDFDictionary* stream) const {
    // The plain request is checked first because output_ may still hold the source's security.
    // encrypt() makes the same check, so the method reported here matches what it does.
    return wantsPlainOutput() ? ENCRYPT_NONE : output_.methodFor(object, stream);
}

std::string PDFEncrypt::encrypt(const IndirectObj& object, std::string_view bytes,
                                const PDFDictionary* stream) const {
    return wantsPlainOutput() ? std::string(bytes) : output_.encrypt(object, bytes, stream);
}

}  // namespace PDF_Base
