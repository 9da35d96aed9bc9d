/*
 * Checks how certificates are loaded, copied, validated, generated and saved, and how their name
 * lists behave. load() turns a test identity into a certificate without its private key, and most
 * tests start from that or from an empty object. Missing data is answered with false, null or an
 * untouched buffer, while a failing target file or an oversized serial number is reported as an
 * error code through codeOf.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "operations/certificates/certLists.h"
#include "operations/signing/signedFile.h"
#include "support/environmentVariable.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

namespace {

QmCertInfo load(const TestIdentity& identity) {
    QmCertInfo info;
    std::istringstream in(identity.certificateDer());
    EXPECT_TRUE(info.inputCertFile(in, true));
    return info;
}

}  // namespace

TEST(CertInfo, StartsEmptyWithAllPermissions) {
    QmCertInfo info;
    QmCertInfos chain;
    EXPECT_FALSE(info.getHasCetificate() || info.getHasPrivateKey());
    EXPECT_EQ(info.getValid(), CERTVALID_NONE);
    // With no certificate there is nothing to start a chain from, so it is broken rather than
    // untrusted, and the output list stays empty.
    EXPECT_EQ(info.checkChain(chain, QmCertInfos(), false, nullptr, nullptr, nullptr, 0, 0), CHAIN_BROKEN);
    EXPECT_TRUE(chain.empty());
    EXPECT_EQ(info.getDocPrint(), 3);
    EXPECT_EQ(info.getDocEdit(), 6);
    EXPECT_TRUE(info.getCopyPermission() && info.getAccessPermission());
    char buffer[] = "old";
    // Without a certificate the caller's buffer is returned as it was, not cleared.
    EXPECT_STREQ(info.getHash(buffer, 4), "old");
}

TEST(CertInfo, ReadsACertificate) {
    const QmCertInfo info = load(TestPki::signer());
    EXPECT_EQ(info.getVersion(), "v3");
    EXPECT_EQ(info.getHash().size(), 40u);
    EXPECT_FALSE(info.getSubject().getName(CERT_NAME_COMMON_NAME).empty());
    EXPECT_NE(info.getSubject().getAllNames().find("CN="), std::string::npos);
    EXPECT_TRUE(info.isValid(false, nullptr, nullptr, nullptr, nullptr, nullptr, 0, 0));
    EXPECT_FALSE(load(TestPki::expired()).isValid(false, nullptr, nullptr, nullptr, nullptr, nullptr, 0, 0));
    // The serial number does not fit the returned integer, which is reported as code 172 instead
    // of a truncated value.
    EXPECT_EQ(codeOf([] { load(TestPki::longSerial()).getSerialLongNumber(); }), 172);

    // The chain starts with the certificate itself, so two issuers give three entries, with the
    // root at index 2. It is complete but still untrusted, because no trusted certificates are
    // passed.
    QmCertInfos others, chain;
    others.add(load(TestPki::intermediate()));
    others.add(load(TestPki::root()));
    EXPECT_EQ(info.checkChain(chain, others, false, nullptr, nullptr, nullptr, 0, 0), CHAIN_UNTRUSTED);
    ASSERT_EQ(chain.size(), 3);
    EXPECT_EQ(chain[2].getHash(), load(TestPki::root()).getHash());
}

TEST(CertInfo, LoadingLeavesCopiesAndFailuresAlone) {
    QmCertInfo info = load(TestPki::signer());
    // The copy must be independent: loading a container into info later changes neither the copy's
    // hash nor its lack of a private key.
    const QmCertInfo copy = info;
    const std::string hash = copy.getHash();
    std::istringstream garbage("no certificate");
    // A failed load must keep the old certificate, so input has to be parsed before anything is
    // replaced.
    EXPECT_FALSE(info.inputCertFile(garbage, true));
    EXPECT_EQ(info.getHash(), hash);
    std::istringstream container(makePkcs12(TestPki::secondSigner(), "secret"));
    EXPECT_TRUE(info.inputP12File(container, "secret"));
    EXPECT_TRUE(info.getHasPrivateKey());
    EXPECT_EQ(copy.getHash(), hash);
    EXPECT_FALSE(copy.getHasPrivateKey());
}

TEST(CertInfo, GeneratesACertificate) {
    QmCertNames subject;
    subject.setName(CERT_NAME_COMMON_NAME, "Test");
    subject.setName(CERT_NAME_ORGANIZATION, "Example");
    const struct {
        CERT_KEY_USAGE_TYPE usage;
    } cases[] = {{USAGE_SIGN}, {USAGE_ENCRYPT}, {USAGE_SIGN_AND_ENCRYPT}};
    for (const auto& [usage] : cases) {
        QmCertInfo info;
        // The 7 is the serial number read back below. The "email:" prefix selects the kind of
        // alternative name and is not part of the stored value.
        ASSERT_TRUE(info.generate(7, 30, subject, "email:test@example.com", KEY_RSA_1024, usage));
        EXPECT_TRUE(info.getHasPrivateKey());
        EXPECT_EQ(info.getKeyUsage(), usage);
        EXPECT_EQ(info.getSerialLongNumber(), 7);
        EXPECT_EQ(info.getSubject().getAllNames(), "CN=Test, O=Example");
        EXPECT_EQ(info.getSubjectAlt().getNameByOID("email"), "test@example.com");
    }
}

// The letters of a typed name stay, also those that the encoding of the system lacks.
TEST(CertInfo, GeneratesACertificateWithTheTypedName) {
    for (const char* const name : {"EUC-JP", "WINDOWS31J", "ISO-2022-JP", "UTF-8"}) {
        // Changes the encoding for one round. The name is passed as UTF-16, where its first letter
        // takes two units, and the same text must be found in the certificate's bytes under each
        // encoding.
        const EnvironmentVariable encoding("PLX_MBCS_ENCODING", name);
        QmCertNames subject;
        subject.setName(CERT_NAME_COMMON_NAME, u"𠮷田〜商事");
        QmCertInfo info;
        ASSERT_TRUE(info.generate(7, 30, subject, "", KEY_RSA_1024, USAGE_SIGN));
        std::ostringstream certificate;
        ASSERT_TRUE(info.outputCertFile(certificate, true));
        EXPECT_NE(certificate.str().find("𠮷田〜商事"), std::string::npos) << name;
    }
}

TEST(CertInfo, SavesToFilesOnlyWhatIsComplete) {
    const TemporaryFolder folder;
    const std::string path = folder.file("証明書.cer");
    writeFile(path, "old");
    // An empty object is refused before the target is touched, so the old file survives.
    EXPECT_FALSE(QmCertInfo().outputCertFile(path.c_str(), true));
    EXPECT_EQ(readFile(path), "old");
    const QmCertInfo info = load(TestPki::signer());
    EXPECT_TRUE(info.outputCertFile(path.c_str(), true));
    EXPECT_EQ(readFile(path), TestPki::signer().certificateDer());
    QmCertInfo reloaded;
    EXPECT_TRUE(reloaded.inputCertFile(path.c_str(), true));
    EXPECT_EQ(reloaded.getHash(), info.getHash());
    EXPECT_FALSE(info.outputP12File(path.c_str(), nullptr, "name"));
    // Trouble with the target itself gives code 1003, whether writing fails or the folder is
    // missing.
    for (const char* target : {"/dev/full", "/nowhere/certificate"}) {
        EXPECT_EQ(codeOf([&] { info.outputCertFile(target, true); }), 1003) << target;
    }
}

TEST(CertNames, KeepsAllValuesAndFindsTheFirst) {
    QmCertNames names;
    // Setting a type twice adds a second value. The unknown type 7 is ignored, while an unknown
    // OID is kept and shown by its number.
    names.setName(CERT_NAME_COMMON_NAME, "Test");
    names.setName(CERT_NAME_COMMON_NAME, "Other");
    names.setName(static_cast<CERT_NAME_TYPE>(7), "nothing");
    names.setNameByOID("1.2.3.4.5.6.7", "unknown");
    EXPECT_EQ(names.getAllNames(), "CN=Test, CN=Other, 1.2.3.4.5.6.7=unknown");
    EXPECT_EQ(names.getName(CERT_NAME_COMMON_NAME), "Test");
    // Assigning an empty list does not remove the names already held.
    names = QmCertNames();
    EXPECT_EQ(names.getName(CERT_NAME_COMMON_NAME), "Test");
    char buffer[] = "old";
    // An absent name gives null, but a null OID gives the buffer back. A name that is too long is
    // cut: 4 bytes hold "Tes" and the terminator.
    EXPECT_EQ(names.getName(CERT_NAME_COUNTRY, buffer, 4), nullptr);
    EXPECT_EQ(names.getNameByOID("2.5.4.6", buffer, 4), nullptr);
    EXPECT_EQ(names.getNameByOID(nullptr, buffer, 4), buffer);
    EXPECT_STREQ(names.getName(CERT_NAME_COMMON_NAME, buffer, 4), "Tes");
}
