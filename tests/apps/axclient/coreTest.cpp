/*
 * Calls ClientCore directly: a ScriptedUser answers its questions, and the openssl program checks
 * its signatures independently. The core remembers the selected certificate, so
 * selectCertificate() has to succeed before signData() can sign, and a failed selection must leave
 * the earlier one in force. Results go into buffers of the caller, whose sizes are part of what is
 * tested; negative return values are errors. The message tests need no certificate at all.
 */
#include <array>

#include "apps/axclient/ClientCore.h"
#include "scriptedUser.h"
#include "support/environmentVariable.h"
#include "support/runTool.h"

using namespace quillmark::client;

namespace {

// The span only points into the text. A temporary string is fine as an argument, since it lives
// until the end of the whole call, but the span must not be kept longer.
std::span<const unsigned char> bytesOf(const std::string& text) {
    return {reinterpret_cast<const unsigned char*>(text.data()), text.size()};
}

// Returns exactly the bytes that were written, or an empty string when signData() returns an
// error.
std::string sign(ClientCore& core, bool detached, const std::string& data, int digest = 0) {
    std::string result(20480, '\0');
    const int length =
        core.signData(detached, bytesOf(data),
                      {reinterpret_cast<unsigned char*>(result.data()), result.size()}, {}, digest);
    result.resize(length > 0 ? static_cast<std::size_t>(length) : 0);
    return result;
}

// Prints the subject and issuer of the certificates inside the signature. Signers are compared
// this way because two signatures of the same data can differ, for example in their signing time.
std::string signerOf(const std::string& signedData) {
    return runTool({"openssl", "pkcs7", "-inform", "DER", "-print_certs", "-noout"}, signedData).output;
}

}  // namespace

TEST(ClientCore, SignsAsOthersVerify) {
    const SigningStores stores;
    stores.putWithKey(TestPki::signer());
    ScriptedUser user({0});
    ClientCore core(1, user, {});
    std::array<unsigned char, 100> little;
    // Nothing is selected yet, which has an error code of its own.
    EXPECT_EQ(core.signData(false, {}, little, {}, 0), -2);
    EXPECT_GT(core.selectCertificate({}, 0), 0);
    // A signature with its certificate doesn't fit into 100 bytes. This code differs from the one
    // for wrong arguments below.
    EXPECT_EQ(core.signData(false, {}, little, {}, 0), -21);
    // The digests are numbered from 0 to 3, so 4 is the first wrong number.
    EXPECT_EQ(core.signData(false, {}, little, {}, 4), -1);
    EXPECT_EQ(core.signData(false, {}, little, little, 0), -1);

    const std::string data = "what was asked for\n";
    writeFile(stores.folder.file("data"), data);
    // The position of a name is the number that signData() takes for this digest.
    const char* digests[] = {"sha1", "sha256", "sha384", "sha512"};
    for (int choice = 0; choice < 4; ++choice) {
        for (const bool detached : {false, true}) {
            const std::string made = sign(core, detached, data, choice);
            // "-noverify" leaves out the check of the signer's certificate chain, which the test
            // certificates needn't pass; the signature itself is still checked. "-binary" keeps
            // openssl from changing the line end of the data.
            std::vector<std::string> command = {"openssl", "cms",     "-verify", "-noverify",
                                                "-binary", "-inform", "DER"};
            // A detached signature must not contain the data, so openssl gets it from the file. It
            // prints the verified content in both cases, which is why one comparison serves both.
            if (detached) {
                EXPECT_EQ(made.find(data), std::string::npos);
                command.insert(command.end(), {"-content", stores.folder.file("data")});
            }
            const ToolResult verified = runTool(command, made);
            EXPECT_EQ(verified.exitCode, 0) << verified.errors;
            EXPECT_EQ(verified.output, data);
            const std::string printed =
                runTool({"openssl", "cms", "-cmsout", "-print", "-noout", "-inform", "DER"}, made).output;
            // The attributes must be there for each digest, sha1 included.
            for (const char* expected :
                 {digests[choice], "contentType", "signingTime", "messageDigest", "signingCertificateV2"}) {
                EXPECT_NE(printed.find(expected), std::string::npos) << expected;
            }
        }
    }
}

TEST(ClientCore, AFailedChoiceChangesNothing) {
    const SigningStores stores;
    stores.putWithKey(TestPki::signer());
    stores.put("MY", TestPki::secondSigner());
    // The store decides the order of its list, so the positions are looked up after both
    // certificates are in it.
    const int first = SigningStores::positionOf(TestPki::signer());
    const int keyless = SigningStores::positionOf(TestPki::secondSigner());
    // One answer for each selectCertificate() call below, in the same order.
    ScriptedUser user({first, keyless, ClientUi::cancelled, keyless});
    ClientCore core(1, user, {});
    EXPECT_GT(core.selectCertificate({}, 0), 0);
    const std::string before = signerOf(sign(core, false, "x"));
    // A certificate without a key is refused here with -99, whereas a cancelled choice gives 0 and
    // data that isn't a certificate gives -1. None of the three may replace the first selection.
    EXPECT_EQ(core.selectCertificate({}, 0), -99);
    EXPECT_EQ(core.selectCertificate({}, 1), 0);
    EXPECT_EQ(core.setCertificateData(bytesOf("no certificate")), -1);
    const std::string after = sign(core, false, "x");
    EXPECT_EQ(signerOf(after), before);
    EXPECT_EQ(runTool({"openssl", "cms", "-verify", "-noverify", "-inform", "DER"}, after).exitCode, 0);

    // When its second argument is 1, selectCertificate() also accepts a certificate without a key. With such
    // a certificate, nothing is signed.
    EXPECT_GT(core.selectCertificate({}, 1), 0);
    EXPECT_EQ(sign(core, false, "x"), "");
}

TEST(ClientCore, DescribesCertificates) {
    const SigningStores stores;
    stores.put("MY", issueCertificate({.subject = {{"O", "Firm"}, {"CN", "山田"}},
                                       .serial = "010A",
                                       .notAfter = "20491231235959Z",
                                       .storedKey = "signer"}));
    // Only the questions matter here, so the user cancels each time.
    ScriptedUser user({ClientUi::cancelled, ClientUi::cancelled, ClientUi::cancelled});
    ClientCore core(1, user, {"Which?", "どれ?"});
    core.selectCertificate({}, 0);
    core.selectCertificate({}, 1);
    // Set after the core was made: the language is looked up for each question, so the same call
    // that asked in English now asks in Japanese.
    const EnvironmentVariable language("LC_ALL", "ja_JP.UTF-8");
    core.selectCertificate({}, 0);
    // Stops the test here if a question is missing, because the lines below index the list.
    ASSERT_EQ(user.questions.size(), 3U);
    EXPECT_EQ(user.questions[0].prompt, "Which?");
    EXPECT_EQ(user.questions[1].prompt, "どれ?");  // selectCertificate({}, 1) always asks in Japanese
    EXPECT_EQ(user.questions[2].prompt, "どれ?");
    const OfferedCertificate& offered = user.questions[0].offered.at(0);
    EXPECT_EQ(offered.notAfter, "20491231235959Z");
    EXPECT_EQ(offered.line, "発行先:山田 / 発行者:山田 / 期限:2049/12/31");
    EXPECT_EQ(offered.details, "発行先: 山田\r\n発行者: 山田\r\n有効期限: 2049/12/31\r\nシリアル: 01 0a");
}

TEST(ClientMessages, FitOrAreNotWritten) {
    ScriptedUser user;
    const ClientCore core(1, user, {});
    std::string request(1000, 'x');
    // The returned length doesn't count the terminating zero. A buffer of length + 1 characters
    // therefore just fits, and with one character less the call fails.
    const int length = core.createCertRequest("s", bytesOf("\x0A\xFF"), request);
    EXPECT_NE(request.find("<cert>0AFF</cert>"), std::string::npos);
    std::string exact(static_cast<std::size_t>(length) + 1, 'x');
    EXPECT_EQ(core.createCertRequest("s", bytesOf("\x0A\xFF"), exact), length);
    exact.pop_back();
    EXPECT_EQ(core.createCertRequest("s", bytesOf("\x0A\xFF"), exact), -1);
}

TEST(ClientMessages, ReadReplies) {
    ScriptedUser user;
    const ClientCore core(1, user, {});
    const std::string start = "<QmWynClientReply ";
    const std::string end = "</QmWynClientReply>";
    // The three numbers are the results of parseCertReply(), parseSignReply() and
    // getReplyResult(). "OK" and "ok" are accepted, "Ok" isn't. In the first row the nested hash
    // comes first and is used: the blanks are skipped, "0A1b" gives two bytes and the odd digit at
    // the end is dropped. The Japanese character counts as 1 although the reply claims Shift_JIS,
    // so the text is read as UTF-8.
    const struct {
        std::string reply;
        int target, redirect, result;
    } cases[] = {
        {start + "result='OK'><x><hash>\n0A1b2 </hash></x><hash>FF</hash>" + end, 2, 1, 2},
        {start + "result='ok' redirect='abc'/>", -1, 3, 2},
        {start + "result='ok' redirect='abcd'/>", -1, -1, 2},
        {start + "result='OK' redirect=''><hash>010203</hash>" + end, -1, 0, 2},
        {start + "result='Ok'><hash>01</hash>" + end, -1, -1, 2},
        {start + "result=''><hash>01</hash>" + end, -1, -1, -1},
        {start + "result='four'/>", -1, -1, -1},
        {start + "><hash>01</hash>" + end, -1, -1, -1},
        {"<Reply result='OK'><hash>01</hash></Reply>", -1, -1, -1},
        {"<?xml version='1.0' encoding='Shift_JIS'?>" + start + "result='山'/>", -1, -1, 1},
        {start + "result='\xFF'/>", -1, -1, -1},
        {"<!DOCTYPE QmWynClientReply>" + start + "result='OK'><hash>01</hash>" + end, -1, -1, -1},
        {start + "result='OK'><hash>01</hash>", -1, -1, -1},
        {"", -1, -1, -1},
    };
    for (const auto& expected : cases) {
        // The buffers are tiny to test the limits: three hash bytes don't fit into two, "abcd"
        // leaves no room for its terminating zero, and "four" doesn't fit as a result either.
        std::array<unsigned char, 2> target{};
        std::array<char, 4> redirect{};
        std::array<char16_t, 4> result{};
        EXPECT_EQ(core.parseCertReply(expected.reply, target), expected.target) << expected.reply;
        EXPECT_EQ(core.parseSignReply(expected.reply, redirect), expected.redirect) << expected.reply;
        EXPECT_EQ(core.getReplyResult(expected.reply, result), expected.result) << expected.reply;
        // When the call fails, the second byte must still be 0.
        EXPECT_EQ(target[1], expected.target == 2 ? 0x1B : 0);
    }
}
