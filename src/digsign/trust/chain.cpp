#include "digsign/trust/chain.h"

#include <openssl/x509v3.h>

#include <algorithm>
#include <ctime>
#include <iterator>
#include <optional>

#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDates.h"
#include "digsign/trust/certificateEffort.h"
#include "digsign/trust/certificateRules.h"
#include "digsign/trust/revocationSources.h"
#include "digsign/trust/sharedEffort.h"
#include "platform/cryptoErrors.h"
#include "platform/keystore/keyStore.h"

// The search goes from the certificate to its issuer, then to the issuer of that issuer, and so on up to a
// root. A name alone proves nothing, since anybody can put any name into a certificate. An authority may have
// several certificates, from itself and from others, so every way is tried until one ends at a trusted root.

namespace PDF_DigSign {

namespace {

using quillmark::KeyStore;
using quillmark::StoreKind;
using quillmark::X509Owner;

constexpr std::size_t longestChain = 100;

bool isSelfIssued(const X509* certificate) {
    return X509_NAME_cmp(X509_get_subject_name(certificate), X509_get_issuer_name(certificate)) == 0;
}

struct Step {
    X509Owner certificate;
    // The certificates with the name that `certificate` gives for its issuer.
    std::vector<X509Owner> issuers = {};
    std::size_t next = 0;
};

// The size of an extension in bytes; 0 when there is none.
std::int64_t sizeOfExtension(const X509* certificate, int type) {
    const int place = X509_get_ext_by_NID(certificate, type, -1);
    return place < 0 ? 0 : ASN1_STRING_length(X509_EXTENSION_get_data(X509_get_ext(certificate, place)));
}

// Whether the issuer may certify the names in the certificates on the way. Some authorities may certify only
// names of one organisation.
bool permitsNamesOf(const X509* issuer, const std::vector<Step>& way, const TimeAllowance::Use& time) {
    int critical = 0;
    const quillmark::CryptoOwner<NAME_CONSTRAINTS, NAME_CONSTRAINTS_free> constraints(
        static_cast<NAME_CONSTRAINTS*>(X509_get_ext_d2i(issuer, NID_name_constraints, &critical, nullptr)));
    if (!constraints) {
        return critical == -1;  // -1: there is no such extension; else it is damaged
    }
    // libcrypto may compare each constraint with all names, and no time limit interrupts that. So the size of
    // the constraints times the size of a certificate may be at most this number. Honest certificates reach
    // at most a tenth of it.
    constexpr std::int64_t mostWork = 1'000'000'000;
    const std::int64_t size = sizeOfExtension(issuer, NID_name_constraints);
    return std::ranges::all_of(way, [&](const Step& step) {
        X509* const member = step.certificate.get();
        // Without this call, NAME_CONSTRAINTS_check() misses the alternative names.
        X509_check_purpose(member, -1, 0);
        return !time.isOver() && ((&step != &way.front() && isSelfIssued(member)) ||
                                  (size * i2d_X509(member, nullptr) <= mostWork &&
                                   NAME_CONSTRAINTS_check(member, constraints.get()) == X509_V_OK));
    });
}

// Whether the certificates on the way state the policies that their authorities demand. Only some authorities
// demand that the certificates below them state a policy.
bool meetsPolicies(const std::vector<Step>& way) {
    const quillmark::X509StackOwner chain(sk_X509_new_null());
    bool areConstrained = false;
    std::int64_t size = 0;
    for (const Step& step : way) {
        X509Owner member = quillmark::shared(step.certificate.get());
        areConstrained |= X509_get_ext_by_NID(member.get(), NID_policy_constraints, -1) >= 0;
        size += sizeOfExtension(member.get(), NID_certificate_policies) +
                sizeOfExtension(member.get(), NID_policy_mappings);
        if (!chain || !sk_X509_push(chain.get(), member.get())) {
            return false;
        }
        static_cast<void>(member.release());
    }
    if (!areConstrained) {
        return true;
    }
    // libcrypto sorts all policies again for each policy. The policies of an honest chain have a few
    // kilobytes.
    constexpr std::int64_t largestPolicies = 32'000;
    if (size > largestPolicies) {
        return false;
    }
    const quillmark::CryptoOwner<STACK_OF(ASN1_OBJECT),
                                 [](STACK_OF(ASN1_OBJECT) * list) { sk_ASN1_OBJECT_free(list); }>
        accepted(sk_ASN1_OBJECT_new_null());
    X509_POLICY_TREE* tree = nullptr;
    int isExplicit = 0;
    const bool isMet = accepted && sk_ASN1_OBJECT_push(accepted.get(), OBJ_nid2obj(NID_any_policy)) &&
                       X509_policy_check(&tree, &isExplicit, chain.get(), accepted.get(), 0) > 0;
    X509_policy_tree_free(tree);
    return isMet;
}

class ChainSearch {
public:
    ChainSearch(const PDFCert& certificate, const std::vector<PDFCert>& extraCerts,
                const std::vector<PDFCert>& avoided)
        : avoided_(avoided) {
        for (const PDFCert& extra : extraCerts) {
            take(reinterpret_cast<X509*>(extra.getX509()));
        }
        const STACK_OF(X509)* const container = PDFCertImpl::of(certificate).extraCertificates.get();
        for (int index = 0; index < sk_X509_num(container); ++index) {
            take(sk_X509_value(container, index));
        }
    }

    // Searches the best way to a root. When an instant is given, the way leads only through authorities for
    // which countsAt() is true.
    FoundChain find(X509& start, std::optional<std::int64_t> instant) {
        instant_ = instant;
        best_ = {};
        std::vector<Step> way;
        enter(way, start);
        // The way goes on with the next issuer of its last member, or goes back by one member when no issuer
        // is left.
        while (!way.empty() && best_.verdict != 2 && !time_.isOver()) {
            X509* const issuer = nextIssuer(way);
            if (issuer) {
                enter(way, *issuer);
            } else {
                way.pop_back();
            }
        }
        return std::move(best_);
    }

private:
    void take(X509* certificate) {
        if (certificate) {
            candidates_.push_back(quillmark::shared(certificate));
        }
    }

    // The value of FoundChain::verdict for a chain that ends with this certificate; 0 when the certificate is
    // no root.
    int verdictOfRoot(const X509& certificate) const {
        return !isSelfIssued(&certificate)            ? 0
               : roots_.contains(certificate)         ? 2
               : isSignedBy(certificate, certificate) ? 1
                                                      : 0;
    }

    // Whether the issuer is valid at the instant, or is a trusted root that was renewed since: a user who
    // trusts a root trusts its key, and so also what this key certified before.
    bool countsAt(const X509& issuer, std::int64_t instant) const {
        const std::int64_t now = std::time(nullptr);
        return isValidAt(issuer, instant) ||
               (instant < now && isValidAt(issuer, now) && isSelfIssued(&issuer) && roots_.contains(issuer));
    }

    // Whether the certificate belongs to an authority. The certificate of an intermediate authority must say
    // that its owner is an authority. The certificate of an old root needn't say that.
    bool isAuthority(X509* certificate) const {
        constexpr int byConstraints = 1;
        const int kind = X509_check_ca(certificate);
        return kind == byConstraints || (kind != 0 && verdictOfRoot(*certificate) != 0);
    }

    // All known certificates with this name, except those in `avoided_`. Self-issued ones come first: another
    // authority may have given a root a second certificate for the same key, and that one may be revoked.
    std::vector<X509Owner> issuersNamed(const X509_NAME& name) const {
        std::vector<X509Owner> issuers;
        for (const X509Owner& candidate : candidates_) {
            if (X509_NAME_cmp(X509_get_subject_name(candidate.get()), &name) == 0) {
                issuers.push_back(quillmark::shared(candidate.get()));
            }
        }
        std::ranges::move(own_.named(name), std::back_inserter(issuers));
        std::ranges::move(roots_.findSystemRoots(name), std::back_inserter(issuers));
        for (const PDFCert& avoided : avoided_) {
            std::erase_if(issuers, [&](const X509Owner& issuer) {
                return X509_cmp(issuer.get(), PDFCertImpl::of(avoided).certificate.get()) == 0;
            });
        }
        std::stable_partition(  // clang 14 can't compile std::ranges::stable_partition
            issuers.begin(), issuers.end(),
            [](const X509Owner& issuer) { return isSelfIssued(issuer.get()); });
        return issuers;
    }

    void enter(std::vector<Step>& way, X509& certificate) {
        Step step{quillmark::shared(&certificate)};
        int verdict = 0;
        if (!whole_.isOver() && isStrong(certificate)) {
            verdict = verdictOfRoot(certificate);
            if (verdict == 0) {
                step.issuers = issuersNamed(*X509_get_issuer_name(&certificate));
            }
        }
        way.push_back(std::move(step));
        keep(way, verdict > 0 && meetsPolicies(way) ? verdict : 0);
    }

    // Keeps this way if it is better than the best one so far: it has a better verdict, or both verdicts are
    // 0 and this way is longer.
    void keep(const std::vector<Step>& way, int verdict) {
        if (verdict > best_.verdict || (best_.verdict == 0 && way.size() > best_.members.size())) {
            best_.verdict = verdict;
            best_.members.clear();
            for (const Step& step : way) {
                best_.members.emplace_back(X509_dup(step.certificate.get()));
            }
        }
    }

    // The next candidate that has issued the last certificate of the way; null when there is none, or when
    // the search has reached one of its limits.
    X509* nextIssuer(std::vector<Step>& way) {
        Step& last = way.back();
        while (way.size() < longestChain && last.next < last.issuers.size()) {
            X509* const candidate = last.issuers[last.next++].get();
            // Thousands of certificates with one name must not keep the search busy.
            if (checks_ == 0 || time_.isOver()) {
                return nullptr;
            }
            --checks_;
            // The names are checked last, because each may be compared with thousands of constraints.
            if (mayIssue(candidate, way) && isSignedBy(*last.certificate, *candidate) &&
                permitsNamesOf(candidate, way, time_)) {
                return candidate;
            }
        }
        return nullptr;
    }

    bool mayIssue(X509* candidate, const std::vector<Step>& way) const {
        const auto isCandidate = [&](const Step& step) {
            return X509_cmp(step.certificate.get(), candidate) == 0;
        };
        if (std::ranges::any_of(way, isCandidate) || !isAuthority(candidate) || !isStrong(*candidate) ||
            !mayIssueFor(*candidate, *way.front().certificate) ||
            (instant_ && !countsAt(*candidate, *instant_))) {
            return false;
        }
        const long allowed = X509_get_pathlen(candidate);
        const auto between = std::count_if(way.begin() + 1, way.end(), [](const Step& step) {
            return !isSelfIssued(step.certificate.get());
        });
        return allowed < 0 || between <= allowed;
    }

    const std::vector<PDFCert>& avoided_;
    const KeyStore roots_{StoreKind::trustedRoots};
    // This member stands in front of `whole_` and `time_`, so that the time for reading the user's
    // certificates doesn't count.
    const quillmark::OwnCertificates& own_ = SharedEffort::current().ownCertificates();
    std::vector<X509Owner> candidates_;
    std::optional<std::int64_t> instant_;
    FoundChain best_;
    const TimeAllowance::Use whole_{SharedEffort::current().chains};
    const TimeAllowance::Use time_{SharedEffort::current().computing,
                                   std::clamp<TimeAllowance::Time>(whole_.left(), TimeAllowance::Time::zero(),
                                                                   std::chrono::milliseconds(20))};
    int checks_ = 2000;
};

// Whether a certificate below an untrusted root names no servers for its revocation. If it names any, its
// revocation stays unknown: a stranger's certificate must not make us call any address.
bool needsNoCheck(const PDFCert& certificate) {
    PDFCertImpl& content = PDFCertImpl::of(certificate);
    if (!respondersOf(*content.certificate).areNamed && !listsOf(*content.certificate, {}).areNamed) {
        return true;
    }
    content.revocationSource = 3;
    return false;
}

}  // namespace

FoundChain findChain(const PDFCert& certificate, const std::vector<PDFCert>& extraCerts, std::int64_t instant,
                     const std::vector<PDFCert>& avoided) {
    const quillmark::CryptoErrorScope errors;
    const CertificateEffort effort;
    X509& start = *reinterpret_cast<X509*>(certificate.getX509());
    ChainSearch search(certificate, extraCerts, avoided);
    FoundChain found = search.find(start, instant);
    found.isInDate = found.verdict > 0 && isValidAt(start, instant);
    if (found.verdict == 0) {
        FoundChain other = search.find(start, std::nullopt);
        if (other.verdict > 0 || other.members.size() > found.members.size()) {
            found = std::move(other);
        }
    }
    return found;
}

int PDFCert::getChain(std::vector<PDFCert>& chain, std::vector<PDFCert>& extraCerts, bool checkRevocation,
                      const char* date, const char* cacheFolder, const char* directoryServers, int fetchFlags,
                      int ocspNoNonce) const {
    const CertificateEffort effort;
    const std::int64_t instant = instantOfDate(date);
    std::vector<PDFCert> replaced;  // authorities that were revoked without harm to their keys
    const auto judge = [&](std::vector<PDFCert>& members) {
        FoundChain found;
        if (getX509()) {
            found = findChain(*this, extraCerts, instant, replaced);
        }
        members.clear();
        for (X509Owner& member : found.members) {
            PDFCertImpl::of(members.emplace_back()).certificate = std::move(member);
        }
        if (!found.isInDate) {
            return 0;
        }
        // No server is asked about the root, because no authority above the root could revoke it.
        for (std::size_t index = 0; checkRevocation && index + 1 < members.size(); ++index) {
            const auto isGoodAt = [&](const char* time, int flags) {
                return members[index].checkCRL(time, cacheFolder, directoryServers, &members[index + 1],
                                               &members, flags, ocspNoNonce);
            };
            if (found.verdict == 2 ? !isGoodAt(date, fetchFlags) : !needsNoCheck(members[index])) {
                // With the flag `forStamp` and a date in 1970, checkCRL() ignores a revocation that did no
                // harm to the key.
                constexpr int forStamp = 2;
                if (found.verdict == 2 && index > 0 && isGoodAt("19700102000000Z", fetchFlags | forStamp)) {
                    replaced.push_back(members[index]);
                }
                return 0;
            }
        }
        return found.verdict;
    };
    const int verdict = judge(chain);
    // An authority that was revoked without harm to its key may have another certificate for the same key.
    constexpr std::size_t mostReplaced = 4;
    for (std::size_t count = 1; count == replaced.size() && count <= mostReplaced; ++count) {
        if (std::vector<PDFCert> other; judge(other) == 2) {
            chain = std::move(other);
            return 2;
        }
    }
    return verdict;
}

bool PDFCert::maySign() const {
    const quillmark::CryptoErrorScope errors;
    return certificate_->certificate && PDF_DigSign::maySign(*certificate_->certificate);
}

}  // namespace PDF_DigSign
