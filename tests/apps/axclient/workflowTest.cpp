#include <clocale>
#include <filesystem>

#include "apps/axclient/WynAxSigner.h"
#include "digsign/http/httpLimits.h"
#include "scriptedUser.h"
#include "signmodule/browser/WynClientXml.h"
#include "support/localHttpServer.h"
#include "support/runTool.h"

using namespace quillmark::client;
using Reply = LocalHttpServer::Reply;

namespace {

using Lines = std::vector<std::string>;

const std::string target = "0102030405060708090A0B0C0D0E0F1011121314";
const std::string done = "署名処理完了しました。";

Reply xml(const std::string& attributes, const std::string& content = {}) {
    return {.body = "<QmWynClientReply " + attributes + ">" + content + "</QmWynClientReply>"};
}

Reply replyOfSize(std::size_t size) {
    Reply reply = xml("result='OK'", "<hash>" + target + "</hash>");
    reply.body.append(size - reply.body.size(), '\n');
    return reply;
}

class SigningWorkflow : public testing::Test {
protected:
    struct Case {
        std::string name;
        Reply toCertificate = xml("result='OK'", "<hash>" + target + "</hash>");
        Reply toSignature = xml("result='OK' redirect='https://example.org/done'");
        std::string query{};  // what the link has besides `server` and `sid`
        Lines seen{};
        std::string exchanges = "cert sign ";
        bool closesWaitingTexts = false;
    };

    // Checks what the user reads, and which requests the server gets.
    void expect(const Case& expected) {
        SCOPED_TRACE(expected.name);
        exchanges_.clear();
        LocalHttpServer server([&](const auto& request) {
            const bool isCertificate = request.target.find("type=cert") != std::string::npos;
            exchanges_ += isCertificate ? "cert " : "sign ";
            EXPECT_TRUE(request.target.ends_with("&sid=s1")) << request.target;
            return isCertificate ? expected.toCertificate : expected.toSignature;
        });
        ScriptedUser user({0});
        user.closesWaitingTexts = expected.closesWaitingTexts;
        run(user, "server=" + server.address("/app") + "&sid=s1" + expected.query);
        EXPECT_EQ(user.seen, expected.seen);
        EXPECT_EQ(exchanges_, expected.exchanges);
    }

    static void run(ScriptedUser& user, const std::string& query) {
        WynAxSigner(user, readSigningLink("wynsign:?" + query)).runSigning();
        EXPECT_TRUE(user.choices.empty());
    }

    SigningStores stores_;
    std::string exchanges_;
};

Lines failed(const std::string& step, int code, const std::string& more = {}) {
    return {step + "時にエラー(" + std::to_string(code) + ")がありました。" + more};
}

}  // namespace

TEST_F(SigningWorkflow, TellsEveryOutcome) {
    stores_.putWithKey(TestPki::signer());
    quillmark::HttpLimits& limits = PDF_DigSign::serverLimits().verifying;
    const quillmark::HttpLimits usual = limits;
    limits.idle = limits.whole = std::chrono::seconds(2);

    const Reply refusal = xml("result='Error: &lt;img src=x&gt;'");
    const std::string refused = "\r\nError: <img src=x>";
    const std::string opens = "opens https://example.org/done";
    const std::string cannotOpen = "次のアドレスは開けません。\r\n";
    const std::string noCertificateExchange = "ローカルテスト: ローカルテストの為に証明書通信は行いません。";
    const std::string noSignatureExchange = "ローカルテスト: ローカルテストの為に署名通信は行いません。";
    const Case cases[] = {
        {.name = "all goes well", .seen = {done, opens}},
        {.name = "the link has the digest",
         .query = "&hash=" + target,
         .seen = {done, opens},
         .exchanges = "sign "},
        {.name = "local",
         .query = "&local=yes",
         .seen = {noCertificateExchange, noSignatureExchange, done},
         .exchanges = ""},
        {.name = "local with a digest",
         .query = "&local=yes&hash=" + target,
         .seen = {noSignatureExchange, done},
         .exchanges = ""},
        {.name = "cancelled before there is a signature",
         .seen = {"Signing was cancelled. Nothing has been signed."},
         .exchanges = "cert ",
         .closesWaitingTexts = true},
        {.name = "too late to be cancelled",
         .query = "&hash=" + target,
         .seen = {done, opens},
         .exchanges = "sign ",
         .closesWaitingTexts = true},
        {.name = "silent",
         .toCertificate = {.silent = true},
         .seen = failed("サーバへの証明書通信", -1006),
         .exchanges = "cert "},
        {.name = "404",
         .toCertificate = {.status = 404},
         .seen = failed("サーバへの証明書通信", -2005),
         .exchanges = "cert "},
        {.name = "404 for the signature",
         .toSignature = {.status = 404},
         .seen = failed("サーバへの署名通信", -2005)},
        {.name = "empty",
         .toCertificate = {},
         .seen = failed("サーバへの証明書通信", -2003),
         .exchanges = "cert "},
        {.name = "empty, length unknown",
         .toCertificate = {.chunked = true},
         .seen = failed("サーバへの証明書通信", 0),
         .exchanges = "cert "},
        {.name = "8192 bytes", .toCertificate = replyOfSize(8192), .seen = {done, opens}},
        {.name = "8193 bytes",
         .toCertificate = replyOfSize(8193),
         .seen = failed("サーバへの証明書通信", -2),
         .exchanges = "cert "},
        {.name = "refused",
         .toCertificate = refusal,
         .seen = failed("証明書通信の後処理", -1, refused),
         .exchanges = "cert "},
        {.name = "refused after signing",
         .toSignature = refusal,
         .seen = failed("署名通信の後処理", -1, refused)},
        {.name = "a web page in place of the reply",
         .toCertificate = {.body = "<html/>"},
         .seen = failed("証明書通信の後処理", -1),
         .exchanges = "cert "},
        {.name = "no next page", .toSignature = xml("result='OK'"), .seen = {done}},
        {.name = "empty next page",
         .toSignature = xml("result='OK' redirect=''"),
         .seen = failed("署名通信の後処理", 0, "\r\nOK")},
        {.name = "local file",
         .toSignature = xml("result='OK' redirect='file:///etc/passwd'"),
         .seen = {done, cannotOpen + "file:///etc/passwd"}},
        {.name = "script",
         .toSignature = xml("result='OK' redirect='javascript:alert(1)'"),
         .seen = {done, cannotOpen + "javascript:alert(1)"}},
        {.name = "next page would start a program",
         .toSignature = xml("result='OK' redirect='wynsign:?local=yes'"),
         .seen = {done, cannotOpen + "wynsign:?local=yes"}},
    };
    for (const Case& expected : cases) {
        expect(expected);
    }
    limits = usual;
}

TEST_F(SigningWorkflow, ShowsEverythingForDebugging) {
    stores_.putWithKey(TestPki::signer());
    LocalHttpServer server([&](const auto& request) {
        return request.target.find("type=cert") != std::string::npos
                   ? xml("result='OK'", "<hash>" + target + "</hash>")
                   : xml("result='ok' redirect='HTTPS://example.org/done'");
    });
    ScriptedUser user({0});
    user.hasBrowser = false;
    run(user, "debug=yes&sid=s1&server=" + server.address("/app"));
    const std::string starts[] = {
        "server = " + server.address("/app") + "\r\nsid = s1",
        "証明書通信要求XML: <?xml",
        "証明書通信応答XML: <QmWynClientReply result='OK'><hash>",
        "署名を実行します。",
        "署名通信要求XML: <?xml",
        "署名通信応答XML: <QmWynClientReply result='ok'",
        done,
        "リダイレクト指定: 以下のアドレスに移動します。\r\nHTTPS://example.org/done",
        "opens HTTPS://example.org/done",
        "ブラウザが取得できていません。"};
    ASSERT_EQ(user.seen.size(), std::size(starts));
    for (std::size_t i = 0; i < std::size(starts); ++i) {
        EXPECT_TRUE(user.seen[i].starts_with(starts[i])) << user.seen[i];
    }
}

// The client's first request holds the user's certificate. The second request holds a signature over the
// digest that the server has sent.
TEST_F(SigningWorkflow, TheServerReadsWhatItGets) {
    const TestIdentity longest = certificateOfSize(4000);
    stores_.putWithKey(longest);
    const std::string escapedSession = "%E5%B1%B1%26%22%3C%27%2B";
    std::vector<std::string> payloads;
    LocalHttpServer server([&](const auto& request) {
        EXPECT_TRUE(request.target.ends_with("&sid=" + escapedSession)) << request.target;
        EXPECT_EQ(runTool({"xmllint", "--noout", "-"}, request.body).exitCode, 0);
        PdfDigSigSub::WynWString text;
        PdfDigSigSub::WynWString named;
        PdfDigSigSub::WynWString time;
        text.setUTF8(request.body.data(), request.body.size());
        std::ostringstream payload;
        EXPECT_EQ(PdfDigSigSub::WynClientXml().parseRequest(text, named, time, payload), payloads.size());
        EXPECT_EQ(std::u16string(named.c_str()), u"山&\"<'+");
        EXPECT_EQ(std::u16string(time.c_str()).size(), 15U);
        payloads.push_back(payload.str());
        return payloads.size() == 1 ? xml("result='OK'", "<hash>" + target + "</hash>") : xml("result='OK'");
    });
    ScriptedUser user({0});
    run(user, "sid=" + escapedSession + "&server=" + server.address("/app"));
    EXPECT_EQ(user.seen, Lines{done});
    ASSERT_EQ(payloads.size(), 2U);
    EXPECT_EQ(payloads[0], longest.certificateDer());
    const ToolResult verified =
        runTool({"openssl", "cms", "-verify", "-noverify", "-inform", "DER"}, payloads[1]);
    EXPECT_EQ(verified.exitCode, 0) << verified.errors;
    EXPECT_EQ(verified.output.size(), 20U);
    EXPECT_EQ(verified.output[19], 0x14);
}

TEST_F(SigningWorkflow, SendsNothingWithoutAChoice) {
    LocalHttpServer server([](const auto&) { return Reply{}; });
    const std::string page = "sid=s1&server=" + server.address();
    const std::string cancelled = "署名処理はキャンセルされました。";
    const auto expect = [&](const std::string& query, std::deque<int> choices, const Lines& seen) {
        ScriptedUser user(std::move(choices));
        run(user, query);
        EXPECT_EQ(user.seen, seen) << query;
        EXPECT_TRUE(server.requests().empty());
    };
    expect("sid=s1", {}, {"サーバURLが未指定です。"});
    expect("server=http://x", {}, {"セッションIDが未指定です。"});
    expect(page, {ClientUi::cancelled}, {cancelled});
    expect(page, {ClientUi::noWindow}, failed("証明書取得", -40));
    for (const char* query : {"", "&orgdlg=yes"}) {
        expect(page + query, {ClientUi::forgotten},
               {"Nobody chose a certificate for three minutes. The list has closed without signing."});
    }
    expect(page + "&orgdlg=yes", {ClientUi::nothingToChoose}, failed("証明書取得", -30));

    stores_.put("MY", TestPki::signer());
    expect(page, {0, 0, ClientUi::cancelled},
           {"選択された証明書は秘密鍵が関連付いていません。\r\n別の証明書を選択して下さい。",
            "選択された証明書は秘密鍵が関連付いていません。\r\n別の証明書を選択して下さい。", cancelled});
    expect(page + "&orgdlg=yes&hash=00", {0}, failed("署名処理実行", -1));

    std::filesystem::remove_all(stores_.folder.file("MY"));
    const TestIdentity tooLong = certificateOfSize(4097);
    stores_.putWithKey(tooLong);
    expect(page, {0}, {"出力バッファが不足しています。"});

    std::filesystem::remove_all(stores_.folder.file("MY"));
    writeFile(stores_.folder.file("MY"), "no folder");
    expect(page, {}, {"個人証明書ストアが開けませんでした。"});
    expect(page + "&orgdlg=yes", {0}, {"個人証明書ストアが開けませんでした。"});
}

TEST_F(SigningWorkflow, StaysWithTheApprovedServer) {
    stores_.putWithKey(TestPki::signer());
    std::string location;
    const auto answer = [&](const LocalHttpServer::Request& request) {
        return request.target.starts_with("/moved")
                   ? Reply{.status = 307, .headers = {{"Location", location}}}
                   : xml("result='OK'");
    };
    LocalHttpServer server(answer), stranger(answer);
    const std::string port = std::to_string(server.port());
    const struct {
        std::string location;
        bool isFollowed;
    } cases[] = {{"/new", true},
                 {server.address("/new"), true},
                 {stranger.address("/new"), false},
                 {"//127.0.0.1:" + std::to_string(stranger.port()) + "/new", false},
                 {"http://localhost:" + port + "/new", false},
                 {"http://127.0.0.1:" + port + "@127.0.0.1:" + std::to_string(stranger.port()) + "/", false}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.location);
        location = test.location;
        const std::size_t before = server.requests().size();
        ScriptedUser user({0});
        run(user, "sid=s1&hash=00&server=" + server.address("/moved"));
        EXPECT_EQ(user.seen, test.isFollowed ? Lines{done} : failed("サーバへの署名通信", -1006));
        EXPECT_EQ(server.requests().size(), before + (test.isFollowed ? 2 : 1));
        EXPECT_TRUE(stranger.requests().empty());
    }
}

TEST_F(SigningWorkflow, NamesTheServerThatGetsTheSignature) {
    // curl reads host names in the encoding of the locale. In the program, Qt sets the user's locale.
    std::setlocale(LC_CTYPE, "C.UTF-8");
    stores_.putWithKey(TestPki::signer());
    LocalHttpServer server([](const auto&) { return xml("result='OK'"); });
    const std::string own = "http://127.0.0.1:" + std::to_string(server.port());
    const struct {
        std::string server, shown;
        int code;          // the error that the user reads; 0 when signing succeeds
        std::string path;  // the path that the server gets; empty when it gets no request
    } cases[] = {
        {own, own, 0, "/?type=sign&sid=s1"},
        {own + "/a/b?c=d", own, 0, "/a/b?c=d?type=sign&sid=s1"},
        {own + "?c=d", own, 0, "/?c=d?type=sign&sid=s1"},
        // "bank.example:1" is a user's name and password, not the host. Nothing is sent to such an address.
        {"http://bank.example:1@127.0.0.1:" + std::to_string(server.port()) + "/", own, -2001, ""},
        // The backslash (%5C) ends the host, so the host is "127.0.0.1:1".
        {"http://127.0.0.1:1%5C@127.0.0.1:" + std::to_string(server.port()) + "/", "http://127.0.0.1:1",
         -1005, ""},
        {"http://a%E2%80%AEb/", "http://a%E2%80%AEb", -1006, ""},
        // Names with a Cyrillic letter, and with a character that looks like a slash.
        {"http://%D0%B5xample.localhost:" + std::to_string(server.port()) + "/a",
         "http://xn--xample-2of.localhost:" + std::to_string(server.port()), 0, "/a?type=sign&sid=s1"},
        {"http://bank.example%E2%88%95a.localhost:" + std::to_string(server.port()),
         "http://bank.xn--examplea-4f7d.localhost:" + std::to_string(server.port()), 0, "/?type=sign&sid=s1"},
        {"ftp://127.0.0.1/", "ftp:", -2001, ""},
        {"http://127.0.0.1/" + std::string(4070, 'x'), "http://127.0.0.1", -1, ""},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.server.substr(0, 100));
        const std::size_t before = server.requests().size();
        ScriptedUser user({0});
        run(user, "sid=s1&hash=00&server=" + expected.server);
        EXPECT_EQ(user.questions.front().prompt,
                  expected.shown + " will get your signature. Select the certificate to sign with.");
        EXPECT_EQ(user.seen, expected.code == 0    ? Lines{done}
                             : expected.code == -1 ? failed("署名通信の前処理", -1)
                                                   : failed("サーバへの署名通信", expected.code));
        ASSERT_EQ(server.requests().size(), before + (expected.code == 0 ? 1 : 0));
        EXPECT_EQ(expected.code == 0 ? server.requests().back().target : "", expected.path);
    }
}
