#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "digsign/trust/revocationSources.h"
#include "platform/cryptoObjects.h"
#include "platform/httpClient.h"

// Certificate revocation lists: fetching, keeping and reading them.
namespace PDF_DigSign {

// What an issuer has signed. Lists have millions of entries, of which libcrypto takes apart only those that
// somebody asks for.
struct RevocationList {
    struct Entry {
        std::string_view serial, whole;
    };

    std::unique_ptr<const std::string> content = nullptr;  // in DER
    quillmark::X509CrlOwner head = nullptr;  // without the entries; null: nothing that he has signed
    std::vector<Entry> entries = {};         // of his own certificates, by serial number; within `content`
    bool isFetched = false;                  // just now, or newer than what was
};

// A folder with the lists of the last hours, each in a file named after its address. Without a folder there
// is no cache: nothing is kept and nothing found.
class ListCache {
public:
    // Who asks for new lists finds none, but replaces those that others would find.
    enum class Use { all, onlyReplace };
    ListCache(const char* folder, Use use);

    // A list of this issuer that is not outdated and was fetched less than 6 hours ago; otherwise an empty
    // one.
    RevocationList find(const std::string& address, const X509& issuer) const;
    // Puts what a server has sent in the place of an older list, and gives both, the newer one first. What
    // isn't from this issuer, but perhaps from his other key, leaves his own list until that is outdated.
    std::vector<RevocationList> keep(const std::string& address, RevocationList sent,
                                     const X509& issuer) const;
    // The kept list isn't found any more, but no older one replaces it.
    void expire(const std::string& address) const;

private:
    std::string fileFor(const std::string& address) const;

    std::string folder_;
    Use use_;
};

// What an http, https or ldap address delivers, within the common time and size; empty for any other one and
// on failure.
std::string fetchList(const std::string& address, bool allowLdap, const quillmark::HttpLimits& allowed);

// In DER or PEM. Without a head when the issuer hasn't soundly signed it.
RevocationList readList(std::string content, const X509& issuer);

enum class ListVerdict { useless, notRevoked, revoked };

// Whether the list says that its place is one of those where the certificate wants it to be looked for.
bool isPlacedFor(const X509& certificate, const X509_CRL& list);

// Whether the certificate is revoked, or was at that time. `useless`: outdated or not a complete list for
// such a certificate.
ListVerdict lookUp(const X509& certificate, const RevocationList& list, const X509& issuer,
                   const RevocationTime& time);

// The same by a delta list, which tells what has changed since the complete one was made. It only adds
// revocations: a suspension ends with the next complete list.
ListVerdict lookUpChanges(const X509& certificate, const RevocationList& delta, const X509_CRL& complete,
                          const RevocationTime& time);

// Whether the delta list builds on a later complete list than this one.
bool isSuperseded(const X509_CRL& complete, const X509_CRL& delta);

}  // namespace PDF_DigSign
