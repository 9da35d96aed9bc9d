/*
 * Encrypts a message for the holders of several certificates as a PKCS #7 envelope, converts the
 * envelope to and from DER, and opens it with a private key. All steps share one object in the
 * state: encrypt() or readDer() creates it, and writeDer(), isFor() and decrypt() work on it.
 * Recipients and cipher must be set before encrypt(), and the key pair before decrypt(). The
 * functions for files wrap those for streams and add their own error texts.
 */
#include "pdfbase/security/encryptionEnvelope.h"

#include <fstream>
#include <string_view>
#include <vector>

#include "pdfbase/security/writtenFile.h"
#include "platform/cryptoErrors.h"
#include "platform/cryptoObjects.h"
#include "platform/cryptoStartup.h"

namespace PDF_Base {
namespace {

// Returns null for an unknown name; setCipher() then keeps the cipher it has.
const EVP_CIPHER* cipherNamed(std::string_view name) {
    if (name == "des3") {
        return EVP_des_ede3_cbc();
    }
    if (name == "des") {
        return EVP_des_cbc();
    }
    if (name == "rc2-40") {
        return EVP_rc2_40_cbc();
    }
    if (name == "rc2-64") {
        return EVP_rc2_64_cbc();
    }
    if (name == "rc2-128") {
        return EVP_rc2_cbc();
    }
    return nullptr;
}

struct FreeStack {
    void operator()(STACK_OF(X509) * stack) const { sk_X509_free(stack); }  // doesn't free the certificates
};

}  // namespace

struct PDFEncryptionEnvelope::State {
    // The certificates and the private key in this struct are borrowed: nothing here frees them or
    // takes a reference, so the caller must keep them alive until their last use.
    std::vector<X509*> recipients;
    const EVP_CIPHER* cipher = EVP_des_ede3_cbc();
    quillmark::Pkcs7Owner object;
    X509* certificate = nullptr;
    EVP_PKEY* privateKey = nullptr;
    // Set by fail() and not cleared on success, so a text alone is no sign that the last call
    // failed.
    std::string error;
};

PDFEncryptionEnvelope::PDFEncryptionEnvelope() : state_(std::make_unique<State>()) {
    quillmark::startCrypto();
}

PDFEncryptionEnvelope::~PDFEncryptionEnvelope() = default;

int PDFEncryptionEnvelope::fail(const char* text) {
    state_->error = text;
    return 0;
}

void PDFEncryptionEnvelope::setCipher(const char* name) {
    if (const EVP_CIPHER* cipher = name ? cipherNamed(name) : nullptr) {
        state_->cipher = cipher;
    }
}

void PDFEncryptionEnvelope::addRecipient(CryptoHandle certificate) {
    // Recipients add up over the object's life: a second encrypt() serves the earlier ones as
    // well.
    if (certificate != 0) {
        state_->recipients.push_back(reinterpret_cast<X509*>(certificate));
    }
}

int PDFEncryptionEnvelope::encrypt(std::istream& message) {
    std::string text;
    if (!readAll(message, text)) {
        return fail("read message file fail");
    }
    const std::unique_ptr<STACK_OF(X509), FreeStack> certificates(sk_X509_new_null());
    // Without recipients, nobody could open the envelope.
    bool good = certificates && !state_->recipients.empty();
    for (X509* certificate : state_->recipients) {
        good = good && sk_X509_push(certificates.get(), certificate) > 0;
    }
    // The BIO reads `text` in place, without a copy, so `text` must outlive it.
    const quillmark::BioOwner source(BIO_new_mem_buf(text.data(), static_cast<int>(text.size())));
    // PKCS7_BINARY keeps the bytes as they are; otherwise line ends would be converted. On
    // failure, the earlier object is gone too.
    state_->object.reset(good && source
                             ? PKCS7_encrypt(certificates.get(), source.get(), state_->cipher, PKCS7_BINARY)
                             : nullptr);
    return state_->object ? 1 : fail("encrypt message file fail");
}

int PDFEncryptionEnvelope::writeDer(std::ostream& out) {
    return PKCSIO::writeDer(i2d_PKCS7, out, static_cast<const PKCS7*>(state_->object.get()));
}

int PDFEncryptionEnvelope::readDer(std::istream& in) {
    state_->object.reset(PKCSIO::readDer(d2i_PKCS7, in, static_cast<PKCS7**>(nullptr)));
    return 1;
}

bool PDFEncryptionEnvelope::isFor(CryptoHandle certificate) const {
    const auto* const recipient = reinterpret_cast<const X509*>(certificate);
    const PKCS7* const object = state_->object.get();
    // Even an object of this type may lack its content.
    const PKCS7_ENVELOPE* const content =
        recipient && object && PKCS7_type_is_enveloped(object) ? object->d.enveloped : nullptr;
    const STACK_OF(PKCS7_RECIP_INFO)* const all = content ? content->recipientinfo : nullptr;
    // A null list has a count of -1, so the loop doesn't run.
    for (int index = 0; index < sk_PKCS7_RECIP_INFO_num(all); ++index) {
        // A serial number is unique only within one issuer, so both must match.
        const PKCS7_ISSUER_AND_SERIAL& named = *sk_PKCS7_RECIP_INFO_value(all, index)->issuer_and_serial;
        if (X509_NAME_cmp(named.issuer, X509_get_issuer_name(recipient)) == 0 &&
            ASN1_INTEGER_cmp(named.serial, X509_get0_serialNumber(recipient)) == 0) {
            return true;
        }
    }
    return false;
}

int PDFEncryptionEnvelope::setDecryptKey(CryptoHandle certificate, CryptoHandle privateKey) {
    const quillmark::CryptoErrorScope errors;
    // Both handles are stored even when they don't match and the result is 0.
    state_->certificate = reinterpret_cast<X509*>(certificate);
    state_->privateKey = reinterpret_cast<EVP_PKEY*>(privateKey);
    return certificate != 0 && privateKey != 0 &&
           X509_check_private_key(state_->certificate, state_->privateKey) == 1;
}

int PDFEncryptionEnvelope::decrypt(std::ostream& out) {
    const quillmark::CryptoErrorScope errors;
    // Decrypts into memory first, so `out` gets nothing when decryption fails.
    const quillmark::BioOwner message(BIO_new(BIO_s_mem()));
    if (!state_->object || !message || !state_->certificate || !state_->privateKey ||
        PKCS7_decrypt(state_->object.get(), state_->privateKey, state_->certificate, message.get(), 0) != 1) {
        return fail("PKCS7 decrypt fial !");
    }
    char* data = nullptr;
    // `data` points into `message`, which owns the bytes.
    const long length = BIO_get_mem_data(message.get(), &data);
    return out.write(data, length).good();
}

int PDFEncryptionEnvelope::encryptFile(const char* path) {
    std::ifstream file(path ? path : "", std::ios::binary);
    return encrypt(file);
}

int PDFEncryptionEnvelope::writeDerFile(const char* path) {
    if (!path) {
        return fail("p7file invalid");
    }
    return writeFile(path, [this](std::ostream& out) { return writeDer(out); }) == 1
               ? 1
               : fail("write p7file error");
}

int PDFEncryptionEnvelope::readDerFile(const char* path) {
    if (!path) {
        return fail("p7file invalid");
    }
    std::ifstream file(path, std::ios::binary);
    readDer(file);
    // readDer() returns 1 whatever it read, so the object itself shows whether reading worked.
    return state_->object ? 1 : fail("read p7file error");
}

int PDFEncryptionEnvelope::decryptFile(const char* path) {
    if (!path) {
        return fail("message file invalid");
    }
    const int result = writeFile(path, [this](std::ostream& out) { return decrypt(out); });
    // A negative result is turned into 0 with a text about the file. A result of 0 passes through
    // and keeps the text that decrypt() may have set.
    return result < 0 ? fail("write message file error") : result;
}

void PDFEncryptionEnvelope::freeObject() {
    // Recipients, cipher and key pair stay set for the next message.
    state_->object.reset();
}

const std::string& PDFEncryptionEnvelope::errorText() const {
    return state_->error;
}

}  // namespace PDF_Base
