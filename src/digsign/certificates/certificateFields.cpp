#include <openssl/asn1.h>
#include <openssl/objects.h>
#include <openssl/x509v3.h>

#include <array>
#include <cstdint>
#include <span>
#include <stdexcept>
#include <string_view>

#include "digsign/certificates/PDFCert.h"
#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDates.h"
#include "platform/asn1Values.h"
#include "platform/cryptoErrors.h"
#include "platform/digest.h"
#include "platform/hexText.h"
#include "platform/textEncoding.h"

namespace PDF_DigSign {

using quillmark::bytesOfAsn1;

namespace {

std::string rawText(const ASN1_STRING* value) {
    const auto bytes = bytesOfAsn1(value);
    return std::string(bytes.begin(), bytes.end());
}

// The text in the encoding that narrowEncoding() names. Only the Unicode types of ASN.1 are converted. Texts
// of all other types keep their bytes, even if these are malformed.
std::string narrowText(const ASN1_STRING* value) {
    switch (ASN1_STRING_type(value)) {
        case V_ASN1_UTF8STRING:
        case V_ASN1_BMPSTRING:
        case V_ASN1_UNIVERSALSTRING:
            return quillmark::encodeText(quillmark::textOfAsn1(value), quillmark::narrowEncoding())
                .value_or(std::string());
        default:
            return rawText(value);
    }
}

std::string algorithmName(const ASN1_OBJECT* algorithm) {
    return OBJ_nid2ln(OBJ_obj2nid(algorithm));
}

void appendName(const X509_NAME* name, std::vector<std::string>& names, std::vector<std::string>& values) {
    for (int index = 0; index < X509_NAME_entry_count(name); ++index) {
        const X509_NAME_ENTRY* entry = X509_NAME_get_entry(name, index);
        std::array<char, 256> type{};
        OBJ_obj2txt(type.data(), type.size(), X509_NAME_ENTRY_get_object(entry), 1);
        const ASN1_STRING* value = X509_NAME_ENTRY_get_data(entry);
        if (type.front() && value) {
            names.emplace_back(type.data());
            values.push_back(narrowText(value));
        }
    }
}

bool listName(const X509* certificate, X509_NAME* (*get)(const X509*), std::vector<std::string>& names,
              std::vector<std::string>& values) {
    names.clear();
    values.clear();
    if (certificate) {
        appendName(get(certificate), names, values);
    }
    return certificate != nullptr;
}

bool listAlternativeNames(const X509* certificate, int extension, std::vector<std::string>& names,
                          std::vector<std::string>& values) {
    const quillmark::CryptoErrorScope errors;
    names.clear();
    values.clear();
    if (!certificate) {
        return false;
    }
    const quillmark::CryptoOwner<GENERAL_NAMES, GENERAL_NAMES_free> found(
        static_cast<GENERAL_NAMES*>(X509_get_ext_d2i(certificate, extension, nullptr, nullptr)));
    for (int index = 0; index < sk_GENERAL_NAME_num(found.get()); ++index) {
        const GENERAL_NAME* name = sk_GENERAL_NAME_value(found.get(), index);
        if (name->type == GEN_EMAIL) {
            names.emplace_back("email");
            values.push_back(rawText(name->d.rfc822Name));
        } else if (name->type == GEN_DIRNAME) {
            appendName(name->d.directoryName, names, values);
        }
    }
    return true;
}

}  // namespace

int PDFCert::getVersion() const {
    const X509* certificate = certificate_->certificate.get();
    return certificate ? static_cast<int>(X509_get_version(certificate)) : 0;
}

long PDFCert::getSerial() const {
    const X509* certificate = certificate_->certificate.get();
    const auto bytes = bytesOfAsn1(certificate ? X509_get0_serialNumber(certificate) : nullptr);
    if (bytes.size() > 4) {
        throw std::runtime_error("Certificate serial number long size overflow.");
    }
    std::uint32_t value = 0;
    for (const unsigned char byte : bytes) {
        value = value << 8 | byte;
    }
    return static_cast<std::int32_t>(value);
}

std::string PDFCert::getSerialHex() {
    const X509* certificate = certificate_->certificate.get();
    const ASN1_INTEGER* serial = certificate ? X509_get0_serialNumber(certificate) : nullptr;
    const auto magnitude = bytesOfAsn1(serial);
    std::vector<unsigned char> bytes(magnitude.begin(), magnitude.end());
    if (serial && (ASN1_STRING_type(serial) & V_ASN1_NEG)) {
        unsigned carry = 1;
        for (auto byte = bytes.rbegin(); byte != bytes.rend(); ++byte) {
            carry += static_cast<unsigned char>(~*byte);
            *byte = static_cast<unsigned char>(carry);
            carry >>= 8;
        }
    }
    return quillmark::hexText(bytes, quillmark::HexCase::upper);
}

std::string PDFCert::getNotBefore() {
    const X509* certificate = certificate_->certificate.get();
    return certificate ? dateText(X509_get0_notBefore(certificate)) : std::string();
}

std::string PDFCert::getNotAfter() {
    const X509* certificate = certificate_->certificate.get();
    return certificate ? dateText(X509_get0_notAfter(certificate)) : std::string();
}

std::string PDFCert::getSignAlgorithm() {
    const X509_ALGOR* algorithm = nullptr;
    if (certificate_->certificate) {
        X509_get0_signature(nullptr, &algorithm, certificate_->certificate.get());
    }
    return algorithm ? algorithmName(algorithm->algorithm) : std::string();
}

std::string PDFCert::getPublicKeyAlgorithm() {
    const X509* certificate = certificate_->certificate.get();
    ASN1_OBJECT* algorithm = nullptr;
    if (!certificate ||
        !X509_PUBKEY_get0_param(&algorithm, nullptr, nullptr, nullptr, X509_get_X509_PUBKEY(certificate))) {
        return {};
    }
    return algorithmName(algorithm);
}

std::string PDFCert::getPublicKey() {
    const X509* certificate = certificate_->certificate.get();
    return quillmark::hexText(bytesOfAsn1(certificate ? X509_get0_pubkey_bitstr(certificate) : nullptr),
                              quillmark::HexCase::upper);
}

int PDFCert::getKeyType() const {
    return 0;
}

int PDFCert::getKeyUsage() const {
    X509* certificate = certificate_->certificate.get();
    const std::uint32_t usage = certificate ? X509_get_key_usage(certificate) : 0;
    return usage == UINT32_MAX ? 0 : static_cast<int>(usage);  // UINT32_MAX: the extension is missing
}

bool PDFCert::getHashHex(std::string& hash) const {
    const std::string der = derOf(certificate_->certificate.get());
    hash =
        der.empty()
            ? std::string()
            : quillmark::hexText(
                  quillmark::digestOf(
                      EVP_sha1(), std::span(reinterpret_cast<const unsigned char*>(der.data()), der.size())),
                  quillmark::HexCase::upper);
    return !hash.empty();
}

bool PDFCert::getSubject(std::vector<std::string>& names, std::vector<std::string>& values) const {
    return listName(certificate_->certificate.get(), X509_get_subject_name, names, values);
}

bool PDFCert::getIssuer(std::vector<std::string>& names, std::vector<std::string>& values) const {
    return listName(certificate_->certificate.get(), X509_get_issuer_name, names, values);
}

bool PDFCert::getSubjectAlt(std::vector<std::string>& names, std::vector<std::string>& values) const {
    return listAlternativeNames(certificate_->certificate.get(), NID_subject_alt_name, names, values);
}

bool PDFCert::getIssuerAlt(std::vector<std::string>& names, std::vector<std::string>& values) const {
    return listAlternativeNames(certificate_->certificate.get(), NID_issuer_alt_name, names, values);
}

void PDFCert::getOidName(const std::string& oid, std::string& shortName, std::string& longName) const {
    const quillmark::CryptoErrorScope errors;
    shortName.clear();
    longName.clear();
    if (!oid.empty()) {
        const quillmark::ObjectIdOwner type(OBJ_txt2obj(oid.c_str(), 1));
        const int number = type ? OBJ_obj2nid(type.get()) : NID_undef;
        shortName = OBJ_nid2sn(number);
        longName = OBJ_nid2ln(number);
    }
}

}  // namespace PDF_DigSign
