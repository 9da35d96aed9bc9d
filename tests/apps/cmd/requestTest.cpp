// Somebody signs or protects a document with the console tool. The tool does all that the options ask for, or
// a message tells what it doesn't do.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "apps/cmd/commandLine.h"
#include "console.h"
#include "digsign/http/httpLimits.h"
#include "signmodule/api/WynModuleImpl.h"
#include "support/protectedPdf.h"
#include "support/testPki.h"
#include "support/texts.h"
#include "support/timeStampServer.h"

using testing::HasSubstr;
using Words = std::vector<std::string>;

namespace {

// A user who trusts TestPki::root() and knows no other authority. His document is in.pdf.
class Requests : public testing::Test {
protected:
    Requests() {
        writeFile(in, user.pdf);
        user.stores.put("ROOT", TestPki::root());
    }

    std::string p12(const std::string& name, const TestIdentity& identity,
                    const std::vector<const TestIdentity*>& others) const {
        writeFile(user.file(name), makePkcs12(identity, "secret", others));
        return "secret " + user.file(name);
    }

    // Runs "WynCmd -sign" with these options. The input is in.pdf, unless `words` name another file. The
    // output is out.pdf.
    ToolResult sign(const Words& words) const {
        Words all = {"-sign"};
        all.insert(all.end(), words.begin(), words.end());
        // `words` may choose another -sign-type: when there are two, the tool takes the first one.
        all.insert(all.end(), {"-sign-type", "n256", "-out", out});
        if (std::ranges::find(words, "-in") == words.end()) {
            all.insert(all.end(), {"-in", in});
        }
        return user.run(all);
    }

    const Console user;
    const std::string in = user.file("in.pdf");
    const std::string out = user.file("out.pdf");
};

}  // namespace

// The libraries give their reasons in English. The console tool translates them.
TEST_F(Requests, HaveJapaneseAnswers) {
    const EnvironmentVariable japanese("LANG", "ja_JP.UTF-8");
    const std::string key = p12("signer.p12", TestPki::signer(), {&TestPki::intermediate()});
    const Words signer = {"-addnew",   "-sf",   "F1",        "-sign-flag", "trust",
                          "-add-flag", "chain", "-p12-file", key};
    ASSERT_EQ(sign(signer).errors, "");
    std::filesystem::rename(out, user.file("signed.pdf"));
    writeFile(user.file("closed.pdf"), protectPdf(user.pdf, "user", "owner"));
    writeFile(user.file("cut.pdf"), user.pdf.substr(0, user.pdf.size() - 20));
    writeFile(user.file("none.pdf"), "none");
    writeFile(user.file("reader.crt"), TestPki::secondSigner().certificatePem());
    ASSERT_EQ(sign({"-security", "-encrypt-type", "certs", "-cert-file", user.file("reader.crt")}).errors,
              "");
    std::filesystem::rename(out, user.file("sealed.pdf"));
    const struct {
        std::string file;
        Words words;
        std::string line;
    } cases[] = {
        {"cut.pdf", signer,
         "Warning : ファイルの末尾が欠けています。文書のページやその一部が失われている可能性"},
        {"none.pdf", signer, "Reason : ファイルが壊れているか、PDF文書ではありません。\n"},
        {"closed.pdf", signer, "Reason : 文書を開くにはパスワードが必要です。\n"},
        {"closed.pdf", {"-target", "-passwd", "x"}, "Reason : パスワードが違うため、文書を開けません。\n"},
        {"closed.pdf",
         {"-security", "-encrypt-type", "passwd", "-user-passwd", "user", "-owner-passwd", "new"},
         "Reason : 文書は既に保護されています。"},
        {"in.pdf",
         {"-addnew", "-sf", "F1", "-p12-file", "x" + key},
         "Reason : パスワードが違うか、ファイルに秘密鍵とその証明書がありません。\n"},
        {"in.pdf",
         {"-addnew", "-sf", "F1"},
         "Reason : PKCS#12 ファイルとパスワードか、拇印を指定してください。\n"},
        {"signed.pdf",
         {"-add-ts", "-ts-type", "amano"},
         "Reason : このサービスの専用ライブラリ libasdtst.so がインストールされていません。\n"},
        {"signed.pdf", {"-add-ts"}, "Reason : タイムスタンプの設定に、サーバのURLか認証情報がありません。\n"},
        {"in.pdf", {"-addnew", "-sf", "F 1"}, "Reason : -sf には空白のない名前を、"},
        // What this program adds to the module's sentences.
        {"sealed.pdf", signer, "指定されていません。-verify、-target、-embed、-add-ts では -mycert で、"},
        {"in.pdf",
         {"-addnew", "-sf", "F1", "-sign-flag", "trust", "-p12-file", key},
         "不明になることがあります。-add-flag chain で追加できます。\n"},
    };
    for (const auto& test : cases) {
        Words words = test.words;
        words.insert(words.end(), {"-in", user.file(test.file)});
        EXPECT_THAT(sign(words).errors, HasSubstr(test.line));
    }
}

TEST_F(Requests, TakeTheChainFromThePkcs12File) {
    const std::string whole = p12("whole.p12", TestPki::signer(), {&TestPki::intermediate()});
    const std::string alone = p12("alone.p12", TestPki::signer(), {});
    const ToolResult result =
        sign({"-addnew", "-sf", "F1", "-add-flag", "chain", "-sign-flag", "trust", "-p12-file", whole});
    ASSERT_EQ(result.exitCode, 0) << result.errors;
    EXPECT_EQ(user.run({"-verify", "-all", "-vrfy-flag", "trust", "-in", out}).output,
              "Verify [1] : Valid.\nCertificates [1] : Valid.\n");

    // Other programs can verify the signature with only the file and the root certificate.
    writeFile(user.file("root.pem"), TestPki::root().certificatePem());
    writeFile(user.file("signature"), user.run({"-verify", "-get-signdata", "-in", out}).output);
    const std::string file = readFile(out);
    std::istringstream numbers(file.substr(file.find('[', file.find("/ByteRange")) + 1));
    std::size_t start = 0, length = 0, secondStart = 0, secondLength = 0;
    numbers >> start >> length >> secondStart >> secondLength;
    writeFile(user.file("signed"), file.substr(start, length) + file.substr(secondStart, secondLength));
    const ToolResult openssl = runTool({"openssl", "cms", "-verify", "-binary", "-inform", "DER", "-in",
                                        user.file("signature"), "-content", user.file("signed"), "-CAfile",
                                        user.file("root.pem"), "-purpose", "any", "-out", "/dev/null"});
    EXPECT_EQ(openssl.exitCode, 0) << openssl.errors;
    const std::string database = user.file("nss");
    std::filesystem::create_directory(database);
    runTool({"certutil", "-N", "-d", database, "--empty-password"});
    runTool({"certutil", "-A", "-d", database, "-n", "root", "-t", "C,C,C", "-i", user.file("root.pem")});
    const std::string pdfsig = runTool({"pdfsig", "-nssdir", database, out}).output;
    EXPECT_THAT(pdfsig, HasSubstr("Signature is Valid."));
    EXPECT_THAT(pdfsig, HasSubstr("Certificate is Trusted."));

    // A root certificate that is only in the PKCS#12 file isn't trusted.
    const TestIdentity stranger = issueCertificate(
        {.subject = {{"CN", "Stranger"}}, .extensions = {{"basicConstraints", "critical,CA:TRUE"}}});
    const TestIdentity friendOfHis = issueCertificate({.subject = {{"CN", "Friend"}}, .issuer = &stranger});
    const std::string strange = p12("strange.p12", friendOfHis, {&stranger});
    const std::string server = p12("server.p12",
                                   issueCertificate({.subject = {{"CN", "www"}},
                                                     .issuer = &TestPki::intermediate(),
                                                     .extensions = {{"extendedKeyUsage", "serverAuth"}}}),
                                   {&TestPki::intermediate()});
    const struct {
        const char* what;
        Words words;
        std::string message;
    } cases[] = {
        {"a root that is only in the file", {"-sign-flag", "trust", "-p12-file", strange}, "Error(-161) : "},
        {"the issuer's certificate is missing",
         {"-sign-flag", "trust", "-p12-file", alone},
         "Reason : The certificate of an authority is "},
        {"the certificate of a web server",
         {"-sign-flag", "trust", "-p12-file", server},
         "Error(-162) : Invalid certificate chian.\n"
         "Reason : The signer's certificate was not given out for signing documents.\n"},
        {"the chain to embed is incomplete",
         {"-sign-flag", "-add-flag", "chain", "-p12-file", alone},
         "Error(-166) : "},
    };
    for (const auto& test : cases) {
        Words words = {"-addnew", "-sf", "F1"};
        words.insert(words.end(), test.words.begin(), test.words.end());
        const ToolResult refused = sign(words);
        EXPECT_EQ(refused.exitCode, 1) << test.what;
        EXPECT_THAT(refused.errors, HasSubstr(test.message)) << test.what;
        EXPECT_FALSE(std::filesystem::exists(out)) << test.what;
    }
}

TEST_F(Requests, AreNeverDroppedInSilence) {
    const Words signer = {"-sign-flag", "-p12-file",
                          p12("signer.p12", TestPki::signer(), {&TestPki::intermediate()})};
    const auto protect = [&](const std::string& name, const Words& qpdf) {
        Words command = {"qpdf", "--allow-weak-crypto", "--encrypt"};
        command.insert(command.end(), qpdf.begin(), qpdf.end());
        command.insert(command.end(), {"--", in, user.file(name)});
        EXPECT_EQ(runTool(command).exitCode, 0);
        return user.file(name);
    };
    const std::string closed = protect("closed.pdf", {"user", "owner", "128", "--use-aes=y"});
    const std::string fixed = protect("fixed.pdf", {"", "owner", "128", "--modify=none"});
    const std::string modern = protect("modern.pdf", {"", "owner", "256"});
    PdfBuilder forReaders = PdfBuilder::withPages(1);
    forReaders.trailer +=
        "/Encrypt<</Filter/Adobe.PubSec/SubFilter/adbe.pkcs7.s4/V 2/Length 128/Recipients[<30>]>>";
    const std::string old = user.file("old.pdf");
    writeFile(old, forReaders.build());
    writeFile(user.file("damaged.pdf"), "%PDF-1.7\nno objects");
    const std::string repaired = user.file("repaired.pdf");
    writeFile(repaired,
              readFile(closed).substr(0, readFile(closed).rfind("startxref")) + "startxref 9 %%EOF");
    const std::string reader = user.file("reader.crt");
    writeFile(reader, TestPki::intermediate().certificatePem());
    const std::string former = user.file("former.crt"), curve = user.file("curve.crt");
    writeFile(former, TestPki::expired().certificatePem());
    writeFile(curve, issueCertificate({.subject = {{"CN", "Curve"}}, .curve = "P-256"}).certificatePem());
    Words certify = {"-addnew", "-sf", "Author", "-sign-type", "m256"};
    certify.insert(certify.end(), signer.begin(), signer.end());
    ASSERT_EQ(sign(certify).exitCode, 0);
    const std::string certified = user.file("certified.pdf");
    std::filesystem::rename(out, certified);
    Words approve = {"-addnew", "-sf", "F1"};
    approve.insert(approve.end(), signer.begin(), signer.end());
    ASSERT_EQ(sign(approve).exitCode, 0);
    const std::string approved = user.file("approved.pdf");
    std::filesystem::rename(out, approved);
    ASSERT_EQ(sign({"-makenew", "7d", "F1"}).exitCode, 0);
    const std::string waiting = user.file("waiting.pdf");
    std::filesystem::rename(out, waiting);
    writeFile(user.file("random"), std::string(500, '\x30'));
    writeFile(user.file("long"), std::string(15000, '\x30'));
    writeFile(user.file("empty"), "");
    const std::string oddProtection = user.file("odd.xml");
    writeFile(oddProtection,
              "<wyn-config version='2'><output-settings selected='a'><output-setting name='a' "
              "encrypt-type='7'/></output-settings></wyn-config>");
    const std::string oddSignature = user.file("oddSignature.xml");
    writeFile(oddSignature,
              "<wyn-config version='2'><sign-settings selected='a'><sign-setting name='a' "
              "sign-type='7'/></sign-settings></wyn-config>");

    const std::string stored = user.file("stored.xml"), forWeb = user.file("forWeb.xml");
    writeFile(stored,
              "<wyn-config version='2'><output-settings selected='a'><output-setting name='a' "
              "output-flag='1' encrypt-type='2'><encrypt-cert cert-file='" +
                  reader + "'/></output-setting></output-settings></wyn-config>");
    writeFile(forWeb, replaced(readFile(stored), "encrypt-type='2'", "encrypt-type='0'"));
    const std::string leaveOut = " Leave out what a stored setting asks for:";

    PdfDigSigSub::WynModuleImpl settings;
    PdfDigSigSub::WynOutputInfo copiedPassword;
    copiedPassword.encryptionType = 1;
    copiedPassword.setUserPasswd(u"pw\n");
    settings.load();
    settings.setOutputInfo(u"default", copiedPassword);
    settings.save();
    const std::string copied = user.file("copied.xml");
    std::filesystem::rename(settings.getUsedFiles().front(), copied);

    const std::string people = user.file("people.p12");
    writeFile(people, withKey(makePkcs12(TestPki::signer(), "x", {&TestPki::secondSigner()}), "x",
                              TestPki::secondSigner().keyDer()));
    const std::string slow = user.file("slow.p12"), usualFile = makePkcs12(TestPki::signer(), "x");
    const auto* start = reinterpret_cast<const unsigned char*>(usualFile.data());
    const quillmark::Pkcs12Owner container(d2i_PKCS12(nullptr, &start, static_cast<long>(usualFile.size())));
    const ASN1_INTEGER* rounds = nullptr;
    PKCS12_get0_mac(nullptr, nullptr, nullptr, &rounds, container.get());
    ASN1_INTEGER_set(const_cast<ASN1_INTEGER*>(rounds), 2'000'000'000);
    i2d_PKCS12_bio(quillmark::BioOwner(BIO_new_file(slow.c_str(), "wb")).get(), container.get());

    LocalHttpServer failing([](const auto&) { return LocalHttpServer::Reply{.status = 503, .body = "x"}; });
    LocalHttpServer refusing([](const auto&) {
        return LocalHttpServer::Reply{.body = std::string("\x30\x05\x30\x03\x02\x01\x02", 7)};
    });
    LocalHttpServer silent([](const auto&) { return LocalHttpServer::Reply{.silent = true}; });
    const quillmark::HttpLimits usual = PDF_DigSign::serverLimits().query;
    PDF_DigSign::serverLimits().query.whole = std::chrono::milliseconds(300);
    const std::string nobody = "http://127.0.0.1:" + std::to_string(freePort()) + "/";
    const auto stampFrom = [](const std::string& address) {
        return Words{"-addnew", "-sf", "F1", "-ts-type", "sha2", "-ts-url", address};
    };
    const auto signedAt = [](const std::string& time) {
        return Words{"-makenew", "7d", "F1", "-sign-time", time};
    };
    const std::string noTime =
        "Reason : The signing time doesn't exist, or isn't written as YYYYMMDDHHMMSSZ: ";

    const std::string noPassword =
        "Reason : The password is missing. One that begins with \"-\" and a letter can't be given here, ";

    const struct {
        Words words;
        std::string message;
    } cases[] = {
        // Protection.
        {{"-security", "-owner-passwd", "pw"}, "Error(-883) : "},
        {{"-security", "-encrypt-type", "none", "-user-passwd", "pw"}, "Error(-883) : "},
        {{"-security", "-cert-file", "reader.crt"}, "Error(-880) : "},
        {{"-security", "-encrypt-type", "certs", "-cert-file", reader, "-cert-file", "missing.crt"},
         "Reason : The certificate of a recipient can't be found or read: missing.crt\n"},
        {{"-security", "-encrypt-type", "certs", "-cert-file", reader, "-finger-print", "AB01"},
         "can't be found or read: AB01\n"},
        {{"-security", "-encrypt-type", "certs", "-cert-file", former, "-cert-file", reader},
         "Reason : The certificate of a recipient is out of date: " + former},
        {{"-security", "-encrypt-type", "certs", "-cert-file", curve},
         "Reason : The key of a recipient isn't an RSA key"},
        {{"-security", "-encrypt-type", "passwd"}, "Error(-882) : "},
        {{"-security", "-encrypt-type", "passwd", "-user-passwd", "pw", "-owner-passwd", "pw"},
         "Reason : The user and the owner need different passwords.\n"},
        {{"-security", "-encrypt-type", "passwd", "-user-passwd", "pw", "-owner-passwd", ""},
         "Error(-885) : "},
        {{"-security", "-encrypt-type", "passwd", "-user-passwd", "", "-owner-passwd", "pw"},
         "Error(-885) : "},
        // A password that begins with a dash and a letter counts as an option.
        {{"-security", "-encrypt-type", "passwd", "-user-passwd", "-pw", "-owner-passwd", "pw"},
         "unknown = -user-passwd\n" + noPassword},
        {{"-security", "-encrypt-type", "passwd", "-owner-passwd", "0x3c", "-pw"},
         "unknown = -owner-passwd\n" + noPassword},
        {{"-security", "-encrypt-type", "password", "-user-passwd", "pw"},
         "Error(-885) : The value of an option is missing or unknown = -encrypt-type password\n"},
        {{"-security", "-encrypt-type"}, "Error(-885) : "},
        {{"-security", "-encrypt-type", "passwd", "-owner-passwd", "owner", "-in", closed},
         "Reason : The document has a password for opening and another one for its owner: give both. To "},
        {{"-security", "no-user-passwd", "-encrypt-type", "passwd", "-owner-passwd", "o", "-user-passwd",
          "u"},
         "Error(-884) : The operation does not take an option = -user-passwd\n"},
        // A password out of a list may still have its line end. Nobody could type it.
        {{"-security", "-encrypt-type", "passwd", "-user-passwd", "pw\r"}, "Error(-874) : "},
        {{"-security", "-encrypt-type", "passwd", "-owner-passwd", "0x3c pw\r"}, "Error(-874) : "},
        {{"-security", "-set", copied}, "Error(-874) : "},
        // Options as other programs spell them, or with the dashes of a text program.
        {{"-security", "-encrypt-type", "passwd", "-user-passwd", "reader", "--owner-password", "chef"},
         "in the settings = -owner-passwd\n"},
        {{"-target", "-password", "reader", "-in", closed}, "in the settings = -passwd\n"},
        {{"-addnew", "-sf", "F1", "-p12-file", "signer.p12", "-password", "secret"}, "Error(-879) : "},
        {{"-addnew", "-sf", "F1", "--encrypt-type", "passwd", "-user-passwd", "pw"},
         "in the settings = -encrypt-type\n"},
        {{"-addnew", "-sf", "F1", "-reason", "–50 %", "–encrypt-type", "passwd"}, "Error(-875) : "},
        {{"-security", "-encrypt-type", "passwd", "-user-passwd", "pw", "—Owner-Passwd=secret"},
         "in the settings = -owner-passwd\n"},
        {{"-add-ts", "-encrypt-type", "passwd", "-user-passwd", "pw"}, "Error(-884) : "},
        {{"-add-ts", "-encrypt-type", "none", "-user-passwd", "none"}, "not take an option = -user-passwd\n"},
        {{"-security", "-passwd", "pw"}, "Error(-884) : The operation does not take an option = -passwd\n"},
        {{"-addnew", "-sf", "F1", "-passwd", "pw"}, "Error(-884) : "},
        {{"-security", "-addnew", "F1", "-sf", "F1", "-encrypt-type", "passwd", "-user-passwd", "pw"},
         "Error(-884) : The operation does not take an option = -addnew\n"},
        {{"-field", "-sf", "F1", "-add", "F1"}, "not take an option = -add\n"},
        // What a signed document can't get any more.
        {{"-addnew", "-sf", "F2", "-in", approved, "-set", stored},
         "Reason : A signed document can't be protected or arranged for the web any more." + leaveOut +
             " -encrypt-type none -output-flag none\n"},
        {{"-field", "-sf", "F2", "-in", approved, "-set", stored, "-output-flag", "none"},
         "can't be protected any more." + leaveOut + " -encrypt-type none\n"},
        {{"-makenew", "7d", "F2", "-in", approved, "-set", forWeb},
         "can't be arranged for the web any more." + leaveOut + " -output-flag none\n"},
        {{"-addnew", "-sf", "F2", "-in", approved, "-set", forWeb, "-output-flag", "webopt"},
         "can't be arranged for the web any more.\n"},
        // Kind of signature, time stamps.
        {{"-addnew", "-sf", "F1", "-sign-type", "sha256"}, "Error(-885) : "},
        {{"-addnew", "-sf", "F1", "-ts-type", "sha-2", "-ts-url", nobody}, "Error(-885) : "},
        {{"-addnew", "-sf", "F1", "-ts-url", nobody}, "Error(-881) : "},
        {{"-add-ts", "-ts-url", nobody}, "Error(-881) : "},
        {{"-addnew", "-sf", "F1", "-add-ts"}, "Error(-881) : "},
        {{"-addnew", "-sf", "F1", "-ts-type", "sha2"}, "Reason : The address of the server is missing, "},
        {{"-makenew", "7d", "F1", "-ts-type", "sha2", "-ts-url", nobody}, "Error(-884) : "},
        {stampFrom(nobody), "Error(-180) : Cannot get the timestamp.\nReason : There is no connection"},
        {stampFrom(failing.address()), "Reason : The server answered with the HTTP status 503.\n"},
        {stampFrom(refusing.address()), "Reason : The server refused the time stamp (status 2).\n"},
        {stampFrom(silent.address()), "Reason : The server did not answer in time"},
        {{"-add-ts", "-in", approved}, "Error(-174) : Cannot add the timestamp.\nReason : The settings of "},
        {{"-add-ts", "-ts-type", "amano", "-ts-url", nobody, "-in", approved},
         "Reason : The service's own library, libasdtst.so, is not installed.\n"},
        {{"-add-ts", "-ts-type", "sha2", "-ts-url", nobody}, "Reason : The document has no signature that "},
        {{"-add-ts", "-ts-type", "sha2", "-ts-url", nobody, "-in", closed},
         "Error(-174) : Cannot add the timestamp.\nReason : The document needs a password.\n"},
        {{"-target", "-passwd", "x", "-in", closed}, "Reason : The password doesn't open the document.\n"},
        {{"-addnew", "-sf", "F1", "-set", oddProtection}, "Error(-885) : "},
        {{"-addnew", "-sf", "F1", "-sign-type", "m256", "-mdp-type", "cgh"}, "unknown = -mdp-type cgh\n"},
        // The signer.
        {{"-addnew", "-sf", "F1", "-sign-flag", "trsut"}, "unknown = -sign-flag trsut\n"},
        {{"-addnew", "-sf", "F1", "-p12-file", "x " + reader},
         "Reason : The password is wrong, or the file holds "},
        {{"-addnew", "-sf", "F1", "-p12-file", "x " + slow}, "Reason : The file asks for too many rounds "},
        {{"-addnew", "-sf", "F1", "-p12-file", "x " + people}, "Reason : The file holds keys for several "},
        {{"-addnew", "-sf", "F1", "-p12-file", "x none.p12"}, "Reason : The file cannot be opened.\n"},
        // Documents.
        {{"-addnew", "-sf", "F1", "-in", closed},
         "Error(-199) : Cannot open input PDF file.\n"
         "Reason : The document needs a password.\n"},
        {{"-addnew", "-sf", "F1", "-in", repaired}, "Reason : The document needs a password.\n"},
        {{"-addnew", "-sf", "F1", "-in", closed, "-encrypt-type", "passwd", "-user-passwd", "x"},
         "Reason : The password doesn't open the document.\n"},
        {{"-addnew", "-sf", "F1", "-in", fixed}, "Reason : The document's permissions forbid the change.\n"},
        {{"-addnew", "-sf", "F1", "-in", modern}, "Reason : The document is protected in a way that isn't"},
        {{"-addnew", "-sf", "F1", "-in", old},
         "Reason : The document is protected for owners of certificates in an"},
        {{"-addnew", "-sf", "F1", "-in", user.file("damaged.pdf")}, "Reason : The file is damaged, or "},
        {{"-addnew", "-sf", "F1", "-in", certified},
         "Error(-191) : Cannot create the signature field.\n"
         "Reason : The document is certified: "},
        {{"-addnew", "-sf", "F2", "-sign-type", "m256", "-in", approved},
         "Reason : Only the first signature can certify a document.\n"},
        {{"-addnew", "-sf", "F1 9 1 1 9 9"}, "Reason : The document has no page 9.\n"},
        // -sf takes numbers for the field's place. -owner-passwd and -cert-file can have a number for the
        // permissions in front of the password or the path. A mistyped number is refused, and so is a number
        // without a password.
        {{"-addnew", "-sf", "F1 one 10 10 90 90"}, "Error(-896) : "},
        {{"-addnew", "-sf", "F1 1 10,5 10 90 90"}, "Error(-896) : "},
        {{"-addnew", "-sf", "F1 1 10 10 90 90pt"}, "Error(-896) : "},
        {{"-security", "-encrypt-type", "passwd", "-owner-passwd", "my word"},
         "Error(-885) : The value of an option is missing or unknown = -owner-passwd\n"},
        {{"-security", "-encrypt-type", "passwd", "-owner-passwd", "0x3c"}, "unknown = -owner-passwd\n"},
        {{"-security", "-encrypt-type", "certs", "-cert-file", "print " + reader}, "Error(-885) : "},
        // Signatures that were made elsewhere.
        {{"-embed", user.file("random"), "-in", waiting}, "Reason : It is no signature of this document.\n"},
        {{"-embed", user.file("random")}, "Reason : The document has no signature that waits to be made "},
        {{"-target"}, "Reason : The document has no signature that waits to be made elsewhere.\n"},
        {{"-security", "-encrypt-type", "passwd", "-user-passwd", "pw", "-in", approved},
         "Reason : A signed document can't be protected "},
        {{"-embed", user.file("random"), "-in", approved},
         "Reason : The document has its signature already.\n"},
        {{"-embed", user.file("long"), "-in", waiting}, "Reason : The document has no room for it. "},
        {{"-makenew", "7d", "F1", "-sf", "F2"}, "Reason : -sf describes another field than the one to sign."},
        {{"-add", "F1"},
         "Error(-192) : Cannot find the target signature field name for the signature.\n"
         "Reason : The document has no such field. -verify -sigfldlist lists "},
        {{"-addnew", "F1", "-sf", "F2"}, "Reason : The document has no such field. "},
        {{"-make", "7d", "F1"}, "Reason : The document has no such field. "},
        // Files that can't be read. Without these errors, the signature would show the wrong person, nobody
        // or no picture.
        {{"-makenew", "7d", "F1", "-x509-file", "none.crt"},
         "Error(-890) : Cannot find the input file. = -x509-file none.crt\n"},
        {{"-makenew", "7d", "F1", "-x509-file", ""}, "unknown = -x509-file \n"},
        {{"-makenew", "7d", "F1", "-x509-file", user.file("empty")}, "unknown = -x509-file " + user.file("")},
        {{"-makenew", "7d", "F1", "-x509-file", user.file("random")}, "Error(-177) : "},
        {{"-embed", user.file("random"), "-in", waiting, "-x509-file", "none.crt"}, "-x509-file none.crt\n"},
        {{"-addnew", "-sf", "F1 1 10 10 90 90", "-graphic-type", "file", "-file-path", "none.png"},
         "Reason : The picture file cannot be opened.\n"},
        {{"-addnew", "-sf", "F1 1 10 10 90 90", "-graphic-type", "file", "-file-path", "none.pdf"},
         "Reason : The PDF file to show cannot be read.\n"},
        {{"-addnew", "-sf", "F1 1 10 10 90 90", "-ap-type", "img", "-graphic-type", "file", "-file-path",
          "none.png"},
         "Reason : The picture file cannot be opened.\n"},
        // A time that doesn't exist, or isn't written as YYYYMMDDHHMMSSZ, is refused. Otherwise the document
        // would be signed with another time.
        {signedAt("20260230120000Z"), noTime + "20260230120000Z\n"},
        {signedAt("20270229120000Z"), noTime},
        {signedAt("20261302120000Z"), noTime},
        {signedAt("20260227240000Z"), noTime},
        {signedAt("20260227126000Z"), noTime},
        {signedAt("202602271200005"), noTime},
        {signedAt("20260227120000+0900"), noTime},
        {signedAt("2026-02-27T12:00:00"), noTime},
        {signedAt("20260227"), noTime},
        {{"-addnew", "-sf", "F1", "-sign-time", "20260227120000Z"}, "not take an option = -sign-time\n"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::PrintToString(test.words));
        Words words = test.words;
        if (std::ranges::find(words, "-p12-file") == words.end()) {
            words.insert(words.end(), signer.begin(), signer.end());
        }
        writeFile(out, "old");
        const ToolResult result = sign(words);
        EXPECT_EQ(result.exitCode, 1);
        EXPECT_THAT(result.errors, HasSubstr(test.message));
        EXPECT_FALSE(std::filesystem::exists(out));
    }
    PDF_DigSign::serverLimits().query = usual;
    Words countersign = {"-addnew", "-sf",           "F2",   "-in",          approved, "-set",
                         stored,    "-encrypt-type", "none", "-output-flag", "none"};
    countersign.insert(countersign.end(), signer.begin(), signer.end());
    EXPECT_EQ(sign(countersign).errors, "");
    EXPECT_THAT(
        user.run({"-sign", "-addnew", "-sf", "F1", "-set", oddSignature, "-in", in, "-out", out}).errors,
        HasSubstr("unknown = -sign-type\n"));
    EXPECT_EQ(user.run({"-verify", "-certnames", "-passwd", "pw", "-in", in}).exitCode, 1);
    for (const char* option : {"-signature", "-getpdf", "-clear"}) {
        const ToolResult result = user.run({"-verify", option, "F1", "-in", approved});
        EXPECT_EQ(result.exitCode, 1);
        EXPECT_EQ(result.output, "");
        EXPECT_THAT(result.errors,
                    HasSubstr("Error(-885) : The value of an option is missing or unknown = "));
    }
}

TEST_F(Requests, RefuseKeysThatReadersDoNotKnow) {
    writeFile(user.file("key.pem"), runTool({"openssl", "genpkey", "-algorithm", "ed25519"}).output);
    ASSERT_EQ(runTool({"openssl", "req", "-x509", "-key", user.file("key.pem"), "-subj", "/CN=Ed", "-out",
                       user.file("ed.pem")})
                  .exitCode,
              0);
    ASSERT_EQ(runTool({"openssl", "pkcs12", "-export", "-inkey", user.file("key.pem"), "-in",
                       user.file("ed.pem"), "-passout", "pass:secret", "-out", user.file("ed.p12")})
                  .exitCode,
              0);
    const ToolResult result =
        sign({"-addnew", "-sf", "F1", "-sign-flag", "-p12-file", "secret " + user.file("ed.p12")});
    EXPECT_EQ(result.exitCode, 1);
    EXPECT_THAT(result.errors, HasSubstr("Reason : The signer's key is of the kind ED25519; "));
    EXPECT_FALSE(std::filesystem::exists(out));
}

TEST_F(Requests, TakeFingerprintsAsOthersWriteThem) {
    const TestIdentity& signer = TestPki::signer();
    const std::string digits = user.stores.put("MY", signer);
    const ToolResult key =
        runTool({"openssl", "pkcs8", "-topk8", "-nocrypt", "-outform", "DER"}, signer.keyPem());
    writeFile(user.stores.folder.file("MY/" + digits + ".key"), key.output);
    for (const std::string separator : {"", ":", " "}) {
        std::string text;
        for (std::size_t index = 0; index < digits.size(); index += 2) {
            text += (index > 0 ? separator : "") + digits.substr(index, 2);
        }
        EXPECT_EQ(sign({"-addnew", "-sf", "F1", "-sign-flag", "-finger-print", text}).errors, "") << text;
        EXPECT_EQ(sign({"-security", "-encrypt-type", "certs", "-finger-print", text}).errors, "") << text;
    }
}

TEST_F(Requests, MakeAVisibleFieldForASignatureFromElsewhere) {
    EXPECT_EQ(sign({"-makenew", "7d", "F1", "-finger-print", "AB01"}).errors,
              "Warning : The signer's certificate isn't in the store: the document doesn't show who is to "
              "sign.\n");
    ASSERT_EQ(
        sign({"-makenew", "7d", "F1", "-sf", "F1", "1", "10", "20", "110", "70", "-ap-type", "wgt"}).errors,
        "");
    EXPECT_NE(readFile(out).find("/Rect [ 10 20 110 70 ]"), std::string::npos);
}

// Each case ends with a signature by the person whom the user has named, or with an error.
TEST_F(Requests, AreSignedByTheNamedPersonOrNobody) {
    const auto keep = [&](const TestIdentity& identity) {
        const std::string fingerprint = user.stores.put("MY", identity);
        writeFile(
            user.stores.folder.file("MY/" + fingerprint + ".key"),
            runTool({"openssl", "pkcs8", "-topk8", "-nocrypt", "-outform", "DER"}, identity.keyPem()).output);
        return fingerprint;
    };
    const std::string office = keep(TestPki::signer()), customer = keep(TestPki::secondSigner());
    const std::string file = p12("customer.p12", TestPki::secondSigner(), {}).substr(7);
    const std::string certificate = user.file("customer.crt");
    writeFile(certificate, TestPki::secondSigner().certificateDer());
    const auto settings = [&](const std::string& name, const std::string& signer) {
        writeFile(user.file(name),
                  "<wyn-config version='2'><cert-settings selected='a'><cert-setting name='a' " + signer +
                      "/></cert-settings></wyn-config>");
        return user.file(name);
    };
    const std::string inStore = settings("store.xml", "finger-print='" + office + "'");
    const std::string inFile = settings("file.xml", "p12-file='" + file + "'");
    const std::string noPath = "-p12-file needs a password and the path of a file, since none is stored\n";

    std::string inLowerPairs;
    for (std::size_t index = 0; index < customer.size(); index += 2) {
        inLowerPairs += (index > 0 ? ":" : "") + quillmark::cmd::toLowerCase(customer.substr(index, 2));
    }

    const struct {
        std::string stored;
        Words words;
        std::string message;  // when it is empty, the customer signs
    } cases[] = {
        {inStore, {"-p12-file", "secret " + file}, ""},
        {inStore, {"-p12-file", file}, noPath},
        {inStore, {"-p12-file", " " + file}, noPath},
        {inStore, {"-p12-file", "secret "}, noPath},
        {inStore, {"-p12-file", ""}, "Error(-885) : "},
        {inStore, {"-finger-print", ""}, "Error(-885) : "},
        {inStore, {"-finger-print", customer}, ""},
        {inStore, {"-finger-print", "0x3c " + customer}, ""},
        {inStore, {"-x509-file", certificate}, "Error(-884) : "},
        {inStore, {"-ci", ""}, "Error(-885) : "},
        {inStore, {"-ci", "", "-finger-print", customer}, ""},
        {inStore, {"-si", ""}, "Error(-885) : "},
        {inStore, {"-oi", ""}, "Error(-885) : "},
        {inStore, {"-finger-print", office, "-p12-file", "secret " + file}, "Error(-878) : "},
        {inStore, {"-finger-print", office, "-finger-print", customer}, "Error(-878) : "},
        {inStore, {"-p12-file", "secret " + file, "-p12-file", file}, "Error(-878) : "},
        // One signer, named twice.
        {inStore, {"-p12-file", "secret " + file, "-p12-file", "secret " + file}, ""},
        {inStore, {"-finger-print", customer, "-finger-print", "0x3c " + inLowerPairs}, ""},
        {inFile, {"-p12-file", "secret"}, ""},
        {inFile, {"-p12-file", file}, "Error(-179) : "},
        {inFile, {"-finger-print", customer}, ""},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::PrintToString(test.words));
        Words words = {"-addnew", "-sf", "F1", "-sign-flag", "-set", test.stored};
        words.insert(words.end(), test.words.begin(), test.words.end());
        const ToolResult result = sign(words);
        EXPECT_THAT(result.errors, HasSubstr(test.message));
        EXPECT_EQ(result.exitCode, test.message.empty() ? 0 : 1) << result.errors;
        if (test.message.empty()) {
            EXPECT_EQ(user.run({"-verify", "-get-signcert", "1", "-in", out}).output,
                      TestPki::secondSigner().certificateDer());
        }
        std::filesystem::remove(out);
    }
}

TEST_F(Requests, NeverWriteOverWhatIsRead) {
    const std::string key =
        user.stores.folder.file("MY/" + user.stores.put("MY", TestPki::signer()) + ".crt");
    const std::string stick = user.file("stick.key"), roots = user.file("roots.pem");
    writeFile(stick, "key");
    writeFile(roots, TestPki::root().certificatePem());
    std::filesystem::create_symlink(stick, user.stores.folder.file("MY/linked.key"));
    std::filesystem::create_symlink(key, user.file("link"));
    const EnvironmentVariable trusted("SSL_CERT_FILE", roots);
    const std::string seal = user.file("seal.png"), reader = user.file("reader.crt");
    const std::string stored = p12("stored.p12", TestPki::signer(), {}).substr(7);
    // The settings name this file with a password in front of the path. Only the option -p12-file should have
    // a password there.
    const std::string mistaken = user.file("mistaken.p12");
    writeFile(mistaken, readFile(stored));
    writeFile(seal, "picture");
    writeFile(reader, TestPki::signer().certificateDer());
    const std::string set = user.file("set.xml");
    writeFile(set, "<wyn-config version='2'><cert-settings selected='a'><cert-setting name='a' p12-file='" +
                       stored + "' file-path='" + seal + "'/><cert-setting name='b' p12-file='secret " +
                       mistaken + "'/></cert-settings><output-settings selected='a'>" +
                       "<output-setting name='a'><encrypt-cert cert-file='" + reader +
                       "'/></output-setting></output-settings></wyn-config>");
    ASSERT_EQ(user.run({"-sinfo", "-select", "default"}).exitCode, 0);
    const std::string own = user.file("config/QuillMark/WynModule/1.0/WynSettings.xml");
    for (const std::string& path :
         {key, user.file("link"), stick, roots, seal, reader, stored, mistaken, set, own, in}) {
        const std::string before = readFile(path);
        for (const Words& words : {Words{"-sign", "-field", "-sf", "F1", "-out", path},
                                   {"-verify", "-all", "-out", path},
                                   {"-client", "-req-parse", path},
                                   {"-client", "-req-parse", user.file("id"), "-time-file", path}}) {
            Words all = words;
            all.insert(all.end(), {"-in", in, "-set", set});
            const ToolResult result = user.run(all);
            EXPECT_THAT(result.errors, HasSubstr("Error(-888) : ")) << path;
            EXPECT_NE(result.exitCode, 0);
            EXPECT_EQ(readFile(path), before) << path;
        }
    }
    std::filesystem::remove(own);
    std::filesystem::create_symlink(own, user.file("ownLink"));
    std::filesystem::create_symlink(user.stores.folder.file("ROOT/new.crt"), user.file("rootLink"));
    for (const std::string& added :
         {user.stores.folder.file("MY/new.pdf"), user.stores.folder.file("ADDRESSBOOK"), own,
          user.file("ownLink"), user.file("rootLink")}) {
        EXPECT_EQ(user.run({"-sign", "-field", "-sf", "F1", "-in", in, "-out", added}).exitCode, 1);
        EXPECT_FALSE(std::filesystem::exists(added));
    }
}

TEST_F(Requests, NeverWriteTwoResultsIntoOneFile) {
    const std::string both = user.file("both");
    EXPECT_THAT(user.run({"-client", "-req-parse", both, "-in", in, "-out", both}).errors,
                HasSubstr("Reason : Each result needs a file of its own.\n"));
    EXPECT_FALSE(std::filesystem::exists(both));
}

TEST_F(Requests, AreRefusedWhileTheirSettingsAreShutAway) {
    const std::string closed = user.file("closed");
    std::filesystem::create_directory(closed);
    chmod(closed.c_str(), 0);
    const EnvironmentVariable home("HOME", closed), config("XDG_CONFIG_HOME", std::nullopt);
    const ToolResult refused = sign({"-field", "-sf", "F1"});
    EXPECT_EQ(refused.exitCode, 1);
    EXPECT_THAT(refused.errors,
                HasSubstr("Error(-99) : Cannot open setting file.\nReason : The settings may "));
    EXPECT_THAT(refused.errors,
                HasSubstr(" The variable XDG_CONFIG_HOME can name another folder. The option "
                          "-set can name another file. With -encrypt-type, no settings are needed.\n"));
    EXPECT_EQ(sign({"-field", "-sf", "F1", "-encrypt-type", "none"}).exitCode, 0);
    EXPECT_EQ(user.run({"-verify", "-all", "-in", in}).output, "Verify [1] : Not signed \n");
}

// Services run without a home folder.
TEST_F(Requests, TrustTheSystemWithoutAHome) {
    ASSERT_EQ(sign({"-addnew", "-sf", "F1", "-add-flag", "chain", "-sign-flag", "-p12-file",
                    p12("signer.p12", TestPki::signer(), {&TestPki::intermediate()})})
                  .exitCode,
              0);
    const std::string roots = user.file("roots.pem");
    writeFile(roots, TestPki::root().certificatePem());
    const EnvironmentVariable trusted("SSL_CERT_FILE", roots), store("QUILLMARK_STORE", std::nullopt),
        home("HOME", std::nullopt), data("XDG_DATA_HOME", std::nullopt),
        config("XDG_CONFIG_HOME", std::nullopt);
    EXPECT_EQ(user.run({"-verify", "-all", "-vrfy-flag", "trust", "-in", out}).output,
              "Verify [1] : Valid.\nCertificates [1] : Valid.\n");

    // Somebody who can write into the program's working folder must not be able to turn off its checks.
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(user.file(""));
    const std::string usual = user.run({"-vinfo", "-show"}).output;
    writeFile("WynSettings.xml", "<wyn-config version='2'><vrfy-setting vrfy-flag='0'/></wyn-config>");
    EXPECT_EQ(user.run({"-vinfo", "-show"}).output, usual);
    EXPECT_EQ(user.run({"-sinfo", "-select", "default"}).exitCode, 1);
    std::filesystem::current_path(before);
}

TEST_F(Requests, TellWhatTheirReadersWillNotSee) {
    const std::string signer = p12("signer.p12", TestPki::signer(), {&TestPki::intermediate()});
    const std::string seal = user.file("seal.gif");
    writeFile(seal, std::string("GIF89a\1\0\1\0\x80\0\0\0\0\0\xFF\xFF\xFF,\0\0\0\0\1\0\1\0\0\2\2D\1\0;", 35));
    const std::string cut = "The text doesn't fit into the signature's field.";
    const auto lacks = [](const std::string& characters) {
        return "No installed font has all characters of the signature's text. Missing: " + characters +
               ". Installing a font that has them helps.";
    };
    const std::string strange = lacks("U+10FFFD");
    writeFile(user.file("noThai.conf"),
              "<fontconfig><selectfont><rejectfont><pattern><patelt name='charset'><charset>"
              "<int>0xE01</int></charset></patelt></pattern></rejectfont></selectfont></fontconfig>");
    const EnvironmentVariable withoutThai("KRF41_FONT_CONFIGFILE", user.file("noThai.conf"));
    const std::string outside = "The signature's field reaches beyond the page.";
    const std::string noFile = "The file of -file-path isn't shown: that needs -graphic-type file.";
    const std::string noPlace = "The picture isn't shown: the new field has no place. ";
    const std::string noTexts = "The texts of -text-flag aren't shown: -ap-type img puts the picture alone ";
    const struct {
        Words words;
        std::string warning;
    } cases[] = {
        {{"-sf", "F1 1 10 10 190 90", "-reason", "I agree"}, ""},
        {{"-sf", "F1"}, ""},
        {{"-sf", "F1 1 10 10 60 20", "-reason", std::string(300, 'x')}, cut},
        {{"-sf", "F1 1 10 10 190 90", "-reason", "\xF4\x8F\xBF\xBD"}, strange},
        {{"-sf", "F1 1 10 10 190 90", "-reason", "ไทยไม่"}, lacks("ไ ท ย ม U+0E48")},
        {{"-sf", "F1 1 5000 10 5190 90"}, outside},
        {{"-sf", "F1 1 -20 10 190 90"}, outside},
        {{"-sf", "F1 1 -20 10 190 90", "-ap-type", "img", "-graphic-type", "file", "-file-path", seal},
         noTexts + "onto the page.\nWarning : " + outside},
        {{"-sf", "F1 1 10 10 190 90", "-graphic-type", "file", "-file-path", seal}, ""},
        {{"-sf", "F1 1 10 10 190 90", "-graphic-type", "name", "-file-path", seal}, noFile},
        {{"-sf", "F1 1 10 10 190 90", "-file-path", seal}, noFile},
        {{"-sf", "F1", "-graphic-type", "file", "-file-path", seal},
         noPlace + "Give -sf a page and two corners."},
        {{"-sf", "F1 1 -9 10 50 20", "-reason", std::string(300, 'x') + "\xF4\x8F\xBF\xBD"},
         cut + " " + strange + " " + outside},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::PrintToString(test.words));
        Words words = {"-addnew", "-sign-flag", "-p12-file", signer, "-text-flag", "name", "reason"};
        words.insert(words.end(), test.words.begin(), test.words.end());
        const ToolResult result = sign(words);
        EXPECT_EQ(result.exitCode, 0);
        EXPECT_EQ(result.errors, test.warning.empty() ? "" : "Warning : " + test.warning + "\n");
        EXPECT_EQ(user.run({"-verify", "-signature", "1", "-in", out}).output, "Verify [1] : Valid.\n");
    }
    EXPECT_EQ(user.run({"-sign", "-addnew", "-sf", "F1", "-sign-flag", "-sign-type", "fld", "-p12-file",
                        signer, "-in", in, "-out", out})
                  .errors,
              "Warning : Nothing is signed: the kind of signature is fld, an empty field.\n");
    EXPECT_THAT(sign({"-security"}).errors, HasSubstr("Warning : No protection is added: "));
    const std::string unused = "Warning : The operation does not take an option = -";
    EXPECT_EQ(
        sign({"-field", "-sf", "F1", "-ap-type", "wgt", "-p12-file", signer, "-reason", "I agree"}).errors,
        unused + "reason\n" + unused + "p12-file\n");
    EXPECT_THAT(sign({"-addnew", "-sf", "F1", "-sign-flag", "-mdp-type", "chg", "-p12-file", signer}).errors,
                HasSubstr("Warning : Nothing is certified: "));
}

// SHA-1 is for those who ask for it, by the option or by the settings.
TEST_F(Requests, AreSignedWithSha256) {
    const std::string signer = p12("signer.p12", TestPki::signer(), {&TestPki::intermediate()});
    const std::string set = user.file("set.xml");
    const struct {
        std::string stored;
        Words words;
        std::string digest, warning;
    } cases[] = {
        {"", {}, "SHA-256", ""},
        {"", {"-sing-type", "n512"}, "SHA-256", "Warning : Unknown argument = -sing-type\n"},
        {"", {"-sign-type", "nml"}, "SHA1", "Warning : The signature uses SHA-1, "},
        {"sign-type='1'", {}, "SHA1", "Warning : The signature uses SHA-1, "},
        {"sign-type='1'", {"-sign-type", "n512"}, "SHA-512", ""},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.stored + testing::PrintToString(test.words));
        writeFile(set, "<wyn-config version='2'><sign-settings selected='a'><sign-setting name='a' " +
                           test.stored + "/></sign-settings></wyn-config>");
        Words words = {"-sign", "-addnew", "-sf", "F1", "-sign-flag", "-p12-file", signer,
                       "-set",  set,       "-in", in,   "-out",       out};
        words.insert(words.end(), test.words.begin(), test.words.end());
        const std::string errors = user.run(words).errors;
        EXPECT_TRUE(test.warning.empty() ? errors.empty() : errors.starts_with(test.warning)) << errors;
        EXPECT_THAT(runTool({"pdfsig", "-nocert", out}).output, HasSubstr("Hash Algorithm: " + test.digest));
    }
}

// Firefox takes only the lower byte of each UTF-16 unit of a password that somebody types.
TEST_F(Requests, TellWhenReadersTakeAPasswordForAnother) {
    const struct {
        std::string user, owner;
        bool isReadAlike;
    } cases[] = {
        {"secret", "other", true},
        {"Käse £1", "café", true},
        {"€1", "", false},
        {"Łukasz", "", false},
        {"東京タワー", "", false},
        {"secret", "東京タワー", false},
        {"", "東京タワー", true},  // the document opens without a password
        {"12345678901234567890123456789012東", "", true},
    };
    for (const auto& [reader, owner, isReadAlike] : cases) {
        Words words = {"-security", "-encrypt-type", "passwd"};
        for (const auto& [option, password] : {std::pair("-user-passwd", reader), {"-owner-passwd", owner}}) {
            if (!password.empty()) {
                words.insert(words.end(), {option, password});
            }
        }
        EXPECT_EQ(sign(words).errors, isReadAlike ? ""
                                                  : "Warning : Firefox and other readers can't open the "
                                                    "document: a password has letters beyond Latin-1.\n")
            << reader << " " << owner;
    }
}

TEST_F(Requests, TellWhenNobodyTrustsTheirTimeStamp) {
    const TestIdentity stranger = issueCertificate(
        {.subject = {{"CN", "Stranger"}}, .extensions = {{"extendedKeyUsage", "critical,timeStamping"}}});
    const TestIdentity known =
        issueCertificate({.subject = {{"CN", "Known"}},
                          .issuer = &TestPki::root(),
                          .extensions = {{"extendedKeyUsage", "critical,timeStamping"}}});
    const std::string signer = p12("signer.p12", TestPki::signer(), {});
    const std::string unstamped = user.file("unstamped.pdf");
    const Words plain = {"-addnew", "-sf", "F1", "-sign-flag", "-p12-file", signer};
    ASSERT_EQ(sign(plain).errors, "");
    std::filesystem::rename(out, unstamped);
    const std::string warning = "The authority that made the time stamp isn't trusted here.\n";
    for (const auto& [authority, expected] :
         {std::pair(&stranger, "Warning : " + warning), {&known, std::string()}}) {
        const TimeStampServer server(*authority);
        Words signing = plain;
        const Words stamping = {"-ts-type", "sha2", "-ts-url", server.address()};
        signing.insert(signing.end(), stamping.begin(), stamping.end());
        Words adding = {"-add-ts", "-in", unstamped};
        adding.insert(adding.end(), stamping.begin(), stamping.end());
        for (const Words& words : {signing, adding}) {
            const ToolResult result = sign(words);
            EXPECT_EQ(result.exitCode, 0);
            EXPECT_EQ(result.errors, expected) << words[0];
            EXPECT_THAT(user.run({"-verify", "-all", "-vrfy-flag", "trust", "-in", out}).output,
                        HasSubstr(expected.empty() ? "Timestamp Certificates [1] : Valid.\n"
                                                   : "Timestamp Certificates [1] : Untrusted root "));
        }
        signing[2] = "F1 1 -20 10 190 90";
        EXPECT_EQ(sign(signing).errors, "Warning : The signature's field reaches beyond the page." +
                                            (expected.empty() ? "\n" : " " + warning));
    }
}

// Some libraries are loaded only when they are needed. When such a library is missing, the message names it.
TEST_F(Requests, NameTheLibraryThatTheyLack) {
    const TestIdentity asked =
        issueCertificate({.subject = {{"CN", "Asked"}},
                          .issuer = &TestPki::intermediate(),
                          .extensions = {{"crlDistributionPoints",
                                          "URI:http://127.0.0.1:" + std::to_string(freePort()) + "/"}}});
    const std::string signer = p12("asked.p12", asked, {&TestPki::intermediate()});
    const std::string libraries = user.file("libraries");
    std::filesystem::create_directory(libraries);
    const struct {
        const char* library;
        Words words;
        const char* code;
    } cases[] = {
        {"libcurl.so.4", {"-sf", "F1", "-sign-flag", "trust", "crl"}, "Error(-160) : "},
        {"libcurl.so.4",
         {"-sf", "F1", "-sign-flag", "-ts-type", "sha2", "-ts-url", "https://127.0.0.1/"},
         "Error(-180) : "},
        {"libfontconfig.so.1", {"-sf", "F1 1 10 10 190 90", "-sign-flag"}, "Error(-190) : "},
    };
    for (const auto& [library, words, code] : cases) {
        SCOPED_TRACE(testing::PrintToString(words));
        writeFile(libraries + "/" + library, "no library");
        const EnvironmentVariable path("LD_LIBRARY_PATH", libraries);
        Words all = {"-sign", "-addnew", "-p12-file", signer, "-in", in, "-out", out};
        all.insert(all.end(), words.begin(), words.end());
        const ToolResult result = user.runProgram(all);
        EXPECT_EQ(result.exitCode, 1);
        EXPECT_THAT(result.errors, testing::StartsWith(code));
        EXPECT_THAT(result.errors,
                    testing::ContainsRegex("\nReason : .*" + std::string(library) + ".* is not installed"));
        std::filesystem::remove(libraries + "/" + library);
    }
}
