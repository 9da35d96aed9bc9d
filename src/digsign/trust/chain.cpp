#include "digsign/trust/chain.h"

#include <openssl/x509v3.h>

#include <algorithm>

#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDates.h"
#include "platform/keystore/keyStore.h"

// From the certificate upwards: is this one the top? If not, which candidate issued it? A name alone proves
// nothing, since anybody can put any name into a certificate.

namespace PDF_DigSign {

namespace {

using quillmark::KeyStore;
using quillmark::StoreKind;
using quillmark::X509Owner;

constexpr std::size_t longestChain = 100;

bool isSelfIssued(const X509* certificate) {
    return X509_NAME_cmp(X509_get_subject_name(certificate), X509_get_issuer_name(certificate)) == 0;
}

bool isSignedBy(X509* certificate, const X509* issuer) {
    EVP_PKEY* key = X509_get0_pubkey(issuer);
    return key && X509_verify(certificate, key) == 1;
}

// Some authorities may only certify the names of one organisation.
bool permitsNamesOf(const X509* issuer, const std::vector<X509Owner>& chain) {
    int critical = 0;
    const quillmark::CryptoOwner<NAME_CONSTRAINTS, NAME_CONSTRAINTS_free> constraints(
        static_cast<NAME_CONSTRAINTS*>(X509_get_ext_d2i(issuer, NID_name_constraints, &critical, nullptr)));
    if (!constraints) {
        return critical == -1;  // there are none; others are damaged
    }
    return std::ranges::all_of(chain, [&](const X509Owner& member) {
        X509_check_purpose(member.get(), -1, 0);  // else the check misses the alternative names
        return (member != chain.front() && isSelfIssued(member.get())) ||
               NAME_CONSTRAINTS_check(member.get(), constraints.get()) == X509_V_OK;
    });
}

class IssuerSearch {
public:
    IssuerSearch(const PDFCert& certificate, const std::vector<PDFCert>& extraCerts) {
        const STACK_OF(X509)* const companions = PDFCertImpl::of(certificate).extraCertificates.get();
        for (int index = 0; index < sk_X509_num(companions); ++index) {
            take(sk_X509_value(companions, index));
        }
        for (const PDFCert& extra : extraCerts) {
            if (extra.getX509()) {
                take(reinterpret_cast<X509*>(extra.getX509()));
            }
        }
    }

    // The first candidate that may have issued the chain's last member, and has signed it. Null when none
    // has.
    X509* issuerOf(const std::vector<X509Owner>& chain) {
        for (std::size_t index = 0; index < candidates_.size() || readStores(); ++index) {
            X509* candidate = candidates_[index].get();
            if (mayIssue(candidate, chain)) {
                if (signatureChecks_-- == 0) {
                    break;
                }
                if (isSignedBy(chain.back().get(), candidate)) {
                    return candidate;
                }
            }
        }
        return nullptr;
    }

private:
    void take(X509* certificate) {
        X509_up_ref(certificate);
        candidates_.emplace_back(certificate);
    }

    // Once, when the caller's certificates are not enough. True when there are more candidates than before.
    bool readStores() {
        const std::size_t before = candidates_.size();
        if (!storesRead_) {
            storesRead_ = true;
            for (StoreKind kind : {StoreKind::personal, StoreKind::addressBook, StoreKind::trustedRoots}) {
                std::ranges::move(KeyStore(kind).list(), std::back_inserter(candidates_));
            }
        }
        return candidates_.size() > before;
    }

    static bool mayIssue(X509* candidate, const std::vector<X509Owner>& chain) {
        if (X509_NAME_cmp(X509_get_subject_name(candidate), X509_get_issuer_name(chain.back().get())) != 0 ||
            X509_check_ca(candidate) == 0) {
            return false;
        }
        const long allowed = X509_get_pathlen(candidate);
        const auto between = std::count_if(chain.begin() + 1, chain.end(), [](const X509Owner& member) {
            return !isSelfIssued(member.get());
        });
        return (allowed < 0 || between <= allowed) && permitsNamesOf(candidate, chain);
    }

    std::vector<X509Owner> candidates_;
    bool storesRead_ = false;
    int signatureChecks_ = 2000;  // thousands of certificates of one name must not keep anybody busy
};

}  // namespace

FoundChain findChain(const PDFCert& certificate, const std::vector<PDFCert>& extraCerts) {
    const KeyStore roots(StoreKind::trustedRoots);
    IssuerSearch search(certificate, extraCerts);
    FoundChain found;
    const X509* next = reinterpret_cast<const X509*>(certificate.getX509());
    while (next && found.members.size() < longestChain) {
        const bool repeated = std::ranges::any_of(
            found.members, [next](const X509Owner& member) { return X509_cmp(member.get(), next) == 0; });
        X509Owner member(repeated ? nullptr : X509_dup(next));
        if (!member) {
            break;
        }
        X509* current = found.members.emplace_back(std::move(member)).get();
        if (isSelfIssued(current)) {
            if (roots.contains(*current)) {
                found.verdict = 2;
                break;
            }
            if (isSignedBy(current, current)) {
                found.verdict = 1;
                break;
            }
        }
        next = search.issuerOf(found.members);
    }
    return found;
}

int PDFCert::getChain(std::vector<PDFCert>& chain, std::vector<PDFCert>& extraCerts, bool checkRevocation,
                      const char* date, const char* cacheFolder, const char* directoryServers, int fetchFlags,
                      int ocspNoNonce) const {
    FoundChain found;
    if (getX509()) {
        found = findChain(*this, extraCerts);
    }
    chain.clear();
    for (X509Owner& member : found.members) {
        PDFCertImpl::of(chain.emplace_back()).certificate = std::move(member);
    }
    if (found.verdict == 0) {
        return 0;
    }
    const KeyStore roots(StoreKind::trustedRoots);
    const std::int64_t instant = instantOfDate(date);
    for (std::size_t index = 0; index < chain.size(); ++index) {
        PDFCert& member = chain[index];
        const X509& certificate = *PDFCertImpl::of(member).certificate;
        PDFCert& issuer = index + 1 < chain.size() ? chain[index + 1] : member;
        if (!isValidAt(certificate, instant) ||
            (checkRevocation && !roots.contains(certificate) &&
             !member.checkCRL(date, cacheFolder, directoryServers, &issuer, &chain, fetchFlags,
                              ocspNoNonce))) {
            return 0;
        }
    }
    return found.verdict;
}

}  // namespace PDF_DigSign
