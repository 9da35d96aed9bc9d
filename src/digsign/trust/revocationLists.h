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

// A revocation list. It may have millions of entries, of which libcrypto decodes only those that somebody
// asks for.
struct RevocationList {
    struct Entry {
        std::string_view serial, whole;
    };

    std::unique_ptr<const std::string> content = nullptr;  // in DER
    // The list without its entries; null when the list is damaged or the issuer hasn't signed it.
    quillmark::X509CrlOwner head = nullptr;
    // The entries for the issuer's own certificates, by serial number.
    std::vector<Entry> entries = {};
    bool isFetched = false;  // fetched just now, or newer than the fetched list
};

// A folder with the lists of the last hours, each in a file named after its address. Without a folder there
// is no cache: nothing is kept and nothing found.
class ListCache {
public:
    // `onlyReplace` is for callers that want newly fetched lists: find() gives them none, and keep() only
    // replaces a list that the folder already has.
    enum class Use { all, onlyReplace };
    ListCache(const char* folder, Use use);

    // Returns the stored list if this issuer signed it, it isn't outdated, and it was fetched less than 6
    // hours ago. Otherwise returns an empty list.
    RevocationList find(const std::string& address, const X509& issuer) const;
    // Stores the list that a server has sent, unless the stored list is newer. Returns the sent list and the
    // list that was stored before, the newer list first. Returns only the sent list when no other list was
    // stored, or when one of the two lists isn't signed with the key of `issuer`. A sent list that isn't
    // signed with this key may be signed with another key of the same authority. Such a list replaces a
    // stored list with a good signature only when the stored list is outdated.
    std::vector<RevocationList> keep(const std::string& address, RevocationList sent,
                                     const X509& issuer) const;
    // Makes find() ignore the stored list. The file stays, so that no older list replaces it.
    void expire(const std::string& address) const;

private:
    std::string fileFor(const std::string& address) const;

    std::string folder_;
    Use use_;
};

// Fetches a list from an http, https or ldap address, within the limits that all lists share. Empty for any
// other address and on failure.
std::string fetchList(const std::string& address, bool allowLdap, const quillmark::HttpLimits& allowed);

// Reads a list in DER or PEM. The result has no head when the list is damaged or has no good signature of the
// issuer.
RevocationList readList(std::string content, const X509& issuer);

enum class ListVerdict { useless, notRevoked, revoked };

// Whether the list states its own address, and the certificate names this address for its lists.
bool isPlacedFor(const X509& certificate, const X509_CRL& list);

// Whether the certificate is revoked, or was revoked at the given time. Returns `useless` when the list can't
// tell, for example because it is outdated.
ListVerdict lookUp(const X509& certificate, const RevocationList& list, const X509& issuer,
                   const RevocationTime& time);

// Looks the certificate up in a delta list, which tells what has changed since the complete list was made. A
// delta list only adds revocations: a suspension ends with the next complete list.
ListVerdict lookUpChanges(const X509& certificate, const RevocationList& delta, const X509_CRL& complete,
                          const RevocationTime& time);

// Whether the delta list needs a later complete list than `complete`.
bool isSuperseded(const X509_CRL& complete, const X509_CRL& delta);

}  // namespace PDF_DigSign
