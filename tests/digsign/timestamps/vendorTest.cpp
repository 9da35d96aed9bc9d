/*
 * Checks the clients for the PFU and Amano services and the functions that read their tokens, with
 * small libraries in place of the real ones. The first test runs while neither library is loaded;
 * later tests load one with provide() and then make, check and read tokens. The variable
 * VENDOR_STUB makes a library misbehave, and the tests expect that a bad result or length never
 * yields a token. The libraries stay loaded once they are there, so the order of the tests
 * matters.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <sstream>
#include <thread>

#include "digsign/timestamps/PDFAmanoTimeStamp.h"
#include "digsign/timestamps/PDFPfuTimeStamp.h"
#include "digsign/timestamps/vendorTokens.h"
#include "pdfbase/signature/encryptionSignature.h"
#include "support/environmentVariable.h"
#include "support/testPki.h"
#include "support/texts.h"

using namespace PDF_DigSign;

namespace {

const TokenBytes data = {'a', 'b', 'c'}, otherData = {'x'};

// No digest or nonce is passed: these clients work from the data alone. The byte in `token` shows
// whether a failing call empties it.
TokenBytes stamp(const PDF_Base::TimeStamp& client) {
    TokenBytes token = {1};
    const bool isStamped = client.LeImplementts(token, data, {}, {});
    EXPECT_EQ(isStamped, !token.empty());
    return token;
}

// Loads a library from its full path. After that, the tested code finds it by its file name alone.
void provide(const char* library) {
    // The handle isn't kept, so nothing closes the library and it stays loaded until the program
    // ends.
    ASSERT_NE(dlopen(library, RTLD_NOW | RTLD_LOCAL), nullptr) << dlerror();
}

const EnvironmentVariable endpoint("QUILLMARK_PFU_ENDPOINT", "https://tsa.example/tsa");

const PDFPfuTimeStamp pfu("user", "secret");
const PDFAmanoTimeStamp amano("stamps.example", "", "");

}  // namespace

// This test comes first in the file: the other tests load the libraries, which then stay loaded.
TEST(VendorTimeStamps, NeedTheirLibraries) {
    ASSERT_FALSE(bindPfuLibrary() || bindAmanoLibrary());
    EXPECT_TRUE(stamp(pfu).empty() && stamp(amano).empty());
    // Without a library the functions must leave `text` alone; compare the message that a loaded
    // library gives for a bad token.
    std::string text = "old";
    TokenBytes certificate;
    EXPECT_FALSE(checkPfuToken(data, data) || checkAmanoToken(data, data) || getPfuTokenTime(data, text) ||
                 getAmanoTokenTime(data, text));
    EXPECT_EQ(text, "old");
    EXPECT_EQ(getPfuTokenCert(data, 0, certificate), -1);
    EXPECT_EQ(getAmanoTokenCert(data, 0, certificate), -1);
}

TEST(VendorTimeStamps, PfuTokensAreMadeAndRead) {
    provide(TSLIB_STUB);
    const TokenBytes token = stamp(pfu);
    ASSERT_EQ(token.size(), 67u);
    EXPECT_TRUE(checkPfuToken(token, data));
    EXPECT_FALSE(checkPfuToken(token, otherData));
    std::string text;
    EXPECT_TRUE(getPfuTokenTime(token, text));
    EXPECT_EQ(text, "20110330014111Z");
    // The library is there but refuses the token, so `text` receives its message and number
    // instead of a time.
    EXPECT_FALSE(getPfuTokenTime(data, text));
    EXPECT_EQ(text, "no token (12)");
    TokenBytes certificate;
    // 1 means that there is a certificate, 0 that the index is behind the last one, and -1 that
    // reading failed. The token claims two certificates, so index 2 gives 0.
    EXPECT_EQ(getPfuTokenCert(token, 1, certificate), 1);
    EXPECT_EQ(certificate, bytesOf("other"));
    EXPECT_EQ(getPfuTokenCert(token, 2, certificate), 0);
    EXPECT_EQ(getPfuTokenCert(data, 0, certificate), -1);

    EXPECT_TRUE(stamp(PDFPfuTimeStamp("user", "")).empty());
    EXPECT_TRUE(stamp(PDFPfuTimeStamp("user", "wrong")).empty());
    // All three faults prevent a token. Reading a certificate needs no session, so "logout"
    // doesn't disturb it, while the other two spoil the length of the certificate as well.
    for (const char* fault : {"logout", "empty", "tooLong"}) {
        const EnvironmentVariable chosen("VENDOR_STUB", fault);
        EXPECT_TRUE(stamp(pfu).empty()) << fault;
        EXPECT_EQ(getPfuTokenCert(token, 0, certificate), fault == std::string("logout") ? 1 : -1) << fault;
    }
    // The token is genuine, but a digest that claims 32 bytes must not pass for one of SHA-512,
    // even though its bytes agree.
    const EnvironmentVariable chosen("VENDOR_STUB", "imprint32");
    EXPECT_FALSE(checkPfuToken(token, data));
    const EnvironmentVariable none("QUILLMARK_PFU_ENDPOINT", std::nullopt);
    EXPECT_TRUE(stamp(pfu).empty());
}

TEST(VendorTimeStamps, ThreadsMayShareAClient) {
    provide(TSLIB_STUB);
    std::vector<std::thread> threads;
    for (int number = 0; number < 8; ++number) {
        // The library refuses a second login during a session. So all 8 * 25 = 200 requests
        // succeed only if the client lets one thread at a time go from login to logout.
        threads.emplace_back([] {
            for (int round = 0; round < 25; ++round) {
                ASSERT_EQ(stamp(pfu).size(), 67u);
            }
        });
    }
    std::ranges::for_each(threads, &std::thread::join);
}

TEST(VendorTimeStamps, AmanoTokensAreMadeAndRead) {
    provide(ASDTST_STUB);
    const TokenBytes token = stamp(amano);
    ASSERT_EQ(token.size(), 69u);
    EXPECT_TRUE(checkAmanoToken(token, data));
    EXPECT_FALSE(checkAmanoToken(token, otherData));
    // One byte more than the 12000 that a token may have.
    EXPECT_FALSE(checkAmanoToken(TokenBytes(12001), data));
    std::string text;
    EXPECT_TRUE(getAmanoTokenTime(token, text));
    EXPECT_EQ(text, "20110330014111Z");
    TokenBytes certificate;
    EXPECT_EQ(getAmanoTokenCert(token, 0, certificate), 1);
    EXPECT_EQ(certificate, bytesOf("certificate"));
    // Only index 0 is served here, and any other gives -1 rather than the 0 of the PFU function.
    EXPECT_EQ(getAmanoTokenCert(token, 1, certificate), -1);

    // A signature stores the library's token unchanged.
    PDF_Base::PDFEncryptionSignature signature;
    ASSERT_EQ(signature.setSigner(TestPki::signer().certificateHandle(), TestPki::signer().keyHandle()), 1);
    ASSERT_EQ(signature.signData("abc", 3, 1), 1);
    amano(signature);
    std::ostringstream der;
    ASSERT_EQ(signature.writeSignature(der), 1);
    const auto stamped = PDF_Base::SignedData::read(der.str());
    ASSERT_TRUE(stamped);
    const auto value = stamped->signatureValue();
    // The time stamp covers the value of the signature, not the signed text "abc", so that value
    // is what the token is checked against.
    EXPECT_TRUE(checkAmanoToken(bytesOf(stamped->timeStampToken()), TokenBytes(value.begin(), value.end())));

    EXPECT_TRUE(stamp(PDFAmanoTimeStamp(std::string(256, 'a'), "", "")).empty());
    // The result 1900 is a warning, and its token of 69 bytes is kept. In the other cases the
    // library has also filled the buffer, but its result or length forbids using it.
    for (const auto& [behaviour, size] :
         {std::pair("warning", 69u), {"refused", 0u}, {"empty", 0u}, {"tooLong", 0u}}) {
        const EnvironmentVariable chosen("VENDOR_STUB", behaviour);
        EXPECT_EQ(stamp(amano).size(), size) << behaviour;
    }
}
