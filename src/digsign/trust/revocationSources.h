#pragma once

#include <openssl/x509v3.h>

#include <cstdint>
#include <string>
#include <vector>

#include "platform/cryptoObjects.h"

// Where a certificate says that its revocation can be looked up. All texts are UTF-8.
namespace PDF_DigSign {

using DistributionPointsOwner = quillmark::CryptoOwner<CRL_DIST_POINTS, CRL_DIST_POINTS_free>;

// How many seconds the clock of a server, or ours, may be wrong: an hour when somebody has forgotten the
// summer time.
constexpr std::int64_t clockTolerance = 3900;

// The first OCSP responder; empty when there is none.
std::string ocspAddressOf(const X509& certificate);

struct ListAddresses {
    bool hasExtension = false;  // the certificate wants its CRL to be looked at, even if none can be found
    std::vector<std::string> addresses;
};

// `directoryServers` are URL prefixes, separated by commas, under which the directory names among the
// distribution points are looked up; without any they become "ldap:/CN=...".
ListAddresses listAddressesOf(const X509& certificate, const std::string& directoryServers);

}  // namespace PDF_DigSign
