#pragma once

#include <openssl/x509v3.h>

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/cryptoObjects.h"

// The addresses that a certificate names for questions about its revocation. All texts are UTF-8.
namespace PDF_DigSign {

using DistributionPointsOwner = quillmark::CryptoOwner<CRL_DIST_POINTS, CRL_DIST_POINTS_free>;

// How many seconds the clock of a server, or ours, may be wrong. This is more than an hour, because somebody
// may have forgotten to set a clock to summer time.
constexpr std::int64_t clockTolerance = 3900;

// The time at which a certificate must not have been revoked.
struct RevocationTime {
    std::optional<std::int64_t> date = {};  // empty for the present time
    // For the certificate of a time-stamping authority: the time of its time stamp. The time stamp stays good
    // when the certificate was revoked later without harm to its key, for example because the authority
    // closed.
    std::optional<std::int64_t> stamp = {};
};

struct Revocation {
    std::optional<std::int64_t> since, invalid;  // `invalid`: since when somebody else may have had the key
    // The reason as its number in revocation lists; -1 when no reason is stated.
    long reason = -1;
    bool countsAt(const RevocationTime& time) const;
};

struct RevocationSources {
    bool areNamed = false;  // also true when the addresses in the certificate can't be read
    std::vector<std::string> addresses;
};

// The responders that answer by OCSP.
RevocationSources respondersOf(const X509& certificate);

// The revocation lists. Some certificates tell only the place of a list in a directory, by its name or by an
// address without a server, such as "ldap:///CN=...". Each of the `directoryServers`, followed by this place,
// then makes an address. Commas separate the servers. When there is none, "ldap:/" stands in front of a name.
RevocationSources listsOf(const X509& certificate, const std::string& directoryServers);

// The delta lists, which tell what the issuer has revoked since he made this list. Returns the addresses that
// the list names. When it says nothing about delta lists, returns those that the certificate names.
std::vector<std::string> deltaListsOf(const X509_CRL& list, const X509& certificate,
                                      const std::string& directoryServers);

}  // namespace PDF_DigSign
