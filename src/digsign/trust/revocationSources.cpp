#include "digsign/trust/revocationSources.h"

#include <strings.h>

#include <algorithm>
#include <string_view>

#include "platform/asn1Values.h"
#include "platform/cryptoErrors.h"
#include "platform/hexText.h"
#include "platform/textEncoding.h"

namespace PDF_DigSign {

namespace {

// The value as a part of a directory name in an address. Characters with a special meaning there, and blanks
// at the start and end, are written as "%5C" and their hexadecimal code. "%5C" stands for a backslash.
std::string escapedValue(const std::string& value) {
    constexpr std::string_view special("\0,+;<>\"\\%?#", 11);
    std::string result;
    for (std::size_t place = 0; place < value.size(); ++place) {
        const char one = value[place];
        const bool isOuterBlank = one == ' ' && (place == 0 || place + 1 == value.size());
        if (isOuterBlank || special.find(one) != special.npos) {
            result += "%5C";
            quillmark::appendHex(result, static_cast<unsigned char>(one), quillmark::HexCase::upper);
        } else {
            result += one;
        }
    }
    return result;
}

// The part of an address that names a place in a directory, and the attribute to read there. Addresses write
// a name from its last entry to its first, and join entries that belong together by "+".
std::string directoryPath(const X509_NAME* name, const char* attribute) {
    std::string path;
    int set = -1;
    for (int index = X509_NAME_entry_count(name) - 1; index >= 0; --index) {
        const X509_NAME_ENTRY* entry = X509_NAME_get_entry(name, index);
        path += path.empty() ? "" : X509_NAME_ENTRY_set(entry) == set ? "+" : ",";
        set = X509_NAME_ENTRY_set(entry);
        path += quillmark::typeNameOfAsn1(X509_NAME_ENTRY_get_object(entry)) + "=" +
                escapedValue(
                    quillmark::encodeText(quillmark::textOfAsn1(X509_NAME_ENTRY_get_data(entry)), "UTF-8")
                        .value_or(std::string()));
    }
    return path.empty() ? path : path + "?" + attribute + ";binary";
}

// The beginnings of addresses on these servers. A server may also be given as "host" or "host:port".
std::vector<std::string> prefixesOf(const std::string& directoryServers) {
    std::vector<std::string> prefixes;
    for (std::size_t start = 0; start <= directoryServers.size();) {
        const std::size_t end = std::min(directoryServers.find(',', start), directoryServers.size());
        if (end > start) {
            const std::string server = directoryServers.substr(start, end - start);
            // Without the slash at the end, what follows could change the host.
            prefixes.push_back((server.find(":/") == server.npos ? "ldap://" : "") + server +
                               (server.ends_with('/') ? "" : "/"));
        }
        start = end + 1;
    }
    if (prefixes.empty()) {
        prefixes.emplace_back("ldap:/");
    }
    return prefixes;
}

// The place in a directory that an address such as "ldap:///CN=..." names. Empty when the address names a
// server, too.
std::string placeWithoutServer(const std::string& address) {
    constexpr std::string_view start = "ldap:///";
    return strncasecmp(address.c_str(), start.data(), start.size()) == 0 ? address.substr(start.size()) : "";
}

std::vector<std::string> addressesOf(const DistributionPointsOwner& points,
                                     const std::string& directoryServers, const char* attribute) {
    // Addresses that name no server are first taken as they are, because the system's LDAP configuration may
    // name one. The given servers come last for them: mostly there is a web address, too, and these servers
    // may be out of reach.
    std::vector<std::string> addresses, lastOnes;
    const std::vector<std::string> prefixes = prefixesOf(directoryServers);
    for (int index = 0; index < sk_DIST_POINT_num(points.get()); ++index) {
        const DIST_POINT_NAME* name = sk_DIST_POINT_value(points.get(), index)->distpoint;
        if (!name || name->type != 0 || sk_GENERAL_NAME_num(name->name.fullname) <= 0) {
            continue;
        }
        for (int place = 0; place < sk_GENERAL_NAME_num(name->name.fullname); ++place) {
            const GENERAL_NAME* one = sk_GENERAL_NAME_value(name->name.fullname, place);
            std::string path;
            if (one->type == GEN_URI) {
                addresses.push_back(quillmark::copyOfAsn1(one->d.uniformResourceIdentifier));
                path = directoryServers.empty() ? "" : placeWithoutServer(addresses.back());
            } else if (one->type == GEN_DIRNAME) {
                path = directoryPath(one->d.directoryName, attribute);
            }
            for (const std::string& prefix : prefixes) {
                if (!path.empty()) {
                    (one->type == GEN_URI ? lastOnes : addresses).push_back(prefix + path);
                }
            }
        }
    }
    addresses.insert(addresses.end(), lastOnes.begin(), lastOnes.end());
    return addresses;
}

}  // namespace

bool Revocation::countsAt(const RevocationTime& time) const {
    constexpr long harmless[] = {CRL_REASON_UNSPECIFIED, CRL_REASON_AFFILIATION_CHANGED,
                                 CRL_REASON_SUPERSEDED, CRL_REASON_CESSATION_OF_OPERATION};
    const bool isHarmless = std::ranges::find(harmless, reason) != std::end(harmless);
    const auto date = time.date || !isHarmless ? time.date : time.stamp;
    return !date || !since || *since <= *date || (invalid && *invalid <= *date);
}

RevocationSources respondersOf(const X509& certificate) {
    const quillmark::CryptoErrorScope errors;
    constexpr std::string_view ocsp = "\x06\x08\x2B\x06\x01\x05\x05\x07\x30\x01";
    RevocationSources result;
    // A certificate should have one extension with these addresses, but some authorities write two.
    for (int place = -1; (place = X509_get_ext_by_NID(&certificate, NID_info_access, place)) >= 0;) {
        X509_EXTENSION* const extension = X509_get_ext(&certificate, place);
        const std::string content = quillmark::copyOfAsn1(X509_EXTENSION_get_data(extension));
        result.areNamed |= content.find(ocsp) != content.npos;  // a damaged extension counts, too
        const quillmark::CryptoOwner<AUTHORITY_INFO_ACCESS, AUTHORITY_INFO_ACCESS_free> access(
            static_cast<AUTHORITY_INFO_ACCESS*>(X509V3_EXT_d2i(extension)));
        for (int index = 0; index < sk_ACCESS_DESCRIPTION_num(access.get()); ++index) {
            const ACCESS_DESCRIPTION* description = sk_ACCESS_DESCRIPTION_value(access.get(), index);
            if (OBJ_obj2nid(description->method) == NID_ad_OCSP && description->location->type == GEN_URI) {
                result.addresses.push_back(
                    quillmark::copyOfAsn1(description->location->d.uniformResourceIdentifier));
            }
        }
    }
    return result;
}

RevocationSources listsOf(const X509& certificate, const std::string& directoryServers) {
    const quillmark::CryptoErrorScope errors;
    RevocationSources result;
    result.areNamed = X509_get_ext_by_NID(&certificate, NID_crl_distribution_points, -1) >= 0;
    const DistributionPointsOwner points(static_cast<CRL_DIST_POINTS*>(
        X509_get_ext_d2i(&certificate, NID_crl_distribution_points, nullptr, nullptr)));
    result.addresses = addressesOf(points, directoryServers, "certificateRevocationList");
    return result;
}

std::vector<std::string> deltaListsOf(const X509_CRL& list, const X509& certificate,
                                      const std::string& directoryServers) {
    void* points = X509_CRL_get_ext_d2i(&list, NID_freshest_crl, nullptr, nullptr);
    if (!points) {
        points = X509_get_ext_d2i(&certificate, NID_freshest_crl, nullptr, nullptr);
    }
    return addressesOf(DistributionPointsOwner(static_cast<CRL_DIST_POINTS*>(points)), directoryServers,
                       "deltaRevocationList");
}

}  // namespace PDF_DigSign
