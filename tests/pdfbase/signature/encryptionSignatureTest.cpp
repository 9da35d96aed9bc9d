/*
 * Signs data with PDFEncryptionSignature and judges the result by verifying it again and by
 * letting the openssl program print it. The order of calls is the same throughout: setSigner(),
 * then signData() or signFile(), then whatever needs the signature value, such as its digest or a
 * time stamp token, and writing at the end. Calls report success as 1 and failure as 0, and
 * getErrorText() tells the reason for several of the failures. The last test is separate, and
 * checks the names that X509_Name takes from a certificate.
 */
#include "pdfbase/signature/encryptionSignature.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "pdfbase/signature/x509Name.h"
#include "platform/digest.h"
#include "support/environmentVariable.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

using namespace quillmark;
using namespace std::string_literals;
using PDF_Base::PDFEncryptionSignature;
using PDF_Base::X509_Name;
using testing::HasSubstr;

namespace {

// Each test begins with a new object that has a signer but hasn't signed anything yet.
class EncryptionSignature : public testing::Test {
protected:
    void SetUp() override {
        // When this assertion fails, the test's body doesn't run, so the tests can rely on the
        // signer.
        ASSERT_EQ(signature.setSigner(TestPki::signer().certificateHandle(), TestPki::signer().keyHandle()),
                  1);
    }

    PDFEncryptionSignature signature;
};

}  // namespace

TEST_F(EncryptionSignature, RefusesWhatCannotBeSigned) {
    // Empty data is refused with the same text as a file that can't be read. No signature exists
    // afterwards, so writeSignature() below fails and leaves the stream empty.
    EXPECT_EQ(signature.signData("", 0, 1), 0);
    EXPECT_STREQ(signature.getErrorText(), "read message file fail");
    std::ostringstream out;
    EXPECT_EQ(signature.writeSignature(out), 0);
    EXPECT_EQ(out.str(), "");

    // Without a signer, the error shows only when something is signed.
    PDFEncryptionSignature unset;
    EXPECT_EQ(unset.signData("abc", 3, 1), 0);
    EXPECT_STREQ(unset.getErrorText(), "PKCS7_add_signature return null");
    const CryptoHandle certificate = TestPki::signer().certificateHandle();
    // The key must belong to the certificate. Another signer's key is refused, and so is a missing
    // one.
    EXPECT_EQ(unset.setSigner(certificate, TestPki::secondSigner().keyHandle()), 0);
    EXPECT_EQ(unset.setSigner(certificate, 0), 0);
}

TEST_F(EncryptionSignature, DigestOfTheSignatureValue) {
    std::vector<unsigned char> digest(20), value;
    // There is no signature value to take a digest of before signData() has succeeded.
    EXPECT_EQ(signature.getSignatureDigest(digest, value), 0);
    ASSERT_EQ(signature.signData("abc", 3, 1), 1);
    // The size that the vector has at the call chooses the hash: 20 bytes for SHA-1, and 32, 48 or
    // 64 for the longer ones. A size that fits no hash, such as 10, gets SHA-1, and the vector
    // then has 20 bytes.
    for (const auto& [size, expected] : {std::pair(20u, 20u), {32, 32}, {48, 48}, {64, 64}, {10, 20}}) {
        digest.assign(size, 0);
        EXPECT_EQ(signature.getSignatureDigest(digest, value), 1);
        // The digest covers the signature value, which the same call returns in `value`, and not
        // the signed data.
        EXPECT_EQ(digest, digestOf(digestBySize(expected), value));
    }
    std::vector<unsigned char> nonce(3);
    // The length is in bits. 64 bits make 8 bytes, and the vector's earlier size of 3 doesn't
    // matter.
    EXPECT_EQ(signature.generateNonce(64, nonce), 1);
    EXPECT_EQ(nonce.size(), 8u);
    // 161 bits are beyond the limit, and both functions refuse them.
    EXPECT_EQ(signature.generateNonce(161, nonce), 0);
    EXPECT_FALSE(signature.createNonce(161));
}

// Only a token that is exactly one ASN.1 sequence is embedded. It replaces the earlier token. The openssl
// program can still read the signature.
TEST_F(EncryptionSignature, TokensAreWholeSequences) {
    ASSERT_EQ(signature.signData("abc", 3, 1), 1);
    // Each is a sequence (30) of three bytes that holds one INTEGER (02 01), 7 or 8. That's no
    // real token, but only the outer form is checked when it is embedded.
    const std::string own = "\x30\x03\x02\x01\x07", other = "\x30\x03\x02\x01\x08";
    // Between the two good tokens come one that is cut off, one with a byte too many, one whose
    // first byte says OCTET STRING instead of sequence, and an empty one.
    for (const auto& [token, isEmbedded] : {std::pair(own, 1),
                                            {own.substr(0, 4), 0},
                                            {own + "x", 0},
                                            {"\x04" + own.substr(1), 0},
                                            {"", 0},
                                            {other, 1}}) {
        std::istringstream in(token);
        EXPECT_EQ(signature.embedTimeStampToken(in), isEmbedded) << token.size();
    }
    std::ostringstream der;
    ASSERT_EQ(signature.writeSignature(der), 1);
    // Shows that the refused tokens in between didn't prevent the later replacement.
    EXPECT_EQ(PDF_Base::SignedData::read(der.str())->timeStampToken(), other);
    const std::string text = runTool({"openssl", "asn1parse", "-inform", "DER"}, der.str()).output;
    const std::string name = "id-smime-aa-timeStampToken";
    EXPECT_THAT(text, HasSubstr(name));
    // First and last occurrence are the same, so the attribute is there once: the second token
    // took the place of the first and wasn't added to it.
    EXPECT_EQ(text.find(name), text.rfind(name));
    std::ostringstream report;
    // The token is an unsigned attribute, so the signature stays valid whatever is embedded.
    EXPECT_EQ(signature.verifyData("abc", 3, report), 1);
}

// The openssl program can read the requests.
TEST_F(EncryptionSignature, TimeStampRequests) {
    ASSERT_EQ(signature.signData("abc", 3, 1), 1);
    const TemporaryFolder folder;
    const std::string path = folder.file("request");
    // This call takes no options. The request has a SHA-1 digest and no nonce, and asks for the
    // server's certificate.
    ASSERT_EQ(signature.writeTimeStampQueryFile(path.c_str()), 1);
    std::string text = runTool({"openssl", "ts", "-query", "-in", path, "-text"}).output;
    EXPECT_THAT(text, HasSubstr("Hash Algorithm: sha1"));
    EXPECT_THAT(text, HasSubstr("Nonce: unspecified"));
    EXPECT_THAT(text, HasSubstr("Certificate required: yes"));

    // With both flags false it is the other way round: the request has a nonce and doesn't ask for
    // the certificate.
    const TimeStampRequestOwner query = signature.createTimeStampQuery(EVP_sha512(), "2.999.1", false, false);
    ASSERT_TRUE(query);
    std::ostringstream out;
    ASSERT_EQ(PDFEncryptionSignature::writeDer<TS_REQ>(i2d_TS_REQ, out, query.get()), 1);
    writeFile(path, out.str());
    text = runTool({"openssl", "ts", "-query", "-in", path, "-text"}).output;
    EXPECT_THAT(text, HasSubstr("Hash Algorithm: sha512"));
    EXPECT_THAT(text, HasSubstr("Policy OID: 2.999.1"));
    EXPECT_THAT(text, HasSubstr("Nonce: 0x"));
    EXPECT_THAT(text, HasSubstr("Certificate required: no"));

    // "no policy" isn't an object identifier, so no request is made. The error text names the
    // policy, and not the null digest.
    EXPECT_FALSE(signature.createTimeStampQuery(nullptr, "no policy", true, true));
    EXPECT_STREQ(signature.getErrorText(), "could not create policy");
}

TEST_F(EncryptionSignature, Files) {
    const TemporaryFolder folder;
    const std::string data = folder.file("data"), der = folder.file("der"), token = folder.file("token"),
                      report = folder.file("report"), content(100'000, 'x');
    writeFile(data, content);
    ASSERT_EQ(signature.signFile(data.c_str(), 3), 1) << signature.getErrorText();
    std::vector<unsigned char> digest(32), value;
    // The token has to stamp this digest of the signature value, or verifyTimeStampsFile() below
    // would not accept it. So signing comes first, then the token, then writing.
    EXPECT_TRUE(signature.getSignatureDigest(digest, value));
    writeFile(token, makeTimeStampToken(std::string(digest.begin(), digest.end())));
    EXPECT_EQ(signature.embedTimeStampFile(token.c_str()), 1);
    ASSERT_EQ(signature.writeSignatureFile(der.c_str()), 1);

    // A new object has only what the file contains, so the checks below don't depend on anything
    // left from signing.
    PDFEncryptionSignature read;
    ASSERT_EQ(read.readSignatureFile(der.c_str()), 1);
    testing::internal::CaptureStdout();
    // The signature doesn't contain the data, so the data file is needed again. The certificates
    // go to the report, and only the two lines below to the standard output.
    EXPECT_EQ(read.verifyFile(data.c_str(), report.c_str()), 1) << read.getErrorText();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "signer info\ndone\n");
    EXPECT_THAT(readFile(report), HasSubstr("depth=0 C=JP,O=QuillMark Tests,CN=Test Signer\n"));
    // Uses the same report file again, which is why the first report is read before this call.
    EXPECT_EQ(read.verifyTimeStampsFile(report.c_str()), 1) << read.getErrorText();
    EXPECT_THAT(readFile(report), HasSubstr("CN=Test Time Stamping\n"));
    std::ostringstream out;
    EXPECT_EQ(read.verifyData(content.data(), 100'000, out), 1);

    EXPECT_EQ(signature.signFile(folder.file("none").c_str(), 0), 0);
    EXPECT_STREQ(signature.getErrorText(), "read message file fail");
    EXPECT_EQ(read.readSignatureFile(folder.file("none").c_str()), 0);
    EXPECT_STREQ(read.getErrorText(), "read p7file error");
    EXPECT_EQ(signature.writeSignatureFile("/dev/full"), 0);
}

TEST(X509Name, SubjectAndSigner) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    // A subject with an attribute type that has no short name, a zero character inside a name, and
    // two common names. The suffix s keeps the text behind the zero character.
    const TestIdentity unusual = issueCertificate({.subject = {{"O", "Org"},
                                                               {"1.2.3.4.5.6", "value"},
                                                               {"CN", "good\0evil"s, V_ASN1_UTF8STRING},
                                                               {"CN", "second"}}});
    const TestIdentity nameless = issueCertificate({.subject = {{"C", "JP"}}});
    struct {
        const TestIdentity& identity;
        std::u16string subject, signer;
    } const cases[] = {
        {TestPki::signer(), u"C=JP,O=QuillMark Tests,CN=Test Signer", u"Test Signer"},
        {TestPki::japaneseName(), u"C=JP,CN=山田太郎", u"山田太郎"},
        {TestPki::bmpName(), u"C=JP,CN=山田太郎", u"山田太郎"},
        {unusual, u"O=Org,1.2.3.4.5.6=value,CN=good\0evil,CN=second"s, u"good\0evil"s},
        {nameless, u"C=JP", u""},
    };
    for (const auto& [identity, subject, signer] : cases) {
        const X509_Name name(identity.certificateHandle());
        // Compares by length and not up to the first zero character. Otherwise "good" alone would
        // pass for the whole name.
        EXPECT_EQ(std::u16string(name.getsubject().getBuffer(), name.getsubject().length()), subject);
        // The signer is the first CN of the subject, and is empty when there is none.
        EXPECT_EQ(std::u16string(name.getsigner().getBuffer(), name.getsigner().length()), signer);
    }
    EXPECT_TRUE(X509_Name(0).getsubject().isEmpty());
}
