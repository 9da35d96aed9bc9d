#include <gtest/gtest.h>

#include "platform/asn1Values.h"
#include "platform/cryptoObjects.h"
#include "platform/decodingCost.h"
#include "platform/digest.h"
#include "platform/hexText.h"
#include "support/environmentVariable.h"
#include "support/testPki.h"
#include "support/texts.h"

using namespace quillmark;
using namespace std::string_literals;
using StringOwner = CryptoOwner<ASN1_STRING, ASN1_STRING_free>;

TEST(CertificateValues, TextFollowsTypeAndStoredLength) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    struct {
        int type;
        std::string bytes;
        std::u16string expected;
    } const cases[] = {
        {V_ASN1_UTF8STRING, "good\0evil"s, u"good\0evil"s},
        {V_ASN1_UTF8STRING, "é山", u"é山"},
        {V_ASN1_BMPSTRING, "\x5C\x71\x75\x30\x59"s, u"山田"},
        {V_ASN1_UNIVERSALSTRING, "\0\0\x5C\x71"s, u"山"},
        {V_ASN1_PRINTABLESTRING, "a\x8E\x52", u"a山"},
        {V_ASN1_T61STRING, "", u""},
        {V_ASN1_T61STRING, "Jos\xE9", u"José"},
    };
    for (const auto& [type, bytes, expected] : cases) {
        const StringOwner value(ASN1_STRING_type_new(type));
        ASN1_STRING_set(value.get(), bytes.data(), static_cast<int>(bytes.size()));
        EXPECT_EQ(textOfAsn1(value.get()), expected) << "type " << type;
    }
    EXPECT_EQ(textOfAsn1(nullptr), u"");
}

TEST(CertificateValues, PeopleAndAuthoritiesHaveANameWhateverTheirCertificatesState) {
    const struct {
        std::vector<TestNameEntry> entries;
        std::u16string name;
    } cases[] = {
        {{{"CN", "Users"}, {"CN", "Ann"}, {"GN", "Bea"}, {"SN", "Lee"}, {"OU", "Sales"}}, u"Ann"},
        {{{"OU", "Sales"}, {"O", "Firm"}, {"SN", "Lee"}, {"GN", "Bea"}, {"emailAddress", "b@c.d"}},
         u"Bea Lee"},
        {{{"GN", "太郎"}, {"SN", "𠮷田"}}, u"𠮷田 太郎"},
        {{{"GN", "Sukarno"}, {"O", "Firm"}}, u"Sukarno"},
        {{{"C", "JP"}, {"O", "Firm"}, {"OU", "East"}, {"OU", "Sales"}}, u"Sales"},
        {{{"CN", " "}, {"emailAddress", "b@c.d"}, {"O", "Firm"}}, u"Firm"},
        {{{"C", "JP"}, {"emailAddress", "b@c.d"}}, u"b@c.d"},
        {{}, u"ann@example.com"},
    };
    for (const auto& [entries, name] : cases) {
        const std::vector<TestExtension> addresses = {
            {"subjectAltName", "DNS:example.com,email:ann@example.com"},
            {"issuerAltName", "email:ann@example.com"}};
        const TestIdentity authority = issueCertificate({.subject = entries, .storedKey = "intermediate"}),
                           person = issueCertificate(
                               {.subject = entries, .extensions = addresses, .storedKey = "signer"}),
                           client = issueCertificate({.subject = {{"CN", "Client"}},
                                                      .issuer = &authority,
                                                      .extensions = addresses,
                                                      .storedKey = "signer"});
        EXPECT_EQ(ownerName(*person.certificate), name);
        EXPECT_EQ(issuerName(*client.certificate), name);
    }
    EXPECT_EQ(ownerName(*issueCertificate({.subject = {{"C", "JP"}}, .storedKey = "signer"}).certificate),
              u"");
}

TEST(CertificateValues, TimesAreUtcAndUnreadableOnesAreNothing) {
    const EnvironmentVariable zone("TZ", "Asia/Tokyo");
    struct {
        int type;
        const char* text;
        std::optional<std::int64_t> expected;
    } const cases[] = {
        {V_ASN1_UTCTIME, "491231235959Z", 2524607999},
        {V_ASN1_UTCTIME, "500101000000Z", -631152000},
        {V_ASN1_GENERALIZEDTIME, "20110330014111Z", 1301449271},
        {V_ASN1_GENERALIZEDTIME, "20110330104111+0900", 1301449271},
        {V_ASN1_GENERALIZEDTIME, "99991231235959Z", 253402300799},
        {V_ASN1_UTCTIME, "491331235959Z", {}},
        {V_ASN1_UTCTIME, "", {}},
    };
    for (const auto& [type, text, expected] : cases) {
        const StringOwner value(ASN1_STRING_type_new(type));
        ASN1_STRING_set(value.get(), text, -1);
        EXPECT_EQ(secondsOfAsn1(value.get()), expected) << text;
    }
    EXPECT_EQ(secondsOfAsn1(nullptr), std::nullopt);
}

// Some of these values would take hundreds of megabytes or minutes to decode, and are refused. The others are
// like those in real certificates and revocation lists, and are allowed.
TEST(CertificateValues, CostsAreKnownBeforeDecoding) {
    constexpr int bytes = 0x04, sequence = 0x30, bytesInPieces = 0x24;
    const std::string names = tagged(sequence, repeated("\x86\0"s, 5'000'000));
    const std::string revoked =
        tagged(sequence, tagged(0x02, std::string(16, 'n')) + tagged(0x17, "260101000000Z") +
                             tagged(sequence, tagged(0x0A, "1")));
    const auto primeField = [](const std::string& prime) {
        return tagged(sequence, tagged(0x06, "\x2A\x86\x48\xCE\x3D\x01\x01") + tagged(0x02, prime));
    };
    const std::string slowField = primeField("\x1F" + std::string(80, '\0') + '\1');
    const auto relativePlaces = [](int count, int tag) {
        const std::string place = tagged(sequence, tagged(0xA0, tagged(tag, "x")));
        return tagged(0x0C, std::string(30'000, 'n')) +
               tagged(bytes, tagged(sequence, repeated(place, count)));
    };
    const struct {
        const char* what;
        std::string der;
        bool isAllowed;
    } cases[] = {
        {"no bytes", "", true},
        {"revocation list with a million rows", tagged(sequence, repeated(revoked, 1'000'000)), true},
        {"20 MB of zeros behind the value", tagged(sequence, "") + std::string(20'000'000, '\0'), true},
        {"keys and signatures of a long chain of certificates",
         repeated(tagged(0x03, std::string(500, 'k')), 100), true},
        {"millions of names, each of two bytes", names, false},
        {"such names in an extension", tagged(bytes, names), false},
        {"such names in an extension that is stored in pieces",
         tagged(bytesInPieces, tagged(bytes, names.substr(0, 1)) + tagged(bytes, names.substr(1))), false},
        {"such names behind an element that is cut short",
         tagged(sequence, tagged(sequence, "\x04\x7F") + names), false},
        {"such names in a sequence that isn't marked as constructed", tagged(0x10, names), false},
        {"such names in a tagged element that isn't marked as constructed", tagged(0x80, names), false},
        {"10 places of revocation lists, relative to a long issuer's name", relativePlaces(10, 0xA1), true},
        {"1000 such places", relativePlaces(1000, 0xA1), false},
        {"1000 such places, not marked as constructed", relativePlaces(1000, 0x81), false},
        {"1000 places of revocation lists with full names", relativePlaces(1000, 0xA0), true},
        {"5000 keys of 64 bytes", repeated(tagged(0x03, std::string(64, 'k')), 5000), false},
        {"5000 keys of one byte", repeated(tagged(0x03, "k"), 5000), false},
        {"5000 extensions that tell the use of a key", repeated(tagged(bytes, tagged(0x03, "\7\x80")), 5000),
         true},
        {"curve P-224, described by its numbers",
         primeField(std::string(16, '\xFF') + std::string(11, '\0') + '\1'), true},
        {"curve on which it takes long to read a point", slowField, false},
        {"the same curve in a sequence that states no length", "\x30\x80" + slowField + "\0\0"s, false},
    };
    for (const auto& [what, der, isAllowed] : cases) {
        EXPECT_EQ(mayDecode(der), isAllowed) << what << ": " << decodingCost(der);
    }
}

TEST(CertificateValues, DigestsAndHexadecimalText) {
    const std::vector<unsigned char> abc = {'a', 'b', 'c'};
    EXPECT_EQ(hexText(digestOf(digestByKind(0), abc), HexCase::upper),
              "A9993E364706816ABA3E25717850C26C9CD0D89D");
    const std::size_t sizes[] = {20, 32, 48, 64};
    for (int kind = 0; kind < 4; ++kind) {
        EXPECT_EQ(digestOf(digestByKind(kind), abc).size(), sizes[kind]);
        EXPECT_EQ(digestBySize(sizes[kind]), digestByKind(kind));
    }
    EXPECT_EQ(digestByKind(7), digestByKind(0));
    EXPECT_EQ(digestBySize(16), nullptr);
    EXPECT_TRUE(digestOf(nullptr, abc).empty());

    Digest blocks(EVP_sha1());
    for (int repeated = 0; repeated < 2; ++repeated) {
        EXPECT_TRUE(blocks.add("a"));
        EXPECT_TRUE(blocks.add("bc"));
        EXPECT_EQ(blocks.result(), digestOf(EVP_sha1(), abc));
    }
    Digest none(nullptr);
    EXPECT_FALSE(none.add("a"));
    EXPECT_TRUE(none.result().empty());

    EXPECT_EQ(hexText(*bytesOfHex("00aBff"), HexCase::lower), "00abff");
    for (const char* wrong : {"abc", "0x", " 1", "-1", "+1", "zz"}) {
        EXPECT_EQ(bytesOfHex(wrong), std::nullopt) << wrong;
    }
}
