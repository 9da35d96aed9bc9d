/*
 * Checks what PDFCert reads from X.509 certificates and PKCS#12 files, what it writes, and what it
 * refuses. Most tests make an identity with the test PKI, load its bytes through one of the
 * helpers at the top, and compare the answers with known values or with the openssl program. The
 * PKCS#12 tests also build files by hand, because usual tools don't make files with endless work,
 * huge keys or deeply nested ciphers. Some tests set the time zone or the text encoding in the
 * environment, and the answers have to be read while those objects live.
 */
#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

#include "digsign/certificates/PDFCert.h"
#include "digsign/certificates/certificateDialogs.h"
#include "platform/cryptoObjects.h"
#include "support/environmentVariable.h"
#include "support/peakOfMemory.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"
#include "support/texts.h"

using PDF_DigSign::PDFCert;
using testing::ElementsAre;

namespace {

PDFCert load(const std::string& bytes, bool der = true) {
    PDFCert certificate;
    std::istringstream in(bytes);
    EXPECT_TRUE(certificate.loadX509(in, der));
    return certificate;
}

PDFCert load(const TestIdentity& identity) {
    return load(identity.certificateDer());
}

bool loadPkcs12(PDFCert& certificate, const std::string& bytes, const char* password) {
    std::istringstream in(bytes);
    return certificate.loadPkcs12(in, password);
}

// Makes a file whose key is protected by 2 * 1 * 65536 rounds of scrypt.
std::string makeScryptPkcs12(const TestIdentity& identity, const char* password) {
    using quillmark::CryptoOwner;
    std::string salt = "salt";
    // The last three numbers are N, r and p of scrypt. They are small apart from p, so the file
    // needs little memory and still asks for a countable amount of work.
    X509_ALGOR* const cipher =
        PKCS5_pbe2_set_scrypt(EVP_aes_256_cbc(), reinterpret_cast<unsigned char*>(salt.data()),
                              static_cast<int>(salt.size()), nullptr, 2, 1, 0x10000);
    // The new object is a copy of the key in PKCS#8 form and has to be freed, unlike the
    // identity's own key.
    const CryptoOwner<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> key(EVP_PKEY2PKCS8(identity.key.get()));
    STACK_OF(PKCS12_SAFEBAG)* bags = nullptr;
    PKCS12_add_cert(&bags, identity.certificate.get());
    // The bag takes over the encrypted key, and that key takes over `cipher`. Freeing the bags at
    // the end therefore frees both, and `cipher` must not be freed by itself.
    sk_PKCS12_SAFEBAG_push(bags,
                           PKCS12_SAFEBAG_create0_pkcs8(PKCS8_set0_pbe(password, -1, key.get(), cipher)));
    STACK_OF(PKCS7)* parts = nullptr;
    // The -1 stores the bags without another layer of encryption, so the cipher of the key is the
    // only one in the file. No MAC is added, either.
    PKCS12_add_safe(&parts, bags, -1, 0, nullptr);
    const quillmark::Pkcs12Owner container(PKCS12_add_safes(parts, 0));
    std::string der(static_cast<std::size_t>(i2d_PKCS12(container.get(), nullptr)), '\0');
    // i2d_PKCS12() moves the pointer to the end of what it wrote. That is why it gets a copy, and
    // why the first call with null just measures the length.
    auto* end = reinterpret_cast<unsigned char*>(der.data());
    i2d_PKCS12(container.get(), &end);
    sk_PKCS12_SAFEBAG_pop_free(bags, PKCS12_SAFEBAG_free);
    sk_PKCS7_pop_free(parts, PKCS7_free);
    return der;
}

// A private key whose numbers all have this length. They don't make a working key.
std::string keyOfLength(std::size_t bytes, bool isDsa) {
    // The first byte is 1, so the number is positive and keeps its full length. The version
    // contains a zero byte, and without the explicit length of 3 the string would end in front of
    // it.
    const std::string number = tagged(0x02, "\x01" + std::string(bytes - 1, '\x01')), version("\2\1\0", 3);
    const std::string dsa = "\x06\x07\x2A\x86\x48\xCE\x38\x04\x01",
                      rsa = "\x06\x09\x2A\x86\x48\x86\xF7\x0D\x01\x01\x01";
    // A DSA key has three numbers next to its algorithm and one private number in the inner
    // string. An RSA key has a version and eight numbers there.
    return tagged(
        0x30,
        version + (isDsa ? tagged(0x30, dsa + tagged(0x30, repeated(number, 3))) + tagged(0x04, number)
                         : tagged(0x30, rsa) + tagged(0x04, tagged(0x30, version + repeated(number, 8)))));
}

}  // namespace

TEST(Certificate, AnswersNothingWhenEmpty) {
    PDFCert empty;
    std::string hash;
    std::ostringstream out;
    // Old values show that a failed getSubject() also empties the lists.
    std::vector<std::string> names{"old"}, values{"old"};
    EXPECT_EQ(empty.getX509(), 0u);
    EXPECT_EQ(empty.getdupX509(), 0u);
    EXPECT_EQ(empty.getPKey(), 0u);
    EXPECT_FALSE(empty.isWindowsCert());
    EXPECT_FALSE(empty.isValid(nullptr));
    EXPECT_EQ(empty.getValid(), 0);
    EXPECT_EQ(empty.getVersion(), 0);
    EXPECT_EQ(empty.getSerial(), 0);
    EXPECT_EQ(empty.getKeyUsage(), 0);
    EXPECT_EQ(empty.getSerialHex() + empty.getNotBefore() + empty.getNotAfter() + empty.getSignAlgorithm() +
                  empty.getPublicKeyAlgorithm() + empty.getPublicKey(),
              "");
    EXPECT_FALSE(empty.getHashHex(hash));
    EXPECT_FALSE(empty.getSubject(names, values));
    EXPECT_TRUE(names.empty() && values.empty());
    EXPECT_FALSE(empty.saveX509(out, true));
    EXPECT_FALSE(empty.savePkcs12(out, "secret", "name"));
    EXPECT_EQ(out.str(), "");
}

TEST(Certificate, LoadsDerAndPem) {
    const std::string der = TestPki::signer().certificateDer(), pem = TestPki::signer().certificatePem();
    // With `asDer` set, PEM is accepted as well. The last lines of this test show that the
    // opposite fails: DER is refused when PEM is asked for.
    for (const auto& [bytes, asDer] :
         std::vector<std::pair<std::string, bool>>{{der, true}, {pem, true}, {pem, false}}) {
        PDFCert certificate = load(bytes, asDer);
        EXPECT_TRUE(certificate.isWindowsCert());
        std::ostringstream outDer, outPem;
        EXPECT_TRUE(certificate.saveX509(outDer, true));
        EXPECT_TRUE(certificate.saveX509(outPem, false));
        // Whichever form was read, both forms come out byte for byte as the identity has them.
        EXPECT_EQ(outDer.str(), der);
        EXPECT_EQ(outPem.str(), pem);
    }

    PDFCert alias = load(der);
    // Copies share what they hold. An empty stream fails and leaves the certificate in place, but
    // bytes in the wrong form fail and drop it, and the drop is seen through `alias`, too.
    PDFCert certificate = alias;
    std::istringstream nothing;
    EXPECT_FALSE(certificate.loadX509(nothing, true));
    EXPECT_NE(alias.getX509(), 0u);
    std::istringstream wrongForm(der);
    EXPECT_FALSE(certificate.loadX509(wrongForm, false));
    EXPECT_EQ(alias.getX509(), 0u);
    EXPECT_FALSE(alias.isWindowsCert());
}

TEST(Certificate, ReportsFailedOutput) {
    // Each write to this device fails for lack of space. A file stream collects its output first,
    // so the failure may not show until the stream is flushed.
    std::ofstream full("/dev/full");
    EXPECT_FALSE(load(TestPki::signer()).saveX509(full, true));
}

TEST(Certificate, TellsWhatOpensslTells) {
    TemporaryFolder folder;
    const TestIdentity& signer = TestPki::signer();
    writeFile(folder.file("c.pem"), signer.certificatePem());
    PDFCert certificate = load(signer);
    std::string hash;
    ASSERT_TRUE(certificate.getHashHex(hash));
    std::string colons;
    // openssl puts a colon between the bytes, so "AB12CD" becomes "AB:12:CD".
    for (std::size_t index = 0; index < hash.size(); index += 2) {
        colons += (index ? ":" : "") + hash.substr(index, 2);
    }
    const std::string text = runTool({"openssl", "x509", "-in", folder.file("c.pem"), "-noout", "-serial",
                                      "-fingerprint", "-sha1", "-text"})
                                 .output;
    EXPECT_THAT(text, testing::HasSubstr("=" + colons + "\n"));
    EXPECT_THAT(text, testing::HasSubstr("serial=" + certificate.getSerialHex() + "\n"));
    // X.509 stores the version less one, so 2 means version 3.
    EXPECT_EQ(certificate.getVersion(), 2);
    EXPECT_EQ(certificate.getSignAlgorithm(), "sha256WithRSAEncryption");
    EXPECT_EQ(certificate.getPublicKeyAlgorithm(), "rsaEncryption");
    EXPECT_EQ(certificate.getPublicKey().substr(0, 8), "3082010A");
    EXPECT_EQ(certificate.getKeyUsage(), 0x80 | 0x40 | 0x20 | 0x10);

    std::string shortName, longName;
    certificate.getOidName("2.5.4.3", shortName, longName);
    EXPECT_EQ(shortName + longName, "CNcommonName");
    // Just the dotted number is looked up. A short name gives the names of the undefined object,
    // and an empty string empties both results.
    certificate.getOidName("CN", shortName, longName);
    EXPECT_EQ(shortName + longName, "UNDEFundefined");
    certificate.getOidName("", shortName, longName);
    EXPECT_EQ(shortName + longName, "");
}

TEST(Certificate, SerialNumbers) {
    // Up to four bytes fit. They are read as a signed 32-bit number, so 80000001 becomes 1 -
    // 2147483647 - 1 + 1 = -2147483647. A negative serial number loses its sign in `value`, while
    // `text` shows its two's complement: -256 is FF00 and -1 is FF.
    const struct {
        const char* serial;
        long value;
        const char* text;
    } cases[] = {
        {"0100", 256, "0100"},
        {"80000001", -2147483647, "80000001"},
        {"-0100", 256, "FF00"},
        {"-01", 1, "FF"},
    };
    for (const auto& expected : cases) {
        PDFCert certificate = load(issueCertificate({.subject = {{"CN", "x"}}, .serial = expected.serial}));
        EXPECT_EQ(certificate.getSerial(), expected.value) << expected.serial;
        EXPECT_EQ(certificate.getSerialHex(), expected.text);
    }
    PDFCert longSerial = load(TestPki::longSerial());
    // Five bytes are too many for getSerial(), which throws, but the hexadecimal text has no such
    // limit.
    EXPECT_EQ(longSerial.getSerialHex(), "0102030405");
    try {
        longSerial.getSerial();
        FAIL();
    } catch (const std::exception& error) {
        EXPECT_STREQ(error.what(), "Certificate serial number long size overflow.");
    }
}

TEST(Certificate, Dates) {
    TestIdentity made = issueCertificate(
        {.subject = {{"CN", "x"}}, .notBefore = "20110330014111Z", .notAfter = "20491231235959Z"});
    PDFCert certificate = load(made);
    EXPECT_EQ(certificate.getNotBefore(), "20110330014111Z");
    EXPECT_EQ(certificate.getNotAfter(), "20491231235959Z");
    // The time zone of the computer doesn't matter.
    const EnvironmentVariable zone("TZ", "America/New_York");
    // The first second counts as valid and the last one doesn't: 23:59:59 is refused and 23:59:58
    // accepted. Offsets are taken off first, so 10:41:11 at +0900 is 01:41:11, and 21:41:11 at -04
    // is 01:41:11 of the next day. A date without seconds is refused and doesn't stand for the
    // present.
    const std::pair<const char*, bool> cases[] = {
        {"20110330014111Z", true},
        {"20110330014110Z", false},
        {"20110330104111+0900", true},
        {"20110330104110+0900", false},
        {"20110329214111-04", true},
        {"20110329214110-0400", false},
        {"20491231235959Z", false},
        {"20491231235958Z", true},
        {"201103300141", false},
        // The last three mean the present time.
        {"no date", true},
        {"19690101000000Z", true},
        {nullptr, true},
    };
    for (const auto& [date, valid] : cases) {
        EXPECT_EQ(certificate.isValid(date), valid) << (date ? date : "null");
    }
    EXPECT_FALSE(load(TestPki::expired()).isValid(nullptr));

    // A year of two digits from 50 on belongs to the 1900s, so 50 is 1950 and not 2050.
    ASN1_STRING_set(X509_getm_notAfter(made.certificate.get()), "500101000000Z", -1);
    EXPECT_EQ(load(made).getNotAfter(), "19500101000000Z");
    // A date that nobody can read must not make the certificate valid for ever.
    std::string der = made.certificateDer();
    // The new text has 13 characters like the old one. The lengths around it in the DER form stay
    // right, and the certificate still loads.
    der.replace(der.find("500101000000Z"), 13, "5x0101000000Z");
    EXPECT_FALSE(load(der).isValid(nullptr));
}

TEST(Certificate, Names) {
    using namespace std::string_literals;
    // The suffix keeps the zero byte in the name, which would otherwise end at "good". The two
    // bytes of the BMP string are one UTF-16 unit, and they must come out in the chosen encoding.
    // The bytes of the T61 string come out as they are.
    const TestIdentity made =
        issueCertificate({.subject = {{"CN", "good\0evil"s, V_ASN1_UTF8STRING},
                                      {"O", "\xE9t\xE9", V_ASN1_T61STRING},
                                      {"1.2.3.4", "\x5C\x71", V_ASN1_BMPSTRING}},
                          .extensions = {{"subjectAltName", "DNS:example.com,email:a@example.com"}}});
    std::vector<std::string> names, values;
    const EnvironmentVariable utf8("PLX_MBCS_ENCODING", "UTF-8");
    EXPECT_TRUE(load(made).getSubject(names, values));
    EXPECT_THAT(names, ElementsAre("2.5.4.3", "2.5.4.10", "1.2.3.4"));
    EXPECT_THAT(values, ElementsAre("good\0evil"s, "\xE9t\xE9", "山"));
    EXPECT_TRUE(load(made).getSubjectAlt(names, values));
    // The DNS name isn't listed, just the mail address. The two names of the subject alternative
    // are read anew, so nothing is left of the three from above.
    EXPECT_THAT(names, ElementsAre("email"));
    EXPECT_THAT(values, ElementsAre("a@example.com"));
    // A certificate without this extension is no failure. The answer is true, and the lists are
    // emptied.
    EXPECT_TRUE(load(made).getIssuerAlt(names, values));
    EXPECT_TRUE(names.empty() && values.empty());

    // This replaces the UTF-8 setting from above. The same name, stored in two ways, must give the
    // same bytes: two for each of the four signs.
    const EnvironmentVariable shiftJis("PLX_MBCS_ENCODING", "WINDOWS31J");
    for (const TestIdentity* identity : {&TestPki::japaneseName(), &TestPki::bmpName()}) {
        load(*identity).getSubject(names, values);
        EXPECT_THAT(values, ElementsAre("JP", "\x8E\x52\x93\x63\x91\xBE\x98\x59"));
    }
}

TEST(Certificate, Pkcs12) {
    const TestIdentity& signer = TestPki::signer();
    // The chain goes into the file as well. It is needed at the end of this test, where the saved
    // file must still contain it.
    const std::string old = makePkcs12(signer, "secret", {&TestPki::intermediate(), &TestPki::root()},
                                       Pkcs12Cipher::rc2With40Bits);
    PDFCert certificate;
    EXPECT_FALSE(loadPkcs12(certificate, old, nullptr));
    // An empty password is refused even for a file that was made with one.
    EXPECT_FALSE(loadPkcs12(certificate, makePkcs12(signer, ""), ""));
    EXPECT_FALSE(loadPkcs12(certificate, old, "wrong"));
    EXPECT_FALSE(loadPkcs12(certificate, old.substr(0, old.size() / 2), "secret"));
    for (const char* encryption : {"AES-256-CBC", "PBE-SHA1-3DES"}) {
        // Without a MAC, nothing in the file tells a wrong password before something is decrypted.
        // Both ciphers have to notice it there.
        const ToolResult withoutMac =
            runTool({"openssl", "pkcs12", "-export", "-nomac", "-keypbe", encryption, "-certpbe", encryption,
                     "-passout", "pass:secret"},
                    TestPki::signer().keyPem() + TestPki::signer().certificatePem());
        EXPECT_FALSE(loadPkcs12(certificate, withoutMac.output, "wrong"));
        EXPECT_TRUE(loadPkcs12(certificate, withoutMac.output, "secret"));
    }
    // A file itself says how many rounds of work its password takes. This file asks for far too many.
    const auto* start = reinterpret_cast<const unsigned char*>(old.data());
    const quillmark::Pkcs12Owner endless(d2i_PKCS12(nullptr, &start, static_cast<long>(old.size())));
    const ASN1_INTEGER* rounds = nullptr;
    PKCS12_get0_mac(nullptr, nullptr, nullptr, &rounds, endless.get());
    // The number belongs to `endless`, and writing to it changes the container directly. Without a
    // limit, loading would go through two billion rounds before it could answer.
    ASN1_INTEGER_set(const_cast<ASN1_INTEGER*>(rounds), 2'000'000'000);
    std::string bytes(static_cast<std::size_t>(i2d_PKCS12(endless.get(), nullptr)), '\0');
    auto* end = reinterpret_cast<unsigned char*>(bytes.data());
    i2d_PKCS12(endless.get(), &end);
    EXPECT_FALSE(loadPkcs12(certificate, bytes, "secret"));
    const std::string scrypt = makeScryptPkcs12(signer, "secret");
    EXPECT_TRUE(loadPkcs12(certificate, scrypt, "secret"));
    // Changes N from 2 to 64 and r from 1 to 64 and leaves p alone. Each number still takes one
    // byte, so the file stays well formed. The work grows from 2 * 1 * 65536 to 64 * 64 * 65536,
    // which is 2048 times as much.
    EXPECT_FALSE(loadPkcs12(
        certificate,
        replaced(scrypt, "\x02\x01\x02\x02\x01\x01\x02\x03\x01", "\x02\x01\x40\x02\x01\x40\x02\x03\x01"),
        "secret"));
    // A key with numbers of 10,000 bytes is refused. libcrypto would take very long to sign with it.
    const std::string usual = makePkcs12(signer, "secret");
    EXPECT_FALSE(loadPkcs12(certificate, withKey(usual, "secret", keyOfLength(10'000, true)), "secret"));
    EXPECT_FALSE(loadPkcs12(certificate, withKey(usual, "secret", keyOfLength(10'000, false)), "secret"));
    // These numbers don't make a working key, either. It is accepted, so the two files above fail
    // because of the length.
    EXPECT_TRUE(loadPkcs12(certificate, withKey(usual, "secret", keyOfLength(1000, false)), "secret"));
    // This file has four certificates for the same key. Of those that are valid now, the one that ends last
    // is chosen.
    std::string all = signer.keyPem();
    // In order: one that has run out, two that are valid now, and one that hasn't begun. The
    // common name is the end date, so the name of the chosen certificate tells which one it is.
    for (const auto& [notBefore, notAfter] : {std::pair("20190101000000Z", "20200101000000Z"),
                                              {"20200101000000Z", "20900101000000Z"},
                                              {"20200101000000Z", "20910101000000Z"},
                                              {"20990101000000Z", "21000101000000Z"}}) {
        all += issueCertificate({.subject = {{"CN", notAfter}},
                                 .notBefore = notBefore,
                                 .notAfter = notAfter,
                                 .storedKey = "signer"})
                   .certificatePem();
    }
    const ToolResult renewed = runTool({"openssl", "pkcs12", "-export", "-passout", "pass:secret"}, all);
    ASSERT_TRUE(loadPkcs12(certificate, renewed.output, "secret"));
    std::vector<std::string> types, names;
    certificate.getSubject(types, names);
    EXPECT_THAT(names, ElementsAre("20910101000000Z"));

    // Each of these files holds two keys, and `chosen` is the one that signs. When the keys belong to two
    // possible signers, the file is refused, and `chosen` is null.
    using Subject = std::vector<TestNameEntry>;
    // Makes certificates that differ in subject, usage, end date, issuer and address, the things
    // the cases below turn on. Unless a case says otherwise, they share one mail address, so an
    // equal address alone doesn't make two names one person.
    const auto issue = [](const Subject& subject, const char* usage, const char* until = "",
                          const TestIdentity* issuer = nullptr, const char* address = "office@example.com") {
        return issueCertificate(
            {.subject = subject,
             .issuer = issuer,
             .extensions = {{"keyUsage", usage}, {"subjectAltName", std::string("email:") + address}},
             .notBefore = "20200101000000Z",
             .notAfter = until,
             .curve = "P-256"});
    };
    // All certificates begin in 2020, so this end date means one that has run out.
    const char* const past = "20210101000000Z";
    const Subject person = {{"CN", "Alice Müller"}};
    // `elsewhere` has the name of `person` in capitals, with two blanks and in another string
    // type, and must still count as the same name. `citizen` and `signing` have different names
    // but one serial number. The mailboxes have no subject at all, so that just the address is
    // left to compare.
    const TestIdentity
        encryption = issue({{"CN", "Encryption"}}, "keyEncipherment"),
        authority = issue({{"CN", "Authority"}}, "digitalSignature,keyCertSign"),
        alice = issue(person, "nonRepudiation", "", &authority), login = issue(person, "digitalSignature"),
        former = issue(person, "nonRepudiation", past),
        elsewhere =
            issue({{"O", "Example"}, {"CN", "ALICE  M\xFCLLER", V_ASN1_T61STRING}, {"serialNumber", "7"}},
                  "digitalSignature"),
        formerly = issue({{"O", "Home"}, {"CN", "Alice Müller"}}, "nonRepudiation", past),
        mail = issue({{"CN", "alice@example.com"}}, "digitalSignature", "", nullptr, "alice@example.com"),
        reachable = issue(person, "digitalSignature", "", nullptr, "alice@example.com"),
        company = issue({{"CN", "Alice Müller Ltd"}}, "digitalSignature"),
        citizen = issue({{"serialNumber", "9"}, {"CN", "ALICE (LOGIN)"}}, "digitalSignature"),
        signing = issue({{"serialNumber", "9"}, {"CN", "ALICE (SIGNATURE)"}}, "nonRepudiation"),
        bob = issue({{"CN", "Bob"}}, "digitalSignature", past),
        sales = issue({{"O", "Example"}, {"emailAddress", "sales@example.com"}}, "digitalSignature"),
        support = issue({{"O", "Example"}, {"emailAddress", "support@example.com"}}, "digitalSignature"),
        oldMailbox = issue({}, "digitalSignature", past, nullptr, "alice@example.com"),
        mailbox = issue({}, "digitalSignature", "", nullptr, "alice@example.com"),
        otherMailbox = issue({}, "digitalSignature", "", nullptr, "bob@example.com");
    // A key that can't be the signer's, such as one for encryption or that of the issuer, drops
    // out first. Two keys of different people are refused, even if one has run out, as with Alice
    // and Bob. For one person, a certificate in date beats one that has run out, and for `login`
    // and `alice` the usage decides in both orders. Where nothing decides, as with `citizen` and
    // `signing`, the first one stays.
    const struct {
        const char* what;
        // These refer to the identities above and don't copy them, so the identities have to
        // outlive the table.
        const TestIdentity &first, &second;
        const TestIdentity* chosen;
    } keys[] = {{"one is for encryption", encryption, alice, &alice},
                {"one is for logging in", login, alice, &alice},
                {"the same in the other order", alice, login, &alice},
                {"one has run out", former, login, &login},
                {"the new one has a longer name", former, elsewhere, &elsewhere},
                {"the new one is of another company: the old one stays", formerly, elsewhere, &formerly},
                {"both are in date", elsewhere, alice, &elsewhere},
                {"one person: the serial number is the same", citizen, signing, &citizen},
                {"one is for mail", mail, reachable, &mail},
                {"one is the authority's", authority, alice, &alice},
                {"one is the company's", alice, company, nullptr},
                {"one is somebody else's", alice, bob, nullptr},
                {"the same in the other order", bob, alice, nullptr},
                {"two addresses of a company", sales, support, nullptr},
                {"one address, outside of the subject", oldMailbox, mailbox, &mailbox},
                {"two such addresses", mailbox, otherMailbox, nullptr}};
    for (const auto& [what, first, second, chosen] : keys) {
        SCOPED_TRACE(what);
        // The file starts with the key and certificate of `first` and the certificate of `second`.
        // Then the key of `second` is put in, too.
        const std::string two = withKey(makePkcs12(first, "secret", {&second}), "secret", second.keyDer());
        // The same PDFCert is loaded again for each case, so a successful load has to replace the
        // key and certificate from the case before.
        ASSERT_EQ(loadPkcs12(certificate, two, "secret"), chosen != nullptr);
        if (chosen) {
            // The getters return addresses as numbers. Key and certificate are both compared,
            // because a key with the other one's certificate would make signatures that don't
            // verify. EVP_PKEY_eq() returns 1 for equal keys, while X509_cmp() returns 0 for equal
            // certificates.
            EXPECT_EQ(EVP_PKEY_eq(reinterpret_cast<EVP_PKEY*>(certificate.getPKey()), chosen->key.get()), 1);
            EXPECT_EQ(X509_cmp(reinterpret_cast<X509*>(certificate.getX509()), chosen->certificate.get()), 0);
        }
    }

    ASSERT_TRUE(loadPkcs12(certificate, old, "secret"));
    EXPECT_TRUE(certificate.isWindowsCert());
    EXPECT_EQ(EVP_PKEY_eq(reinterpret_cast<EVP_PKEY*>(certificate.getPKey()), signer.key.get()), 1);

    std::ostringstream out;
    // Each refusal has its own cause: an empty password, no name, and no key. None of them may
    // write a part of a file, as the empty output shows.
    EXPECT_FALSE(certificate.savePkcs12(out, "", "name"));
    EXPECT_FALSE(certificate.savePkcs12(out, "new", nullptr));
    EXPECT_FALSE(load(signer).savePkcs12(out, "new", "name"));  // this certificate has no key
    EXPECT_EQ(out.str(), "");
    ASSERT_TRUE(certificate.savePkcs12(out, "new", "name"));
    // The intermediate and the root came from `old` and must survive loading and saving.
    const ToolResult listed = runTool({"openssl", "pkcs12", "-passin", "pass:new", "-nokeys"}, out.str());
    for (const char* name :
         {"friendlyName: name", "CN = Test Signer", "CN = Test Intermediate", "CN = Test Root"}) {
        EXPECT_THAT(listed.output, testing::HasSubstr(name)) << listed.errors;
    }
    // What savePkcs12() writes must also be readable by loadPkcs12(), with the new password.
    EXPECT_TRUE(loadPkcs12(certificate, out.str(), "new"));
}

// A cipher in a PKCS#12 file names the function that makes its key from the password. In this file, that
// function is a cipher, too, and so on for 5000 levels.
TEST(Certificate, Pkcs12WithNestedCiphers) {
    // The whole file has roughly 125 KB. If each level kept a copy of all levels inside it, that
    // would add up to about 300 MB, far above this limit.
    constexpr long enough = 100'000;  // KiB
    const std::string pkcs = "\x06\x09\x2A\x86\x48\x86\xF7\x0D\x01", version("\x02\x01\x00", 3);
    // This is the innermost function. Each round of the loop wraps it in one more cipher, which
    // names the previous result as the function that makes its key.
    std::string cipher = tagged(0x30, pkcs + "\x05\x0C");
    for (int level = 0; level < 5000; ++level) {
        cipher = tagged(0x30, pkcs + "\x05\x0D" + tagged(0x30, cipher + tagged(0x30, "\x06\x01\x29")));
    }
    const std::string data = pkcs + "\x07\x01",
                      encrypted = tagged(0x30, data + cipher + tagged(0x80, "0123456789ABCDEF")),
                      part =
                          tagged(0x30, pkcs + "\x07\x06" + tagged(0xA0, tagged(0x30, version + encrypted)));
    // The container has a version and its data but no MAC, so there is no check of the password
    // ahead of the nested cipher.
    const std::string file =
        tagged(0x30, "\x02\x01\x03" + tagged(0x30, data + tagged(0xA0, tagged(0x04, tagged(0x30, part)))));
    PDFCert certificate;
    // The peak of a process doesn't go down again, so the growth during the load is what counts.
    const long before = peakOfMemory();
    EXPECT_FALSE(loadPkcs12(certificate, file, "secret"));
    EXPECT_LT(peakOfMemory() - before, enough);
}

TEST(Certificate, JapanesePasswords) {
    const std::string container = makePkcs12(TestPki::signer(), "山田");
    // The password comes in the encoding of the environment, and a PKCS#12 file stores none. The
    // last pair has UTF-8 bytes although the setting says otherwise, and it must still open the
    // file.
    for (const auto& [encoding, password] :
         {std::pair("UTF-8", "山田"), std::pair("WINDOWS31J", "\x8E\x52\x93\x63"),
          std::pair("WINDOWS31J", "山田")}) {
        const EnvironmentVariable narrow("PLX_MBCS_ENCODING", encoding);
        PDFCert certificate;
        EXPECT_TRUE(loadPkcs12(certificate, container, password)) << encoding;
    }
}

TEST(Certificate, IsShownByTheRegisteredDialog) {
    // A static variable can be used in the lambda without a capture.
    static int shown = 0;
    const PDFCert certificate = load(TestPki::signer());
    // No dialog is registered yet, so this does nothing and must not fail.
    certificate.display(nullptr);
    PDF_DigSign::setCertificateDialogs({.view = [](const PDFCert&, void*) { ++shown; }});
    certificate.display(nullptr);
    // An empty certificate isn't handed to the dialog. Of the three calls, just the second one
    // counts.
    PDFCert().display(nullptr);
    // The dialogs are shared by the whole program. They are taken out again so that later tests
    // don't call this one.
    PDF_DigSign::setCertificateDialogs({});
    EXPECT_EQ(shown, 1);
}
