#include "digsign/trust/revocationLists.h"

#include <openssl/pem.h>
#include <openssl/x509v3.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <iterator>
#include <span>

#include "digsign/certificates/pkcs12Container.h"
#include "digsign/http/httpTransports.h"
#include "digsign/trust/certificateRules.h"
#include "digsign/trust/sharedEffort.h"
#include "platform/asn1Values.h"
#include "platform/digest.h"
#include "platform/fileReplacement.h"
#include "platform/hexText.h"
#include "platform/ldapValue.h"
#include "platform/regularFile.h"

namespace PDF_DigSign {

namespace {

constexpr auto longestKept = std::chrono::hours(6);

// A list that doesn't say when the next list comes is outdated after 31 days. Otherwise an old list would
// count forever.
bool isOutdated(const X509_CRL& list) {
    constexpr std::int64_t longestWithoutEnd = 31 * 24 * 60 * 60;
    const ASN1_TIME* nextUpdate = X509_CRL_get0_nextUpdate(&list);
    const auto seconds = quillmark::secondsOfAsn1(nextUpdate ? nextUpdate : X509_CRL_get0_lastUpdate(&list));
    return !seconds || *seconds + (nextUpdate ? 0 : longestWithoutEnd) < std::time(nullptr);
}

constexpr unsigned char sequence = V_ASN1_SEQUENCE | V_ASN1_CONSTRUCTED;

struct Element {
    unsigned char tag = 0;  // 0 when the data is damaged
    std::string_view whole = {}, content = {};
};

// Removes the first element from `rest` and returns it. When the data is damaged, `rest` becomes empty, and
// the result has the tag 0.
Element takeElement(std::string_view& rest) {
    const auto* const start = reinterpret_cast<const unsigned char*>(rest.data());
    const unsigned char* at = start;
    long size = 0;
    int tag = 0, kind = 0;
    constexpr int isDamaged = 0x80, isEndless = 1;
    if (ASN1_get_object(&at, &size, &tag, &kind, std::ssize(rest)) & (isDamaged | isEndless)) {
        rest = {};
        return {};
    }
    const auto begin = static_cast<std::size_t>(at - start), length = static_cast<std::size_t>(size);
    const Element element{*start, rest.substr(0, begin + length), rest.substr(begin, length)};
    rest.remove_prefix(begin + length);
    return element;
}

// A computer's clock may have been wrong for a while. What it dates later than now tells nothing.
bool isFromFuture(std::int64_t seconds) {
    return seconds > std::time(nullptr) + clockTolerance;
}

// The date of the list, as the list itself states it. The signature isn't checked.
std::optional<std::int64_t> madeAt(std::string_view list) {
    std::string_view parts = takeElement(list).content;
    std::string_view fields = takeElement(parts).content;
    Element field = takeElement(fields);
    while (field.tag == V_ASN1_INTEGER || field.tag == sequence) {  // skips version, algorithm and issuer
        field = takeElement(fields);
    }
    const auto* start = reinterpret_cast<const unsigned char*>(field.whole.data());
    const quillmark::CryptoOwner<ASN1_TIME, ASN1_TIME_free> time(
        d2i_ASN1_TIME(nullptr, &start, std::ssize(field.whole)));
    return quillmark::secondsOfAsn1(time.get());
}

std::string sequenceOf(const std::string& content) {
    const int length = static_cast<int>(content.size());
    std::string result(static_cast<std::size_t>(ASN1_object_size(1, length, V_ASN1_SEQUENCE)), '\0');
    auto* at = reinterpret_cast<unsigned char*>(result.data());
    ASN1_put_object(&at, 1, length, V_ASN1_SEQUENCE, V_ASN1_UNIVERSAL);
    std::ranges::copy(content, at);
    return result;
}

// Whether the list has a good signature of the issuer, and the issuer may sign lists at all. This is checked
// before libcrypto decodes the list, because decoding a forged list could take a hundred times its size in
// memory.
bool isSignedList(const std::string& der, const X509& issuer) {
    using quillmark::CryptoOwner;
    std::string_view rest = der;
    const std::string_view parts = takeElement(rest).content;
    const auto* at = reinterpret_cast<const unsigned char*>(parts.data());
    const unsigned char* const end = at + parts.size();
    const CryptoOwner<ASN1_TYPE, ASN1_TYPE_free> content(d2i_ASN1_TYPE(nullptr, &at, end - at));
    const CryptoOwner<X509_ALGOR, X509_ALGOR_free> algorithm(content ? d2i_X509_ALGOR(nullptr, &at, end - at)
                                                                     : nullptr);
    const CryptoOwner<ASN1_BIT_STRING, ASN1_BIT_STRING_free> signature(
        algorithm ? d2i_ASN1_BIT_STRING(nullptr, &at, end - at) : nullptr);
    EVP_PKEY* const key = X509_get0_pubkey(&issuer);
    return signature && !isForgeable(*algorithm) &&
           (X509_get_key_usage(const_cast<X509*>(&issuer)) & KU_CRL_SIGN) && key &&
           ASN1_item_verify(ASN1_ITEM_rptr(ASN1_ANY), algorithm.get(), signature.get(), content.get(), key) ==
               1;
}

// The date in an extension of an entry.
template <auto getExtension, typename Holder>
std::optional<std::int64_t> dateIn(const Holder& holder, int type) {
    const quillmark::CryptoOwner<ASN1_GENERALIZEDTIME, ASN1_GENERALIZEDTIME_free> date(
        static_cast<ASN1_GENERALIZEDTIME*>(getExtension(&holder, type, nullptr, nullptr)));
    return quillmark::secondsOfAsn1(date.get());
}

// The certificate's serial number as the entries of lists write it.
std::string serialOf(const X509& certificate) {
    const ASN1_INTEGER* const number = X509_get0_serialNumber(&certificate);
    std::string encoded(static_cast<std::size_t>(std::max(i2d_ASN1_INTEGER(number, nullptr), 0)), '\0');
    auto* at = reinterpret_cast<unsigned char*>(encoded.data());
    i2d_ASN1_INTEGER(number, &at);
    std::string_view rest = encoded;
    return std::string(takeElement(rest).content);
}

using EntryOwner = quillmark::CryptoOwner<X509_REVOKED, X509_REVOKED_free>;

EntryOwner decoded(std::string_view entry) {
    const auto* start = reinterpret_cast<const unsigned char*>(entry.data());
    return EntryOwner(d2i_X509_REVOKED(nullptr, &start, std::ssize(entry)));
}

// The revocation that an entry states. An entry that can't be read counts as a revocation at any time.
Revocation revocationIn(const RevocationList::Entry& listed) {
    const EntryOwner entry = decoded(listed.whole);
    if (!entry) {
        return {};
    }
    const quillmark::CryptoOwner<ASN1_ENUMERATED, ASN1_ENUMERATED_free> reason(static_cast<ASN1_ENUMERATED*>(
        X509_REVOKED_get_ext_d2i(entry.get(), NID_crl_reason, nullptr, nullptr)));
    return {.since = quillmark::secondsOfAsn1(X509_REVOKED_get0_revocationDate(entry.get())),
            .invalid = dateIn<X509_REVOKED_get_ext_d2i>(*entry, NID_invalidity_date),
            .reason = reason ? ASN1_ENUMERATED_get(reason.get()) : -1};
}

// Whether the list still knows the certificate, which may have expired. Some lists name a date, and leave out
// all certificates that expired before this date. All other lists are trusted to keep expired certificates.
// Otherwise no signature could be valid after its certificate has expired, not even with a time stamp.
bool remembers(const X509_CRL& list, const X509& certificate) {
    const auto end = quillmark::secondsOfAsn1(X509_get0_notAfter(&certificate));
    const auto made = quillmark::secondsOfAsn1(X509_CRL_get0_lastUpdate(&list));
    if (!end || !made || *made <= *end) {
        return end && made;
    }
    const quillmark::ObjectIdOwner expiredOnList(OBJ_txt2obj("2.5.29.60", 1));
    const int place = X509_CRL_get_ext_by_OBJ(&list, expiredOnList.get(), -1);
    if (place < 0) {
        return true;
    }
    const ASN1_OCTET_STRING* const value = X509_EXTENSION_get_data(X509_CRL_get_ext(&list, place));
    const unsigned char* start = ASN1_STRING_get0_data(value);
    const quillmark::CryptoOwner<ASN1_GENERALIZEDTIME, ASN1_GENERALIZEDTIME_free> since(
        d2i_ASN1_GENERALIZEDTIME(nullptr, &start, ASN1_STRING_length(value)));
    const auto seconds = quillmark::secondsOfAsn1(since.get());
    return seconds && *seconds <= *end;
}

// Whether the certificate names the address of this part of a list. A list may be split into parts, each of
// which states its own address.
bool isPartFor(const X509& certificate, const DIST_POINT_NAME& part) {
    const DistributionPointsOwner points(static_cast<CRL_DIST_POINTS*>(
        X509_get_ext_d2i(&certificate, NID_crl_distribution_points, nullptr, nullptr)));
    for (int index = 0; part.type == 0 && index < sk_DIST_POINT_num(points.get()); ++index) {
        const DIST_POINT_NAME* own = sk_DIST_POINT_value(points.get(), index)->distpoint;
        for (int i = 0; own && own->type == 0 && i < sk_GENERAL_NAME_num(own->name.fullname); ++i) {
            for (int j = 0; j < sk_GENERAL_NAME_num(part.name.fullname); ++j) {
                if (GENERAL_NAME_cmp(sk_GENERAL_NAME_value(own->name.fullname, i),
                                     sk_GENERAL_NAME_value(part.name.fullname, j)) == 0) {
                    return true;
                }
            }
        }
    }
    return false;
}

using ScopeOwner = quillmark::CryptoOwner<ISSUING_DIST_POINT, ISSUING_DIST_POINT_free>;

ScopeOwner scopeOf(const X509_CRL& list) {
    return ScopeOwner(static_cast<ISSUING_DIST_POINT*>(
        X509_CRL_get_ext_d2i(&list, NID_issuing_distribution_point, nullptr, nullptr)));
}

// Returns the list without its entries, and puts these into `entries`. When the list is damaged, the result
// may be damaged, too.
std::string withoutEntries(std::string_view list, std::string_view& entries) {
    std::string_view parts = takeElement(list).content;
    std::string_view fields = takeElement(parts).content;
    std::string others;
    for (int sequences = 0; !fields.empty();) {
        constexpr int placeOfEntries = 3;  // behind the algorithm and the issuer
        const Element field = takeElement(fields);
        if (field.tag == 0) {
            return {};
        }
        if (field.tag == sequence && ++sequences == placeOfEntries) {
            entries = field.content;
        } else {
            others += field.whole;
        }
    }
    return sequenceOf(sequenceOf(others) + std::string(parts));
}

// Whether the entry names this issuer. The result is also true when the entry names no issuer, or can't be
// decoded.
bool isAboutIssuer(std::string_view entry, const X509_NAME& issuer) {
    const EntryOwner read = decoded(entry);
    const quillmark::CryptoOwner<GENERAL_NAMES, GENERAL_NAMES_free> names(static_cast<GENERAL_NAMES*>(
        read ? X509_REVOKED_get_ext_d2i(read.get(), NID_certificate_issuer, nullptr, nullptr) : nullptr));
    for (int index = 0; index < sk_GENERAL_NAME_num(names.get()); ++index) {
        const GENERAL_NAME* const name = sk_GENERAL_NAME_value(names.get(), index);
        if (name->type == GEN_DIRNAME && X509_NAME_cmp(name->d.directoryName, &issuer) == 0) {
            return true;
        }
    }
    return !names;
}

// The serial number in its shortest form, which is the one that libcrypto writes.
std::string_view shortest(std::string_view number) {
    const auto isNegative = [&](std::size_t place) { return static_cast<signed char>(number[place]) < 0; };
    while (number.size() > 1 && number[0] == (isNegative(1) ? '\xFF' : '\0')) {
        number.remove_prefix(1);
    }
    return number;
}

// Adds the entries about certificates that the list's issuer has issued. Returns false when the entries are
// damaged.
bool readEntries(std::string_view entries, RevocationList& list) {
    constexpr std::string_view certificateIssuer = "\x06\x03\x55\x1D\x1D";
    const ScopeOwner scope = scopeOf(*list.head);
    const bool hasOthers = scope && scope->indirectCRL > 0;
    // When an entry names an issuer, this entry and the following ones are about certificates of that issuer,
    // until another entry names an issuer.
    bool isOwn = true;
    while (!entries.empty()) {
        const Element entry = takeElement(entries);
        std::string_view fields = entry.content;
        const Element serial = takeElement(fields);
        if (entry.tag != sequence || serial.tag != V_ASN1_INTEGER) {
            return false;
        }
        if (hasOthers && entry.whole.find(certificateIssuer) != entry.whole.npos) {
            isOwn = isAboutIssuer(entry.whole, *X509_CRL_get_issuer(list.head.get()));
        }
        if (isOwn) {
            list.entries.push_back({shortest(serial.content), entry.whole});
        }
    }
    std::ranges::sort(list.entries, {}, &RevocationList::Entry::serial);
    return true;
}

// Whether this list would name the certificate if it were revoked. Some lists leave out expired certificates:
// remembers() checks that, not this function.
bool covers(const X509_CRL& list, const X509& certificate) {
    // An authority may use its key under several names, each with serial numbers of its own.
    if (X509_NAME_cmp(X509_CRL_get_issuer(&list), X509_get_issuer_name(&certificate)) != 0 ||
        X509_CRL_get_ext_by_NID(&list, NID_delta_crl, -1) >= 0) {
        return false;
    }
    const int place = X509_CRL_get_ext_by_NID(&list, NID_issuing_distribution_point, -1);
    for (int index = 0; index < X509_CRL_get_ext_count(&list); ++index) {
        if (index != place && X509_EXTENSION_get_critical(X509_CRL_get_ext(&list, index))) {
            return false;
        }
    }
    if (place < 0) {
        return true;
    }
    const ScopeOwner scope = scopeOf(list);
    const bool isAuthority = X509_get_extension_flags(const_cast<X509*>(&certificate)) & EXFLAG_CA;
    return scope && !scope->onlysomereasons && scope->onlyattr <= 0 &&
           !(isAuthority ? scope->onlyuser > 0 : scope->onlyCA > 0) &&
           (!scope->distpoint || isPartFor(certificate, *scope->distpoint));
}

quillmark::IntegerOwner numberIn(const X509_CRL& list, int type) {
    return quillmark::IntegerOwner(
        static_cast<ASN1_INTEGER*>(X509_CRL_get_ext_d2i(&list, type, nullptr, nullptr)));
}

std::span<const RevocationList::Entry> entriesFor(const X509& certificate, const RevocationList& list) {
    const std::string serial = serialOf(certificate);
    return {std::ranges::lower_bound(list.entries, serial, {}, &RevocationList::Entry::serial),
            std::ranges::upper_bound(list.entries, serial, {}, &RevocationList::Entry::serial)};
}

// The content of a file in the cache; no value when there is none.
std::optional<std::string> storedIn(const std::string& path) {
    const quillmark::RegularFile file(path.c_str());
    const auto longest =
        static_cast<std::int64_t>(serverLimits().list.bodyBytes);  // no longer list is fetched
    return file.isOpen() ? std::optional(file.content(longest)) : std::nullopt;
}

}  // namespace

ListCache::ListCache(const char* folder, Use use) : folder_(folder ? folder : ""), use_(use) {
    if (!folder_.empty() && folder_.back() != '/') {
        folder_ += '/';
    }
}

std::string ListCache::fileFor(const std::string& address) const {
    const auto digest = quillmark::digestOf(
        EVP_sha1(), {reinterpret_cast<const unsigned char*>(address.data()), address.size()});
    return folder_ + quillmark::hexText(digest, quillmark::HexCase::upper) + ".crl";
}

RevocationList ListCache::find(const std::string& address, const X509& issuer) const {
    if (folder_.empty() || use_ == Use::onlyReplace || SharedEffort::current().listBytes <= 0) {
        return {};
    }
    const std::string path = fileFor(address);
    std::error_code error;
    const auto age =
        std::filesystem::file_time_type::clock::now() - std::filesystem::last_write_time(path, error);
    if (error || age > longestKept || age < -std::chrono::seconds(clockTolerance)) {
        return {};
    }
    RevocationList list = readList(storedIn(path).value_or(""), issuer);
    return list.head && !isOutdated(*list.head) ? std::move(list) : RevocationList();
}

std::vector<RevocationList> ListCache::keep(const std::string& address, RevocationList sent,
                                            const X509& issuer) const {
    RevocationList stored;
    bool stays = false;
    const auto made = madeAt(*sent.content);
    if (!folder_.empty() && made && !isFromFuture(*made)) {
        const std::string path = fileFor(address);
        std::optional<std::string> content = storedIn(path);
        const bool isStored = content.has_value();
        if (isStored && *content != *sent.content) {
            stored = readList(std::move(*content), issuer);
        }
        const auto storedDate = stored.head ? madeAt(*stored.content) : std::nullopt;
        stays = storedDate && !isFromFuture(*storedDate) &&
                (sent.head ? *made < *storedDate : !isOutdated(*stored.head));
        if (!stays && (isStored || use_ == Use::all)) {
            std::error_code ignored;
            if (!isStored) {
                std::filesystem::remove(path, ignored);  // it may be a pipe
            }
            quillmark::FileReplacement replacement(path);
            replacement.stream().write(sent.content->data(), std::ssize(*sent.content));
            if (!replacement.commit()) {  // the older list may lack a revocation
                std::filesystem::remove(path, ignored);
            }
        }
    }
    std::vector<RevocationList> lists;
    lists.push_back(std::move(sent));
    if (stored.head && lists.front().head) {
        lists.insert(stays ? lists.begin() : lists.end(), std::move(stored));
    }
    return lists;
}

void ListCache::expire(const std::string& address) const {
    if (!folder_.empty()) {
        const std::string path = fileFor(address);
        std::error_code error, ignored;
        std::filesystem::last_write_time(
            path, std::filesystem::file_time_type::clock::now() - 2 * longestKept, error);
        if (error) {  // the file belongs to somebody else
            std::filesystem::remove(path, ignored);
        }
    }
}

std::string fetchList(const std::string& address, bool allowLdap, const quillmark::HttpLimits& allowed) {
    const bool isWeb = quillmark::isWebAddress(address);
    if ((!isWeb && !allowLdap) || SharedEffort::current().listBytes <= 0) {
        return {};
    }
    const auto fetch = [&](const quillmark::HttpLimits& limits, le::Bytes& answer) {
        if (!isWeb) {
            const std::string value = quillmark::fetchLdapValue(address, limits);
            answer.assign(value.begin(), value.end());
            return answer.empty() ? le::noConnection : 0;  // the reason isn't known
        }
        le::HttpWinInet client(limits);
        const int result = client.open(quillmark::escapedAddress(address));
        return result == 0 ? client.request({}, answer, {}) : result;
    };
    return SharedEffort::current().ask(address, allowed, fetch);
}

RevocationList readList(std::string content, const X509& issuer) {
    SharedEffort::current().listBytes -= std::ssize(content);
    if (!content.starts_with(static_cast<char>(sequence))) {
        content = contentOfPem(content, PEM_STRING_X509_CRL);
    }
    RevocationList list{.content = std::make_unique<const std::string>(std::move(content))};
    if (!isSignedList(*list.content, issuer)) {
        return list;
    }
    std::string_view entries;
    const std::string head = withoutEntries(*list.content, entries);
    const auto* start = reinterpret_cast<const unsigned char*>(head.data());
    list.head = quillmark::X509CrlOwner(d2i_X509_CRL(nullptr, &start, std::ssize(head)));
    if (!list.head || !readEntries(entries, list)) {
        list.head.reset();
        list.entries.clear();
    }
    return list;
}

bool isPlacedFor(const X509& certificate, const X509_CRL& list) {
    const ScopeOwner scope = scopeOf(list);
    return scope && scope->distpoint && isPartFor(certificate, *scope->distpoint);
}

ListVerdict lookUp(const X509& certificate, const RevocationList& known, const X509& issuer,
                   const RevocationTime& time) {
    if (!known.head) {
        return ListVerdict::useless;
    }
    const X509_CRL& list = *known.head;
    const auto& date = time.date;
    // An outdated list is useless, because a newer list may revoke the certificate, even for a time in the
    // past. But an authority whose certificate has expired makes no newer lists. Its outdated list still
    // counts for the time before the list was made.
    const auto made = quillmark::secondsOfAsn1(X509_CRL_get0_lastUpdate(&list));
    const bool isNewEnough = !isOutdated(list) || (date && made && *made >= *date &&
                                                   X509_cmp_current_time(X509_get0_notAfter(&issuer)) < 0);
    // A list with a date in the future was signed in advance: it can't know what will be revoked before that
    // date.
    if (!made || isFromFuture(*made) || !isNewEnough || !covers(list, certificate)) {
        return ListVerdict::useless;
    }
    const auto entries = entriesFor(certificate, known);
    if (std::ranges::any_of(entries, [&](const auto& entry) { return revocationIn(entry).countsAt(time); })) {
        return ListVerdict::revoked;
    }
    return !entries.empty() || !date || remembers(list, certificate) ? ListVerdict::notRevoked
                                                                     : ListVerdict::useless;
}

ListVerdict lookUpChanges(const X509& certificate, const RevocationList& delta, const X509_CRL& complete,
                          const RevocationTime& time) {
    const X509_CRL* const list = delta.head.get();
    if (!list || X509_NAME_cmp(X509_CRL_get_issuer(list), X509_CRL_get_issuer(&complete)) != 0 ||
        ASN1_TIME_compare(X509_CRL_get0_lastUpdate(list), X509_CRL_get0_lastUpdate(&complete)) < 0) {
        return ListVerdict::useless;
    }
    const auto counts = [&](const RevocationList::Entry& entry) {
        const Revocation revocation = revocationIn(entry);
        return revocation.reason != CRL_REASON_REMOVE_FROM_CRL && revocation.countsAt(time);
    };
    return std::ranges::any_of(entriesFor(certificate, delta), counts) ? ListVerdict::revoked
           : isOutdated(*list)                                         ? ListVerdict::useless
                                                                       : ListVerdict::notRevoked;
}

bool isSuperseded(const X509_CRL& complete, const X509_CRL& delta) {
    const auto number = numberIn(complete, NID_crl_number), needed = numberIn(delta, NID_delta_crl);
    return number && needed && ASN1_INTEGER_cmp(number.get(), needed.get()) < 0;
}

}  // namespace PDF_DigSign
