#include <openssl/x509v3.h>

#include <algorithm>
#include <cstring>
#include <ctime>

#include "digsign/certificates/PDFCert.h"
#include "digsign/certificates/PDFCertImpl.h"
#include "digsign/certificates/certificateDates.h"
#include "digsign/trust/certificateEffort.h"
#include "digsign/trust/certificateRules.h"
#include "digsign/trust/ocspQuery.h"
#include "digsign/trust/revocationLists.h"
#include "digsign/trust/revocationSources.h"
#include "digsign/trust/sharedEffort.h"
#include "platform/asn1Values.h"
#include "platform/cryptoErrors.h"
#include "platform/textEncoding.h"

// A certificate that names no addresses for questions about its revocation counts as not revoked. For all
// others, the OCSP responders are asked first, one after the other, until one gives a usable answer. They
// can't be asked when the caller gives no issuer. Without a usable answer, the newest revocation list
// decides. When no list can be used either, an answer that has run out may still tell what was revoked at an
// earlier time. Otherwise the result is "could not be checked", never "not revoked".
//
// Some authorities also have delta lists, which tell what has changed since a complete list was made. Delta
// lists may be missing, because a complete list is valid without them, and many authorities name an address
// for delta lists that nobody outside can reach.

namespace PDF_DigSign {

namespace {

enum Source { fromList = 1, fromOcsp = 2, noSource = 3 };

// Returns the given issuer, or the certificate itself when no issuer is given. Returns null when the
// certificate isn't signed with the key of that issuer.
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

X509& x509(const PDFCert& certificate) {
    return *PDFCertImpl::of(certificate).certificate;
}

// The member of the chain that has certified the issuer; null when there is none.
PDFCert* certifierOf(const X509& issuer, std::vector<PDFCert>& chain) {
    const auto found = std::ranges::find_if(chain, [&](const PDFCert& member) {
        return member.getX509() && isStrong(x509(member)) && isSignedBy(issuer, x509(member));
    });
    return found == chain.end() ? nullptr : &*found;
}

// The certificates of the issuer in the user's stores. An authority that has changed its key may sign all its
// lists with the new key. The same certifier must have certified the new key, because another authority may
// have certified somebody else under the issuer's name. The key of the certificate in question is left out,
// because a thief of this key could sign a list with it.
std::vector<PDFCert> otherKeysOf(const X509& issuer, const PDFCert& certifier, const X509& certificate) {
    constexpr int byConstraints = 1;
    std::vector<PDFCert> found;
    for (const quillmark::X509Owner& other :
         SharedEffort::current().ownCertificates().named(*X509_get_subject_name(&issuer))) {
        if (X509_check_ca(other.get()) == byConstraints && isValidAt(*other, std::time(nullptr)) &&
            EVP_PKEY_eq(X509_get0_pubkey(other.get()), X509_get0_pubkey(&certificate)) != 1 &&
            isStrong(*other) && isSignedBy(*other, x509(certifier))) {
            PDFCertImpl::of(found.emplace_back()).certificate = quillmark::shared(other.get());
        }
    }
    return found;
}

// The time when the list was made; nothing when the list is damaged or isn't signed by the issuer.
std::optional<std::int64_t> madeWhen(const RevocationList& list) {
    return list.head ? quillmark::secondsOfAsn1(X509_CRL_get0_lastUpdate(list.head.get())) : std::nullopt;
}

// The revocation lists of one issuer.
struct IssuerLists {
    const X509& issuer;
    ListCache cache;
    bool allowLdap;
    const std::string& servers;
    // Whether the authority signed the certificate in question with another key than that of `issuer`. Lists
    // by the key of `issuer` may then be about other certificates only. So a list counts only when it states
    // its own address, and the certificate names this address for its lists.
    bool isOtherKey = false;
    // A responder has called the certificate revoked at this time. Lists that were made before can't know it.
    std::optional<std::int64_t> revokedByThen = {};

    // The verdict of `judge` on the newest useful list. Kept lists are looked at first. When none of them is
    // useful, all web servers are asked, because one of them may still have an older list than the others. An
    // LDAP server is asked only if no server before it gave a useful list.
    template <typename Judge>
    ListVerdict newestVerdict(std::map<std::string, std::vector<RevocationList>>& known,
                              const std::vector<std::string>& addresses, const quillmark::HttpLimits& limits,
                              Judge&& judge) const {
        ListVerdict verdict = ListVerdict::useless;
        std::optional<std::int64_t> newest;
        const auto ask = [&](const std::vector<RevocationList>& lists) {
            for (const RevocationList& list : lists) {
                const auto made = madeWhen(list);
                const ListVerdict answer = made > newest ? judge(list) : ListVerdict::useless;
                if (answer != ListVerdict::useless) {
                    verdict = answer;
                    newest = made;
                }
            }
        };
        for (const std::string& address : addresses) {
            std::vector<RevocationList>& lists = known[address + derOf(&issuer)];
            if (lists.empty()) {
                lists.push_back(cache.find(address, issuer));
            }
            ask(lists);
        }
        if (verdict != ListVerdict::useless) {
            return verdict;
        }
        for (const std::string& address : addresses) {
            std::vector<RevocationList>& lists = known[address + derOf(&issuer)];
            const bool isNeeded = verdict == ListVerdict::useless;
            if (!lists.front().isFetched && (isNeeded || quillmark::isWebAddress(address))) {
                fetch(address, isNeeded ? limits : withLittlePatience(limits), lists);
                ask(lists);
            }
        }
        return verdict;
    }

    void fetch(const std::string& address, const quillmark::HttpLimits& limits,
               std::vector<RevocationList>& lists) const {
        if (std::string sent = fetchList(address, allowLdap, limits); !sent.empty()) {
            lists = cache.keep(address, readList(std::move(sent), issuer), issuer);
            lists.front().isFetched = true;
        }
    }

    ListVerdict lookUp(const X509& certificate, const std::vector<std::string>& addresses,
                       const RevocationTime& time) const {
        return newestVerdict(
            SharedEffort::current().lists, addresses, serverLimits().list, [&](const RevocationList& list) {
                if (madeWhen(list) < revokedByThen ||
                    (isOtherKey && !(list.head && isPlacedFor(certificate, *list.head)))) {
                    return ListVerdict::useless;
                }
                const ListVerdict verdict = PDF_DigSign::lookUp(certificate, list, issuer, time);
                return verdict == ListVerdict::notRevoked ? lookUpSince(certificate, list, time) : verdict;
            });
    }

    // Asks the delta lists about a certificate that the complete list doesn't revoke. If they don't revoke it
    // either, returns `useless` when the complete list comes from the cache and there is a newer complete
    // list.
    ListVerdict lookUpSince(const X509& certificate, const RevocationList& list,
                            const RevocationTime& time) const {
        bool isOld = false;
        const ListVerdict verdict =
            newestVerdict(SharedEffort::current().deltaLists, deltaListsOf(*list.head, certificate, servers),
                          withLittlePatience(serverLimits().list), [&](const RevocationList& delta) {
                              isOld |= !list.isFetched && delta.head && isSuperseded(*list.head, *delta.head);
                              return lookUpChanges(certificate, delta, *list.head, time);
                          });
        return verdict == ListVerdict::revoked ? verdict
               : isOld                         ? ListVerdict::useless
                                               : ListVerdict::notRevoked;
    }

    // Whether the responder's answer counts. The responder's own certificate must not be revoked. If this
    // certificate names no lists, it is looked up in the lists for the certificate in question. When no list
    // can be fetched, somebody may be withholding the list: then an answer "good" doesn't count.
    bool trust(const X509& responder, OcspAnswer answer, const RevocationSources& ofCertificate) const {
        const RevocationSources own = listsOf(responder, servers);
        const RevocationSources& lists = own.areNamed ? own : ofCertificate;
        if (X509_get_ext_by_NID(&responder, NID_id_pkix_OCSP_noCheck, -1) >= 0 || !lists.areNamed) {
            // The extension says that this certificate needs no check. When no list is named, the certificate
            // can't be checked.
            return true;
        }
        const ListVerdict verdict = lookUp(responder, lists.addresses, {});
        return verdict == ListVerdict::notRevoked ||
               (verdict == ListVerdict::useless && answer != OcspAnswer::good);
    }
};

}  // namespace

bool PDFCert::checkCRL(const char* date, const char* cacheFolder, const char* directoryServers,
                       PDFCert* issuer, std::vector<PDFCert>* chain, int fetchFlags, int ocspNoNonce) {
    const quillmark::CryptoErrorScope errors;
    X509* certificate = certificate_->certificate.get();
    if (!certificate) {
        return false;
    }
    int& source = certificate_->revocationSource;
    const RevocationSources responders = respondersOf(*certificate);
    const std::string servers =
        converted(directoryServers ? directoryServers : "", quillmark::narrowEncoding(), "UTF-8");
    const RevocationSources lists = listsOf(*certificate, servers);
    if (!responders.areNamed && !lists.areNamed) {
        return true;  // this issuer tells nothing about revocation
    }

    source = noSource;
    X509* const signer = issuerOf(certificate, issuer);
    if (!signer) {
        return false;
    }
    const CertificateEffort effort;
    const ListCache cache(cacheFolder, fetchFlags & 4 ? ListCache::Use::onlyReplace : ListCache::Use::all);
    IssuerLists known{*signer, cache, (fetchFlags & 1) == 0, servers};
    RevocationTime time;
    if (date && *date) {
        (fetchFlags & 2 ? time.stamp : time.date) = instantOfDate(date);
    }
    const auto decide = [&](OcspAnswer answer) {
        source = fromOcsp;
        if (answer == OcspAnswer::revokedOrUnknown) {  // lists in the cache may lack this revocation
            std::ranges::for_each(lists.addresses, [&](const auto& address) { cache.expire(address); });
        }
        return answer == OcspAnswer::good;
    };
    const bool hasIssuer = issuer && issuer->getX509();
    OcspAnswer old = OcspAnswer::none;
    std::optional<std::int64_t> revokedByThen;
    for (std::size_t index = 0; hasIssuer && index < responders.addresses.size(); ++index) {
        const auto [answer, made, isOld, deputy] =
            askOcsp(responders.addresses[index], *certificate, *signer, ocspNoNonce == 0, time);
        if (answer != OcspAnswer::none && (!deputy || known.trust(*deputy, answer, lists))) {
            // An earlier responder may know of a revocation since this answer was made.
            if (!isOld && (answer != OcspAnswer::good || made >= revokedByThen)) {
                return decide(answer);
            }
            old = std::max(old, answer);
            if (answer == OcspAnswer::revokedOrUnknown) {
                revokedByThen = std::max(revokedByThen, made);
            }
        }
    }
    known.revokedByThen = revokedByThen;
    ListVerdict verdict = known.lookUp(*certificate, lists.addresses, time);
    PDFCert* const certifier =
        verdict == ListVerdict::useless && chain ? certifierOf(*signer, *chain) : nullptr;
    for (PDFCert& other :
         certifier ? otherKeysOf(*signer, *certifier, *certificate) : std::vector<PDFCert>()) {
        const IssuerLists byOther{x509(other), known.cache, known.allowLdap, servers, true, revokedByThen};
        const ListVerdict stated = byOther.lookUp(*certificate, lists.addresses, time);
        if (stated != ListVerdict::useless && other.checkCRL(nullptr, cacheFolder, directoryServers,
                                                             certifier, nullptr, fetchFlags, ocspNoNonce)) {
            verdict = stated;
            break;
        }
    }
    // Lists may leave out a revoked certificate once it has expired.
    const bool isLeftOut =
        old == OcspAnswer::revokedOrUnknown && X509_cmp_current_time(X509_get0_notAfter(certificate)) < 0;
    if (old != OcspAnswer::none && (verdict == ListVerdict::useless || isLeftOut)) {
        return decide(old);
    }
    if (verdict != ListVerdict::useless) {
        source = fromList;
    }
    return verdict == ListVerdict::notRevoked;
}

std::vector<const char*> PDFCert::getCrlUrl() {
    std::vector<const char*> copies;
    if (const X509* certificate = certificate_->certificate.get()) {
        for (const std::string& address : listsOf(*certificate, {}).addresses) {
            copies.push_back(strdup(converted(address, "UTF-8", quillmark::narrowEncoding()).c_str()));
        }
    }
    return copies;
}

std::string PDFCert::getOcspUrl() {
    const X509* certificate = certificate_->certificate.get();
    const auto addresses = certificate ? respondersOf(*certificate).addresses : std::vector<std::string>();
    return addresses.empty() ? std::string() : addresses.front();
}

}  // namespace PDF_DigSign
