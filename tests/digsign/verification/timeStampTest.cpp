/*
 * Checks how time stamps are read and judged, both those inside a signature and those that stand
 * in place of one. The tests make a file with SignedFile, open it with OpenForm and ask the
 * verifier of a field. Tokens come from a local server, from makeTimeStampToken, or from
 * makeSignedData, which signs a genuine TSTInfo again with another key or other attributes. In
 * this way a case can be wrong in one respect and right in the others.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include "digsign/timestamps/PDFAmanoTimeStamp.h"
#include "digsign/timestamps/PDFStdTimeStamp.h"
#include "platform/digest.h"
#include "signedFile.h"
#include "support/timeStampServer.h"

using PDF_DigSign::PDFDigSignVerify;
using PDF_DigSign::PDFStdTimeStamp;

namespace {

// Returns a time-stamp token for the content, made by the server.
std::string tokenFrom(const TimeStampServer& server, const std::string& content) {
    const std::vector<unsigned char> data(content.begin(), content.end()), nonce(8, 1);
    std::vector<unsigned char> token;
    const PDFStdTimeStamp client(server.address(), "", "", 2);
    // A failure is reported but doesn't end the test, since ASSERT_TRUE can't be used in a
    // function that returns a value.
    EXPECT_TRUE(client.LeImplementts(token, data, quillmark::digestOf(EVP_sha512(), data), nonce));
    return {token.begin(), token.end()};
}

}  // namespace

TEST(TimeStamps, AreReadFromASignature) {
    const TimeStampServer server;
    const PDFStdTimeStamp authority(server.address(), "", "", 2);
    SignedFile file;
    file.sign({&authority, nullptr, 0, 1});
    OpenForm form(file.bytes);
    const PDFDigSignVerify& signature = form.signatures.at(0);
    EXPECT_TRUE(signature.verify());
    EXPECT_TRUE(signature.getHasTimeStamp());
    EXPECT_EQ(signature.verifyTimeStamp(), 0);
    EXPECT_EQ(signature.getTimeStampType(), "SHA-2(512bit)");
    // The date is the time of the test run, so the check stops at the century.
    EXPECT_EQ(signature.getTimeStampDate().substr(0, 2), "20");
    std::vector<PDF_DigSign::PDFCert> certificates;
    EXPECT_TRUE(signature.getTimeStampCerts(certificates));
    ASSERT_FALSE(certificates.empty());  // the authority's certificate comes first
    EXPECT_EQ(X509_cmp(reinterpret_cast<X509*>(certificates[0].getX509()),
                       TestPki::timeStamper().certificate.get()),
              0);
    std::ostringstream token;
    EXPECT_TRUE(signature.getTimeStampToken(token));
    EXPECT_FALSE(timeStampInfoIn(token.str()).empty());
}

TEST(TimeStamps, AreWorthWhatTheAuthoritySigned) {
    const auto genuine = [](const std::string& digest) { return makeTimeStampToken(digest); };
    // Keeps the genuine TSTInfo, with the right digest in it, and replaces the signature around
    // it. The signers are captured by value because the returned function outlives the argument.
    const auto resigned = [](const std::vector<TestSigner>& signers) {
        return [signers](const std::string& digest) {
            return makeSignedData(timeStampInfoIn(makeTimeStampToken(digest)), Content::TIME_STAMP, signers);
        };
    };
    const TestIdentity &signer = TestPki::signer(), &stamper = TestPki::timeStamper();
    const auto named = vouchesFor(stamper, true, NID_id_smime_ct_TSTInfo);
    // The expected results are 0 for a good stamp, 1 for one that the authority's key and named
    // certificate don't back, 2 for a stamp of other data, and 3 for one without a signer or of an
    // unknown kind.
    const struct {
        const char* what;
        std::vector<TestSigner> signers;
        int expected;
    } cases[] = {
        {"genuine", {{signer, genuine}}, 0},
        {"made again with the authority's key", {{signer, resigned({{stamper, {}, named}})}}, 0},
        {"made again with the authority's key, but without naming its certificate",
         {{signer, resigned({{stamper}})}},
         1},
        {"made again with the signer's key", {{signer, resigned({{signer}})}}, 1},
        {"of another signature", {{signer, [&](const std::string&) { return genuine(sha256("other")); }}}, 2},
        {"time stamp without a signer", {{signer, resigned({})}}, 3},
        {"time stamp of an unknown kind",
         {{signer, [](const std::string&) { return std::string("\x30\x03\x02\x01\x05"); }}},
         3},
    };
    for (const auto& [what, signers, expected] : cases) {
        SCOPED_TRACE(what);
        SignedFile file;
        file.sign(
            [&](const std::string& content) { return makeSignedData(content, Content::DETACHED, signers); });
        OpenForm form(file.bytes);
        // The signature itself stays valid in each case, because the token is an unsigned
        // attribute.
        EXPECT_TRUE(form.signatures.at(0).verify());
        EXPECT_TRUE(form.signatures[0].getHasTimeStamp());
        EXPECT_EQ(form.signatures[0].verifyTimeStamp(), expected);
    }

    // The /Filter of this signature names a time-stamp service whose library isn't loaded.
    SignedFile file;
    // The token is genuine and would give 0 under the usual /Filter, so the 1 comes from the
    // entry.
    file.sign(
        [&](const std::string& content) {
            return makeSignedData(content, Content::DETACHED, {{signer, genuine}});
        },
        "/Filter/PFUP.TimeStamp");
    EXPECT_EQ(OpenForm(file.bytes).signatures.at(0).verifyTimeStamp(), 1);
}

TEST(TimeStamps, CanBeOfTheDocumentItself) {
    const TimeStampServer server;
    SignedFile file;
    // The server's token over the signed bytes fills the hole itself, with no signature around it.
    file.sign([&](const std::string& content) { return tokenFrom(server, content); },
              "/Type/DocTimeStamp/Filter/Adobe.PPKLite/SubFilter/ETSI.RFC3161");
    EXPECT_TRUE(OpenForm(file.bytes).signatures.at(0).verify());
    std::string changed = file.bytes;
    // Flips one bit in front of the hole, where the bytes are covered by the stamp. The file must
    // still load, or OpenForm throws.
    changed[12] ^= 1;
    EXPECT_FALSE(OpenForm(changed).signatures.at(0).verify());

    SignedFile forged;
    forged.sign([](const std::string& content) {
        // The digest matches the content, so the rejection is due to the signature around the
        // TSTInfo.
        return makeSignedData(timeStampInfoIn(makeTimeStampToken(sha256(content))), Content::TIME_STAMP,
                              {{TestPki::signer()}});
    });
    EXPECT_FALSE(OpenForm(forged.bytes).signatures.at(0).verify());
}

// This test comes last in the file, because the libraries that it loads stay loaded.
TEST(TimeStamps, OfAServiceAreReadByItsOwnLibrary) {
    // The handles are never closed, which keeps both libraries loaded.
    for (const char* library : {TSLIB_STUB, ASDTST_STUB}) {
        ASSERT_NE(dlopen(library, RTLD_NOW | RTLD_LOCAL), nullptr) << dlerror();
    }
    const PDF_DigSign::PDFAmanoTimeStamp amano("stamps.example", "", "");
    SignedFile file;
    file.sign({&amano, nullptr, 0, 1});
    // These are the bytes of the unknown kind above. There the result was 3, but with the
    // libraries loaded it is 1, and the date is empty.
    const auto unknown = [](const std::string&) { return std::string("\x30\x03\x02\x01\x05"); };
    file.sign([&](const std::string& content) {
        return makeSignedData(content, Content::DETACHED, {{TestPki::signer(), unknown}});
    });
    OpenForm form(file.bytes);
    EXPECT_EQ(form.signatures.at(0).verifyTimeStamp(), 0);
    EXPECT_EQ(form.signatures[0].getTimeStampDate(), "20110330014111Z");
    EXPECT_EQ(form.signatures.at(1).verifyTimeStamp(), 1);
    EXPECT_EQ(form.signatures[1].getTimeStampDate(), "");
}
