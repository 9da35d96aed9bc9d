/*
 * Reads and writes DER objects, PEM blocks and whole streams through PKCSIO, with signatures and
 * certificates made in the test as input. The DER tests put several objects into one stream,
 * because a reader that takes too many bytes would spoil the next object. The PEM tests write
 * blocks and read them back, and let a replaced OpenSSL prompt play the user who types a pass
 * phrase. Damaged input has to end in a null object or a result of 0.
 */
#include "pdfbase/security/pkcsio.h"

#include <gtest/gtest.h>
#include <openssl/ui.h>

#include <sstream>

#include "support/testPki.h"

using PDF_Base::PKCSIO;
using namespace quillmark;

namespace {

// A signature (PKCS#7) that contains the signed text. When `indefinite` is true, the outer parts of the
// signature don't state their lengths.
std::string signedMessage(bool indefinite) {
    const TestIdentity& signer = TestPki::signer();
    const std::string text(300, 'x');
    const BioOwner content(BIO_new_mem_buf(text.data(), static_cast<int>(text.size())));
    const BioOwner out(BIO_new(BIO_s_mem()));
    // PKCS7_BINARY keeps OpenSSL from changing line ends. With PKCS7_STREAM, the content is read
    // and signed only while the message is written below, so `content` has to live until then.
    const int flags = PKCS7_BINARY | (indefinite ? PKCS7_STREAM : 0);
    const Pkcs7Owner message(
        PKCS7_sign(signer.certificate.get(), signer.key.get(), nullptr, content.get(), flags));
    EXPECT_EQ(i2d_PKCS7_bio_stream(out.get(), message.get(), content.get(), flags), 1);
    char* data = nullptr;
    const long size = BIO_get_mem_data(out.get(), &data);
    // `data` points into the memory of `out`, so the bytes are copied before `out` is freed.
    return std::string(data, static_cast<std::size_t>(size));
}

Pkcs7Owner readMessage(std::istream& in) {
    return Pkcs7Owner(PKCSIO::readDer<PKCS7>(d2i_PKCS7, in, nullptr));
}

// Global because OpenSSL takes the reader as a plain function pointer, and a lambda that becomes
// one can't capture anything.
std::vector<std::string> passPhrases;  // what a user types, beginning with the last element

}  // namespace

TEST(Der, ReadsOneObjectAfterTheOther) {
    const std::string indefinite = signedMessage(true), definite = signedMessage(false);
    // 30 is a sequence and 80 says that its length isn't stated. The reader must find the end by
    // going through the parts inside.
    ASSERT_EQ(indefinite.substr(0, 2), "\x30\x80");
    std::stringstream stream(indefinite + definite + TestPki::root().certificateDer() + "rest");
    EXPECT_TRUE(readMessage(stream));
    // The reader may not take a byte beyond the object, or the next one would lack its beginning.
    EXPECT_EQ(stream.tellg(), std::streamoff(indefinite.size()));
    EXPECT_TRUE(readMessage(stream));
    const X509Owner root(PKCSIO::readDer<X509>(d2i_X509, stream, nullptr));
    ASSERT_TRUE(root);
    EXPECT_EQ(X509_cmp(root.get(), TestPki::root().certificate.get()), 0);
    std::string rest;
    stream >> rest;
    EXPECT_EQ(rest, "rest");

    std::stringstream written;
    EXPECT_EQ(PKCSIO::writeDer<X509>(i2d_X509, written, root.get()), 1);
    EXPECT_EQ(written.str(), TestPki::root().certificateDer());
    // A stream that has already failed gives 0, and so does a null object on a sound stream.
    written.setstate(std::ios::failbit);
    EXPECT_EQ(PKCSIO::writeDer<X509>(i2d_X509, written, root.get()), 0);
    EXPECT_EQ(PKCSIO::writeDer<X509>(i2d_X509, stream, nullptr), 0);
}

TEST(Der, RefusesWhatIsCutOffOrMalformed) {
    for (const std::string& whole : {signedMessage(true), signedMessage(false)}) {
        // Every proper beginning is tried, from the empty one to the one that lacks a single byte.
        for (std::size_t size = 0; size < whole.size(); ++size) {
            std::istringstream stream(whole.substr(0, size));
            ASSERT_FALSE(readMessage(stream)) << size << " of " << whole.size();
        }
    }
    using namespace std::string_literals;
    // The last row has a reserved length byte, an OCTET STRING without a stated length, an end
    // mark that ends nothing, and a tag number that goes on for seven bytes. The suffix s keeps
    // the zero bytes.
    for (const std::string& bytes :
         {"\x30\x84\x7F\xFF\xFF\xFF"s + "abc",          // the stated length is 2 GB
          "\x30\x88\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF"s,  // the stated length is more than any memory has
          "\x30\xFF"s, "\x04\x80\0\0"s, "\0\0"s, "\x3F\xFF\xFF\xFF\xFF\xFF\xFF\x01"s}) {
        std::istringstream stream(bytes);
        EXPECT_FALSE(readMessage(stream));
    }
}

TEST(Pem, BlocksComeBackAsWritten) {
    const std::string der = TestPki::root().certificateDer();
    const auto* bytes = reinterpret_cast<const unsigned char*>(der.data());
    std::stringstream stream;
    // The result counts the Base64 characters and the line ends, without the BEGIN and END lines.
    // Each started group of 3 bytes gives 4 characters, and each started 48 bytes give a line. For
    // 100 bytes that would be 136 + 3 = 139.
    EXPECT_EQ(PKCSIO::writePem(stream, "CERTIFICATE", "", bytes, static_cast<long>(der.size())),
              static_cast<int>((der.size() + 2) / 3 * 4 + (der.size() + 47) / 48));
    EXPECT_EQ(stream.str(), TestPki::root().certificatePem());
    EXPECT_GT(PKCSIO::writePem(stream, "THING", "Key: value\n", bytes, 100), 0);
    // Two damaged blocks: the END line of the first has another name, and the second isn't Base64.
    stream << "-----BEGIN A-----\nAAAA\n-----END B-----\n-----BEGIN A-----\n!!\n-----END A-----\n";

    struct {
        // The three empty entries stand for the two damaged blocks and the end of the stream.
        std::string name, header;
        std::size_t length;  // 0 when readPem() must fail
    } const blocks[] = {{"CERTIFICATE", "", der.size()}, {"THING", "Key: value\n", 100}, {}, {}, {}};
    for (const auto& expected : blocks) {
        char *name, *header;
        unsigned char* data;
        long length;
        const int result = PKCSIO::readPem(stream, &name, &header, &data, &length);
        EXPECT_EQ(result, expected.length > 0 ? 1 : 0);
        if (result) {
            EXPECT_EQ(name, expected.name);
            EXPECT_EQ(header, expected.header);
            EXPECT_EQ(std::string(reinterpret_cast<char*>(data), static_cast<std::size_t>(length)),
                      der.substr(0, expected.length));
        }
        // These are freed after a failed read too, so readPem() has to set all three pointers
        // whatever its result is.
        OPENSSL_free(name);
        OPENSSL_free(header);
        OPENSSL_free(data);
    }
    // The order of the names matters: CERTIFICATE goes with PKCS7, but not the other way round.
    EXPECT_EQ(PKCSIO::pemTypeMatches("CERTIFICATE", "PKCS7"), 1);
    EXPECT_EQ(PKCSIO::pemTypeMatches("PKCS7", "CERTIFICATE"), 0);
    EXPECT_EQ(PKCSIO::pemTypeMatches("CMS", "CMS"), 1);
}

TEST(Pem, AsksAgainForAShortPassPhrase) {
    char buffer[20];
    // The last argument is used as the pass phrase without asking. It is cut to the size of the
    // buffer, here to 3 characters.
    EXPECT_EQ(PKCSIO::pemPassPhrase(buffer, 3, 0, "secret"), 3);
    EXPECT_EQ(std::string(buffer, 3), "sec");

    const CryptoOwner<UI_METHOD, UI_destroy_method> typing(UI_create_method("typing"));
    UI_method_set_reader(typing.get(), [](UI* ui, UI_STRING* question) {
        // OpenSSL also calls the reader for texts that need no answer, which count as done. A
        // question fails when no answers are left.
        if (UI_get_string_type(question) != UIT_PROMPT || passPhrases.empty()) {
            return UI_get_string_type(question) != UIT_PROMPT ? 1 : 0;
        }
        const std::string answer = passPhrases.back();
        passPhrases.pop_back();
        return UI_set_result(ui, question, answer.c_str()) == 0 ? 1 : 0;
    });
    // The default method belongs to the whole process, so it is kept here and put back at the end.
    const UI_METHOD* console = UI_get_default_method();
    UI_set_default_method(typing.get());
    // "abc" is typed first and is too short. The second answer has 11 characters, which is the
    // result.
    passPhrases = {"long enough", "abc"};
    testing::internal::CaptureStderr();
    EXPECT_EQ(PKCSIO::pemPassPhrase(buffer, sizeof buffer, 0, nullptr), 11);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "phrase is too short, needs to be at least 4 chars\n");
    EXPECT_STREQ(buffer, "long enough");
    // No answers are left now. The buffer must come back full of zeros, so that the earlier pass
    // phrase doesn't stay in it.
    EXPECT_EQ(PKCSIO::pemPassPhrase(buffer, sizeof buffer, 0, nullptr), -1);
    EXPECT_EQ(std::string(buffer, sizeof buffer), std::string(sizeof buffer, '\0'));
    UI_set_default_method(console);
}

TEST(Streams, WholeContents) {
    std::stringstream stream("long old text");
    stream.seekg(5);
    std::string text;
    // Reads from the beginning, although the stream stands at offset 5.
    EXPECT_TRUE(PKCSIO::readAll(stream, text));
    EXPECT_EQ(text, "long old text");
    EXPECT_TRUE(PKCSIO::writeAll(stream, "new"));
    // Each call writes from the beginning again and cuts nothing off, so the old text stays behind
    // the three new characters.
    EXPECT_TRUE(PKCSIO::writeAll(stream, "NEW"));
    EXPECT_EQ(stream.str(), "NEWg old text");
}
