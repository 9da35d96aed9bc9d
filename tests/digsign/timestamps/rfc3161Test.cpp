/*
 * Checks the RFC 3161 client against local HTTP servers, and the parser of replies against replies
 * that are built by hand. Most client tests go through stamp(), which sends one request and checks
 * that the result agrees with the token; the servers then show what was sent, or answer with
 * altered tokens. OpenSSL's command line tool serves as an independent judge of good tokens. For
 * the parser, element() and replyWith() build the DER text and parse() returns its length or a
 * negative error number. The tests also fix which failures and warnings the client reports, and to
 * which thread.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <functional>
#include <thread>

#include "digsign/timestamps/PDFStdTimeStamp.h"
#include "digsign/timestamps/timeStampExchange.h"
#include "platform/digest.h"
#include "platform/hexText.h"
#include "support/runTool.h"
#include "support/timeStampServer.h"

using namespace PDF_DigSign;

namespace {

using Bytes = std::vector<unsigned char>;

const Bytes data = {'a', 'b', 'c'};
// The first nine bits are all zero (00, then 0x11 = 0001 0001), so even the usual nonce is one of
// those whose first byte the client changes before sending.
const Bytes anyNonce = {0, 0x11, 2, 3, 4, 5, 6, 7};

// Hash type 2 goes with SHA-512 and type 1 with SHA-1. A digest of another size is refused by the
// client unless setDigestSize() has announced it.
Bytes digestFor(int hashType) {
    return quillmark::digestOf(hashType == 2 ? EVP_sha512() : EVP_sha1(), data);
}

// The token starts with one byte in it, so a failing call passes the check only if it empties the
// token itself.
Bytes stamp(const PDFStdTimeStamp& client, int hashType, const Bytes& nonce = anyNonce) {
    Bytes token = {1};
    const bool isStamped = client.LeImplementts(token, data, digestFor(hashType), nonce);
    EXPECT_EQ(isStamped, !token.empty());
    return token;
}

std::string textOf(const Bytes& bytes) {
    return std::string(bytes.begin(), bytes.end());
}

// A DER element. Its length has the short form where that is possible, unless `longLength` asks for the long
// one.
std::string element(char tag, const std::string& content, bool longLength = false) {
    std::string length;
    if (content.size() < 0x80 && !longLength) {
        // Below 128 bytes the length is a single byte.
        length = {static_cast<char>(content.size())};
    } else {
        // 0x82 announces two length bytes, the higher one first: 300 bytes of content give 82 01
        // 2C. Two bytes reach up to 65535, which is enough for the contents used here.
        length = {'\x82', static_cast<char>(content.size() >> 8), static_cast<char>(content.size())};
    }
    return tag + length + content;
}

// A reply is an outer SEQUENCE with the status SEQUENCE and, right behind it, the token. An empty
// `token` gives a reply that has a status only. `longLength` affects these two headers, not those
// inside the token.
std::string replyWith(const std::string& status, const std::string& token, bool longLength = false) {
    return element('\x30', element('\x30', status, longLength) + token, longLength);
}

int parse(const std::string& reply, std::string* token = nullptr) {
    Bytes output(largestTimeStampToken);
    // The input has memory of exactly its size, so that the sanitizer sees every read behind the end.
    const Bytes input(reply.begin(), reply.end());
    const int length = parseTimeStampReply(input.data(), input.size(), output.data(), output.size());
    if (token && length > 0) {
        token->assign(output.begin(), output.begin() + length);
    }
    return length;
}

// The size is given because the text ends with a zero byte, at which the constructor would
// otherwise stop. It is the INTEGER 0.
const std::string granted("\x02\x01\x00", 3);

}  // namespace

TEST(Rfc3161, TokensAreAcceptedByOpenssl) {
    const TimeStampServer server;
    const TemporaryFolder folder;
    writeFile(folder.file("root"), TestPki::root().certificatePem());
    writeFile(folder.file("chain"), TestPki::intermediate().certificatePem());
    for (const std::size_t size : {20, 32, 48, 64}) {
        const Bytes digest = quillmark::digestOf(quillmark::digestBySize(size), data);
        // Type 2 brings the digest size 64 with it and type 1 the size 20. For 32 and 48 bytes the
        // client is made with type 1 and told the size afterwards.
        PDFStdTimeStamp client(server.address(), "", "", size == 64 ? 2 : 1);
        if (size == 32 || size == 48) {
            client.setDigestSize(size);  // the other two sizes belong to the hash types
        }
        // Strict servers refuse a nonce whose first nine bits are equal. So the first byte of such a nonce is
        // changed before it is sent.
        for (const Bytes& nonce :
             {anyNonce, Bytes{0xFF, 0x80, 1, 2, 3, 4, 5, 6}, Bytes(8), Bytes{0x80, 0, 0, 0, 0, 0, 0, 1},
              Bytes{0, 0x80, 1, 1, 1, 1, 1, 1, 9, 9}}) {
            Bytes token;
            // A fresh copy of the client makes each request, so a size set by setDigestSize() has
            // to survive copying.
            ASSERT_TRUE(PDFStdTimeStamp(client).LeImplementts(token, data, digest, nonce))
                << quillmark::hexText(nonce, quillmark::HexCase::lower);
            writeFile(folder.file("token"), textOf(token));
            const ToolResult result =
                runTool({"openssl", "ts", "-verify", "-in", folder.file("token"), "-token_in", "-digest",
                         quillmark::hexText(digest, quillmark::HexCase::lower), "-CAfile",
                         folder.file("root"), "-untrusted", folder.file("chain")});
            EXPECT_EQ(result.exitCode, 0) << result.errors;
        }
        // With an identifier of nine bytes for the hash algorithm a request has 35 bytes besides
        // the digest, for example 99 with SHA-512. The identifier of SHA-1 is four bytes shorter:
        // 35 + 20 - 4 = 51. The last nonce has ten bytes, but the size shows that only eight are
        // sent.
        EXPECT_EQ(server.requests().back().body.size(), size == 20 ? 51u : 35u + size);
    }
}

TEST(Rfc3161, AsksOnlyWithTheRightSizes) {
    const TimeStampServer server;
    Bytes token;
    // Each triple has one fault: a digest too short for type 2, a digest too long for type 1, and
    // a nonce of seven bytes. The client must notice this itself, before it connects to the
    // server.
    for (const auto& [hashType, digest, nonce] : {std::tuple(2, 20, 8), {1, 64, 8}, {1, 20, 7}}) {
        EXPECT_FALSE(PDFStdTimeStamp(server.address(), "", "", hashType)
                         .LeImplementts(token, data, Bytes(digest), Bytes(nonce)));
    }
    EXPECT_TRUE(server.requests().empty());
}

TEST(Rfc3161, LongCredentialsStayOnOneLine) {
    const TimeStampServer server;
    // Name, colon and password have 30 + 1 + 29 = 60 bytes, which become 80 characters of Base64.
    // Encoders that break lines after 64 characters would put a line break into the header.
    EXPECT_FALSE(
        stamp(PDFStdTimeStamp(server.address(), std::string(30, 'u'), std::string(29, 'p'), 1), 1).empty());
    EXPECT_EQ(server.requests().back().header("Authorization"),
              "Basic dXV1dXV1dXV1dXV1dXV1dXV1dXV1dXV1dXV1dXV1OnBwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHBwcHBw");
    // Without a password no credentials are sent, not even the name.
    stamp(PDFStdTimeStamp(server.address(), "user", "", 1), 1);
    EXPECT_EQ(server.requests().back().header("Authorization"), "");
}

TEST(Rfc3161, TokensForSomethingElseAreRefused) {
    std::string first;  // the first reply, which is sent again to everybody who asks later
    // The server keeps its first reply in `first` and repeats it, so later requests get a
    // correctly signed token that was made for the first digest and nonce.
    const TimeStampServer server(TestPki::timeStamper(), [&first](const std::string& reply) {
        first = first.empty() ? reply : first;
        return first;
    });
    const PDFStdTimeStamp client(server.address(), "", "", 1);
    EXPECT_FALSE(stamp(client, 1).empty());
    // Passes because the digest and the nonce are the same as in the first request.
    EXPECT_FALSE(stamp(client, 1).empty());
    EXPECT_TRUE(stamp(client, 1, {1, 2, 3, 4, 5, 6, 7, 8}).empty());  // `first` has another nonce
    Bytes token;
    EXPECT_FALSE(client.LeImplementts(token, data, Bytes(20), anyNonce));  // `first` has another digest
    EXPECT_TRUE(token.empty());
}

TEST(Rfc3161, TokensThatNobodyWillAcceptAreRefused) {
    // Every call starts a server of its own and tells whether the client accepted its token.
    const auto answers = [](const TestIdentity& authority, TimeStampServer::Change change = {}) {
        const TimeStampServer server(authority, std::move(change));
        return !stamp(PDFStdTimeStamp(server.address(), "", "", 2), 2).empty();
    };
    // Flipping one bit leaves all lengths as they are, so the reply can still be taken apart and
    // the damage shows only when the signature is checked.
    const auto damaged = [](std::string reply) {
        reply[reply.size() - 5] ^= 1;  // in the authority's signature
        return reply;
    };
    EXPECT_TRUE(answers(TestPki::timeStamper()));
    EXPECT_FALSE(answers(TestPki::timeStamper(), damaged));
    EXPECT_FALSE(answers(issueCertificate({.subject = {{"CN", "Expired authority"}},
                                           .issuer = &TestPki::intermediate(),
                                           .extensions = {{"extendedKeyUsage", "critical,timeStamping"}},
                                           .notBefore = "20200101000000Z",
                                           .notAfter = "20210101000000Z"})));
}

TEST(Rfc3161, TokensThatCanBeCheckedAreAccepted) {
    // The token must contain the certificate of its signer, however the signer is identified.
    // Certificates of the issuers alone don't suffice.
    for (const auto& [form, isAccepted] : {std::pair(TokenForm::usual, true),
                                           {TokenForm::signerByKeyIdentifier, true},
                                           {TokenForm::withAttributeCertificate, true},
                                           {TokenForm::withoutCertificate, false},
                                           {TokenForm::withIssuersOnly, false}}) {
        const TimeStampServer server(form);
        EXPECT_EQ(!stamp(PDFStdTimeStamp(server.address(), "", "", 2), 2).empty(), isAccepted)
            << static_cast<int>(form);
    }
}

TEST(Rfc3161, FailuresAndDoubtsAreTold) {
    const TestIdentity wordy =
        issueCertificate({.subject = {{"CN", "Wordy"}},
                          .extensions = {{"extendedKeyUsage", "critical,timeStamping"},
                                         {"nsComment", std::string(largestTimeStampToken, 'x')}}});
    // The server's handler reads `authority` and `hasUnknownKey` by reference, so the test changes
    // the next token by setting them between two requests.
    const TestIdentity* authority = &TestPki::timeStamper();
    bool hasUnknownKey = false;
    LocalHttpServer server([&](const LocalHttpServer::Request& request) {
        // Two hours ahead of the clock. Such a token is accepted, but the client leaves a warning.
        const long time = std::time(nullptr) + 2 * 3600;
        // In a request with a SHA-512 digest, 22 bytes come before the digest; the nonce and the
        // rest come after it.
        const std::string digest = request.body.substr(22, 64);
        std::string token = makeTimeStampToken(digest, *authority, time);
        const std::string rsa = "\x2A\x86\x48\x86\xF7\x0D\x01\x01\x01";
        // Changes the last byte of each RSA key identifier, which keeps all lengths. The search
        // needs no step forward, because the changed place doesn't match any more.
        for (std::size_t place = 0; hasUnknownKey && (place = token.find(rsa, place)) != std::string::npos;) {
            token[place + rsa.size() - 1] = 'x';
        }
        return LocalHttpServer::Reply{.body = replyWith(granted, token)};
    });
    const PDFStdTimeStamp client(server.address(), "", "", 2);
    EXPECT_FALSE(stamp(client, 2).empty());
    EXPECT_TRUE(client.warning().starts_with("The time stamp tells another time than ")) << client.warning();
    hasUnknownKey = true;
    // A token whose key has an unknown algorithm is accepted with a warning, whereas a signature
    // that is checked and found wrong leads to refusal.
    EXPECT_FALSE(stamp(client, 2).empty());
    EXPECT_EQ(client.warning(), "The time stamp can't be verified here.");
    // The comment in this certificate alone is as long as the largest permitted token, so the
    // token that contains it must exceed the limit.
    authority = &wordy;
    EXPECT_TRUE(stamp(client, 2).empty());
    EXPECT_TRUE(client.failure().starts_with("The server's time stamp has more than ")) << client.failure();
}

TEST(Rfc3161, ThreadsMayShareAClient) {
    // The headers, the version and the identifier of SHA-1 take 2 + 3 + 2 + 4 + 5 + 2 = 18 bytes.
    constexpr std::size_t digestPlace = 18;  // in a request with a SHA-1 digest
    const LocalHttpServer server([](const LocalHttpServer::Request& request) {
        const std::string digest = request.body.substr(digestPlace, 20);
        // A digest that begins with '!' is granted but gets no token, so a thread can provoke a
        // failure of its own on the shared server.
        return LocalHttpServer::Reply{
            .body = replyWith(granted, digest[0] == '!' ? "" : makeTimeStampToken(digest))};
    });
    const PDFStdTimeStamp client(server.address(), "", "", 1);
    // Succeeds only if the token contains the very digest that was sent; a token that another
    // thread asked for would be noticed.
    const auto ask = [&client](Bytes digest, char first) {
        digest[0] = static_cast<unsigned char>(first);
        Bytes token;
        return client.LeImplementts(token, data, digest, anyNonce) &&
               textOf(token).find(textOf(digest)) != std::string::npos;
    };
    std::atomic<int> wrong = 0;
    const auto inThreads = [](int count, const std::function<void(int)>& work) {
        std::vector<std::thread> threads;
        for (int number = 0; number < count; ++number) {
            threads.emplace_back(work, number);
        }
        std::ranges::for_each(threads, &std::thread::join);
    };
    inThreads(8, [&](int number) {
        for (int round = 0; round < 40; ++round) {
            // The first byte names the thread and the others the round, so no two of the 8 * 40 =
            // 320 requests have the same digest.
            wrong += !ask(Bytes(20, static_cast<unsigned char>(round)), static_cast<char>('A' + number));
        }
    });
    EXPECT_EQ(wrong, 0);

    // Each thread is told about its own request.
    EXPECT_FALSE(ask(Bytes(20), '!'));
    const std::string failure = client.failure();
    // A new thread starts with an empty record, not with the failure of the thread that made the
    // client's last request.
    inThreads(1, [&](int) {
        EXPECT_EQ(client.failure(), failure);  // this thread hasn't asked yet
        EXPECT_TRUE(ask(Bytes(20), 'A'));
        EXPECT_EQ(client.failure(), "");
        EXPECT_EQ(client.certificates().size(), 1u);
    });
    EXPECT_FALSE(failure.empty());
    // The success in the other thread has neither cleared this thread's failure nor given it
    // certificates.
    EXPECT_EQ(client.failure(), failure);
    EXPECT_TRUE(client.certificates().empty());
}

TEST(Rfc3161, RepliesAreTakenApart) {
    // 300 bytes of content and 4 bytes of header make 304, the length that the good cases expect.
    const std::string token = element('\x30', std::string(300, 'x'));
    const std::string text = element('\x30', element('\x0C', "all is well"));
    const std::string longText = element('\x30', element('\x0C', std::string(200, 't')));
    // A positive length is that of the token alone. The errors are -1 for a missing SEQUENCE, -2
    // for a status other than 0 or 1, -3 for a token that doesn't fit and -9 for a missing token.
    // The status of five bytes has zeros in its lower four, so reading only those would take it
    // for granted. The largest token has 20476 + 4 = 20480 bytes.
    const struct {
        const char* what;
        std::string reply;
        int length;
    } cases[] = {
        {"granted", replyWith(granted, token), 304},
        {"with modifications", replyWith({"\x02\x01\x01", 3}, token), 304},
        {"rejected", replyWith({"\x02\x01\x02", 3}, token), -2},
        {"status of five bytes", replyWith({"\x02\x05\x01\x00\x00\x00\x00", 7}, token), -2},
        {"no status", replyWith("", token), -2},
        {"with a text", replyWith(granted + text, token), 304},
        {"with a text of 200 bytes", replyWith(granted + longText, token), 304},
        {"needlessly long lengths", replyWith(granted, token, true), 304},
        {"something behind the token", replyWith(granted, token + "\x05"), 304},
        {"no token", replyWith(granted, ""), -9},
        {"no SEQUENCE", "HTTP", -1},
        {"no SEQUENCE inside", element('\x30', granted), -1},
        {"largest token", replyWith(granted, element('\x30', std::string(20476, 'x'))), 20480},
        {"too large a token", replyWith(granted, element('\x30', std::string(20477, 'x'))), -3},
    };
    for (const auto& [what, reply, length] : cases) {
        std::string found;
        EXPECT_EQ(parse(reply, &found), length) << what;
        EXPECT_TRUE(length <= 0 || found.starts_with("\x30\x82")) << what;
    }
    const std::string whole = replyWith(granted + longText, token);
    // Every shorter beginning of a valid reply must give an error, wherever the cut falls: in a
    // header, in the text or in the token.
    for (std::size_t length = 0; length < whole.size(); ++length) {
        ASSERT_LT(parse(whole.substr(0, length)), 0) << length;
    }
}

TEST(Rfc3161, TheProbeKeepsItsToken) {
    const TemporaryFolder folder;
    const std::filesystem::path before = std::filesystem::current_path();
    // The probe writes response.tsr into the current folder, so the test moves into a temporary
    // one.
    std::filesystem::current_path(folder.path());
    const TimeStampServer server;
    for (const int hashType : {1, 2}) {
        PDFStdTimeStamp(server.address(), "user", "secret", hashType).OnImplementts();
        // By the sizes in the first test, 99 bytes mean a digest of 64 bytes and 51 one of 20
        // bytes. So the probe uses the longer digest for type 1 and the shorter for type 2, the
        // other way round than LeImplementts().
        EXPECT_EQ(server.requests().back().body.size(), hashType == 1 ? 99u : 51u);
        EXPECT_EQ(readFile("response.tsr").substr(0, 1), "\x30");
    }
    // Nobody listens on this port. The reply from the round before must be gone afterwards, so
    // that it can't be taken for the answer to this request.
    PDFStdTimeStamp("http://127.0.0.1:" + std::to_string(freePort()) + "/", "", "", 1).OnImplementts();
    EXPECT_FALSE(std::filesystem::exists("response.tsr"));
    // The checks above are EXPECTs, which don't leave the function, so the old folder is restored
    // even when one of them has failed.
    std::filesystem::current_path(before);
}
