#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>

#include "console.h"
#include "digsign/verification/signedFile.h"
#include "support/faults.h"
#include "support/protectedPdf.h"

using testing::HasSubstr;

namespace {

// The number of control characters that a terminal would get with the text.
int controlCharactersIn(const std::string& text) {
    return static_cast<int>(std::ranges::count_if(text, [](char c) { return c != '\n' && (c & 0xE0) == 0; }));
}

}  // namespace

// Text from a file must not look like another line of the report, and must not control the terminal.
TEST(VerifyCommand, PrintsNothingButTextOfAFile) {
    const Console user;
    const TestIdentity forger = issueCertificate({.subject = {{"O", "Honest\x1B[2J"},
                                                              {"OU", std::string("A\0B", 3)},
                                                              {"CN",
                                                               "A\nSerial Number = \"00\"\r\xC2\x9B"
                                                               "1m\xE2\x80\xAE"}}});
    SignedFile file;
    file.sign({}, forger);
    const std::string names = Console::run({"-verify", "-signcertnames", "1"}, file.bytes).output;
    EXPECT_THAT(names, HasSubstr("Subject CN = \"A Serial Number = \\\"00\\\"  1m \"\n"));
    EXPECT_THAT(names, HasSubstr("Subject OU = \"A B\"\n"));
    EXPECT_THAT(names, HasSubstr("Subject O  = \"Honest [2J\"\n"));
    EXPECT_EQ(controlCharactersIn(names), 0);
    EXPECT_EQ(names.find("\xC2\x9B"), std::string::npos);

    PdfBuilder form = PdfBuilder::withPages(1);
    form.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[20 0 R]>>>>";
    form.objects[20] = "<</FT/Sig/T<FEFF004F006E0065000A00200032001B0063005C0022>/P 3 0 R>>";
    for (const auto& [list, name] :
         {std::pair("-sigfldlist", R"("One  2 c\\\"")"), std::pair("-profile", "Name = One  2 c\\\"\n")}) {
        const std::string fields = Console::run({"-verify", list, "1"}, form.build()).output;
        EXPECT_THAT(fields, HasSubstr(name));
        EXPECT_EQ(controlCharactersIn(fields), 0);
    }
}

TEST(VerifyCommand, TellsWhyKeysAreMissing) {
    const Console user;
    const std::string file = PdfBuilder::withPages(1).build();
    EXPECT_EQ(Console::run({"-verify", "-all", "-mycert", "mien"}, file).errors,
              "Warning : -mycert names a setting for certificates, and none is called \"mien\".\n");
    EXPECT_EQ(Console::run({"-verify", "-all", "-mycert", "default"}, file).errors, "");
    const std::string store = user.stores.folder.file("ROOT");
    std::filesystem::remove_all(store);
    writeFile(store, "no folder");
    EXPECT_EQ(Console::run({"-verify", "-all"}, file).errors,
              "Warning : Certificates don't count, since this can't be read: " + store + "\n");
    const EnvironmentVariable misspelt("QUILLMARK_STORE", user.file("sotre"));
    EXPECT_EQ(Console::run({"-verify", "-all"}, file).errors,
              "Warning : Certificates don't count, since this can't be read: " + user.file("sotre") + "\n");
}

TEST(VerifyCommand, TellsWhyADocumentDoesNotOpen) {
    const Console user;
    const std::string closed = protectPdf(PdfBuilder::withPages(1).build(), "user", "owner");
    for (const std::string command :
         {"-sigfldlist", "-profile", "-verlist", "-getpdf", "-get-signdata", "-get-signcert", "-get-tstoken",
          "-get-timecert", "-signature", "-signcert", "-signcertnames", "-timestamp", "-timecert",
          "-timecertnames", "-all", "-clear"}) {
        const auto errorsOf = [&](const std::string& file, const std::string& password) {
            return Console::run({"-verify", command, "-passwd", password}, file).errors;
        };
        EXPECT_THAT(errorsOf(closed, ""), HasSubstr("Reason : The document needs a password.\n")) << command;
        EXPECT_THAT(errorsOf(closed, "x"), HasSubstr("Reason : The password doesn't open the document.\n"))
            << command;
        EXPECT_THAT(errorsOf("no PDF", ""), HasSubstr("Reason : The file is damaged, or it is no PDF"))
            << command;
    }
}

// A negative number stands for the first signature.
TEST(VerifyCommand, CountsFromTheFirstSignature) {
    const Console user;
    SignedFile file;
    file.sign();
    file.sign({}, TestPki::secondSigner());
    for (const std::string command : {"-signature", "-signcert", "-signcertnames", "-timestamp", "-timecert",
                                      "-profile", "-getpdf", "-get-signdata", "-get-signcert"}) {
        const auto run = [&](const std::string& number) {
            const ToolResult result = Console::run({"-verify", command, number, "-vrfy-flag"}, file.bytes);
            EXPECT_EQ(result.exitCode, 0) << command;
            EXPECT_EQ(result.errors, "") << command;
            return result.output;
        };
        EXPECT_NE(run("1"), "") << command;
        EXPECT_EQ(run("-1"), run("1")) << command;
        EXPECT_NE(run("-1"), run("2")) << command;
    }
}

TEST(VerifyCommand, BlamesNoDocumentForABrokenDisk) {
    const Console user;
    SignedFile file;
    file.sign();
    writeFile(user.file("signed.pdf"), file.bytes);
    failAtEveryPoint("verify", [&](Faults& faults) {
        const FaultyDisk disk(faults);
        const ToolResult result = user.run({"-verify", "-all", "-vrfy-flag", "-in", user.file("signed.pdf")});
        if (result.exitCode != 0) {
            EXPECT_EQ(result.output, "");
            throw std::runtime_error(result.errors);
        }
        return result.output;
    });
}

TEST(VerifyCommand, TellsWhatIsNoSignature) {
    const Console user;
    user.stores.put("ROOT", TestPki::root());
    user.stores.put("ADDRESSBOOK", TestPki::intermediate());
    const auto verify = [](const std::string& file) {
        return Console::run({"-verify", "-all", "-vrfy-flag", "trust"}, file).output;
    };
    SignedFile stamped;
    stamped.sign([](const std::string& content) { return makeTimeStampToken(sha256(content)); },
                 "/Type/DocTimeStamp/Filter/Adobe.PPKLite/SubFilter/ETSI.RFC3161");
    EXPECT_EQ(verify(stamped.bytes),
              "Verify [1] : Not signed \n"
              "Certificates [1] : Not signed (Cannot find signature sertificates.)\n"
              "Timestamp Verify [1] : Valid.\n"
              "Timestamp Certificates [1] : Valid.\n");

    SignedFile broken;
    broken.sign();
    broken.bytes.replace(broken.hole - 10, 9, "/Contenta");
    const std::string error = "Verify [1] : Verify error. Cannnot be verified.\n";
    EXPECT_EQ(verify(broken.bytes), error);
    EXPECT_EQ(Console::run({"-verify", "-signature", "1"}, broken.bytes).output, error);
    EXPECT_EQ(verify(user.pdf), "Verify [1] : Not signed \n");
    // A good signature in the same document doesn't hide the broken one.
    const std::string both = user.file("both.pdf"), key = user.file("me.p12");
    writeFile(both, broken.bytes);
    writeFile(key, makePkcs12(TestPki::signer(), "secret", {}));
    EXPECT_EQ(user.run({"-sign", "-addnew", "-sf", "Good", "-sign-flag", "-p12-file", "secret " + key, "-in",
                        both, "-out", user.file("signed.pdf")})
                  .errors,
              "");
    EXPECT_EQ(
        verify(readFile(user.file("signed.pdf"))),
        "Verify [1] : Valid.\nCertificates [1] : Valid.\nVerify [2] : Verify error. Cannnot be verified.\n");

    // The error is printed also when -out names a file for the report.
    const std::string report = user.file("report.txt");
    EXPECT_EQ(Console::run({"-verify", "-all", "-out", report}, broken.bytes).output, error);
    EXPECT_EQ(readFile(report), error);
}
