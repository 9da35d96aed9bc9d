#pragma once

#include <string>

#include "digsign/trust/revocationSources.h"
#include "platform/cryptoObjects.h"

// Certificate revocation lists: fetching, keeping and reading them.
namespace PDF_DigSign {

// A folder with the lists of the last hours, each in a file named after its address. Without a folder there
// is no cache: nothing is kept and nothing found.
class ListCache {
public:
    explicit ListCache(const char* folder);

    // A list of this issuer that is not outdated and was fetched less than 6 hours ago; otherwise null.
    quillmark::X509CrlOwner find(const std::string& address, const X509& issuer) const;
    void keep(const std::string& address, const std::string& content) const;

private:
    std::string fileFor(const std::string& address) const;

    std::string folder_;
};

// What an http, https or ldap address delivers, within the common time; empty for any other one and on
// failure.
std::string fetchList(const std::string& address, bool allowLdap);

// Null when the issuer hasn't soundly signed it.
quillmark::X509CrlOwner readList(const std::string& der, const X509& issuer);

enum class ListVerdict { useless, notRevoked, revoked };

// Whether the certificate is revoked, or was at that time. `useless`: outdated or not a complete list for
// such a certificate.
ListVerdict lookUp(const X509& certificate, X509_CRL& list, const X509& issuer, const RevocationTime& time);

}  // namespace PDF_DigSign
