/*
 * Signs generated documents with web optimisation switched on and lets other programs judge the
 * outputs. Each test builds its source with PdfBuilder, sends it through sign() and expects an
 * empty list of complaints. The sources vary what can disturb the layout of an optimised file: the
 * kind of cross-reference, the number of pages, bytes before the header, encryption, and the
 * lengths of objects. Where a second signature is added, the first output must remain as the
 * untouched beginning of the new file.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "operations/certificates/certLists.h"
#include "operations/signing/digsignInfo.h"
#include "operations/signing/signedFile.h"
#include "support/pdfBox.h"
#include "support/pdfBuilder.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;
using testing::HasSubstr;

namespace {

// Starts from plain(), which switches encryption off, and switches it on again as soon as one
// password isn't empty. So optimized() asks for an unprotected file, and optimized("", "owner")
// for a protected one that opens without a password.
QmFileInfo optimized(const char* user = "", const char* owner = "") {
    QmFileInfo settings = plain();
    settings.setWebOptimize(true);
    if (*user || *owner) {
        settings.setEncryption(true);
        settings.setHaveUserPassword(*user != '\0');
        settings.setUserPassword(user);
        settings.setHaveOwnerPassword(*owner != '\0');
        settings.setOwnerPassword(owner);
    }
    return settings;
}

}  // namespace

TEST(OptimizedSigning, IsAcceptedByOtherReaders) {
    const PdfBuilder small = PdfBuilder::withPages(3);
    const std::string table = small.build();
    PdfBuilder newer = small;
    // Only the header differs from `small`. The cases expect RC4 with the one and AES with the
    // other, so the version of the source decides the cipher.
    newer.header = "%PDF-1.7";
    PdfBuilder preamble = small;
    // These 60 bytes are known to the builder. The case with "In front" instead puts nine bytes
    // before a finished file, whose offsets can't take them into account.
    preamble.preamble = std::string(59, '-') + "\n";
    // `how.password` opens the source, while `opensWith` opens the output for the checks. They
    // differ for the protected source, which is signed with the owner password and then read with
    // the user password.
    const struct {
        const char* what;
        std::string file;
        Signing how = {};
        const char* opensWith = "";
    } cases[] = {
        {"cross-reference table", table},
        {"object streams", small.build(PdfBuilder::OBJECT_STREAMS)},
        {"cross-reference table and object stream", small.build(PdfBuilder::HYBRID)},
        {"many pages", PdfBuilder::withPages(400).build()},
        {"optimised already", throughQpdf(table, {"--linearize"})},
        {"bytes in front of the header", preamble.build()},
        {"certified", table, {.certify = 0}},
        {"RC4", table, {.settings = optimized("user", "owner")}, "user"},
        {"AES", newer.build(), {.settings = optimized("user")}, "user"},
        {"AES, bytes in front of the header, only an owner password",
         "In front\n" + newer.build(),
         {.settings = optimized("", "owner")}},
        {"protected source",
         throughQpdf(table, {"--encrypt", "user", "owner", "128", "--use-aes=y", "--"}),
         {.password = "owner"},
         "user"},
    };
    for (const auto& [what, file, given, password] : cases) {
        SCOPED_TRACE(what);
        Signing how = given;
        // Set on the copy after the case is taken over, so cases without settings of their own are
        // optimised too.
        how.settings.setWebOptimize(true);
        const std::string once = sign(file, how);
        EXPECT_EQ(complaintsAbout(once, 1, password), "");
        EXPECT_THAT(checkedByQpdf(once, password).output, HasSubstr("File is linearized"));
        if (how.certify < 0) {  // the certified file can't be signed again, the others can
            const std::string twice = sign(once, {.field = "Second", .password = password});
            // The second signature has to be appended. A single changed byte in the earlier part
            // would break the first signature.
            EXPECT_TRUE(twice.starts_with(once));
            EXPECT_EQ(complaintsAbout(twice, 2, password), "");
        }
    }
}

// With two of these lengths, the number 99 stands by chance as far behind object 99 as the room for the
// signature is long. The signature would then count as that of another file.
TEST(OptimizedSigning, IsntRefusedByChance) {
    // Each element is `length` + 20 bytes long, so 172 in the first round. There are 294 of them,
    // the objects 6 to 299, and a round makes each one byte longer than the round before, which
    // shifts everything that follows them.
    for (std::size_t length = 152; length < 164; ++length) {
        SCOPED_TRACE(length);
        PdfBuilder tagged = PdfBuilder::withPages(1);
        tagged.header = "%PDF-1.4";
        tagged.objects[1] = "<</Type/Catalog/Pages 2 0 R/StructTreeRoot 5 0 R>>";
        std::string elements;
        for (int number = 6; number < 300; ++number) {
            elements += std::to_string(number) + " 0 R ";
            tagged.objects[number] = "<</S/P/P 5 0 R/T(" + std::string(length, 'x') + ")>>";
        }
        // Comes after the loop because the root refers to all elements, and their references are
        // collected there.
        tagged.objects[5] = "<</Type/StructTreeRoot/K[" + elements + "]>>";
        EXPECT_EQ(complaintsAboutBytes(sign(tagged.build(), {.settings = optimized()}), 1), "");
    }
}

TEST(OptimizedSigning, NeedsNoKeyOfThoseWhoMayRead) {
    QmCertInfos recipients;
    QmCertInfo reader;
    std::istringstream der(TestPki::secondSigner().certificateDer());
    // The recipient is read from a bare certificate without a private key. The key that signs
    // belongs to another identity, the default signer of sign().
    ASSERT_TRUE(reader.inputCertFile(der, true));
    recipients.add(reader);
    QmFileInfo settings;
    settings.setWebOptimize(true);
    const std::string file =
        sign(PdfBuilder::withPages(2).build(), {.settings = settings, .recipients = &recipients});
    // complaintsAbout() would open the file with a password, but this one opens with a
    // certificate. So only the byte range and the signature are checked here.
    EXPECT_EQ(complaintsAboutBytes(file, 1), "");
    const TemporaryFolder folder;
    writeFile(folder.file("file.pdf"), file);
    writeFile(folder.file("keys.p12"), makePkcs12(TestPki::secondSigner(), "secret"));
    // PDFBox gets the private key that the toolkit never had. Its report on the print right shows
    // that the recipient can decrypt the file.
    EXPECT_THAT(runPdfBox({"decrypt", folder.file("file.pdf"), folder.file("plain.pdf"),
                           folder.file("keys.p12"), "secret"}),
                HasSubstr("print true"));
}
