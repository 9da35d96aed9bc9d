#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "pdfbase/signature/encryptionSignature.h"
#include "pdfbase/signature/signatureContext.h"
#include "pdfbase/signature/signedAttributes.h"
#include "pdfbase/signature/signedData.h"
#include "platform/digest.h"
#include "support/testPki.h"

using namespace quillmark;
using PDF_Base::PDFEncryptionSignature;
using PDF_Base::PKCSIO;
using testing::HasSubstr;

namespace {

const std::string content = "the signed bytes";

enum class Stamp { none, own, foreign };

std::string signatureBy(const TestIdentity& signer, const std::vector<const TestIdentity*>& chain = {},
                        Stamp stamp = Stamp::none) {
    PDFEncryptionSignature signature;
    EXPECT_TRUE(signature.setSigner(signer.certificateHandle(), signer.keyHandle()));
    signature.makeCertificateList(true);
    for (const TestIdentity* certificate : chain) {
        signature.addCertificate(true, certificate->certificateHandle());
    }
    EXPECT_EQ(signature.signData(content.data(), static_cast<std::int64_t>(content.size()), 1), 1);
    if (stamp != Stamp::none) {
        std::vector<unsigned char> digest(64), value;
        EXPECT_TRUE(signature.getSignatureDigest(digest, value));
        digest[0] ^= stamp == Stamp::foreign;
        std::istringstream token(makeTimeStampToken(std::string(digest.begin(), digest.end())));
        EXPECT_EQ(signature.embedTimeStampToken(token), 1);
    }
    std::ostringstream der;
    EXPECT_TRUE(signature.writeSignature(der));
    return der.str();
}

// The report, or "threw: " and the exception's text.
std::string verify(const std::string& signature, const std::string& data = content) {
    std::istringstream in(signature);
    std::ostringstream report;
    const CryptoHandle trusted[] = {0, TestPki::root().certificateHandle()};
    try {
        EXPECT_TRUE(PDF_Base::SignatureContext().verify(data.data(), static_cast<std::int64_t>(data.size()),
                                                        in, trusted, 2, report));
        return report.str();
    } catch (const std::exception& exception) {
        return std::string("threw: ") + exception.what();
    }
}

}  // namespace

TEST(SignatureVerification, EndsWhenTheTimeIsOver) {
    using namespace std::chrono_literals;
    const std::string token = makeTimeStampToken(std::string(32, 'd'));
    for (const auto& [time, verdict] :
         {std::pair(60s, PDF_Base::SignatureVerdict::VALID), {0s, PDF_Base::SignatureVerdict::NOT_JUDGED}}) {
        const auto data = PDF_Base::SignedData::read(token);
        data->countTimeOn(std::make_shared<TimeAllowance>(CLOCK_THREAD_CPUTIME_ID, time));
        EXPECT_EQ(data->judgeStamp(), verdict);
    }
}

TEST(SignatureVerification, ReportsThePath) {
    const std::string report = verify(signatureBy(TestPki::signer(), {&TestPki::intermediate()}));
    EXPECT_THAT(report, testing::StartsWith("verify signature,build certificate path and data complete:\n"
                                            "depth=2 C=JP,O=QuillMark Tests,CN=Test Root\nverify return:1\n"
                                            "depth=1 C=JP,O=QuillMark Tests,CN=Test Intermediate\n"
                                            "verify return:1\n"
                                            "depth=0 C=JP,O=QuillMark Tests,CN=Test Signer\nverify return:1\n"
                                            "signer info\nSigned time:"));
    EXPECT_THAT(report, testing::EndsWith("done\nsignature don't embed timestamp\n"));

    const std::string expired = verify(signatureBy(TestPki::expired(), {&TestPki::intermediate()}));
    EXPECT_THAT(expired, HasSubstr("verify error:num=10:certificate has expired\n"));
}

TEST(SignatureVerification, RefusesWhatWasNotSigned) {
    const std::string signature = signatureBy(TestPki::signer());
    EXPECT_EQ(verify(signature, "other bytes"), "threw: signer info fail\n");
    EXPECT_EQ(verify(signature, ""), "threw: read message file fail");
    EXPECT_EQ(verify("no signature"), "threw: no signature to verify\n");

    const Pkcs7Owner certificatesOnly(PKCS7_sign(nullptr, nullptr, nullptr, nullptr, PKCS7_PARTIAL));
    std::ostringstream der;
    PKCSIO::writeDer<PKCS7>(i2d_PKCS7, der, certificatesOnly.get());
    EXPECT_EQ(verify(der.str()), "threw: there are no signatures on this data\n");
}

TEST(SignatureVerification, AcceptsPathErrorsUpToTheFifthIssuer) {
    std::vector<TestIdentity> path;  // the first is an unknown issuer; each one has issued the next
    path.push_back(issueCertificate({.subject = {{"CN", "Unknown"}}}));
    for (int index = 0; index < 7; ++index) {
        path.push_back(issueCertificate({.subject = {{"CN", "Link " + std::to_string(index)}},
                                         .issuer = &path.back(),
                                         .extensions = {{"basicConstraints", "critical,CA:TRUE"}}}));
    }
    const auto verifyFrom = [&](std::size_t signer) {
        std::vector<const TestIdentity*> chain;
        for (std::size_t index = 1; index < signer; ++index) {
            chain.push_back(&path[index]);
        }
        return verify(signatureBy(path[signer], chain));
    };
    EXPECT_THAT(verifyFrom(6), HasSubstr("depth=5 CN=Link 0\nverify error:num="));
    EXPECT_EQ(verifyFrom(7), "threw: signer info fail\n");
}

TEST(SignatureVerification, TimeStampMustBeOfThisSignature) {
    const std::string own = verify(signatureBy(TestPki::signer(), {}, Stamp::own));
    EXPECT_THAT(own, HasSubstr("verify signature time stamp,build certificate path and data complete:\n"));
    EXPECT_THAT(own, HasSubstr("depth=0 C=JP,O=QuillMark Tests,CN=Test Time Stamping\n"));
    EXPECT_THAT(verify(signatureBy(TestPki::signer(), {}, Stamp::foreign)),
                testing::EndsWith("done\nsignature embed timestamp,Verification: FAILED\n"));
}

TEST(SignatureVerification, LongReportsAreComplete) {
    const TestIdentity& signer = TestPki::signer();
    const BioOwner data(BIO_new_mem_buf(content.data(), static_cast<int>(content.size())));
    const int flags = PKCS7_BINARY | PKCS7_DETACHED;
    const Pkcs7Owner signature(
        PKCS7_sign(signer.certificate.get(), signer.key.get(), nullptr, data.get(), flags | PKCS7_PARTIAL));
    PKCS7_SIGNER_INFO& info = *sk_PKCS7_SIGNER_INFO_value(PKCS7_get_signer_info(signature.get()), 0);
    const std::string first(5000, 'a'), second(5000, 'b');
    EXPECT_TRUE(PDF_Base::addSignedAttribute(info, PDF_Base::makeSigningTime()));
    EXPECT_TRUE(PDF_Base::addSignedAttribute(info, PDF_Base::makeSignedString("single")));
    EXPECT_TRUE(PDF_Base::addSignedAttribute(info, PDF_Base::makeSignedStringPair(first, second)));
    ASSERT_EQ(PKCS7_final(signature.get(), data.get(), flags), 1);

    std::ostringstream der;
    PKCSIO::writeDer<PKCS7>(i2d_PKCS7, der, signature.get());
    const auto read = PDF_Base::SignedData::read(der.str());
    EXPECT_EQ(PDF_Base::signedStringOf(*read->signerInfo()), "single");
    EXPECT_THAT(verify(der.str()),
                HasSubstr("\nString 1 is " + first + "\nString 2 is " + second + "\ndone\n"));
}
