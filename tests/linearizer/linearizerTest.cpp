/*
 * Runs the linearizer over small built PDFs and judges the result by return codes, by searching
 * the raw output bytes, and by asking qpdf, pdfinfo and pdftotext. Most tests wrap the source in
 * OpenSource, apply settings, take the written text from write() and often open that text again to
 * see what a later reader finds. The expected positions and new object numbers come from the
 * linearizer itself, so they are read after a write. Protection is tested with passwords, with
 * certificates and with requests that must be refused.
 */
#include "linearizer/linearizer.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "editing/guard/encryptFile.h"
#include "linearizer/linearScreenShow.h"
#include "linearizer/optimized.h"
#include "pdfbase/signature/placeholder.h"
#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"
#include "support/testPki.h"

using namespace PDF_Linearizer;
using testing::HasSubstr;

namespace {

// Keeps the source stream, the open state and the linearizer together for one test. The
// constructor opens the file at once, so state can be checked before anything is written.
struct OpenSource {
    explicit OpenSource(const std::string& file, const std::string& password = "")
        : source(file),
          linearizer(source, state, reinterpret_cast<const unsigned char*>(password.c_str()),
                     static_cast<unsigned>(password.size())) {}

    // Expects success without stopping the test, so a failed write still returns whatever reached
    // the stream. It may be called again on the same object: settings made earlier stay in force
    // for the next write.
    std::string write() {
        std::ostringstream out;
        EXPECT_EQ(linearizer.DoLinearizePDF(&out), LINEARIZE_DONE);
        return out.str();
    }

    // The order of these members matters. The linearizer is constructed from source and state, and
    // C++ initialises members in declaration order, so both have to stand above it.
    std::istringstream source;
    PDFSTATE state{};
    CPDFLinearizer linearizer;
};

// Stores the text as a real file because the tools take a path, which goes last on the command
// line. Errors are joined to the output, so a tool's complaint also shows up in comparisons. The
// folder must live until the tool has finished.
std::string toolOutput(const std::string& file, std::vector<std::string> command) {
    const TemporaryFolder folder;
    writeFile(folder.file("file.pdf"), file);
    command.push_back(folder.file("file.pdf"));
    const ToolResult result = runTool(command);
    return result.output + result.errors;
}

// A request that the linearizer accepts when the two passwords differ or are both empty.
// Permissions of -4 set every bit except the lowest two, which denies nothing; tests change single
// fields of the returned copy to get other cases.
PdfCommon::EncryptOptionTD passwords(const char* user, const char* owner) {
    PdfCommon::EncryptOptionTD option;
    option.userPassword.assign(user);
    option.ownerPassword.assign(owner);
    option.keyLength = 128;
    option.revision = 3;
    option.permissions = -4;
    return option;
}

}  // namespace

TEST(Linearizer, TellsHowASourceOpened) {
    const std::string plain = PdfBuilder::withPages(2).build();
    const std::string locked = protectPdf(plain, "u", "o");
    PdfBuilder unknown = PdfBuilder::withPages(2);
    unknown.header = "%PDF-x";
    PdfBuilder later = PdfBuilder::withPages(2);
    later.header = "%PDF-2.0";
    // The states are written as plain numbers, so renumbering them breaks this table. The same
    // locked file appears twice and differs only by password: "x" gives 104, "u" gives 100.
    const struct {
        const char* what;
        std::string file;
        const char* password;
        int state;
    } cases[] = {{"plain", plain, "", 100},
                 {"optimised", optimized(plain), "", 103},
                 {"wrong password", locked, "x", 104},
                 {"right password", locked, "u", 100},
                 {"a later version", later.build(), "", 100},
                 {"no version", unknown.build(), "", 101},
                 {"no pages", PdfBuilder::withPages(0).build() + std::string(1000, ' '), "", 102},
                 {"no PDF", "text", "", 102}};
    for (const auto& [what, file, password, state] : cases) {
        SCOPED_TRACE(what);
        OpenSource source(file, password);
        EXPECT_EQ(source.state, state);
        std::ostringstream out;
        // Both 100 and 103 mean a usable document, so an already optimised source can be written
        // again. In the other states the linearizer object exists, but writing throws and the file
        // information is refused.
        if (state == 100 || state == 103) {
            EXPECT_EQ(source.linearizer.DoLinearizePDF(&out), LINEARIZE_DONE);
        } else {
            EXPECT_THROW(source.linearizer.DoLinearizePDF(&out), PDFLinearizeErr);
            PdfCommon::SFileInfo info;
            EXPECT_FALSE(source.linearizer.GetSourceFileInfo(info));
        }
    }
    // A missing stream is reported by an exception from the constructor, not through the state.
    PDFSTATE state;
    EXPECT_THROW(CPDFLinearizer(nullptr, state, nullptr, 0U), PDFLinearizeErr);
}

TEST(Linearizer, StartsWithThePageThatOpens) {
    OpenSource source(PdfBuilder::withPages(5).build());
    // Positions and new numbers exist only once a file has been written. Until then the answers
    // are -1 and 0.
    EXPECT_EQ(source.linearizer.getObjectPos(7, 0), -1);
    EXPECT_EQ(source.linearizer.getNewObjectNumber(7, 0), 0U);
    // Starts at 9 to prove that the call stores its answer. A document that names no opening page
    // gives 0, which is free for this meaning because pages count from 1.
    unsigned page = 9;
    EXPECT_TRUE(source.linearizer.GetFirstPage(page));
    EXPECT_EQ(page, 0U);
    // Page 3 counted from 1 becomes /P 2 in the linearization dictionary, which counts from 0. Its
    // /O entry must be the new object number of that page, here the one given to source object 7.
    source.linearizer.SetFirstPage(3);
    const std::string file = source.write();
    const unsigned number = source.linearizer.getNewObjectNumber(7, 0);  // object 7 is the third page
    EXPECT_THAT(file, HasSubstr("/P 2>>"));
    EXPECT_THAT(file, HasSubstr("/O " + std::to_string(number) + "/E"));
    // The reported position is a byte offset in the output just written, at the start of the
    // object's "N 0 obj" line.
    const auto position = static_cast<std::size_t>(source.linearizer.getObjectPos(7, 0));
    EXPECT_EQ(file.find(std::to_string(number) + " 0 obj"), position);
    EXPECT_EQ(source.linearizer.getObjectPos(999, 0), -1);
    EXPECT_THAT(toolOutput(file, {"pdfinfo"}), HasSubstr("Optimized:       yes"));
    // The chosen page travels inside the file: a fresh linearizer reads 3 back, counted from 1
    // again.
    OpenSource again(file);
    EXPECT_TRUE(again.linearizer.GetFirstPage(page));
    EXPECT_EQ(page, 3U);

    // Page 7 of a two-page document does not exist. The request is dropped without an error, and
    // the file gets no /OpenAction.
    OpenSource beyond(PdfBuilder::withPages(2).build());
    beyond.linearizer.SetFirstPage(7);
    const std::string usual = beyond.write();
    EXPECT_EQ(complaintsAbout(usual), "");
    EXPECT_EQ(usual.find("/OpenAction"), std::string::npos);
}

TEST(Linearizer, LeavesOutCommentsThatHideTheArrangement) {
    // Readers look for the linearization dictionary within the first 1024 bytes. The 40 comment
    // lines take 32 bytes each, 1280 in all, so they cannot all stay in front of it. The second
    // round leaves even less room, because the user text also precedes the header: 9 characters
    // and 9 * 50 spaces make 459 bytes.
    for (const std::string preamble : {"", "in front\n"}) {
        PdfBuilder builder = PdfBuilder::withPages(2);
        builder.header = "%PDF-1.4\n%first\n";
        for (int line = 0; line < 40; ++line) {
            builder.header += "%" + std::string(30, 'x') + "\n";
        }
        builder.header += "%last";
        OpenSource source(builder.build());
        source.linearizer.SetOutputCommentMode(true);
        source.linearizer.setPDFUserInfo(preamble + std::string(preamble.size() * 50, ' '));
        const std::string file = source.write();
        // Comments are kept from the top while there is room, with their line ends turned into CR
        // LF. The early ones survive and the last one goes.
        EXPECT_THAT(file, HasSubstr("%first\r\n%xxx"));
        EXPECT_EQ(file.find("%last"), std::string::npos);
        EXPECT_THAT(toolOutput(file, {"pdfinfo"}), HasSubstr("Pages:           2"));
        EXPECT_EQ(complaintsAbout(file), "");
    }
}

TEST(Linearizer, TakesSettingsForTheWholeFile) {
    PdfBuilder builder = PdfBuilder::withPages(2);
    builder.header = "%PDF-1.2\n%\xE2\xE3\xCF\xD3\n%A comment\n% and another";
    OpenSource source(builder.build());
    CPDFLinearizer& linearizer = source.linearizer;
    PdfCommon::DisplayPos none;
    // Refused settings return false and must leave no trace in the file, which still has to
    // satisfy qpdf below. A null display position is accepted, unlike an empty one.
    EXPECT_FALSE(linearizer.SetDisplayPos(&none));
    EXPECT_TRUE(linearizer.SetDisplayPos(nullptr));
    EXPECT_FALSE(linearizer.SetUriEntry({"6162", 4, 1}));
    EXPECT_FALSE(linearizer.SetUriEntry({"", 0, 0}));
    // The last call counts. The unknown text replaces the request for 1.7, so the source's 1.2
    // decides, and the output is raised to 1.3.
    linearizer.SetPDFVersion("%PDF-1.7");
    linearizer.SetPDFVersion("anything else");
    linearizer.SetOutputCommentMode(true);
    linearizer.SetPageLayout(PdfCommon::LAYOUT_SINGLE_PAGE);  // the same as no /PageLayout
    std::string file = source.write();
    EXPECT_TRUE(file.starts_with("%PDF-1.3\r%\xE2\xE3\xCF\xD3\r\n%A comment\r\n% and another\r\n"));
    EXPECT_EQ(file.find("/PageLayout"), std::string::npos);
    EXPECT_EQ(complaintsAbout(file), "");

    // These settings are added to the ones above on the same object. Object streams need PDF 1.5
    // and /UseAttachments needs 1.6, so the header rises to the higher of the two.
    linearizer.SetPageMode(PdfCommon::MODE_USE_ATTACHMENTS);
    linearizer.setObjectCompress(true);
    linearizer.setPDFUserInfo("in front\n");
    file = source.write();
    EXPECT_TRUE(file.starts_with("in front\n%PDF-1.6"));
    EXPECT_THAT(file, HasSubstr("/PageMode /UseAttachments"));
    EXPECT_EQ(complaintsAbout(file), "");
    // The user text stands before the header, yet the file must still be recognised as optimised,
    // and the text must come back unchanged.
    OpenSource again(file);
    EXPECT_EQ(again.state, LINEARIZER_OPEN_OPTIMIZED);
    EXPECT_STREQ(again.linearizer.getPDFUserInfo(), "in front\n");
}

TEST(Linearizer, ProtectsAsAskedOrNotAtAll) {
    const std::string plain = PdfBuilder::withPages(2).build();
    // Runs with and without object compression, since strings inside packed objects are protected
    // through their stream rather than one by one.
    for (const bool packs : {false, true}) {
        OpenSource source(plain);
        source.linearizer.setObjectCompress(packs);
        std::ostringstream out;
        // When a request is refused, the document must not be written without protection.
        EXPECT_FALSE(source.linearizer.SetDestEncryptOption(passwords("same", "same")));
        // A refused request is remembered: the write fails and out stays empty. Equal passwords
        // and a 256-bit key with revision 3 are both refused, and the second attempt does not
        // clear the first refusal.
        EXPECT_EQ(source.linearizer.DoLinearizePDF(&out), LINEARIZE_NOT_PROTECTED);
        PdfCommon::EncryptOptionTD longKey = passwords("u", "o");
        longKey.keyLength = 256;
        EXPECT_FALSE(source.linearizer.SetDestEncryptOption(longKey));
        EXPECT_EQ(source.linearizer.DoLinearizePDF(&out), LINEARIZE_NOT_PROTECTED);
        EXPECT_EQ(out.str(), "");

        // An accepted request replaces the refused ones, so the same object can write again. It
        // also holds for both versions in the loop.
        EXPECT_TRUE(source.linearizer.SetDestEncryptOption(passwords("u", "o")));
        for (const char* version : {"%PDF-1.5", "%PDF-1.6"}) {
            source.linearizer.SetPDFVersion(version);
            const std::string file = source.write();
            EXPECT_EQ(complaintsAbout(file, "u"), "");
            EXPECT_EQ(toolOutput(file, {"pdftotext", "-upw", "u"}), toolOutput(plain, {"pdftotext"}));
            EXPECT_EQ(OpenSource(file, "o").linearizer.GetEncryptState(), PdfCommon::PASSWORD_OWNER);
        }
    }

    // A request that only denies printing protects the document, too.
    OpenSource source(plain);
    // No password is set here, so the result opens without one, and the denied right can be read
    // back from it.
    B_EncryptionTD noPrinting;
    noPrinting.denied.print = 1;
    noPrinting.keyLength = 128;
    EXPECT_TRUE(source.linearizer.SetEncryptionTD(noPrinting));
    const std::string file = source.write();
    EXPECT_THAT(toolOutput(file, {"qpdf", "--show-encryption"}),
                HasSubstr("print low resolution: not allowed"));
    B_EncryptionTD found;
    EXPECT_TRUE(OpenSource(file).linearizer.GetEncryptionTD(found));
    EXPECT_EQ(found.denied.print, 1);
    EXPECT_EQ(found.denied.copy, 0);

    // With the user's password, the protection can be kept, but not changed.
    OpenSource reader(protectPdf(plain, "u", "o"), "u");
    // The result of this call is not the point; the write has to refuse. reservePKIEncryption then
    // withdraws the request and keeps the source's protection, and despite its name it does so for
    // passwords as well. The output therefore still opens with "u".
    reader.linearizer.SetDestEncryptOption(passwords("", ""));
    std::ostringstream out;
    EXPECT_EQ(reader.linearizer.DoLinearizePDF(&out), LINEARIZE_NOT_PROTECTED);
    reader.linearizer.reservePKIEncryption();
    EXPECT_EQ(complaintsAbout(reader.write(), "u"), "");
}

TEST(Linearizer, ProtectsLikeAPlainFile) {
    // Six cases run against five versions, 30 pairs in all. opensWith is the password that qpdf
    // needs for the result, so a file with only an owner password is opened with that one.
    const struct {
        const char* what;
        PdfCommon::EncryptOptionTD option;
        const char* opensWith;
        bool isRequested = true;
    } cases[] = {{"nothing", passwords("", ""), ""},
                 {"user", passwords("u", ""), "u"},
                 {"owner", passwords("", "o"), "o"},
                 {"both", passwords("u", "o"), "u"},
                 {"no printing",
                  [] {
                      PdfCommon::EncryptOptionTD option = passwords("", "");
                      option.permissions = PdfCommon::permissionWord({.print = 1, .highQualityPrint = 1});
                      return option;
                  }(),
                  ""},
                 {"no request: the source's protection stays", {}, "u", false}};
    for (const char* version : {"%PDF-1.3", "%PDF-1.4", "%PDF-1.5", "%PDF-1.6", "%PDF-1.7"}) {
        for (const auto& [what, option, password, isRequested] : cases) {
            SCOPED_TRACE(std::string(version) + ", " + what);
            PdfBuilder builder = PdfBuilder::withPages(2);
            builder.header = "%PDF-1.3";
            const std::string file = isRequested ? builder.build() : protectPdf(builder.build(), "u", "o");
            // The linearizer and the plain encryptor have unrelated types, so a generic lambda
            // gives both the same version and request. Without a request neither gets an option,
            // which leaves the protection of the source in place.
            const auto set = [&, &wanted = option, asks = isRequested](auto& document) {
                document.SetPDFVersion(version);
                if (asks) {
                    document.SetDestEncryptOption(wanted);
                }
            };
            OpenSource source(file, "o");
            set(source.linearizer);
            std::istringstream in(file);
            PLEXO_ENCRYPT::CPDFEncryptFile plain(in, reinterpret_cast<const unsigned char*>("o"), 1U);
            set(plain);
            std::ostringstream out;
            ASSERT_EQ(plain.DoEncryptFile(out), 0);
            const std::vector<std::string> tool = {"qpdf", std::string("--password=") + password,
                                                   "--show-encryption"};
            const std::string optimisedFile = source.write();
            // qpdf's description of the protection must be the same for both outputs. The first 8
            // characters, such as "%PDF-1.5", show that both also arrive at the same version.
            EXPECT_EQ(toolOutput(optimisedFile, tool), toolOutput(out.str(), tool));
            EXPECT_EQ(complaintsAbout(optimisedFile, password), "");
            EXPECT_EQ(optimisedFile.substr(0, 8), out.str().substr(0, 8));
        }
    }
}

TEST(Linearizer, ProtectsForCertificates) {
    const TestIdentity& reader = TestPki::signer();
    OpenSource source(PdfBuilder::withPages(2).build());
    const auto certificate = reinterpret_cast<CryptoHandle>(reader.certificate.get());
    // Rights belong to a recipient, not to the request: this one may not print. The request merely
    // points at the recipient, and mode 1 selects protection by certificates.
    const B_EncryptionTD::Recipient recipient{certificate, {.print = 1}};
    B_EncryptionTD request;
    request.mode = 1;
    EXPECT_FALSE(source.linearizer.SetEncryptionTD(request));  // the request has no recipients yet
    request.recipients = &recipient;
    request.recipientCount = 1;
    EXPECT_TRUE(source.linearizer.SetEncryptionTD(request));
    const std::string file = source.write();

    // Without a key the file is locked. With the private key and its certificate it opens, and the
    // recipient's own rights are reported.
    EXPECT_EQ(OpenSource(file).state, LINEARIZER_LOCKED);
    std::istringstream in(file);
    PDFSTATE state;
    CPDFLinearizer opened(in, state, reinterpret_cast<CryptoHandle>(reader.key.get()), certificate);
    ASSERT_EQ(state, LINEARIZER_OPEN_OPTIMIZED);
    B_EncryptionTD found;
    EXPECT_TRUE(opened.GetEncryptionTD(found));
    EXPECT_EQ(found.mode, 1);
    EXPECT_EQ(found.denied.print, 1);
    EXPECT_EQ(found.denied.copy, 0);
    // Without another request, the document stays protected.
    std::ostringstream out;
    EXPECT_EQ(opened.DoLinearizePDF(&out), LINEARIZE_DONE);
    EXPECT_EQ(OpenSource(out.str()).state, LINEARIZER_LOCKED);
    // Only a recipient with all rights can change the protection.
    for (const auto& [denied, result] :
         {std::pair(PdfCommon::DeniedRights{.print = 1}, LINEARIZE_NOT_PROTECTED), {{}, LINEARIZE_DONE}}) {
        const B_EncryptionTD::Recipient granted{certificate, denied};
        request.recipients = &granted;
        OpenSource plain(PdfBuilder::withPages(2).build());
        EXPECT_TRUE(plain.linearizer.SetEncryptionTD(request));
        std::istringstream sealed(plain.write());
        CPDFLinearizer again(sealed, state, reinterpret_cast<CryptoHandle>(reader.key.get()), certificate);
        EXPECT_TRUE(again.SetDestEncryptOption(passwords("u", "o")));
        EXPECT_EQ(again.DoLinearizePDF(&out), result);
    }

    PdfCommon::ScreenInfoTD look;
    // Uses a fresh stream over the same bytes, because the earlier one has already been read by
    // another object.
    std::istringstream again(file);
    EXPECT_TRUE(CPDFLinearScreenShow(again, reinterpret_cast<CryptoHandle>(reader.key.get()), certificate)
                    .GetPgNoAndEncryptInfo(look));
    EXPECT_EQ(look.page, 2);
    EXPECT_TRUE(look.isLinearized);
}

TEST(Linearizer, LeavesOtherFilesAlone) {
    const TemporaryFolder folder;
    const std::string path = folder.file("in.pdf");
    const std::string source = PdfBuilder::withPages(2).build();
    writeFile(path, source);
    std::filesystem::create_symlink(path, folder.file("link.pdf"));
    PDFSTATE state;
    CPDFLinearizer linearizer(path.c_str(), state, nullptr, 0U);
    ASSERT_EQ(state, LINEARIZER_OPEN);
    // The three paths are spelled differently but lead to one file, through a link and through
    // "./". Comparing names as text would miss two of them, and the source would be overwritten
    // while it is being read.
    for (const std::string& same : {path, folder.file("link.pdf"), folder.file("./in.pdf")}) {
        EXPECT_EQ(linearizer.DoLinearizePDF(same.c_str()), LINEARIZE_ONTO_SOURCE);
    }
    EXPECT_EQ(readFile(path), source);
    // On Linux, /dev/full can be opened but fails on writing, while the missing folder already
    // fails on opening. Both give the same result, and neither keeps the linearizer from writing a
    // good file afterwards.
    EXPECT_EQ(linearizer.DoLinearizePDF("/dev/full"), LINEARIZE_NOT_WRITTEN);
    EXPECT_EQ(linearizer.DoLinearizePDF(folder.file("missing/out.pdf").c_str()), LINEARIZE_NOT_WRITTEN);
    const std::string out = folder.file("out.pdf");
    writeFile(out, "old");
    EXPECT_EQ(linearizer.DoLinearizePDF(out.c_str()), LINEARIZE_DONE);
    EXPECT_EQ(complaintsAbout(readFile(out)), "");
}

// A program may optimise a file first, and put the signature into it afterwards.
TEST(Linearizer, KeepsTheRoomForASignature) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    // 3000 hex digits hold room for 1500 bytes of signature. The 40 spaces after it count as room,
    // too, and must survive.
    const std::string room = "<" + std::string(3000, '0') + ">";
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[9 0 R]/SigFlags 3>>>>";
    builder.objects[9] = "<</Type/Annot/Subtype/Widget/FT/Sig/T(S)/Rect[0 0 0 0]/P 3 0 R/V 10 0 R>>";
    builder.objects[10] = "<</Type/Sig/Filter/X/Contents" + room + std::string(40, ' ') + ">>";
    for (const bool isProtected : {false, true}) {
        for (const bool packs : {false, true}) {
            OpenSource source(builder.build());
            source.linearizer.setObjectCompress(packs);
            if (isProtected) {
                source.linearizer.SetDestEncryptOption(passwords("u", "o"));
            }
            const std::string file = source.write();
            // The search works on raw bytes, so it fails if the placeholder is encrypted,
            // shortened or packed into an object stream. Only the space after /Contents is new.
            const std::size_t at = file.find("/Contents " + room + std::string(40, ' '));
            ASSERT_NE(at, std::string::npos);
            const auto position = static_cast<std::size_t>(source.linearizer.getObjectPos(10, 0));
            // The placeholder has to lie between the reported start of object 10 and its endobj,
            // which shows that the signature is a separate object even when others are packed.
            EXPECT_LT(position, at);
            EXPECT_GT(file.find("endobj", position), at);
        }
    }
}
