#include "digsign/certificates/pkcs12Container.h"

#include <openssl/x509v3.h>

#include <exception>
#include <istream>
#include <limits>
#include <utility>

#include "digsign/certificates/certificateDates.h"
#include "digsign/certificates/pkcs12Work.h"
#include "digsign/trust/certificateRules.h"
#include "pdfbase/security/pkcsio.h"
#include "platform/asn1Values.h"
#include "platform/cryptoMemory.h"
#include "platform/decodingCost.h"

namespace PDF_DigSign {

namespace {

// Nobody takes the place of another person who may sign; an authority gives way to whom it has certified.
bool signsRather(X509* other, X509* chosen) {
    if (!maySign(*other) || !maySign(*chosen)) {
        return maySign(*other);
    }
    if (X509_NAME_cmp(X509_get_subject_name(other), X509_get_subject_name(chosen)) != 0) {
        return X509_check_issued(chosen, other) == X509_V_OK;
    }
    const auto rank = [now = instantOfDate(nullptr)](X509* certificate) {
        return std::pair(isValidAt(*certificate, now),
                         (X509_get_extension_flags(certificate) & EXFLAG_KUSAGE) &&
                             (X509_get_key_usage(certificate) & KU_NON_REPUDIATION));
    };
    return rank(other) > rank(chosen);
}

// libcrypto takes the first key. Some authorities give out several, for encryption, logging in and
// signatures, and a backup holds the former ones, too.
void preferSigningKey(Pkcs12Content& content, const PKCS12& container, const std::string& password) {
    bool hasChoice = false;  // reading the keys takes as long as opening the file
    for (int index = 0; content.certificate && index < sk_X509_num(content.others.get()); ++index) {
        hasChoice |= signsRather(sk_X509_value(content.others.get(), index), content.certificate.get());
    }
    if (!hasChoice) {
        return;
    }
    for (quillmark::KeyOwner& key : keysIn(container, password)) {
        for (int index = 0; index < sk_X509_num(content.others.get()); ++index) {
            X509* const other = sk_X509_value(content.others.get(), index);
            if (EVP_PKEY_eq(X509_get0_pubkey(other), key.get()) == 1 &&
                signsRather(other, content.certificate.get())) {
                sk_X509_set(content.others.get(), index, content.certificate.release());
                content.certificate.reset(other);
                content.key = std::move(key);
                break;
            }
        }
    }
}

// libcrypto takes the first certificate of the key. It may have been renewed since.
void preferValidCertificate(Pkcs12Content& content) {
    const std::int64_t now = instantOfDate(nullptr);
    if (!content.key || !content.certificate || isValidAt(*content.certificate, now)) {
        return;
    }
    int latest = -1;
    std::int64_t latestEnd = 0;
    for (int index = 0; index < sk_X509_num(content.others.get()); ++index) {
        const X509* const other = sk_X509_value(content.others.get(), index);
        const std::int64_t end = quillmark::secondsOfAsn1(X509_get0_notAfter(other)).value_or(0);
        if (end > latestEnd && isValidAt(*other, now) &&
            EVP_PKEY_eq(X509_get0_pubkey(other), content.key.get()) == 1) {
            latest = index;
            latestEnd = end;
        }
    }
    if (latest >= 0) {
        X509* const outdated = content.certificate.release();
        content.certificate.reset(sk_X509_value(content.others.get(), latest));
        sk_X509_set(content.others.get(), latest, outdated);
    }
}

}  // namespace

std::string readWhole(std::istream& in) {
    std::string content;
    try {
        in.clear();
        if (!PDF_Base::PKCSIO::readAll(in, content)) {
            content.clear();
        }
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception&) {
        content.clear();
    }
    return content;
}

quillmark::BioOwner memoryOver(const std::string& bytes) {
    return quillmark::BioOwner(bytes.size() <= std::numeric_limits<int>::max()
                                   ? BIO_new_mem_buf(bytes.data(), static_cast<int>(bytes.size()))
                                   : nullptr);
}

quillmark::Pkcs12Owner containerIn(const std::string& bytes) {
    const quillmark::BioOwner memory = quillmark::mayDecode(bytes) ? memoryOver(bytes) : nullptr;
    return quillmark::Pkcs12Owner(memory ? d2i_PKCS12_bio(memory.get(), nullptr) : nullptr);
}

std::optional<Pkcs12Content> openPkcs12(const std::string& bytes,
                                        std::initializer_list<std::optional<std::string>> passwords) {
    const quillmark::CryptoMemory memoryLeft;
    const quillmark::Pkcs12Owner container = containerIn(bytes);
    const bool hasNoMac = container && PKCS12_mac_present(container.get()) != 1;
    for (const auto& password : passwords) {
        // libcrypto opens a container without a check sum only when there is no password either.
        if (hasNoMac && password && !password->empty() &&
            PKCS12_set_mac(container.get(), password->c_str(), -1, nullptr, 0, 0, nullptr) != 1) {
            continue;
        }
        EVP_PKEY* key = nullptr;
        X509* certificate = nullptr;
        STACK_OF(X509)* others = nullptr;
        if (container && password && opensSoon(*container, *password) &&
            PKCS12_parse(container.get(), password->c_str(), &key, &certificate, &others) == 1) {
            Pkcs12Content content{quillmark::KeyOwner(key), quillmark::X509Owner(certificate),
                                  quillmark::X509StackOwner(others)};
            if (!content.key || !content.certificate) {
                memoryLeft.throwIfShort();
            }
            preferValidCertificate(content);
            preferSigningKey(content, *container, *password);
            preferValidCertificate(content);
            return content;
        }
    }
    memoryLeft.throwIfShort();
    return std::nullopt;
}

}  // namespace PDF_DigSign
