/*
 * Signs files in place with SignatureContext::signByteRange(), which looks for a /Contents
 * placeholder, writes /ByteRange into the blanks behind it and the signature into the hole. The
 * first test builds real PDF files and lets pdfsig, qpdf and openssl judge them. The others use
 * bare text around a placeholder, where the offsets are easy to compute. sign() turns exceptions
 * into texts, and signatureIn() takes the signature out of the hole again. A recurring check is
 * that the file keeps its old bytes when signing fails.
 */
#include "pdfbase/signature/signatureContext.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>
#include <tuple>

#include "pdfbase/security/pkcsio.h"
#include "pdfbase/signature/timeStamp.h"
#include "platform/hexText.h"
#include "support/runTool.h"
#include "support/signaturePlaceholder.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

using namespace quillmark;
using PDF_Base::SignatureContext;
using testing::HasSubstr;

namespace {

// Stands both for a placeholder that is missing or too small and for a stream that fails. The line
// end belongs to the text.
constexpr char wrong[] = "Error:calculate signature is wrong.\n";
constexpr char tooLong[] = "Error:Signature contents exceed the limit.\n";

// The text of the exception that the signing ends with; empty when it succeeds.
std::string sign(std::iostream& stream, std::int64_t pos, SignatureContext context = {},
                 const TestIdentity* signer = &TestPki::signer()) {
    try {
        // With handles of 0 no signature is made, and only the frame around the hole and
        // /ByteRange are written. A missing placeholder is then no error, but a failing stream
        // still is.
        context.signByteRange(stream, pos, signer ? signer->keyHandle() : 0,
                              signer ? signer->certificateHandle() : 0);
        return {};
    } catch (const std::exception& exception) {
        return exception.what();
    }
}

// Returns a text that consists of `before` bytes, a placeholder for a signature, and `after` bytes.
std::string bareFile(std::size_t before, std::size_t after) {
    // The < is 10 bytes behind the start of the key, so at `before` + 10. The hole has 20,000
    // bytes with both brackets. The 40 blanks are the room for /ByteRange.
    return std::string(before, 'b') + "/Contents <" + std::string(placeholderHoleSize - 2, '0') + ">" +
           std::string(40, ' ') + std::string(after, 'a');
}

Pkcs7Owner signatureIn(const std::string& file, std::int64_t hole) {
    // Leaves out the two brackets and decodes the digits between them.
    const auto der = bytesOfHex(file.substr(static_cast<std::size_t>(hole) + 1, placeholderHoleSize - 2));
    std::istringstream in(std::string(der->begin(), der->end()));
    // The hole is longer than the signature. readDer() stops at the end of the first object, so
    // the filling behind it doesn't matter.
    return Pkcs7Owner(PDF_Base::PKCSIO::readDer<PKCS7>(d2i_PKCS7, in, nullptr));
}

// The buffer of a stream over a text. Each read gives at most `readable` bytes. When `writable` is false, all
// writes fail.
class FaultyBuffer : public std::stringbuf {
public:
    FaultyBuffer(const std::string& text, std::streamoff readable, bool writable)
        : std::stringbuf(text), readable_(readable), writable_(writable) {}

protected:
    // istream::read() comes through here. It reports a failure when it gets fewer bytes than it
    // asked for. The limit holds for each call and isn't used up.
    std::streamsize xsgetn(char* target, std::streamsize count) override {
        return std::stringbuf::xsgetn(target, std::min(count, readable_));
    }
    // A count of 0 makes ostream::write() set the stream's badbit.
    std::streamsize xsputn(const char* source, std::streamsize count) override {
        return writable_ ? std::stringbuf::xsputn(source, count) : 0;
    }

private:
    std::streamoff readable_;
    bool writable_;
};

// Takes the part of a time stamp server: it answers with what a function makes of the digest, and
// notes how long the digest was.
class RecordingTimeStamp final : public PDF_Base::TimeStamp {
public:
    using Token = std::function<std::string(const std::string& digest)>;

    // A template, so that true and 2 reach the constructor of TimeStamp with their own types. A
    // bool switches stamps on or off, and a number chooses the hash.
    template <typename Mode>
    RecordingTimeStamp(Mode mode, Token token) : TimeStamp(mode), token_(std::move(token)) {}

    void OnImplementts() const override { ADD_FAILURE() << "nobody calls this"; }
    bool LeImplementts(std::vector<unsigned char>& token, const std::vector<unsigned char>& data,
                       const std::vector<unsigned char>& digest,
                       const std::vector<unsigned char>& nonce) const override {
        EXPECT_TRUE(token.empty());
        EXPECT_EQ(data.size(), 256u);
        EXPECT_EQ(nonce.size(), 8u);
        digestSize = digest.size();
        const std::string answer = token_(std::string(digest.begin(), digest.end()));
        token.assign(answer.begin(), answer.end());
        // Only this one answer counts as a refusal. An empty answer is a success without a token.
        return answer != "refused";
    }

    // mutable because the method that sets it is const.
    mutable std::size_t digestSize = 0;  // 0 when nobody has asked for a token

private:
    Token token_;
};

}  // namespace

// Other programs judge the result.
TEST(SignByteRange, MakesValidSignatures) {
    const TemporaryFolder folder;
    const std::string pdf = folder.file("signed.pdf"), cms = folder.file("cms"), data = folder.file("data"),
                      known = folder.file("known");
    const PlaceholderPdf placeholder = makePlaceholderPdf();
    // `hole` is the offset of the <, and `rest` that of the first byte behind the >.
    const auto hole = static_cast<std::size_t>(placeholder.hole), rest = hole + placeholderHoleSize;

    // The handle of 0 in the middle must be skipped and not end the list.
    const CryptoHandle chain[] = {TestPki::intermediate().certificateHandle(), 0,
                                  TestPki::root().certificateHandle()};
    // Kinds 0 to 3 choose the hash. An unknown kind such as 7 gives SHA-1.
    for (const auto& [kind, algorithm] :
         {std::pair(0, "SHA1"), {1, "SHA-256"}, {2, "SHA-384"}, {3, "SHA-512"}, {7, "SHA1"}}) {
        for (const unsigned count : {0u, 3u}) {
            SCOPED_TRACE(std::string(algorithm) + (count ? " with chain" : ""));
            std::stringstream stream(placeholder.bytes);
            // With a count of 0, the pointer to the chain has no effect.
            ASSERT_EQ(sign(stream, placeholder.position, {nullptr, chain, count, kind}), "");
            const std::string file = stream.str();
            // Everything is written over the placeholder. A change of length would make the
            // offsets in the PDF file wrong.
            ASSERT_EQ(file.size(), placeholder.bytes.size());

            writeFile(pdf, file);
            const std::string report = runTool({"pdfsig", "-nocert", pdf}).output;
            EXPECT_THAT(report, HasSubstr("Signature is Valid"));
            EXPECT_THAT(report, HasSubstr("Total document signed"));
            EXPECT_THAT(report, HasSubstr(std::string("Hash Algorithm: ") + algorithm));
            const ToolResult check = runTool({"qpdf", "--check", pdf});
            EXPECT_EQ(check.exitCode, 0) << check.output << check.errors;

            const Pkcs7Owner signature = signatureIn(file, placeholder.hole);
            ASSERT_TRUE(signature);
            const STACK_OF(X509)* carried = signature->d.sign->cert;
            // The signer's certificate and the two of the chain that aren't 0. The signer comes
            // first, and the chain follows in its order.
            ASSERT_EQ(sk_X509_num(carried), count ? 3 : 1);
            EXPECT_EQ(X509_cmp(sk_X509_value(carried, 0), TestPki::signer().certificate.get()), 0);
            if (count) {
                EXPECT_EQ(X509_cmp(sk_X509_value(carried, 1), TestPki::intermediate().certificate.get()), 0);
            }
            std::ostringstream der;
            // Encodes the signature again, so that openssl gets it without the filling of the
            // hole.
            PDF_Base::PKCSIO::writeDer<PKCS7>(i2d_PKCS7, der, signature.get());
            writeFile(cms, der.str());

            // With a chain, openssl knows only the root and has to find the intermediate
            // certificate in the signature. Without one, it must be given both.
            writeFile(known, TestPki::root().certificatePem() +
                                 (count ? "" : TestPki::intermediate().certificatePem()));
            const std::string signedBytes = file.substr(0, hole) + file.substr(rest);
            // Flips one bit of the byte at `changed` before verifying. An index at the end of the
            // bytes or beyond changes nothing.
            const auto verified = [&](std::string bytes, std::size_t changed) {
                if (changed < bytes.size()) {
                    bytes[changed] ^= 1;
                }
                writeFile(data, bytes);
                // The signature doesn't contain the signed bytes, so they are given with -content.
                // -cades makes openssl check the signing certificate attribute as well.
                return runTool({"openssl", "cms", "-verify", "-cades", "-binary", "-inform", "DER", "-in",
                                cms, "-content", data, "-CAfile", known, "-out", "/dev/null"})
                           .exitCode == 0;
            };
            EXPECT_TRUE(verified(signedBytes, signedBytes.size()));
            EXPECT_FALSE(verified(signedBytes, 20));
            // The last byte lies behind the hole, so this shows that the second part is signed
            // too.
            EXPECT_FALSE(verified(signedBytes, signedBytes.size() - 1));
        }
    }
}

TEST(SignByteRange, WritesTheFrameWithoutASigner) {
    // The hole begins at offset 120 and the file has 24,160 bytes.
    std::string expected = bareFile(110, 4000);
    std::string written = expected;
    // The blank in front of the <, the < itself and the > are damaged. They must be written anew,
    // since `expected` has them whole.
    written[119] = written[120] = written[20119] = '?';
    std::stringstream stream(written);
    EXPECT_EQ(sign(stream, 0, {}, nullptr), "");
    // The first part has 120 bytes. The second begins at 120 + 20,000 = 20,120 and has the 40
    // bytes of this room and the 4,000 behind it. The text has 28 characters, and 12 blanks fill
    // the rest.
    expected.replace(20120, 40, "/ByteRange[0 120 20120 4040]            ");
    EXPECT_EQ(stream.str(), expected);
}

TEST(SignByteRange, NeedsAPlaceholderWithEnoughRoom) {
    // Behind the placeholder comes a second key that has none.
    const std::string two = bareFile(10, 5) + "/Contents";
    struct {
        const char* what;
        std::string file;
        // The search begins behind this offset: the key at 10 is found from 9, but not from 10.
        std::int64_t pos;
        bool found;
    } const cases[] = {
        {"one byte behind the placeholder", bareFile(10, 1), 0, true},
        {"no byte behind the placeholder", bareFile(10, 0), 0, false},
        {"search begins in front of both keys", two, 9, true},
        {"search begins at the key, not in front of it", bareFile(10, 5), 10, false},
        {"search finds only the second key, which has no placeholder", two, 11, false},
        {"search begins behind the end", bareFile(10, 5), 1 << 20, false},
        {"negative offset", bareFile(10, 5), -1, false},
        {"empty file", "", 0, false},
    };
    for (const auto& [what, file, pos, found] : cases) {
        SCOPED_TRACE(what);
        std::stringstream unsignedStream(file), signedStream(file);
        // Without a signer no error tells that the placeholder is missing, so only the changed
        // bytes show whether it was found.
        EXPECT_EQ(sign(unsignedStream, pos, {}, nullptr), "");
        EXPECT_EQ(sign(signedStream, pos), found ? "" : wrong);
        EXPECT_EQ(unsignedStream.str() != file, found);
        EXPECT_EQ(signedStream.str() != file, found);
    }
    std::stringstream stream(bareFile(10, 5));
    SignatureContext context;
    // The key doesn't belong to the certificate. This is noticed before anything is written, so
    // the file stays as it was.
    EXPECT_THROW(context.signByteRange(stream, 0, TestPki::secondSigner().keyHandle(),
                                       TestPki::signer().certificateHandle()),
                 std::exception);
    EXPECT_EQ(stream.str(), bareFile(10, 5));
}

TEST(SignByteRange, RefusesASignatureThatDoesNotFit) {
    // A certificate that makes the signature one byte longer for each character of its comment.
    const auto padding = [](std::size_t length) {
        return issueCertificate(
            {.subject = {{"CN", "Padding"}}, .extensions = {{"nsComment", std::string(length, 'x')}}});
    };
    const auto signedWith = [](const TestIdentity& extra, std::string& file) {
        const CryptoHandle certificate = extra.certificateHandle();
        std::stringstream stream(file);
        // The padded certificate goes in as a chain of one, so its whole length is added to the
        // signature.
        const std::string error = sign(stream, 0, {nullptr, &certificate, 1, 1});
        file = stream.str();
        return error;
    };
    const std::string original = bareFile(10, 10);
    std::string file = original;
    // Signs once to learn the size. Lengths from 256 to 65,535 all take two bytes in DER, so from
    // 5000 characters on the size grows evenly.
    ASSERT_EQ(signedWith(padding(5000), file), "");
    const int size = i2d_PKCS7(signatureIn(file, 20).get(), nullptr);
    // The limit is 9,980 bytes. If the first signature had 7,000, the comment could have 5000 +
    // 9980 - 7000 = 7980 characters.
    const std::size_t fitting = 5000 + 9980 - static_cast<std::size_t>(size);

    file = original;
    EXPECT_EQ(signedWith(padding(fitting), file), "");
    EXPECT_EQ(i2d_PKCS7(signatureIn(file, 20).get(), nullptr), 9980);
    file = original;
    // One character more is refused, and nothing of the file may have changed by then.
    EXPECT_EQ(signedWith(padding(fitting + 1), file), tooLong);
    EXPECT_EQ(file, original);
}

TEST(SignByteRange, ReportsStreamsThatFail) {
    const std::string file = bareFile(100, 100);
    const auto size = static_cast<std::streamoff>(file.size());
    struct {
        const char* what;
        std::streamoff readable;
        bool writable, succeeds;
    } const cases[] = {{"sound", size, true, true},
                       {"read ends early", size - 1, true, false},
                       {"write fails", size, false, false}};
    for (const auto& [what, readable, writable, succeeds] : cases) {
        // Failures must be reported with a signer and without one.
        for (const TestIdentity* signer : {&TestPki::signer(), static_cast<const TestIdentity*>(nullptr)}) {
            SCOPED_TRACE(what);
            FaultyBuffer buffer(file, readable, writable);
            std::iostream stream(&buffer);
            // The stream has reached its end before the call, as after an earlier read. That must
            // not count as a failure.
            stream.setstate(std::ios::eofbit);
            EXPECT_EQ(sign(stream, 0, {}, signer), succeeds ? "" : wrong);
            EXPECT_EQ(buffer.str() != file, succeeds);
        }
    }
    // On Linux this device can be opened for reading and writing, but has no room for any byte.
    // The error is the same as for the faulty buffer.
    std::fstream full("/dev/full", std::ios::in | std::ios::out | std::ios::binary);
    EXPECT_EQ(sign(full, 0), wrong);
}

// In files of 100 MB and more, /ByteRange may need more than 40 characters. Placeholders of other programs
// often have room for only 40.
TEST(SignByteRange, LargeFiles) {
    const TemporaryFolder folder;
    const std::string path = folder.file("large");
    constexpr std::int64_t size = 250'000'000;
    const std::string placeholder = bareFile(1, 1);
    const auto length = static_cast<std::int64_t>(placeholder.size());
    // The library's own placeholder has enough room for the longer numbers.
    const std::string wide = "b/Contents " + std::string(PDF_Base::makePlaceholder()->view()) + "a";
    // In the middle, the text is /ByteRange[0 125000011 125020011 124979989], which has 43
    // characters and doesn't fit into 40. At the end of the file, the last length is only 41, so
    // 36 characters are enough.
    const std::tuple<std::int64_t, std::string, const char*> cases[] = {
        {size / 2, placeholder, wrong}, {size - length, placeholder, ""}, {size / 2, wide, ""}};
    for (const auto& [offset, room, error] : cases) {
        std::filesystem::remove(path);
        // Writing behind a gap and then setting the size gives zeros around the placeholder,
        // without writing 250 MB.
        std::ofstream(path, std::ios::binary).seekp(offset) << room;
        std::filesystem::resize_file(path, size);
        std::fstream stream(path, std::ios::in | std::ios::out | std::ios::binary);
        EXPECT_EQ(sign(stream, 0), error);
        std::string after(room.size(), '\0');
        // Signing may leave the stream in a failed state, and then seekg() and read() would do
        // nothing.
        stream.clear();
        stream.seekg(offset).read(after.data(), static_cast<std::streamsize>(after.size()));
        // The placeholder must be unchanged exactly when an error is expected.
        EXPECT_EQ(after == room, *error != '\0');
    }
}

TEST(SignByteRange, AddsTheTimeStamp) {
    const auto stamp = [](const std::string& digest) { return makeTimeStampToken(digest); };
    const auto answer = [](const char* text) {
        return [text](const std::string&) { return std::string(text); };
    };
    constexpr char noToken[] = "timestamp generate error.";
    struct {
        const char* what;
        RecordingTimeStamp timeStamp;
        // The length of the digest that the server must be asked about. 0 means that it must not
        // be asked.
        std::size_t digestSize;
        bool embedded;
        const char* error;
    } const cases[] = {
        {"disabled", {false, stamp}, 0, false, ""},
        {"SHA-1", {true, stamp}, 20, true, ""},
        {"SHA-512", {2, stamp}, 64, true, ""},
        {"SHA-1 for an unknown hash type", {3, stamp}, 20, true, ""},
        {"refused", {true, answer("refused")}, 20, false, noToken},
        {"empty", {true, answer("")}, 20, false, ""},
        {"not DER", {true, answer("no token")}, 20, false, noToken},
        {"more than one object",
         {true, [&](auto digest) { return stamp(digest) + "x"; }},
         20,
         false,
         noToken},
    };
    for (const auto& [what, timeStamp, digestSize, embedded, error] : cases) {
        SCOPED_TRACE(what);
        const std::string file = bareFile(10, 10);
        std::stringstream stream(file);
        EXPECT_EQ(sign(stream, 0, {&timeStamp, nullptr, 0, 1}), error);
        // Checked before the error, because the server has been asked even where its answer is
        // refused.
        EXPECT_EQ(timeStamp.digestSize, digestSize);
        if (*error) {
            EXPECT_EQ(stream.str(), file);
            continue;
        }
        const Pkcs7Owner signature = signatureIn(stream.str(), 20);
        ASSERT_TRUE(signature);
        // PKCS7_get_attribute() searches the unsigned attributes. A token belongs there, since it
        // stamps the finished signature value.
        const ASN1_TYPE* attribute =
            PKCS7_get_attribute(sk_PKCS7_SIGNER_INFO_value(PKCS7_get_signer_info(signature.get()), 0),
                                OBJ_txt2nid("1.2.840.113549.1.9.16.2.14"));
        // An empty token gives a valid signature without the attribute, and not an empty
        // attribute.
        EXPECT_EQ(attribute != nullptr, embedded);
        EXPECT_TRUE(!attribute || attribute->type == V_ASN1_SEQUENCE);
    }

    // The two ways of copying differ. A constructed copy asks with a SHA-1 digest, although the
    // original uses SHA-512. Assignment takes over the hash and also switches on stamps that were
    // disabled.
    const RecordingTimeStamp original(2, stamp);
    RecordingTimeStamp copy(original), assigned(false, stamp);
    assigned = original;
    for (const auto& [timeStamp, digestSize] : {std::pair(&copy, 20u), {&assigned, 64u}}) {
        std::stringstream stream(bareFile(10, 10));
        EXPECT_EQ(sign(stream, 0, {timeStamp, nullptr, 0, 1}), "");
        EXPECT_EQ(timeStamp->digestSize, digestSize);
    }
}
