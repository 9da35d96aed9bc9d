#include <openssl/rsa.h>
#include <openssl/x509v3.h>

#include <algorithm>
#include <ctime>
#include <limits>
#include <utility>

#include "digsign/certificates/PDFCert.h"
#include "digsign/certificates/PDFCertImpl.h"
#include "platform/cryptoErrors.h"
#include "platform/cryptoStartup.h"
#include "platform/textEncoding.h"

// The certificate gets its number, dates and name first, then a new key and the extensions, and last the
// signature by this key.

namespace PDF_DigSign {

namespace {

unsigned keyBits(int keyType) {
    return keyType == 1 ? 2048 : keyType == 2 ? 4096 : 1024;
}

const char* usageText(int keyUsage) {
    return keyUsage == 1   ? "nonRepudiation,dataEncipherment"
           : keyUsage == 2 ? "nonRepudiation,digitalSignature,dataEncipherment"
                           : "nonRepudiation,digitalSignature";
}

bool appendEntry(X509_NAME* name, const std::string& oid, const std::u16string& value) {
    const quillmark::ObjectIdOwner type(OBJ_txt2obj(oid.c_str(), 1));
    const int number = type ? OBJ_obj2nid(type.get()) : NID_undef;
    if (number == NID_undef) {
        return true;
    }
    const std::string bytes = quillmark::encodeText(value, "UTF-8").value_or(std::string());
    int stringType = number == NID_pkcs9_emailAddress ? V_ASN1_IA5STRING : V_ASN1_PRINTABLESTRING;
    if (std::any_of(bytes.begin(), bytes.end(), [](char byte) { return (byte & 0x80) != 0; })) {
        stringType = V_ASN1_UTF8STRING;
    }
    return X509_NAME_add_entry_by_NID(name, number, stringType,
                                      reinterpret_cast<const unsigned char*>(bytes.data()),
                                      static_cast<int>(bytes.size()), -1, 0) == 1;
}

bool appendExtension(X509* certificate, X509V3_CTX& context, const char* name, const char* value) {
    const quillmark::ExtensionOwner extension(X509V3_EXT_nconf(nullptr, &context, name, value));
    return extension && X509_add_ext(certificate, extension.get(), -1) == 1;
}

bool appendExtensions(X509* certificate, const char* usage, const std::string& subjectAltName) {
    const std::pair<const char*, const char*> fixed[] = {
        {"basicConstraints", "CA:FALSE"},
        {"nsComment", "\"Made by QuillMark\""},
        {"subjectKeyIdentifier", "hash"},
        {"authorityKeyIdentifier", "keyid,issuer:always"},
        {"keyUsage", usage},
    };
    X509V3_CTX context{};
    X509V3_set_ctx(&context, certificate, certificate, nullptr, nullptr, 0);
    X509V3_set_ctx_nodb(&context);
    for (const auto& [name, value] : fixed) {
        if (!appendExtension(certificate, context, name, value)) {
            return false;
        }
    }
    // The context has no certificate here. With a certificate, "email:move" in `subjectAltName` would take
    // the address out of the subject, but not out of the issuer. These two names must be equal.
    X509V3_set_ctx(&context, nullptr, nullptr, nullptr, nullptr, 0);
    return subjectAltName.empty() ||
           appendExtension(certificate, context, "subjectAltName", subjectAltName.c_str());
}

}  // namespace

bool PDFCert::generate(long serial, long validityDays, std::vector<std::string>& nameOids,
                       std::vector<std::string>& nameValues, const std::string& subjectAltName, int keyType,
                       int keyUsage) {
    std::vector<std::u16string> texts;
    for (const std::string& value : nameValues) {
        texts.push_back(
            quillmark::decodeText(value.c_str(), quillmark::narrowEncoding()).value_or(std::u16string()));
    }
    return generate(serial, validityDays, nameOids, texts, subjectAltName, keyType, keyUsage);
}

bool PDFCert::generate(long serial, long validityDays, const std::vector<std::string>& nameOids,
                       const std::vector<std::u16string>& nameValues, const std::string& subjectAltName,
                       int keyType, int keyUsage) {
    const quillmark::CryptoErrorScope errors;
    if (nameOids.empty() || nameOids.size() != nameValues.size() || serial <= 0 || validityDays <= 0) {
        return false;
    }
    clear(*this);
    if (validityDays > std::numeric_limits<int>::max()) {
        return false;
    }
    quillmark::X509Owner made(X509_new());
    X509* certificate = made.get();
    std::time_t now = std::time(nullptr);
    if (!certificate || !X509_set_version(certificate, X509_VERSION_3) ||
        !ASN1_INTEGER_set_int64(X509_get_serialNumber(certificate), serial) ||
        !X509_time_adj_ex(X509_getm_notBefore(certificate), 0, 0, &now) ||
        !X509_time_adj_ex(X509_getm_notAfter(certificate), static_cast<int>(validityDays), 0, &now)) {
        return false;
    }
    X509_NAME* subject = X509_get_subject_name(certificate);
    for (std::size_t index = 0; index < nameOids.size(); ++index) {
        if (!appendEntry(subject, nameOids[index], nameValues[index])) {
            return false;
        }
    }
    // The certificate is signed with SHA-1. Callers rely on it.
    quillmark::KeyOwner key(EVP_RSA_gen(keyBits(keyType)));
    if (!key || !X509_set_issuer_name(certificate, subject) || !X509_set_pubkey(certificate, key.get()) ||
        !appendExtensions(certificate, usageText(keyUsage), subjectAltName) ||
        X509_sign(certificate, key.get(), EVP_sha1()) <= 0) {
        return false;
    }
    certificate_->certificate = std::move(made);
    certificate_->key = std::move(key);
    return true;
}

}  // namespace PDF_DigSign
