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

// A revocation list. It may have millions of entries, so libcrypto decodes an entry only when the entry is
// needed.
struct RevocationList {
    struct Entry {
        std::string_view serial, whole;
    };

    std::unique_ptr<const std::string> content = nullptr;  // in DER
    // The list without its entries. Null when the list is damaged or has no good signature of the issuer.
    quillmark::X509CrlOwner head = nullptr;
    // The entries about certificates that the list's issuer has issued, sorted by serial number.
    std::vector<Entry> entries = {};
    // Whether the server has just sent this list. Also true for a stored list when the server has just sent
    // an older one.
    bool isFetched = false;
};

// A folder that keeps fetched lists, each in a file whose name is made from the address of the list. When no
// folder is given, nothing is kept and nothing is found.
class ListCache {
public:
    // With `onlyReplace`, find() finds nothing, so that every list is fetched again. keep() then stores a
    // list only when the folder already has one for the same address.
    enum class Use { all, onlyReplace };
    ListCache(const char* folder, Use use);

    // Returns the stored list if the issuer signed it, it isn't outdated, and it was stored in the last 6
    // hours. Otherwise returns a list without a head. When too many bytes of lists have been read already,
    // every call returns a list without a head.
    RevocationList find(const std::string& address, const X509& issuer) const;
    // Stores a list that a server has sent, and returns it. The list is stored even when it isn't signed with
    // the key of `issuer`, because it may be signed with another key of the same authority.
    // The folder may already have another list for this address. If both lists are signed with the key of
    // `issuer`, both are returned, the newer one first, and the newer one stays in the folder. If only the
    // other list is signed with this key, it stays in the folder until it is outdated.
    // A sent list without a date, or with a date in the future, is never stored, and always returned alone.
    std::vector<RevocationList> keep(const std::string& address, RevocationList sent,
                                     const X509& issuer) const;
    // Makes find() ignore the stored list. The file stays, so that no older list replaces it.
    void expire(const std::string& address) const;

private:
    std::string fileFor(const std::string& address) const;

    std::string folder_;
    Use use_;
};

// Fetches a list from an http or https address, or from an ldap address when `allowLdap` is true. Returns an
// empty text for any other address, on failure, and when the limits that all lists share are reached.
std::string fetchList(const std::string& address, bool allowLdap, const quillmark::HttpLimits& allowed);

// Reads a list in DER or PEM. The result has no head when the list is damaged or has no good signature of the
// issuer.
RevocationList readList(std::string content, const X509& issuer);

enum class ListVerdict { useless, notRevoked, revoked };

// Whether the list states its own address, and the certificate names this address for its lists.
bool isPlacedFor(const X509& certificate, const X509_CRL& list);

// Whether the certificate was revoked at the given time. Without a time, the present time counts. Returns
// `useless` when the list can't tell, for example because it is outdated.
ListVerdict lookUp(const X509& certificate, const RevocationList& list, const X509& issuer,
                   const RevocationTime& time);

// Looks the certificate up in a delta list, which tells what has changed since the complete list was made.
// Entries that end a suspension are ignored. So a certificate that `complete` suspends stays suspended until
// there is a new complete list.
ListVerdict lookUpChanges(const X509& certificate, const RevocationList& delta, const X509_CRL& complete,
                          const RevocationTime& time);

// Whether the delta list needs a later complete list than `complete`.
bool isSuperseded(const X509_CRL& complete, const X509_CRL& delta);

}  // namespace PDF_DigSign
