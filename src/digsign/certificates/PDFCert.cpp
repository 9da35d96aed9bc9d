#include "digsign/certificates/PDFCert.h"

#include <openssl/core_names.h>
#include <openssl/pem.h>

#include <istream>
#include <optional>
#include <ostream>

#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDates.h"
#include "digsign/certificates/certificateDialogs.h"
#include "digsign/certificates/pkcs12Container.h"
#include "platform/cryptoErrors.h"
#include "platform/cryptoStartup.h"
#include "platform/decodingCost.h"
#include "platform/passwordText.h"
#include "platform/silentStream.h"
#include "platform/textEncoding.h"

// Loading reads the whole input before it changes the object. The object also keeps the DER encoding of its
// certificate, unless generate() made this certificate or getChain() returned it. isWindowsCert() only checks
// whether there is such an encoding. Saving encodes in memory first, so that nothing is written when the
// encoding fails.

namespace PDF_DigSign {

namespace {

template <auto write, typename Object>
std::string encoded(const Object* object) {
    const quillmark::BioOwner memory(object ? BIO_new(BIO_s_mem()) : nullptr);
    if (!memory || write(memory.get(), object) != 1) {
        return {};
    }
    char* data = nullptr;
    const long size = BIO_get_mem_data(memory.get(), &data);
    return std::string(data, static_cast<std::size_t>(size));
}

bool writeWhole(std::ostream& out, const std::string& content) {
    const quillmark::SilentStream silent(out);
    return !content.empty() && out.write(content.data(), static_cast<std::streamsize>(content.size())) &&
           out.flush().good();
}

quillmark::X509Owner parseCertificate(const std::string& bytes, bool der) {
    if (der) {
        if (quillmark::X509Owner certificate = quillmark::certificateFrom(bytes)) {
            return certificate;
        }
    }
    return quillmark::certificateFrom(contentOfPem(bytes, PEM_STRING_X509));
}

// libcrypto takes texts of a PKCS#12 container in UTF-8.
std::optional<std::string> toUtf8(const char* narrow) {
    const auto text = quillmark::lettersOfPassword(narrow);
    return text ? quillmark::encodeText(*text, "UTF-8", quillmark::Unmappable::refuse) : std::nullopt;
}

// Returns false for a key whose private part stays in a store: a container made with it would lack the key.
bool canBeExported(const EVP_PKEY* key) {
    BIGNUM* exponent = nullptr;
    EVP_PKEY_get_bn_param(key, OSSL_PKEY_PARAM_RSA_D, &exponent);
    const quillmark::CryptoOwner<BIGNUM, BN_clear_free> owner(exponent);
    return EVP_PKEY_get_base_id(key) != EVP_PKEY_RSA || exponent;
}

}  // namespace

std::string derOf(const X509* certificate) {
    return encoded<i2d_X509_bio>(certificate);
}

void clear(PDFCert& certificate) {
    PDFCertImpl& content = PDFCertImpl::of(certificate);
    content.certificate.reset();
    content.key.reset();
    content.extraCertificates.reset();
    content.revocationSource = 0;
    PDFCertWinImpl::of(certificate).der.clear();
}

void assign(PDFCert& target, quillmark::X509Owner certificate, quillmark::KeyOwner key) {
    clear(target);
    PDFCertWinImpl::of(target).der = derOf(certificate.get());
    PDFCertImpl::of(target).certificate = std::move(certificate);
    PDFCertImpl::of(target).key = std::move(key);
}

PDFCert::PDFCert() : certificate_(new PDFCertImpl), context_(new PDFCertWinImpl) {
    quillmark::startCrypto();
}
PDFCert::PDFCert(const PDFCert&) = default;
PDFCert& PDFCert::operator=(const PDFCert&) = default;
PDFCert::~PDFCert() = default;

CryptoHandle PDFCert::getX509() const {
    return reinterpret_cast<CryptoHandle>(certificate_->certificate.get());
}

CryptoHandle PDFCert::getPKey() const {
    return reinterpret_cast<CryptoHandle>(certificate_->key.get());
}

CryptoHandle PDFCert::getdupX509() const {
    const X509* certificate = certificate_->certificate.get();
    return certificate ? reinterpret_cast<CryptoHandle>(X509_dup(certificate)) : 0;
}

bool PDFCert::isWindowsCert() {
    return !context_->der.empty();
}

bool PDFCert::isValid(const char* date) {
    return certificate_->certificate && isValidAt(*certificate_->certificate, instantOfDate(date));
}

int PDFCert::getValid() {
    return certificate_->revocationSource;
}

bool PDFCert::loadX509(std::istream& in, bool der) {
    const std::string bytes = readWhole(in);
    if (bytes.empty()) {
        return false;
    }
    assign(*this, parseCertificate(bytes, der));
    return certificate_->certificate != nullptr;
}

bool PDFCert::saveX509(std::ostream& out, bool der) const {
    const X509* certificate = certificate_->certificate.get();
    return writeWhole(out, der ? derOf(certificate) : encoded<PEM_write_bio_X509>(certificate));
}

bool PDFCert::loadPkcs12(std::istream& in, const char* password) {
    // A file that needs no password isn't opened, either. Callers rely on it.
    if (!password || !*password) {
        return false;
    }
    const std::string bytes = readWhole(in);
    if (bytes.empty()) {
        return false;
    }
    clear(*this);
    Pkcs12Content content = openPkcs12(bytes, {toUtf8(password), password});
    if (!content.certificate) {
        return false;
    }
    assign(*this, std::move(content.certificate), std::move(content.key));
    certificate_->extraCertificates = std::move(content.others);
    return true;
}

bool PDFCert::savePkcs12(std::ostream& out, const char* password, const char* friendlyName) const {
    const quillmark::CryptoErrorScope errors;
    const PDFCertImpl& content = *certificate_;
    if (!password || !*password || !friendlyName || !content.certificate || !content.key ||
        !canBeExported(content.key.get())) {
        return false;
    }
    const quillmark::Pkcs12Owner container(PKCS12_create(
        toUtf8(password).value_or(password).c_str(), toUtf8(friendlyName).value_or(friendlyName).c_str(),
        content.key.get(), content.certificate.get(), content.extraCertificates.get(), 0, 0, 0, 0, 0));
    return writeWhole(out, encoded<i2d_PKCS12_bio>(container.get()));
}

void PDFCert::display(void* parentWindow) const {
    if (const auto view = certificateDialogs().view; view && !context_->der.empty()) {
        view(*this, parentWindow);
    }
}

}  // namespace PDF_DigSign
