#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "console.h"
#include "platform/textEncoding.h"
#include "support/directoryServer.h"
#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"
#include "support/testPki.h"
#include "support/timeStampServer.h"

using testing::HasSubstr;
using Words = std::vector<std::string>;

namespace {

Words operator+(Words words, const Words& more) {
    words.insert(words.end(), more.begin(), more.end());
    return words;
}

// A user who trusts TestPki::root(). Most commands read the document in.pdf and write out.pdf.
class Documents : public testing::Test {
protected:
    Documents() {
        writeFile(in, user.pdf);
        user.stores.put("ROOT", TestPki::root());
        user.stores.put("ADDRESSBOOK", TestPki::intermediate());
    }

    // The options for a new visible signature. The signer's certificate isn't checked.
    Words signWith(const TestIdentity& signer) const {
        const std::string path = user.file("my  key.p12");
        writeFile(path, makePkcs12(signer, "secret"));
        return {"-sign", "-addnew",    "-sf",       "F1 1 10 10 190 90", "-sign-type",
                "n256",  "-sign-flag", "-p12-file", "secret " + path};
    }

    void expectSuccess(const Words& words) const {
        const ToolResult result = user.run(words);
        EXPECT_EQ(result.exitCode, 0);
        EXPECT_EQ(result.errors, "");
    }
    std::string verify(const Words& words) const {
        return user.run(Words{"-verify", "-in", out} + words).output;
    }

    // Checks with other programs that the signature is valid and covers the whole file.
    static void expectValid(const std::string& file) {
        const std::string report = runTool({"pdfsig", "-nocert", file}).output;
        EXPECT_THAT(report, HasSubstr("Signature is Valid."));
        EXPECT_THAT(report, HasSubstr("Total document signed"));
        EXPECT_EQ(runTool({"qpdf", "--check", file}).exitCode, 0);
    }

    const Console user;
    const std::string in = user.file("in.pdf");
    const std::string out = user.file("out.pdf");
};

// The signed bytes of the file: everything but the signature itself.
std::string signedBytes(const std::string& file) {
    const std::size_t range = file.find("/ByteRange");
    std::istringstream numbers(file.substr(file.find('[', range) + 1));
    std::size_t start = 0, length = 0, secondStart = 0, secondLength = 0;
    numbers >> start >> length >> secondStart >> secondLength;
    return file.substr(start, length) + file.substr(secondStart, secondLength);
}

}  // namespace

TEST_F(Documents, AreSignedAsFilesAndInPipes) {
    const Words sign = signWith(TestPki::signer());
    expectSuccess(sign + Words{"-in", in, "-out", out});
    expectValid(out);
    const ToolResult piped = user.runProgram(sign, user.pdf);
    EXPECT_EQ(piped.exitCode, 0) << piped.errors;
    writeFile(user.file("piped.pdf"), piped.output);
    expectValid(user.file("piped.pdf"));

    const ToolResult failed = user.runProgram(sign + Words{"-add", "None"}, user.pdf);
    EXPECT_EQ(failed.exitCode, 1);
    EXPECT_EQ(failed.output, "");
    EXPECT_THAT(failed.errors, HasSubstr("Error(-192)"));

    // openssl accepts the signature when it gets the signed bytes and the signature as two files.
    writeFile(user.file("signed"), signedBytes(readFile(out)));
    writeFile(user.file("signature"), verify({"-get-signdata"}));
    EXPECT_EQ(
        runTool({"openssl", "cms", "-verify", "-binary", "-inform", "DER", "-in", user.file("signature"),
                 "-content", user.file("signed"), "-noverify", "-out", "/dev/null"})
            .exitCode,
        0);
    EXPECT_EQ(verify({"-get-signcert", "1"}), TestPki::signer().certificateDer());
}

TEST_F(Documents, TellAboutTheirSignatures) {
    const Words sign = signWith(TestPki::signer());
    expectSuccess({"-sign", "-field", "-sf", "Later", "-in", in, "-out", user.file("fields.pdf")});
    expectSuccess(sign + Words{"-in", user.file("fields.pdf"), "-out", user.file("once.pdf")});
    expectSuccess(sign + Words{"-add", "Later", "-in", user.file("once.pdf"), "-out", out});
    EXPECT_EQ(verify({"-sigfldlist"}),
              "  1  \"Later\"  Signed  No modifications after signing\n"
              "  2  \"F1\"  Signed  Modifications after signing\n");
    EXPECT_EQ(verify({"-verlist"}),
              "  1  (2)  \"F1\"  Modifications after signing\n"
              "  2  (1)  \"Later\"  No modifications after signing\n");
    EXPECT_EQ(verify({"-all", "-vrfy-flag", "trust"}),
              "Verify [1] : Valid. But modified after sign.\nCertificates [1] : Valid.\n"
              "Verify [2] : Valid.\nCertificates [2] : Valid.\n");
    EXPECT_EQ(verify({"-signature"}), "Verify [1] : Valid. But modified after sign.\n");
    EXPECT_EQ(verify({"-signature", "2"}), "Verify [2] : Valid.\n");
    EXPECT_EQ(verify({"-signcert", "2", "-vrfy-flag"}), "Certificates [2] : Valid.\n");
    EXPECT_EQ(verify({"-timestamp", "2"}), "Timestamp Verify [2] : Not signed or there are no timestamps.\n");
    EXPECT_EQ(verify({"-getpdf", "1"}), readFile(user.file("once.pdf")));
    EXPECT_THAT(verify({"-signcertnames", "2"}),
                testing::StartsWith("Signature Certificate [2] : \nFinger Print = \""));
    writeFile(user.file("signer.crt"), TestPki::signer().certificateDer());
    EXPECT_THAT(user.run({"-verify", "-certnames", "-in", user.file("signer.crt")}).output,
                testing::StartsWith("Specific Certificate : \nFinger Print = \""));
    // When a document can't be read, nobody may take the older report for one on it. Other texts stay.
    const std::string old = user.file("report");
    const auto isLeft = [&] {
        EXPECT_EQ(user.run({"-verify", "-all", "-in", user.file("none"), "-out", old}).exitCode, 1);
        return std::filesystem::exists(old);
    };
    for (const char* const report : {"-sigfldlist", "-verlist", "-profile", "-signcertnames"}) {
        expectSuccess({"-verify", report, "-in", out, "-out", old});
        EXPECT_FALSE(isLeft()) << report;
    }
    for (const char* const text : {"Signature page", "  1  (a) milk"}) {
        writeFile(old, text);
        EXPECT_TRUE(isLeft()) << text;
    }
    expectSuccess({"-verify", "-clear", "2", "-in", out, "-out", user.file("cleared.pdf")});
    EXPECT_THAT(user.run({"-verify", "-sigfldlist", "-in", user.file("cleared.pdf")}).output,
                testing::Not(HasSubstr("\"Later\"  Signed")));

    // Somebody has changed what was signed.
    std::string changed = readFile(out);
    changed[changed.find("%PDF-") + 9] = ' ';
    writeFile(user.file("changed.pdf"), changed);
    for (const char* const list : {"-sigfldlist", "-verlist"}) {
        const std::string report = user.run({"-verify", list, "-in", user.file("changed.pdf")}).output;
        EXPECT_THAT(report, HasSubstr("\"Later\"  "));
        EXPECT_THAT(report, testing::EndsWith("  Invalid signature.\n"));
        EXPECT_THAT(report, testing::Not(HasSubstr("odifications")));
    }

    // The document in.pdf has no signature fields, and so no signatures.
    const ToolResult none = user.run({"-verify", "-sigfldlist", "-in", in});
    EXPECT_EQ(none.exitCode, 0);
    EXPECT_EQ(none.errors, "WynCmd Error(-894) : It is a non-signed PDF file.\n");
    EXPECT_EQ(user.run({"-verify", "-all", "-in", in}).output, "Verify [1] : Not signed \n");
    const ToolResult damaged = user.run({"-verify", "-all"}, "no PDF");
    EXPECT_EQ(damaged.exitCode, 1);
    EXPECT_THAT(damaged.errors, HasSubstr("Error(-499)"));
    EXPECT_THAT(damaged.errors, HasSubstr("Reason : The file is damaged, or it is no PDF document.\n"));
    // A mistyped check is an error. If it were ignored, every certificate would be valid.
    const ToolResult mistyped = user.run({"-verify", "-all", "-vrfy-flag", "trsut", "-in", out});
    EXPECT_EQ(mistyped.exitCode, 1);
    EXPECT_EQ(mistyped.output, "");
}

// A good signature must not hide a forged one, because other viewers show both.
TEST_F(Documents, CannotHideASignature) {
    const std::string widget = "/Type/Annot/Subtype/Widget/Rect[0 0 0 0]/P 3 0 R";
    const struct {
        const char* what;
        std::string field, kid;
    } cases[] = {
        {"field that is also its widget", "/FT/Sig/V 22 0 R" + widget, ""},
        {"field without a widget", "/FT/Sig/V 22 0 R", ""},
        {"field with an empty list of kids", "/FT/Sig/V 22 0 R/Kids[]" + widget, ""},
        {"signature in a kid of an empty field", "/FT/Sig/V null/Kids[21 0 R]", "/V 22 0 R" + widget},
        {"signature two levels above the widget", "/FT/Sig/V 22 0 R/Kids[21 0 R]", "/Kids[23 0 R]"},
    };
    for (const auto& [what, field, kid] : cases) {
        SCOPED_TRACE(what);
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[20 0 R]>>>>";
        builder.objects[20] = "<</T(Forged)" + field + ">>";
        builder.objects[21] = "<<" + kid + ">>";
        builder.objects[23] = "<<" + widget + ">>";
        std::string end = "00000";
        for (int round = 0; round < 2; ++round) {  // the first round only tells how long the file gets
            builder.objects[22] =
                "<</Type/Sig/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.detached"
                "/ByteRange[0 9 0 " +
                end + "]/Contents<00>>>";
            writeFile(in, builder.build());
            const ToolResult result = user.run(signWith(TestPki::signer()) + Words{"-in", in, "-out", out});
            EXPECT_EQ(result.exitCode, 0);
            EXPECT_THAT(result.errors, HasSubstr("An earlier signature is invalid"));
            end = std::to_string(std::filesystem::file_size(out));
            ASSERT_EQ(end.size(), 5u);
        }
        const std::string report = verify({"-all", "-vrfy-flag", "trust"});
        EXPECT_THAT(report, HasSubstr("] : Valid.\nCertificates"));
        EXPECT_THAT(report, testing::ContainsRegex("Verify .[12]. : (Invalid|Verify error)"));
    }
}

TEST_F(Documents, AreSignedElsewhere) {
    const TestIdentity signer = issueCertificate({.subject = {{"emailAddress", "signer@example.com"}},
                                                  .issuer = &TestPki::intermediate(),
                                                  .storedKey = "signer"});
    writeFile(user.file("key.pem"), signer.keyPem());
    writeFile(user.file("signer.pem"), signer.certificatePem());
    const std::string fields = user.file("fields.pdf");
    const std::string dummy = user.file("dummy.pdf");
    expectSuccess({"-sign", "-field", "-sf", "F1 1 10 10 190 90", "-in", in, "-out", fields});
    const std::string other = user.file("other.pem");
    writeFile(other, TestPki::secondSigner().certificatePem());
    const std::string changed = "Warning : The document names another signer than the one who signed.\n";
    for (const auto& [make, warning] :
         {std::pair(Words{"-makenew", "7d", "F1", "-in", in}, ""),
          {{"-make", "7d", "F1", "-in", fields}, ""},
          {{"-makenew", "7d", "F1", "-in", in, "-x509-file", user.file("signer.pem")}, ""},
          {{"-makenew", "7d", "F1", "-in", in, "-x509-file", other}, changed.c_str()}}) {
        expectSuccess(Words{"-sign", "-out", dummy} + make);
        expectSuccess({"-sign", "-target", "-in", dummy, "-out", user.file("target")});
        const ToolResult signature =
            runTool({"openssl", "cms", "-sign", "-binary", "-in", user.file("target"), "-signer",
                     user.file("signer.pem"), "-inkey", user.file("key.pem"), "-outform", "DER", "-out",
                     user.file("signature.der")});
        ASSERT_EQ(signature.exitCode, 0) << signature.errors;
        const Words embed = {"-sign", "-embed", user.file("signature.der"), "-in", dummy, "-out", out};
        const ToolResult refused = user.run(embed + Words{"-x509-file", other});
        EXPECT_EQ(refused.exitCode, 1);
        EXPECT_THAT(refused.errors,
                    HasSubstr("Reason : It is by another signer than the one who was named."));
        for (const Words& named : {Words{}, {"-x509-file", user.file("signer.pem")}}) {
            const ToolResult embedded = user.run(embed + named);
            EXPECT_EQ(embedded.exitCode, 0);
            EXPECT_EQ(embedded.errors, warning);
            expectValid(out);
        }
    }
    Words another = signWith(TestPki::signer()) + Words{"-in", dummy, "-out", out};
    std::ranges::replace(another, "F1 1 10 10 190 90", "F2");
    EXPECT_THAT(user.run(another).errors, HasSubstr("Warning : The document was waiting for a signature"));

    expectSuccess({"-sign", "-makenew", "7d", "F1", "-sign-time", "20240229030405Z", "-in", in, "-out", out});
    EXPECT_THAT(readFile(out), HasSubstr("D:20240229030405Z"));
    // "ts F1" prepares the field F1 for a time stamp. But "ts" alone is the name of a field.
    expectSuccess({"-sign", "-makenew", "ts", "F1", "-in", in, "-out", out});
    EXPECT_THAT(readFile(out), HasSubstr("ETSI.RFC3161"));
    expectSuccess({"-sign", "-makenew", "ts", "-in", in, "-out", out});
    EXPECT_THAT(verify({"-sigfldlist"}), HasSubstr("\"ts\""));
}

// The encoding has one substitute for both names.
TEST_F(Documents, SignedElsewhereTellTheirSignersApart) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    const TestIdentity signer = issueCertificate({.subject = {{"CN", "𠮷田 é"}}});
    const TestIdentity other = issueCertificate({.subject = {{"CN", "𠮟田 é"}}});
    writeFile(user.file("key.pem"), signer.keyPem());
    writeFile(user.file("signer.pem"), signer.certificatePem());
    writeFile(user.file("other.pem"), other.certificatePem());
    for (const std::string named : {"signer.pem", "other.pem"}) {
        const std::string dummy = user.file("dummy.pdf");
        expectSuccess(
            {"-sign", "-makenew", "7d", "F1", "-x509-file", user.file(named), "-in", in, "-out", dummy});
        expectSuccess({"-sign", "-target", "-in", dummy, "-out", user.file("target")});
        ASSERT_EQ(runTool({"openssl", "cms", "-sign", "-binary", "-in", user.file("target"), "-signer",
                           user.file("signer.pem"), "-inkey", user.file("key.pem"), "-outform", "DER", "-out",
                           user.file("signature.der")})
                      .exitCode,
                  0);
        const ToolResult result =
            user.run({"-sign", "-embed", user.file("signature.der"), "-in", dummy, "-out", out});
        EXPECT_EQ(result.exitCode, 0);
        EXPECT_EQ(result.errors.find("names another signer") != std::string::npos, named == "other.pem")
            << result.errors;
    }
}

TEST_F(Documents, AreTimeStamped) {
    const TimeStampServer server;
    const std::string once = user.file("once.pdf");
    expectSuccess(signWith(TestPki::signer()) + Words{"-in", in, "-out", once});
    expectSuccess(
        {"-sign", "-add-ts", "-ts-type", "sha2", "-ts-url", server.address(), "-in", once, "-out", out});
    EXPECT_EQ(verify({"-all", "-vrfy-flag", "trust"}),
              "Verify [1] : Valid.\nCertificates [1] : Valid.\n"
              "Timestamp Verify [1] : Valid.\nTimestamp Certificates [1] : Valid.\n");
    EXPECT_EQ(runTool({"openssl", "ts", "-reply", "-token_in", "-in", "/dev/stdin", "-token_out", "-out",
                       "/dev/null"},
                      verify({"-get-tstoken"}))
                  .exitCode,
              0);
    EXPECT_THAT(verify({"-timecertnames"}), testing::StartsWith("Timestamp Certificate [0] : \n"));
}

TEST_F(Documents, AreProtected) {
    const std::string longest = "12345678901234567890123456789012";
    const struct {
        Words words;
        std::string password, protection;
        Words allowed;  // what qpdf lists as allowed
    } cases[] = {
        {{"none"}, "", "plain", {}},
        {{"passwd", "-owner-passwd", "0x3c", "pw"},
         "pw",
         "R4 P-3588 owner",
         {"extract for any purpose", "print low resolution", "modify forms", "modify annotations",
          "modify other"}},
        {{"passwd", "-owner-passwd", "3", "pw"}, "pw", "R4 P-3904 owner", {}},
        {{"passwd", "-owner-passwd", "pw"}, "pw", "R4 P-3904 owner", {}},
        {{"passwd", "-user-passwd", "pw"},
         "pw",
         "R4 P-4 owner user",
         {"extract for accessibility", "extract for any purpose", "print low resolution",
          "print high resolution", "modify document assembly", "modify forms", "modify annotations",
          "modify other", "modify anything"}},
        {{"passwd", "-owner-passwd", "pw", "-user-passwd", longest}, longest, "R4 P-3904 user", {}},
    };
    for (const auto& test : cases) {
        expectSuccess(Words{"-sign", "-security", "-in", in, "-out", out, "-encrypt-type"} + test.words);
        EXPECT_EQ(protectionOf(readFile(out), test.password), test.protection);
        std::string expected;
        std::istringstream lines(
            runTool({"qpdf", "--show-encryption", "--password=" + test.password, out}).output);
        Words allowed;
        for (std::string line; std::getline(lines, line);) {
            if (const std::size_t end = line.find(": allowed"); end != std::string::npos) {
                allowed.push_back(line.substr(0, end));
            }
        }
        EXPECT_EQ(allowed, test.allowed) << testing::PrintToString(test.words);
    }

    // The last document opens with its user's password, but not with a wrong one.
    EXPECT_EQ(verify({"-all", "-passwd", longest}), "Verify [1] : Not signed \n");
    const ToolResult closed = user.run({"-verify", "-all", "-passwd", "wrong", "-in", out});
    EXPECT_EQ(closed.exitCode, 1);
    EXPECT_THAT(closed.errors, HasSubstr("Error(-499)"));
    EXPECT_THAT(closed.errors, HasSubstr("Reason : The password doesn't open the document.\n"));

    const std::string recipient = user.file("a  b.crt");
    writeFile(recipient, TestPki::signer().certificateDer());
    expectSuccess({"-sign", "-security", "-encrypt-type", "certs", "-cert-file", "4 " + recipient, "-in", in,
                   "-out", out});
    EXPECT_THAT(readFile(out), HasSubstr("/Adobe.PubSec"));

    const auto protectWith = [&](const std::string& password) {
        EXPECT_EQ(user.run({"-sign", "-security", "-encrypt-type", "passwd", "-user-passwd", password, "-in",
                            in, "-out", out})
                      .exitCode,
                  0);
    };
    // The password is given in UTF-8. In the encoding WINDOWS31J, its bytes are no text.
    for (const char* const name : {"UTF-8", "WINDOWS31J"}) {
        const EnvironmentVariable encoding("PLX_MBCS_ENCODING", name);
        protectWith("秘密");
        EXPECT_THAT(protectionOf(readFile(out), "秘密"), testing::EndsWith("user"));
        EXPECT_EQ(protectionOf(readFile(out), "秘"), "closed");
    }

    // Only the first 32 bytes of a password count. Here they end in the middle of a character. The owner has
    // the same password, and qpdf reports only the owner for a password that is too long.
    const std::string lengthy = "秘密秘密秘密秘密秘密秘密";
    protectWith(lengthy);
    EXPECT_THAT(protectionOf(readFile(out), lengthy), testing::EndsWith("owner"));
}

TEST_F(Documents, AreNotLeftHalfWritten) {
    const Words sign = signWith(TestPki::signer()) + Words{"-in", in};
    const auto documents = [&] {
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(user.folder.path())) {
            names.insert(entry.path().filename());
        }
        return names;
    };
    writeFile(out, "old");
    const ToolResult full =
        runTool(Words{"sh", "-c", "ulimit -f 8; exec \"$@\"", "sh", WYNCMD} + sign + Words{"-out", out});
    EXPECT_EQ(full.exitCode, 1);
    EXPECT_EQ(full.errors, "Error(-190) : Cannot apply/output the signature.\nReason : File too large\n");
    EXPECT_THAT(documents(), testing::ElementsAre("config", "in.pdf", "my  key.p12"));

    // A large result for a pipe waits in the temporary folder, or in memory when there is no such folder.
    PdfBuilder large = PdfBuilder::withPages(1);
    large.objects[10] = streamObject("", std::string(6'000'000, '\n'));
    writeFile(in, large.build());
    for (const auto& [folder, limit, isDone] :
         {std::tuple("/nowhere", "unlimited", true), std::tuple("/tmp", "unlimited", true),
          std::tuple("/tmp", "8", false)}) {
        const EnvironmentVariable place("TMPDIR", folder);
        for (const char* from : {"<", "-in"}) {
            SCOPED_TRACE(std::string(folder) + " " + limit + " " + from);
            const Words words = {"sh", "-c",  R"(ulimit -f "$1"; from=$2; in=$3; shift 3
                                 [ "$from" = "<" ] && exec "$@" <"$in" || exec "$@" -in "$in")", "sh", limit, from,
                                 in,   WYNCMD};
            const ToolResult piped = runTool(words + signWith(TestPki::signer()));
            EXPECT_EQ(piped.exitCode, isDone ? 0 : 1) << piped.errors;
            EXPECT_EQ(piped.output.empty(), !isDone);
            if (isDone) {
                writeFile(out, piped.output);
                expectValid(out);
            } else {
                EXPECT_THAT(piped.errors, HasSubstr("Reason : Temporary files in /tmp/ can't be written: "));
            }
        }
    }

    for (const std::string target : {">/dev/full", ">&-"}) {
        const ToolResult lost =
            runTool(Words{"sh", "-c", "in=$1; shift; exec \"$@\" <\"$in\" " + target, "sh", in, WYNCMD} +
                    signWith(TestPki::signer()));
        EXPECT_EQ(lost.exitCode, 1);
        EXPECT_EQ(lost.errors,
                  "WynCmd Error(-887) : Cannot open output file.\n"
                  "Reason : Not everything could be written to standard output. Is the disk full?\n");
    }
}

TEST_F(Documents, KeepEveryCharacter) {
    const TestIdentity signer =
        issueCertificate({.subject = {{"CN", "𠮷田 太郎"}}, .issuer = &TestPki::intermediate()});
    const Words sign = signWith(signer) + Words{"-reason", "𠮷報を承認", "-in", in, "-out", out};
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", std::nullopt);
    using Language = std::optional<std::string>;
    for (const Language& name : {Language(), Language("C"), Language("C.UTF-8"), Language("ja_JP.UTF-8")}) {
        const EnvironmentVariable language("LANG", name);
        const ToolResult result = user.runProgram(sign);
        EXPECT_EQ(result.exitCode, 0) << result.errors;
        EXPECT_THAT(runTool({"qpdf", "--json=2", "--json-key=qpdf", out}).output,
                    HasSubstr("\"/Reason\": \"u:𠮷報を承認\""));
        const std::string profile = user.runProgram({"-verify", "-profile", "-in", out}).output;
        EXPECT_THAT(profile, HasSubstr("𠮷報を承認\n"));
        EXPECT_THAT(profile, HasSubstr("𠮷田 太郎\n"));
    }
}

// Scripts of older systems have texts and names of files in the encoding that LANG names.
TEST_F(Documents, AreSignedInTheEncodingOfTheScript) {
    const TestIdentity signer = issueCertificate({.subject = {{"CN", "𠮷田〜商事"}}});
    const std::u16string reason = u"承認します", file = u"印鑑";
    const struct {
        const char *language, *encoding, *signerName;  // no name: the text isn't valid
    } cases[] = {{"ja_JP.UTF-8", "UTF-8", "𠮷田〜商事"},     {"ja_JP.eucJP", "EUC-JP", "〓田～商事"},
                 {"ja_JP.sjis", "WINDOWS31J", "〓田～商事"}, {"ja_JP.UTF-8", "EUC-JP", nullptr},
                 {"ja_JP.ujis", "WINDOWS31J", nullptr},      {"ja_JP.eucJP", "UTF-8", nullptr}};
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", std::nullopt);
    for (const auto& test : cases) {
        SCOPED_TRACE(std::string(test.language) + " " + test.encoding);
        const EnvironmentVariable language("LANG", test.language);
        const std::string name = user.file(*quillmark::encodeText(file, test.encoding));
        writeFile(name + ".p12", makePkcs12(signer, "secret"));
        writeFile(name + ".pdf", user.pdf);
        writeFile(out, "");
        const ToolResult result = user.runProgram(
            {"-sign", "-addnew", "-sf", "F1 1 10 10 190 90", "-sign-flag", "-p12-file",
             "secret " + name + ".p12", "-graphic-type", "file", "-file-path", name + ".pdf", "-reason",
             *quillmark::encodeText(reason, test.encoding), "-in", in, "-out", out});
        if (!test.signerName) {
            EXPECT_EQ(result.exitCode, 1);
            EXPECT_THAT(result.errors, HasSubstr("-reason\nReason : "));
            EXPECT_FALSE(std::filesystem::exists(out));
            continue;
        }
        EXPECT_EQ(result.exitCode, 0) << result.errors;
        EXPECT_THAT(runTool({"qpdf", "--json=2", "--json-key=qpdf", out}).output,
                    HasSubstr("\"/Reason\": \"u:承認します\""));
        writeFile(user.file("signer.crt"), signer.certificateDer());
        const ToolResult names = user.runProgram({"-verify", "-certnames", "-in", user.file("signer.crt")});
        const auto text = quillmark::decodeText(names.output, test.encoding, quillmark::Unmappable::refuse);
        ASSERT_TRUE(text);
        EXPECT_THAT(*quillmark::encodeText(*text, "UTF-8"),
                    HasSubstr("Subject CN = \"" + std::string(test.signerName) + "\""));
    }
}

TEST_F(Documents, OfARevokedSignerAreNotValid) {
    std::string list;
    const LocalHttpServer server([&](const auto& request) {
        return LocalHttpServer::Reply{.status = request.target == "/list" ? 200 : 404, .body = list};
    });
    const auto listed = [&](const std::string& target) {
        return issueCertificate({.subject = {{"CN", "Signer"}},
                                 .issuer = &TestPki::intermediate(),
                                 .extensions = {{"crlDistributionPoints", "URI:" + server.address(target)}}});
    };
    const TestIdentity revoked = listed("/list");
    const TestIdentity unknown = listed("/gone");
    list = makeCrl(TestPki::intermediate(), {&revoked});
    const struct {
        const TestIdentity& signer;
        std::string verdict;
    } cases[] = {{revoked, "Certificate or chain is revoked by CRL."},
                 {unknown, "Cannot perform certificate revocation check."}};
    for (const auto& test : cases) {
        expectSuccess(signWith(test.signer) + Words{"-in", in, "-out", out});
        EXPECT_EQ(verify({"-all", "-vrfy-flag", "trust|crl"}),
                  "Verify [1] : Valid.\nCertificates [1] : " + test.verdict + "\n");
    }

    // By default, a verification uses the stored revocation list. With -vrfy-flag, but without its word
    // "cache", it fetches the list anew and replaces the stored one.
    const TestIdentity later = listed("/list");
    expectSuccess(signWith(later) + Words{"-in", in, "-out", out});
    list = makeCrl(TestPki::intermediate(), {});
    EXPECT_THAT(verify({"-all"}), HasSubstr("Certificates [1] : Valid."));
    list = makeCrl(TestPki::intermediate(), {&later});
    EXPECT_THAT(verify({"-all"}), HasSubstr("Certificates [1] : Valid."));
    EXPECT_THAT(verify({"-all", "-vrfy-flag", "trust|crl"}), HasSubstr("revoked by CRL."));
    EXPECT_THAT(verify({"-all"}), HasSubstr("revoked by CRL."));

    // The certificate says where in a directory the list is, and the settings name the directory's server.
    const TestIdentity inDirectory = issueCertificate(
        {.subject = {{"CN", "Signer"}},
         .issuer = &TestPki::intermediate(),
         .extensions = {{"crlDistributionPoints",
                         "URI:ldap:///CN=Directory%2CO=Test%20Org?certificateRevocationList"}}});
    const DirectoryServer directory(makeCrl(TestPki::intermediate(), {&inDirectory}), "Directory");
    const std::string settings = user.file("settings.xml");
    writeFile(settings, "<wyn-config version='2'><vrfy-setting><dir-server srv-name='" + directory.address() +
                            "'/></vrfy-setting></wyn-config>");
    expectSuccess(signWith(inDirectory) + Words{"-in", in, "-out", out});
    EXPECT_THAT(verify({"-all"}), HasSubstr("Cannot perform certificate revocation check."));
    EXPECT_THAT(verify({"-all", "-set", settings}), HasSubstr("revoked by CRL."));
}
