#include <chrono>
#include <cstring>

#include "digsign/certificates/PDFCert.h"
#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDates.h"
#include "digsign/http/httpLimits.h"
#include "digsign/trust/ocspQuery.h"
#include "digsign/trust/revocationLists.h"
#include "digsign/trust/revocationSources.h"
#include "platform/textEncoding.h"

// First the OCSP responder, then one CRL address after the other, until somebody gives an answer that the
// issuer stands for. Whatever else happens means "could not be checked", never "not revoked".

namespace PDF_DigSign {

namespace {

enum Source { fromList = 1, fromOcsp = 2, noSource = 3 };

// The certificate whose key has signed this one: the given issuer, or without one the certificate itself.
X509* issuerOf(X509* certificate, const PDFCert* issuer) {
    X509* candidate = issuer ? reinterpret_cast<X509*>(issuer->getX509()) : nullptr;
    if (!candidate) {
        candidate = certificate;
    }
    EVP_PKEY* key = X509_get0_pubkey(candidate);
    return key && X509_verify(certificate, key) == 1 ? candidate : nullptr;
}

std::string converted(const std::string& text, const std::string& from, const std::string& to) {
    const auto unicode = quillmark::decodeText(text, from);
    return from == to || !unicode ? text : quillmark::encodeText(*unicode, to).value_or(text);
}

}  // namespace

bool PDFCert::checkCRL(const char* date, const char* cacheFolder, const char* directoryServers,
                       PDFCert* issuer, std::vector<PDFCert>*, int fetchFlags, int ocspNoNonce) {
    X509* certificate = certificate_->certificate.get();
    if (!certificate) {
        return false;
    }
    int& source = certificate_->revocationSource;
    const std::string responder = ocspAddressOf(*certificate);
    const ListAddresses lists = listAddressesOf(
        *certificate,
        converted(directoryServers ? directoryServers : "", quillmark::narrowEncoding(), "UTF-8"));
    if (responder.empty() && !lists.hasExtension) {
        return true;  // this issuer does not tell
    }

    source = noSource;
    X509* const signer = issuerOf(certificate, issuer);
    if (!signer) {
        return false;
    }
    const auto instant = date && *date ? std::optional(instantOfDate(date)) : std::nullopt;
    if (!responder.empty() && issuer && issuer->getX509()) {
        const OcspAnswer answer = askOcsp(responder, *certificate, *signer, ocspNoNonce == 0, instant);
        if (answer != OcspAnswer::none) {
            source = fromOcsp;
            return answer == OcspAnswer::good;
        }
    }

    const ListCache cache(cacheFolder);
    EVP_PKEY* key = X509_get0_pubkey(signer);
    // A certificate may name any number of servers that never finish.
    const auto end = std::chrono::steady_clock::now() + serverLimits().list.whole;
    for (const std::string& address : lists.addresses) {
        quillmark::X509CrlOwner list = cache.find(address, key);
        if (!list && std::chrono::steady_clock::now() < end) {
            const std::string content = fetchList(address, (fetchFlags & 1) == 0);
            if (!content.empty()) {
                cache.keep(address, content);
                list = parseList(content);
            }
        }
        const ListVerdict verdict = list ? lookUp(*certificate, *list, key, instant) : ListVerdict::useless;
        if (verdict != ListVerdict::useless) {
            source = fromList;
            return verdict == ListVerdict::notRevoked;
        }
    }
    return false;
}

std::vector<const char*> PDFCert::getCrlUrl() {
    std::vector<const char*> copies;
    if (const X509* certificate = certificate_->certificate.get()) {
        for (const std::string& address : listAddressesOf(*certificate, {}).addresses) {
            copies.push_back(strdup(converted(address, "UTF-8", quillmark::narrowEncoding()).c_str()));
        }
    }
    return copies;
}

std::string PDFCert::getOcspUrl() {
    const X509* certificate = certificate_->certificate.get();
    return certificate ? ocspAddressOf(*certificate) : std::string();
}

}  // namespace PDF_DigSign
