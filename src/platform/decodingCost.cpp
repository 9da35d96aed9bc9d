// The cost is found by counting the ASN.1 elements one after the other, whatever they belong to. Strings of
// bytes are searched for elements, too, because the extensions of a certificate are stored in such strings.
// Sequences and sets are searched even when their tag doesn't mark them as constructed, because libcrypto
// reads some of these, too.

#include "platform/decodingCost.h"

#include <openssl/asn1.h>

#include <algorithm>
#include <bit>
#include <vector>

#include "platform/asn1Values.h"
#include "platform/cryptoErrors.h"

namespace quillmark {

namespace {

// A string of bytes may be stored in pieces, and may hold another string in pieces. Such strings are joined
// down to this level.
constexpr int deepest = 8;

// The cost of reading a compressed point of an elliptic curve. To read it, libcrypto calculates a square
// root modulo `prime`. The more often the prime minus one can be divided by 2, the longer this takes.
std::int64_t costOfRoot(std::string_view prime) {
    constexpr int largestField = 661;  // in bits
    int zeros = -1;
    for (; !prime.empty() && zeros < largestField; prime.remove_suffix(1)) {
        const auto byte = static_cast<unsigned char>(prime.back() ^ (zeros < 0 ? 1 : 0));
        zeros = std::max(zeros, 0) + std::countr_zero(byte);
        if (byte != 0) {
            break;
        }
    }
    return std::int64_t{12} * zeros * zeros;
}

// The cost of calculating with a key: it grows with the third power of the length of its numbers.
std::int64_t costOfNumber(std::int64_t bytes) {
    constexpr std::int64_t longest = 100'000, cubesForOne = 6000;
    const std::int64_t length = std::min(bytes, longest);
    return length * length * length / cubesForOne;
}

// The cost of the elements in `der`. When an element contains bytes that are no valid encoding, counting ends
// for this element. That is no error, because libcrypto keeps some such bytes as they are. With `isKey`, the
// cost of calculating with the numbers in `der` is added.
//
// A certificate may give the place of its revocation list as a name relative to the issuer's name.
// `relativeNames` grows by the number of such names. Each of them is an element with the tag [1] at the start
// of an element with the tag [0].
std::int64_t costOf(std::string_view der, int depth, std::int64_t& relativeNames, bool isKey = false) {
    // When a key describes its curve by numbers instead of a name, these bytes stand in front of the numbers.
    constexpr std::string_view field = "\x2A\x86\x48\xCE\x3D\x01";
    constexpr std::int64_t ownCurve = 20'000, key = 1'000;
    std::int64_t cost = 0;
    const auto* at = reinterpret_cast<const unsigned char*>(der.data());
    std::vector<const unsigned char*> ends = {at + der.size()};
    bool isInField = false;
    const unsigned char* placeName = nullptr;
    const unsigned char* extension = nullptr;  // bits at the start of an extension are flags, not a key
    while (!ends.empty()) {
        const unsigned char* const start = at;
        long size = 0;
        int tag = 0, kind = 0;
        const int form = at < ends.back() ? ASN1_get_object(&at, &size, &tag, &kind, ends.back() - at) : 0x80;
        if (form & 0x80) {
            at = ends.back();
            ends.pop_back();
            continue;
        }
        const bool isWhole = !(form & V_ASN1_CONSTRUCTED);
        const std::string_view content(reinterpret_cast<const char*>(at), static_cast<std::size_t>(size));
        const int type = kind == V_ASN1_UNIVERSAL ? tag : V_ASN1_OTHER;
        cost += type != V_ASN1_EOC;
        if (type == V_ASN1_BIT_STRING && start != extension) {
            cost += key;
        } else if (type == V_ASN1_INTEGER) {
            cost += (isInField ? costOfRoot(content) : 0) + (isKey ? costOfNumber(size) : 0);
        }
        extension = type == V_ASN1_OCTET_STRING && size > 0 ? at : nullptr;
        isInField = type == V_ASN1_OBJECT && content.starts_with(field);
        cost += isInField ? ownCurve : 0;
        const bool isTagged = kind == V_ASN1_CONTEXT_SPECIFIC;
        relativeNames += isTagged && tag == 1 && start == placeName;
        placeName = isTagged && tag == 0 && !isWhole ? at : nullptr;
        if (type == V_ASN1_OCTET_STRING && !isWhole && depth < deepest) {
            // The string is in pieces, and an element in it may begin in one piece and end in another.
            const unsigned char* next = start;
            const CryptoOwner<ASN1_OCTET_STRING, ASN1_OCTET_STRING_free> joined(
                d2i_ASN1_OCTET_STRING(nullptr, &next, ends.back() - start));
            if (joined) {
                const auto bytes = bytesOfAsn1(joined.get());
                cost += costOf({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, depth + 1,
                               relativeNames);
                at = next;
                continue;
            }
        }
        constexpr int isEndless = 1;
        if (isWhole && !isTagged && type != V_ASN1_OCTET_STRING && type != V_ASN1_SEQUENCE &&
            type != V_ASN1_SET) {
            at += size;
        } else if (!(form & isEndless)) {
            ends.push_back(at + size);
        }
    }
    return cost;
}

}  // namespace

std::int64_t decodingCost(std::string_view der) {
    const CryptoErrorScope errors;
    // libcrypto copies the issuer's name for each relative name, and the issuer's name may be nearly as long
    // as the whole data.
    constexpr std::int64_t usualNames = 4, mostNames = 1'000'000, byteOfName = 2;
    std::int64_t names = 0;
    const std::int64_t cost = costOf(der, 0, names);
    return cost + std::clamp<std::int64_t>(names - usualNames, 0, mostNames) * byteOfName * std::ssize(der);
}

std::int64_t decodingCost(const PKCS8_PRIV_KEY_INFO& key) {
    const CryptoErrorScope errors;
    constexpr std::int64_t timesForPublicKey = 5;
    const unsigned char* numbers = nullptr;
    int length = 0, type = 0;
    const X509_ALGOR* algorithm = nullptr;
    const void* value = nullptr;
    if (PKCS8_pkey_get0(nullptr, &numbers, &length, &algorithm, &key) != 1) {
        return 0;
    }
    X509_ALGOR_get0(nullptr, &type, &value, algorithm);
    const auto parameters =
        bytesOfAsn1(type == V_ASN1_SEQUENCE ? static_cast<const ASN1_STRING*>(value) : nullptr);
    std::int64_t names = 0;
    const auto cost = [&](const unsigned char* bytes, std::size_t size) {
        return costOf({reinterpret_cast<const char*>(bytes), size}, 0, names, true);
    };
    return cost(numbers, static_cast<std::size_t>(length)) +
           timesForPublicKey * cost(parameters.data(), parameters.size());
}

bool mayDecode(std::string_view der) {
    // Long data is accepted when it has at most one element for every 4 bytes. Revocation lists have fewer.
    constexpr std::int64_t elementSize = 4;
    return decodingCost(der) <= std::max(mostDecodingCost, std::ssize(der) / elementSize);
}

X509Owner certificateFrom(std::string_view der) {
    const CryptoErrorScope errors;
    const auto* start = reinterpret_cast<const unsigned char*>(der.data());
    return X509Owner(mayDecode(der) ? d2i_X509(nullptr, &start, static_cast<long>(der.size())) : nullptr);
}

}  // namespace quillmark
