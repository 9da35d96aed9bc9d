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
    // The list without its entries; null when the issuer hasn't signed the list.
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

    // A list of this issuer that is not outdated and was fetched less than 6 hours ago; otherwise an empty
    // one.
    RevocationList find(const std::string& address, const X509& issuer) const;
    // Stores the list that a server has sent, unless the stored list is newer. Returns both lists, the newer
    // one first, or only the sent list when one of them lacks a good signature. A list that this key of the
    // issuer hasn't signed may be signed with another of the issuer's keys. Such a list replaces one with a
    // good signature only when the good one is outdated.
    std::vector<RevocationList> keep(const std::string& address, RevocationList sent,
                                     const X509& issuer) const;
    // Lets find() pass over the kept list. The file stays, so that no older list replaces it.
    void expire(const std::string& address) const;

private:
    std::string fileFor(const std::string& address) const;

    std::string folder_;
    Use use_;
};

// Fetches a list from an http, https or ldap address, within the limits that all lists share. Empty for any
// other address and on failure.
std::string fetchList(const std::string& address, bool allowLdap, const quillmark::HttpLimits& allowed);

// Reads a list in DER or PEM. The result has no head when the issuer's signature is missing or proves
// nothing.
RevocationList readList(std::string content, const X509& issuer);

enum class ListVerdict { useless, notRevoked, revoked };

// Whether the list states its own address, and the certificate names this address for its lists.
bool isPlacedFor(const X509& certificate, const X509_CRL& list);

// Whether the certificate is revoked, or was revoked at the given time. The list is `useless` when it is
// outdated, or isn't complete for such certificates.
ListVerdict lookUp(const X509& certificate, const RevocationList& list, const X509& issuer,
                   const RevocationTime& time);

// Looks the certificate up in a delta list, which tells what has changed since the complete list was made. A
// delta list only adds revocations: a suspension ends with the next complete list.
ListVerdict lookUpChanges(const X509& certificate, const RevocationList& delta, const X509_CRL& complete,
                          const RevocationTime& time);

// Whether the delta list builds on a later complete list than this one.
bool isSuperseded(const X509_CRL& complete, const X509_CRL& delta);

}  // namespace PDF_DigSign
