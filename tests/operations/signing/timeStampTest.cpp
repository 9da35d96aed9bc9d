/*
 * Asks a local server for time stamps, first directly through QmTimeStamp and then as part of
 * signing, and checks both the tokens and the failures. A direct token is judged by openssl, and a
 * signed file by complaintsAbout() and a fresh toolkit. FailingNonces replaces the random source
 * of the whole process while it lives, so it must be confined to the calls that are meant to fail.
 */
#define OPENSSL_SUPPRESS_DEPRECATED  // RAND_set_rand_method() is deprecated

#include "operations/signing/timeStamp.h"

#include <gtest/gtest.h>
#include <openssl/rand.h>

#include <sstream>

#include "operations/signing/digsignInfo.h"
#include "operations/signing/signedFile.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/timeStampServer.h"

using namespace QMPlexaCP;

namespace {

// These are the bytes of digest(20) in hexadecimal, 00 to 13 for 0 to 19. Both must change
// together, since openssl compares this text with the token.
constexpr const char* hexSha1 = "000102030405060708090a0b0c0d0e0f10111213";

// Counts up from 0 instead of hashing anything, because the server and openssl need only a value
// of the right length.
std::vector<unsigned char> digest(int size) {
    std::vector<unsigned char> bytes(static_cast<std::size_t>(size));
    for (int index = 0; index < size; ++index) {
        bytes[static_cast<std::size_t>(index)] = static_cast<unsigned char>(index);
    }
    return bytes;
}

// While this object lives, requests for 8 random bytes fail. That is the length of a nonce.
struct FailingNonces {
    FailingNonces() {
        // OpenSSL keeps the pointer and doesn't copy the table, so the table has to be static.
        static const RAND_METHOD method = {.seed = nullptr,
                                           .bytes = [](unsigned char* bytes, int count) -> int {
                                               // Other lengths go on to OpenSSL's own generator, so
                                               // that the rest of the signing still gets its random
                                               // bytes. A result of 0 reports the failure.
                                               return count != 8 && RAND_OpenSSL()->bytes(bytes, count) == 1;
                                           },
                                           .cleanup = nullptr,
                                           .add = nullptr,
                                           .pseudorand = nullptr,
                                           .status = [] { return 1; }};
        RAND_set_rand_method(&method);
    }
    // A null pointer brings back OpenSSL's default. A copy of the object would do this too early
    // when destroyed, so copying is forbidden.
    ~FailingNonces() { RAND_set_rand_method(nullptr); }
    FailingNonces(const FailingNonces&) = delete;
    FailingNonces& operator=(const FailingNonces&) = delete;
};

}  // namespace

TEST(TimeStamps, ComeFromTheServer) {
    const TimeStampServer server;
    const TemporaryFolder folder;
    QmTimeStamp client;
    std::ostringstream token;
    const auto sha1 = digest(20), sha512 = digest(64);
    // The three refusals have different causes: no server set, an empty address, and an unknown
    // type with a good address. None of them may write to the stream or reach the server.
    EXPECT_FALSE(client.getTimeStampToken(sha1.data(), 20, token));
    client.setTimeStampServer(TIMESTAMP_RFC3161_SHA512, "", "", "");
    EXPECT_FALSE(client.getTimeStampToken(sha512.data(), 64, token));
    client.setTimeStampServer(static_cast<DIGSIGN_TIMESTAMP_TYPE>(5), server.address(), "", "");
    EXPECT_FALSE(client.getTimeStampToken(sha1.data(), 20, token));
    EXPECT_EQ(token.str(), "");
    EXPECT_TRUE(server.requests().empty());

    client.setTimeStampServer(TIMESTAMP_RFC3161_SHA512, server.address(), "", "");
    std::ostringstream other;
    // The copy must take over the server settings. Its result goes to a stream of its own, so
    // `token` will hold the SHA-1 answer alone.
    EXPECT_TRUE(QmTimeStamp(client).getTimeStampToken(sha512.data(), 64, other));
    client.setTimeStampServer(TIMESTAMP_RFC3161_SHA1, server.address(), "", "");
    ASSERT_TRUE(client.getTimeStampToken(sha1.data(), 20, token));

    writeFile(folder.file("token"), token.str());
    writeFile(folder.file("roots"), TestPki::root().certificatePem());
    writeFile(folder.file("others"), TestPki::intermediate().certificatePem());
    const ToolResult judged =
        runTool({"openssl", "ts", "-verify", "-digest", hexSha1, "-token_in", "-in", folder.file("token"),
                 "-CAfile", folder.file("roots"), "-untrusted", folder.file("others")});
    EXPECT_EQ(judged.exitCode, 0) << judged.errors;
}

TEST(TimeStamps, GoIntoSignatures) {
    const TimeStampServer server;
    const LocalHttpServer refusing([](const auto&) { return LocalHttpServer::Reply{.status = 500}; });
    for (const DIGSIGN_TIMESTAMP_TYPE type : {TIMESTAMP_RFC3161_SHA1, TIMESTAMP_RFC3161_SHA512}) {
        SigningToolkit toolkit(PdfBuilder::withPages(1).build());
        QmDigsignInfo info;
        toolkit.createDigsign(info);
        info.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);

        info.setTimeStampServer(refusing.address(), "", "", type);
        std::ostringstream out;
        // When the server refuses, signing fails as a whole instead of leaving out the time stamp.
        // Nothing is written, so the same stream can be used again.
        EXPECT_EQ(codeOf([&] { toolkit.outputSignDigsign(out, info, plain(), nullptr, SIGN_REAL); }), 171);
        EXPECT_EQ(out.str(), "");

        {
            // The server works this time, so the failure comes from the missing nonce. The block
            // ends before the successful attempt, which needs random bytes again.
            const FailingNonces noNonces;
            info.setTimeStampServer(server.address(), "", "", type);
            EXPECT_EQ(codeOf([&] { toolkit.outputSignDigsign(out, info, plain(), nullptr, SIGN_REAL); }),
                      171);
            EXPECT_EQ(out.str(), "");
        }

        // After these failures, the same field can still be signed with a server that works.
        info.setTimeStampServer(server.address(), "", "", type);
        QmFileInfo settings = plain();
        // Only the SHA-512 pass turns this on, so the two passes also cover both kinds of output.
        settings.setWebOptimize(type == TIMESTAMP_RFC3161_SHA512);
        toolkit.outputSignDigsign(out, info, settings, nullptr, SIGN_REAL);
        EXPECT_EQ(complaintsAbout(out.str(), 1), "");

        QmToolkit reader;
        std::istringstream signedFile(out.str());
        reader.inputDigsign(signedFile, "");
        // The info that was used for signing is filled anew from the file, so the answers below
        // describe what was written.
        ASSERT_TRUE(reader.enumDigsign(0, info));
        EXPECT_TRUE(info.getHasTimeStamp());
        EXPECT_EQ(info.verifyTimeStamp(), TIMESTAMP_VALID);
        EXPECT_EQ(info.getTimeStampType(),
                  type == TIMESTAMP_RFC3161_SHA1 ? "SHA-1(160bit)" : "SHA-2(512bit)");
        char date[20];
        EXPECT_NE(info.getTimeStampDate(date, 20), nullptr);
    }
}
