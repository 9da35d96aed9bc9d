/*
 * Checks how a certificate's chain is searched and judged, and which certificates may sign
 * documents. Each test issues certificates for its purpose, puts the trusted ones into the user's
 * stores with putInto() and compares the verdict of judge() with the expected one. The verdict is
 * 2 for a chain that ends at a trusted certificate, 1 for one that ends at a self-signed
 * certificate nobody trusts, and 0 when no acceptable chain is found. The tests cover the limits
 * on authorities, the choice between several ways, renewed roots, weak keys and digests, and input
 * that is meant to make the search slow.
 */
#include <gmock/gmock.h>
#include <openssl/core_names.h>

#include <algorithm>
#include <filesystem>
#include <sstream>

#include "digsign/certificates/PDFCert.h"
#include "digsign/certificates/loadedCertificate.h"
#include "digsign/stores/PDFCertWinStore.h"
#include "digsign/trust/certificateEffort.h"
#include "platform/hexText.h"
#include "support/testPki.h"
#include "support/texts.h"
#include "support/userStores.h"

using PDF_DigSign::PDFCert;
using PDF_DigSign::PDFCertWinStore;
using namespace std::string_literals;

namespace {

using Identities = std::vector<const TestIdentity*>;

// The full name of the root in TestPki, so that tests can issue certificates that bear it without
// having its key.
const std::vector<TestNameEntry> rootName = {{"C", "JP"}, {"O", "QuillMark Tests"}, {"CN", "Test Root"}};
const TestExtension authority = {"basicConstraints", "critical,CA:TRUE"};

class CertificateChain : public testing::Test {
protected:
    // A store is a folder with one file for each certificate. The file is named after the
    // certificate's hash, so different certificates in one store don't overwrite each other.
    void putInto(const char* store, const TestIdentity& identity) const {
        std::string hash;
        load(identity).getHashHex(hash);
        std::filesystem::create_directories(stores.folder.file(store));
        writeFile(stores.folder.file(store) + "/" + hash + ".crt", identity.certificateDer());
    }

    // Returns the verdict of PDFCert::getChain(), which puts the certificates that it finds into `chain`.
    int judge(const TestIdentity& leaf, const Identities& extra, const char* date = nullptr,
              bool checkRevocation = false) {
        std::vector<PDFCert> candidates;
        for (const TestIdentity* identity : extra) {
            candidates.push_back(load(*identity));
        }
        // A null `date` means that the chain is judged as of now. The candidates only help to find
        // the chain and are not trusted by being in this list.
        return load(leaf).getChain(chain, candidates, checkRevocation, date, nullptr, nullptr, 0, 0);
    }

    // Demands the same certificates in the same order, the leaf first and the root last; a chain
    // of another length doesn't match.
    bool holds(const Identities& expected) const {
        return std::ranges::equal(chain, expected, [](const PDFCert& member, const TestIdentity* identity) {
            return X509_cmp(reinterpret_cast<const X509*>(member.getX509()), identity->certificate.get()) ==
                   0;
        });
    }

    UserStores stores;
    // getChain() replaces what is in here, so several calls of judge() in one test don't disturb
    // each other.
    std::vector<PDFCert> chain;
};

}  // namespace

TEST_F(CertificateChain, IsFoundInAnyOrder) {
    const TestIdentity &leaf = TestPki::signer(), &intermediate = TestPki::intermediate(),
                       &root = TestPki::root();
    // Even when the issuer isn't found, the chain contains the leaf.
    EXPECT_EQ(judge(leaf, {}), 0);
    EXPECT_TRUE(holds({&leaf}));
    // The leaf is among the candidates too, and must not appear twice in the chain.
    for (const Identities& extra : {Identities{&leaf, &intermediate, &root}, {&root, &intermediate, &leaf}}) {
        EXPECT_EQ(judge(leaf, extra), 1);
        EXPECT_TRUE(holds({&leaf, &intermediate, &root}));
    }
    putInto("ROOT", root);
    // The root isn't among the candidates, so it must come from the store, which also makes it
    // trusted: 2 instead of 1.
    EXPECT_EQ(judge(leaf, {&intermediate}), 2);
    // The trusted root doesn't help while the certificate between it and the leaf is missing.
    EXPECT_EQ(judge(leaf, {}), 0);
    putInto("ADDRESSBOOK", intermediate);
    // A certificate in ADDRESSBOOK can fill the gap. It is used as a link and need not be trusted
    // itself.
    EXPECT_EQ(judge(leaf, {}), 2);
    EXPECT_TRUE(holds({&leaf, &intermediate, &root}));
    EXPECT_EQ(judge(leaf, {}, "20000101000000Z"), 0);
    EXPECT_EQ(judge(TestPki::expired(), {}), 0);
    EXPECT_EQ(judge(TestPki::expired(), {}, "20200601000000Z"), 0);  // its issuers were not valid then
    EXPECT_EQ(judge(root, {}, nullptr, true), 2);                    // no server is asked about a root

    PDFCert certificate = load(leaf), empty;
    PDFCertWinStore store;
    // Unlike getChain(), getCertChain() adds to the vector that it gets, so the one old element
    // remains in front.
    chain.assign(1, empty);
    EXPECT_EQ(store.getCertChain(chain, certificate), 2);
    EXPECT_EQ(chain.size(), 4u);  // the old element and the three certificates that were found
    EXPECT_EQ(store.getCertChain(chain, empty), 0);
    // The same vector serves as candidates and as result. A call on an empty certificate still
    // clears it.
    EXPECT_EQ(empty.getChain(chain, chain, false, nullptr, nullptr, nullptr, 0, 0), 0);
    EXPECT_TRUE(chain.empty());
}

TEST_F(CertificateChain, NamesProveNothing) {
    const TestIdentity& root = TestPki::root();
    putInto("ROOT", root);
    // The impostor is a stranger who calls himself the root. He has signed the certificate `forged`.
    const TestIdentity impostor = issueCertificate({.subject = rootName, .extensions = {authority}});
    const TestIdentity forged = issueCertificate({.subject = {{"CN", "Forged"}}, .issuer = &impostor});
    // The trusted root has the name of the issuer, but its key doesn't fit the signature. So
    // neither the store nor, in the next line, the candidate helps.
    EXPECT_EQ(judge(forged, {}), 0);
    EXPECT_EQ(judge(forged, {&root}), 0);
    // The impostor's own certificate completes the chain, but sharing a name with a trusted root
    // doesn't make it trusted, so the verdict is 1 and not 2.
    EXPECT_EQ(judge(forged, {&impostor}), 1);
    EXPECT_EQ(judge(impostor, {}), 1);

    // The search finds the stranger's certificate first, but goes on until it finds the true root.
    EXPECT_EQ(judge(TestPki::signer(), {&impostor, &TestPki::intermediate()}), 2);
    EXPECT_TRUE(holds({&TestPki::signer(), &TestPki::intermediate(), &root}));

    // A certificate may have the name of its issuer without being its own issuer.
    const TestIdentity namesake = issueCertificate({.subject = rootName, .issuer = &impostor});
    // Subject and issuer have equal names here, but another key made the signature. Whoever
    // compared only the names would take this for a self-signed certificate and answer 1.
    EXPECT_EQ(judge(namesake, {}), 0);
    EXPECT_EQ(judge(namesake, {&impostor}), 1);
}

TEST_F(CertificateChain, OnlyAuthoritiesIssue) {
    putInto("ROOT", TestPki::root());
    putInto("MY", TestPki::intermediate());
    const TestIdentity& user = TestPki::signer();
    const TestIdentity byUser = issueCertificate({.subject = {{"CN", "By a user"}}, .issuer = &user});
    // The signature is right and the way to the trusted root is complete, but the user in the
    // middle is no authority.
    EXPECT_EQ(judge(byUser, {&user}), 0);

    // An authority that may certify no other authority.
    const TestIdentity narrow =
        issueCertificate({.subject = {{"CN", "Narrow"}},
                          .issuer = &TestPki::root(),
                          .extensions = {{"basicConstraints", "critical,CA:TRUE,pathlen:0"}}});
    // `below` is an authority itself, but it stands under `narrow`, whose path length 0 allows no
    // further authority between itself and the end of the chain.
    const TestIdentity below =
        issueCertificate({.subject = {{"CN", "Below"}}, .issuer = &narrow, .extensions = {authority}});
    const TestIdentity direct = issueCertificate({.subject = {{"CN", "Direct"}}, .issuer = &narrow});
    const TestIdentity tooDeep = issueCertificate({.subject = {{"CN", "Too deep"}}, .issuer = &below});
    // The limit counts authorities below `narrow` and not the last certificate, so `direct` is
    // fine.
    EXPECT_EQ(judge(direct, {&narrow}), 2);
    EXPECT_EQ(judge(tooDeep, {&narrow, &below}), 0);

    // An authority that may only certify mail addresses of example.com.
    const TestIdentity limited = issueCertificate(
        {.subject = {{"CN", "Limited"}},
         .issuer = &TestPki::root(),
         .extensions = {authority, {"nameConstraints", "critical,permitted;email:example.com"}}});
    const auto certified = [&](const char* address) {
        return issueCertificate({.subject = {{"CN", "Member"}},
                                 .issuer = &limited,
                                 .extensions = {{"subjectAltName", std::string("email:") + address}}});
    };
    // Both chains are built alike and differ only in the domain of the address, so the name limit
    // alone decides.
    EXPECT_EQ(judge(certified("a@example.com"), {&limited}), 2);
    EXPECT_EQ(judge(certified("a@example.org"), {&limited}), 0);

    // The certificate of an old root needn't say that its owner is an authority. Any other certificate must
    // say so, even when it has the name of the root and is signed by the root.
    const TestExtension signsCertificates = {"keyUsage", "keyCertSign"};
    const TestIdentity old =
        issueCertificate({.subject = {{"CN", "Old"}}, .extensions = {signsCertificates}});
    const TestIdentity namesake =
        issueCertificate({.subject = {{"CN", "Old"}}, .issuer = &old, .extensions = {signsCertificates}});
    putInto("ROOT", old);
    // `old` is accepted as an issuer without basicConstraints because it is the trusted root
    // itself. In the next line `namesake` has the same name and extension, but is only an
    // authority in between, so it fails.
    EXPECT_EQ(judge(issueCertificate({.subject = {{"CN", "A"}}, .issuer = &old}), {}), 2);
    EXPECT_EQ(judge(issueCertificate({.subject = {{"CN", "B"}}, .issuer = &namesake}), {&namesake}), 0);

    // The chain of a self-signed certificate ends with this certificate, even when its owner is no authority.
    const TestIdentity own =
        issueCertificate({.subject = {{"CN", "Own"}}, .extensions = {{"basicConstraints", "CA:FALSE"}}});
    // The certificate is its own end and issues nothing else, so CA:FALSE does no harm. Trust then
    // changes the verdict from 1 to 2.
    EXPECT_EQ(judge(own, {}), 1);
    putInto("ROOT", own);
    EXPECT_EQ(judge(own, {}), 2);
}

// The purposes, policies and names in an authority's own certificate limit what it may certify. Otherwise an
// authority for the servers of a company could certify signers with any name.
TEST_F(CertificateChain, AuthoritiesHaveLimits) {
    putInto("ROOT", TestPki::root());
    // `policy` and `other` differ only in their last byte, so they are two policies of the same
    // form. `both` and the last extension for mail signers differ in being critical, which decides
    // whether a time stamp of that user would count.
    const TestExtension servers = {"extendedKeyUsage", "serverAuth,clientAuth"},
                        mail = {"extendedKeyUsage", "emailProtection"},
                        stamps = {"extendedKeyUsage", "critical,timeStamping"},
                        both = {"extendedKeyUsage", "critical,timeStamping,1.3.6.1.5.5.7.3.36"},
                        server = {"extendedKeyUsage", "serverAuth"},
                        asksForPolicy = {"policyConstraints", "critical,requireExplicitPolicy:0"},
                        policy = {"certificatePolicies", "DER:3007300506032A0304"},
                        other = {"certificatePolicies", "DER:3007300506032A0305"};
    // Returns `count` different policies. The decimal digits of the index become bytes of the
    // identifier, so index 12 gives 2A 31 32.
    const auto policies = [](int count) {
        std::string all;
        for (int index = 0; index < count; ++index) {
            all += tagged(0x30, tagged(0x06, "\x2A" + std::to_string(index)));
        }
        return TestExtension{"certificatePolicies", "DER:" + quillmark::hexText(bytesOf(tagged(0x30, all)),
                                                                                quillmark::HexCase::upper)};
    };
    // 10001 forbidden names, none of which fits an address of the form a@aaa, so each must be
    // compared before the address can be accepted.
    const TestExtension forbidsMany = {"nameConstraints",
                                       repeated("excluded;email:b,", 10000) + "excluded;email:c"};
    const auto address = [](std::size_t length) {
        return TestExtension{"subjectAltName", "email:a@" + std::string(length, 'a')};
    };
    using Extensions = std::vector<TestExtension>;
    // Each case issues an authority below the trusted root and a user below that authority. So a
    // verdict of 0 comes from the extensions and not from a missing link. With 200 policies on
    // both sides there are 40000 pairs, which is accepted; 3000 on the user's side would make
    // 600000 and are refused.
    const struct {
        const char* what;  // describes the issuer and, after a comma, the user
        Extensions issuer, user;
        int verdict;
    } cases[] = {
        {"says nothing", {}, {}, 0},
        {"may only sign certificates", {{"keyUsage", "keyCertSign"}}, {}, 0},
        {"is an authority", {authority}, {mail}, 2},
        {"for servers, a user", {authority, servers}, {}, 0},
        {"for servers, a signer", {authority, servers}, {mail}, 0},
        {"for servers, a time stamper", {authority, servers}, {stamps}, 0},
        {"for servers, a server", {authority, servers}, {server}, 2},
        {"for mail, a signer", {authority, mail}, {mail}, 2},
        {"for mail, a time stamper", {authority, mail}, {stamps}, 0},
        {"for mail, a time stamper who also signs", {authority, mail}, {both}, 0},
        {"for mail, a signer whose stamps never count",
         {authority, mail},
         {{"extendedKeyUsage", "emailProtection,timeStamping"}},
         2},
        {"for both, a time stamper who also signs", {authority, both}, {both}, 2},
        {"for time stamps, a time stamper", {authority, stamps}, {stamps}, 2},
        {"asks for a policy, none", {authority, policy, asksForPolicy}, {}, 0},
        {"asks for a policy, another", {authority, policy, asksForPolicy}, {other}, 0},
        {"asks for a policy, this one", {authority, policy, asksForPolicy}, {policy}, 2},
        {"has a policy, another", {authority, policy}, {other}, 2},
        // No time limit interrupts the comparison of policies and names. So too many policies and too long
        // names are refused before it.
        {"asks for a policy, many", {authority, policies(200), asksForPolicy}, {policies(200)}, 2},
        {"asks for a policy, too many", {authority, policies(200), asksForPolicy}, {policies(3000)}, 0},
        {"forbids many names, a usual one", {authority, forbidsMany}, {address(100)}, 2},
        {"forbids many names, a huge one", {authority, forbidsMany}, {address(30000)}, 0},
    };
    for (const auto& [what, ofIssuer, ofUser, verdict] : cases) {
        const TestIdentity issuer = issueCertificate({.subject = {{"CN", "Issuer"}},
                                                      .issuer = &TestPki::root(),
                                                      .extensions = ofIssuer,
                                                      .curve = "P-256"});
        const TestIdentity user = issueCertificate(
            {.subject = {{"CN", "User"}}, .issuer = &issuer, .extensions = ofUser, .curve = "P-256"});
        // The issuer is handed over as a candidate and the root is found in the store.
        EXPECT_EQ(judge(user, {&issuer}), verdict) << what;
    }
}

// An authority has two certificates: one that it signed itself, which nobody trusts, and one that a trusted
// root signed.
TEST_F(CertificateChain, PrefersTheWayToATrustedRoot) {
    putInto("ROOT", TestPki::root());
    const TestIdentity own = issueCertificate({.subject = {{"CN", "Bridge"}}, .extensions = {authority}});
    // Makes a second certificate for the key of `own`. issueCertificate() gives it another key, so
    // the key is exchanged afterwards; that changes the signed content, and the root has to sign
    // again.
    const auto certifiedAgain = [&](const char* until) {
        TestIdentity crossed = issueCertificate({.subject = {{"CN", "Bridge"}},
                                                 .issuer = &TestPki::root(),
                                                 .extensions = {authority},
                                                 .notAfter = until});
        X509_set_pubkey(crossed.certificate.get(), own.key.get());
        EXPECT_GT(X509_sign(crossed.certificate.get(), TestPki::root().key.get(), EVP_sha256()), 0);
        return crossed;
    };
    const TestIdentity crossed = certifiedAgain(""), old = certifiedAgain("20210101000000Z");
    const TestIdentity user = issueCertificate({.subject = {{"CN", "User"}}, .issuer = &own});
    // Only the self-signed certificate is available, so the chain is complete but not trusted.
    EXPECT_EQ(judge(user, {&own}), 1);
    // All three candidates have the issuer's name and key and fit the user's signature. The search
    // must not stop at `own`, which comes first, nor use `old`, which has expired.
    EXPECT_EQ(judge(user, {&own, &old, &crossed}), 2);
    EXPECT_TRUE(holds({&user, &crossed, &TestPki::root()}));
    // The certificate from the trusted root has expired, so the search falls back to the
    // self-signed one and its verdict 1.
    EXPECT_EQ(judge(user, {&own, &old}), 1);
}

// An old root has certified a new root, for users who don't trust the new one yet. When a user trusts the new
// root, the chain ends there, because the old root may revoke its certificate for the new one.
TEST_F(CertificateChain, EndsAtTheFirstTrustedRoot) {
    putInto("ROOT", TestPki::root());
    const TestIdentity root = issueCertificate({.subject = {{"CN", "New"}}, .extensions = {authority}});
    TestIdentity crossed =
        issueCertificate({.subject = {{"CN", "New"}}, .issuer = &TestPki::root(), .extensions = {authority}});
    // Gives the certificate the key of the new root, so that `root` and `crossed` are equally good
    // issuers of `user`. The change makes a new signature necessary.
    X509_set_pubkey(crossed.certificate.get(), root.key.get());
    ASSERT_GT(X509_sign(crossed.certificate.get(), TestPki::root().key.get(), EVP_sha256()), 0);
    const TestIdentity user = issueCertificate({.subject = {{"CN", "User"}}, .issuer = &root});
    // `root` is not trusted yet, so the longer way over `crossed` wins, because it leads to a
    // trusted root.
    EXPECT_EQ(judge(user, {&crossed, &root}), 2);
    EXPECT_TRUE(holds({&user, &crossed, &TestPki::root()}));
    putInto("ROOT", root);
    // Only `crossed` is offered, but the new root is now in the store. The shorter chain must win
    // although the longer one would be trusted as well.
    EXPECT_EQ(judge(user, {&crossed}), 2);
    EXPECT_TRUE(holds({&user, &root}));
}

// Two authorities have many certificates from each other, each with hundreds of names that must be compared.
// Without a limit for all searches together, this would take minutes.
TEST_F(CertificateChain, StrangersKeepNobodyBusy) {
    putInto("ROOT", TestPki::root());
    std::string names, forbidden;
    // The names begin with a and the forbidden ones with b, so no comparison ends early with a
    // match: 900 * 900 = 810000 comparisons for one pair of certificates.
    for (int index = 0; index < 900; ++index) {
        names += (index ? ",DNS:a" : "DNS:a") + std::to_string(index);
        forbidden += (index ? ",excluded;DNS:b" : "excluded;DNS:b") + std::to_string(index);
    }
    // All certificates use the same stored key, so every A fits as issuer of every B and the other
    // way round. The number of possible ways grows with each step.
    const auto issue = [&](const char* name, const TestIdentity* issuer) {
        return issueCertificate(
            {.subject = {{"CN", name}},
             .issuer = issuer,
             .extensions = {authority, {"subjectAltName", names}, {"nameConstraints", forbidden}},
             .storedKey = "secondSigner"});
    };
    const TestIdentity first = issue("A", nullptr), second = issue("B", nullptr);
    std::vector<TestIdentity> made;
    for (int index = 0; index < 6; ++index) {
        made.push_back(issue("A", &second));
        made.push_back(issue("B", &first));
    }
    // The two self-signed certificates are left out, so no way through the candidates ever comes
    // to an end.
    Identities extra;
    for (const TestIdentity& one : made) {
        extra.push_back(&one);
    }
    // While this object lives, the searches share one limit. It must stand before the loop and
    // outlive it; otherwise each search would get the full time again.
    const PDF_DigSign::CertificateEffort effort;
    for (int index = 0; index < 20; ++index) {
        EXPECT_EQ(judge(made[0], extra), 0);
    }
    // An ordinary chain must still be found under the same limit, after the twenty costly
    // searches.
    EXPECT_EQ(judge(TestPki::signer(), {&TestPki::intermediate()}), 2);
}

// A single computation with a huge key would take hours, and no time limit interrupts it.
TEST_F(CertificateChain, HugeKeysKeepNobodyBusy) {
    putInto("ROOT", TestPki::root());
    const PDF_DigSign::CertificateEffort effort;
    // An INTEGER of the given number of bytes. The letter a has its highest bit clear, so the
    // number is positive without a leading zero.
    const auto number = [](std::size_t bytes) { return tagged(0x02, std::string(bytes, 'a')); };
    const std::string dsa = tagged(0x06, "\x2A\x86\x48\xCE\x38\x04\x01"),
                      exchange = tagged(0x06, "\x2A\x86\x48\xCE\x3E\x02\x01");
    // The first key has numbers of 60000 bytes, which is 480000 bits. The second has 4000 bytes,
    // so the limit has to hold for smaller numbers and for a second kind of key, too.
    for (const std::string& algorithm : {dsa + tagged(0x30, number(60000) + number(60000) + number(1)),
                                         exchange + tagged(0x30, number(4000) + number(1) + number(3999))}) {
        // A public key in its usual DER form: the algorithm with its numbers, then a BIT STRING.
        // The zero byte in front says that no bits of the last byte are unused.
        const std::string der = tagged(0x30, tagged(0x30, algorithm) + tagged(0x03, '\0' + number(1)));
        // d2i_PUBKEY() moves this pointer forward, so it must be a variable of its own.
        const auto* start = reinterpret_cast<const unsigned char*>(der.data());
        const quillmark::KeyOwner key(d2i_PUBKEY(nullptr, &start, static_cast<long>(der.size())));
        // The certificate is issued with a small key and gets the huge one afterwards. Its subject
        // and issuer are equal, so a check of its signature would have to compute with the huge
        // key.
        const TestIdentity huge = issueCertificate({.subject = {{"CN", "Huge"}}, .curve = "P-256"});
        ASSERT_EQ(X509_set_pubkey(huge.certificate.get(), key.get()), 1);
        ASSERT_GT(X509_sign(huge.certificate.get(), huge.key.get(), EVP_sha256()), 0);
        for (int index = 0; index < 10; ++index) {
            EXPECT_EQ(judge(huge, {}), 0);
        }
    }
    EXPECT_EQ(judge(TestPki::signer(), {&TestPki::intermediate()}), 2);  // the huge keys left enough time
}

// Only the time for certificates that strangers chose is counted, not that for reading the user's stores.
TEST_F(CertificateChain, IsFoundForManySignersBesideAFullStore) {
    putInto("ROOT", TestPki::root());
    // The 300 strangers have nothing to do with the chain, but their certificates lie in a store
    // that the search may have to read.
    for (int index = 0; index < 300; ++index) {
        putInto("ADDRESSBOOK", issueCertificate({.subject = {{"CN", "Person " + std::to_string(index)}},
                                                 .storedKey = "secondSigner"}));
    }
    const PDF_DigSign::CertificateEffort effort;
    for (int index = 0; index < 150; ++index) {
        // All 150 searches run under one limit. If reading the store counted, a later search would
        // run out of time, and the index in the message would show which one.
        ASSERT_EQ(judge(TestPki::signer(), {&TestPki::intermediate()}), 2) << index;
    }
}

// A renewed root has a new certificate for its old key. Users who trust only the new certificate can still
// check what was signed before the renewal.
TEST_F(CertificateChain, EndsAtARootThatWasRenewed) {
    // A date within the old root's time and before the renewed root's, which begins in 2020.
    const char* const before = "20190601000000Z";
    // All roots from here have the same name. Equal `key` means the same stored key, so `renewed`
    // and `ended` fit what `old` has signed, and `otherKey` doesn't.
    const auto rootOf = [](const char* key, const char* since, const char* until = "") {
        return issueCertificate({.subject = {{"CN", "Renewed"}},
                                 .extensions = {authority},
                                 .notBefore = since,
                                 .notAfter = until,
                                 .storedKey = key});
    };
    // Everything below the roots shares one stored key. So `between` and `later`, which also have
    // the same name, are both possible issuers of `user` and differ only in when they begin.
    const auto below = [](const TestIdentity& issuer, const char* name, const char* since) {
        return issueCertificate({.subject = {{"CN", name}},
                                 .issuer = &issuer,
                                 .extensions = {authority},
                                 .notBefore = since,
                                 .storedKey = "secondSigner"});
    };
    const TestIdentity old = rootOf("root", "20150101000000Z", "20200101000000Z");
    const TestIdentity renewed = rootOf("root", "20200101000000Z"),
                       ended = rootOf("root", "20200101000000Z", "20230101000000Z"),
                       otherKey = rootOf("intermediate", "20200101000000Z");
    const TestIdentity between = below(old, "Between", "20160101000000Z"),
                       later = below(old, "Between", "20200101000000Z");
    const TestIdentity user = below(between, "User", "20170101000000Z");
    // A trusted root may begin after the date of the check if it has the right key and hasn't
    // ended by now. This leniency is for the root alone: the other certificates must have been
    // valid on the date, and a root that is itself the one being judged gets none.
    const struct {
        const char* what;
        const TestIdentity &trusted, &user, &between;
        const char* date;
        int verdict;
    } cases[] = {
        {"the old root is trusted", old, user, between, before, 2},
        {"the renewed root is trusted", renewed, user, between, before, 2},
        {"the renewed root is trusted, checked as of now", renewed, user, between, nullptr, 2},
        {"the renewed root is trusted, checked after its end", renewed, user, between, "20990101000000Z", 0},
        {"the renewed root has ended, too", ended, user, between, before, 0},
        {"the trusted root has another key", otherKey, user, between, before, 0},
        {"the authority between began after the date", renewed, user, later, before, 0},
        {"the user's certificate began after the date", renewed, later, later, before, 0},
        {"the renewed root is the user, and began after the date", renewed, renewed, between, before, 0},
    };
    for (const auto& [what, trusted, signer, issuer, date, verdict] : cases) {
        // Only the root of the present case may be trusted, so the store is emptied before each
        // round.
        std::filesystem::remove_all(stores.folder.file("ROOT"));
        putInto("ROOT", trusted);
        EXPECT_EQ(judge(signer, {&issuer}, date), verdict) << what;
    }
    std::filesystem::remove_all(stores.folder.file("ROOT"));
    // Neither root is trusted now. The old one was valid on the date and gives 1. The renewed one
    // wasn't, and only a trusted root is excused for that, so the verdict is 0.
    EXPECT_EQ(judge(user, {&between, &old}, before), 1);
    EXPECT_EQ(judge(user, {&between, &renewed}, before), 0);
}

TEST_F(CertificateChain, HasNoWeakMember) {
    putInto("ROOT", TestPki::root());
    // The extension is critical, so a certificate has to be refused when one of its statements
    // isn't understood.
    const auto qualified = [](const char* statements) {
        return TestExtension{"qcStatements", std::string("critical,DER:") + statements};
    };
    // Critical as well. The same extension without that mark is only a remark and does no harm, as
    // a case below shows.
    const TestExtension unknownDemand = {"1.2.3.4", "critical,DER:0500"};
    const struct {
        const char* what;
        TestCertificate request;
        int verdict;
    } cases[] = {
        {"usual", {}, 2},
        {"SHA-1", {.digest = "SHA1"}, 2},
        {"MD5", {.digest = "MD5"}, 0},
        {"a key of 1024 bits", {.keyBits = 1024}, 2},
        {"a key of 1000 bits", {.keyBits = 1000}, 0},
        {"a curve of 256 bits", {.curve = "P-256"}, 2},
        {"a curve of 112 bits", {.curve = "secp112r1"}, 0},
        {"an unknown demand", {.extensions = {unknownDemand}}, 0},
        {"an unknown remark", {.extensions = {{"1.2.3.4", "DER:0500"}}}, 2},
        {"qualified, with a key in a device",
         {.extensions = {qualified("30143008060604008E4601013008060604008E460104")}},
         2},
        {"qualified, for small contracts",
         {.extensions = {qualified("30143008060604008E4601013008060604008E460102")}},
         0},
        {"qualified, with an unknown statement",
         {.extensions = {qualified("30103008060604008E460101300406022A03")}},
         0},
        {"qualified, with an unknown demand",
         {.extensions = {qualified("300A3008060604008E460101"), unknownDemand}},
         0},
        {"qualified in an unknown way", {.extensions = {qualified("0500")}}, 0},
    };
    // Each entry is copied, because the request is changed for its two uses: first as the
    // certificate that is judged, then as the authority above a user.
    for (auto [what, request, verdict] : cases) {
        request.subject = {{"CN", what}};
        request.issuer = &TestPki::root();
        EXPECT_EQ(judge(issueCertificate(request), {}), verdict) << what;
        request.extensions.push_back(authority);
        const TestIdentity issuer = issueCertificate(request);
        const TestIdentity user = issueCertificate({.subject = {{"CN", "User"}}, .issuer = &issuer});
        // The user's own certificate is ordinary, so the verdict depends on the authority. A flaw
        // must count the same there as at the end of the chain.
        EXPECT_EQ(judge(user, {&issuer}), verdict) << what;
    }
    // Somebody who chooses the numbers of a curve can choose them so that everybody finds the private key.
    TestIdentity ownCurve =
        issueCertificate({.subject = {{"CN", "Own curve"}}, .issuer = &TestPki::root(), .curve = "P-256"});
    // Makes the key be written with all numbers of its curve instead of the curve's name.
    // X509_set_pubkey() then has to store the key again in this form, and the root has to sign the
    // changed certificate. Here the numbers are still those of P-256; the form alone leads to
    // refusal.
    EVP_PKEY_set_utf8_string_param(ownCurve.key.get(), OSSL_PKEY_PARAM_EC_ENCODING, "explicit");
    X509_set_pubkey(ownCurve.certificate.get(), ownCurve.key.get());
    ASSERT_GT(X509_sign(ownCurve.certificate.get(), TestPki::root().key.get(), EVP_sha256()), 0);
    EXPECT_EQ(judge(ownCurve, {}), 0);
    // Everybody can sign with the key that belongs to the point at infinity.
    const std::string nowhere =
        "\x30\x19\x30\x13\x06\x07\x2A\x86\x48\xCE\x3D\x02\x01"
        "\x06\x08\x2A\x86\x48\xCE\x3D\x03\x01\x07\x03\x02\0\0"s;
    const auto* start = reinterpret_cast<const unsigned char*>(nowhere.data());
    const quillmark::KeyOwner noPoint(d2i_PUBKEY(nullptr, &start, static_cast<long>(nowhere.size())));
    // Only the key is exchanged, and the root signs again, so the verdict below depends on the key
    // and not on a broken signature.
    X509_set_pubkey(ownCurve.certificate.get(), noPoint.get());
    ASSERT_GT(X509_sign(ownCurve.certificate.get(), TestPki::root().key.get(), EVP_sha256()), 0);
    EXPECT_EQ(judge(ownCurve, {}), 0);
    // Nobody checks the signature in the certificate of a trusted root, so it may use MD5.
    const TestIdentity old =
        issueCertificate({.subject = {{"CN", "Old"}}, .extensions = {authority}, .digest = "MD5"});
    // While nobody trusts it, the MD5 signature counts and the verdict is 0, not the 1 of other
    // self-signed certificates.
    EXPECT_EQ(judge(old, {}), 0);
    putInto("ROOT", old);
    EXPECT_EQ(judge(old, {}), 2);
}

TEST_F(CertificateChain, EndsAtWhatTheSystemTrusts) {
    // The user's stores are empty, so nothing is trusted at first.
    EXPECT_EQ(judge(TestPki::signer(), {&TestPki::intermediate()}), 0);
    // The wanted root is the second certificate in the file, so reading only the first wouldn't be
    // enough.
    writeFile(stores.folder.file("none"),  // UserStores makes this the file of the system's trusted roots
              TestPki::secondSigner().certificatePem() + TestPki::root().certificatePem());
    EXPECT_EQ(judge(TestPki::signer(), {&TestPki::intermediate()}), 2);
    EXPECT_TRUE(holds({&TestPki::signer(), &TestPki::intermediate(), &TestPki::root()}));
}

TEST_F(CertificateChain, IsBuiltFromThePkcs12File) {
    // Loads the certificate anew for each call and hands over no candidates. The issuers can
    // therefore come only from the file, whose other certificates the loaded one must remember.
    const auto fromFile = [&] {
        PDFCert certificate;
        std::istringstream file(
            makePkcs12(TestPki::signer(), "secret", {&TestPki::intermediate(), &TestPki::root()}));
        EXPECT_TRUE(certificate.loadPkcs12(file, "secret"));
        std::vector<PDFCert> none;
        return certificate.getChain(chain, none, false, nullptr, nullptr, nullptr, 0, 0);
    };
    EXPECT_EQ(fromFile(), 1);  // nothing in the file is trusted
    putInto("ROOT", TestPki::root());
    EXPECT_EQ(fromFile(), 2);
    EXPECT_TRUE(holds({&TestPki::signer(), &TestPki::intermediate(), &TestPki::root()}));
}

TEST(SigningCertificate, IsForDocuments) {
    // An empty text means that the extension is left out, which forbids nothing. If both are
    // there, both must allow signing, as the last case shows. Among several extended usages, one
    // suitable one is enough.
    const struct {
        const char *usage, *extendedUsage;
        bool maySign;
    } cases[] = {
        {"", "", true},
        {"digitalSignature", "", true},
        {"nonRepudiation", "", true},
        {"keyEncipherment", "", false},
        {"keyCertSign,cRLSign", "", false},
        {"", "clientAuth", true},
        {"", "serverAuth,clientAuth", false},
        {"", "codeSigning", false},
        {"", "OCSPSigning", false},
        {"", "timeStamping", false},
        {"", "serverAuth,emailProtection", true},
        {"", "serverAuth,anyExtendedKeyUsage", true},
        {"", "codeSigning,1.3.6.1.5.5.7.3.36", true},
        {"", "codeSigning,1.2.840.113583.1.1.5", true},
        {"", "codeSigning,1.3.6.1.4.1.311.10.3.12", true},
        {"keyEncipherment", "emailProtection", false},
    };
    for (const auto& [usage, extendedUsage, maySign] : cases) {
        std::vector<TestExtension> extensions;
        if (*usage) {
            extensions.push_back({"keyUsage", usage});
        }
        if (*extendedUsage) {
            extensions.push_back({"extendedKeyUsage", extendedUsage});
        }
        EXPECT_EQ(load(issueCertificate({.subject = {{"CN", "User"}}, .extensions = extensions})).maySign(),
                  maySign)
            << usage << " " << extendedUsage;
    }
    // An empty certificate has no extension that could forbid signing, but it must be refused all
    // the same.
    EXPECT_FALSE(PDFCert().maySign());
}

TEST_F(CertificateChain, EndsQuicklyForHostileCandidates) {
    // Two authorities that certify each other.
    TestIdentity first = issueCertificate({.subject = {{"CN", "First"}}, .extensions = {authority}});
    const TestIdentity second =
        issueCertificate({.subject = {{"CN", "Second"}}, .issuer = &first, .extensions = {authority}});
    // `second` was issued by `first`; now `first` names `second` as its issuer and is signed with
    // its key. The signatures in this ring are right, so only the search itself can stop going
    // round.
    X509_set_issuer_name(first.certificate.get(), X509_get_subject_name(second.certificate.get()));
    ASSERT_GT(X509_sign(first.certificate.get(), second.key.get(), EVP_sha256()), 0);
    EXPECT_EQ(judge(first, {&first, &second}), 0);
    // Each of the two appears once: the search doesn't enter a certificate that is already in the
    // chain.
    EXPECT_TRUE(holds({&first, &second}));

    const TestIdentity impostor = issueCertificate({.subject = rootName, .extensions = {authority}});
    PDFCert leaf = load(TestPki::intermediate());
    // 10000 copies of a certificate with the name of the issuer that is sought, but with another
    // key. None of them fits the signature, so the verdict is 0.
    std::vector<PDFCert> many(10000, load(impostor));
    EXPECT_EQ(leaf.getChain(chain, many, false, nullptr, nullptr, nullptr, 0, 0), 0);
}
