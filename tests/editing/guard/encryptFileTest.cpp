#include "editing/guard/encryptFile.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <optional>
#include <sstream>

#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"
#include "support/temporaryFolder.h"
#include "support/testPki.h"

namespace PLEXO_ENCRYPT {
namespace {

using PdfCommon::EncryptOptionTD;
using testing::HasSubstr;
using testing::Not;

PdfCommon::PassWordTD password(std::string_view text) {
    PdfCommon::PassWordTD block;
    block.assign(text);
    return block;
}

EncryptOptionTD request(std::string_view user, std::string_view owner, int rights = -4, int revision = 3) {
    EncryptOptionTD option;
    option.userPassword = password(user);
    option.ownerPassword = password(owner);
    option.permissions = rights;
    option.revision = revision;
    option.keyLength = 128;
    return option;
}

// A document in memory, and the object that writes it anew.
class Rewriter {
public:
    explicit Rewriter(const std::string& file, const std::string& text = "")
        : stream_(file),
          document(stream_, reinterpret_cast<const unsigned char*>(text.c_str()),
                   static_cast<unsigned>(text.size())) {}

    std::string write() {
        std::ostringstream out;
        EXPECT_EQ(document.DoEncryptFile(out), 0);
        return out.str();
    }

private:
    std::istringstream stream_;

public:
    CPDFEncryptFile document;
};

std::string plainPdf(const std::string& header = "%PDF-1.5") {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.header = header;
    return builder.build();
}

TEST(EncryptFile, KeepsTheProtectionOfTheSourceUnlessAsked) {
    const TemporaryFolder folder;
    for (const std::vector<std::string>& options : {std::vector<std::string>{"40", "--print=n"},
                                                    {"128", "--print=none"},
                                                    {"128", "--use-aes=y", "--modify=none"}}) {
        const std::string file = protectPdf(plainPdf(), "u", "o", options);
        const std::string before = protectionOf(file, "o");
        const std::string streamed = Rewriter(file, "u").write();
        writeFile(folder.file("in.pdf"), file);
        CPDFEncryptFile byPath(folder.file("in.pdf").c_str(), reinterpret_cast<const unsigned char*>("u"), 1);
        ASSERT_EQ(byPath.DoEncryptFile(folder.file("out.pdf").c_str()), 0);
        for (const std::string& out : {streamed, readFile(folder.file("out.pdf"))}) {
            EXPECT_EQ(protectionOf(out, "o"), before);
            EXPECT_THAT(protectionOf(out, "u"), HasSubstr("user"));
            EXPECT_EQ(protectionOf(out, ""), "closed");
        }
    }
}

TEST(EncryptFile, KeepsThePasswordsThatAreChosen) {
    const std::string source = protectPdf(plainPdf(), "u", "o", {"128", "--print=none"});
    const struct {
        int choice;
        const char *user, *owner;  // the passwords of the output
        const char* permissions;
    } cases[] = {
        {PdfCommon::KEEP_NO_PASSWORD, "newU", "newO", "P-3900"},
        {PdfCommon::KEEP_OWNER_PASSWORD, "newU", "o", "P-2056"},
        {PdfCommon::KEEP_USER_PASSWORD, "u", "newO", "P-2056"},
        {PdfCommon::KEEP_BOTH_PASSWORDS, "u", "o", "P-2056"},
    };
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), source);
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.choice);
        EncryptOptionTD option = request("newU", "newO", 4);
        option.sourcePasswords = expected.choice;
        Rewriter rewriter(source, "o");
        EXPECT_TRUE(rewriter.document.SetDestEncryptOption(option));
        CPDFEncryptFile byPath(folder.file("in.pdf").c_str(), reinterpret_cast<const unsigned char*>("o"), 1);
        byPath.SetDestEncryptOption(option);
        ASSERT_EQ(byPath.DoEncryptFile(folder.file("out.pdf").c_str()), 0);
        for (const std::string& out : {rewriter.write(), readFile(folder.file("out.pdf"))}) {
            EXPECT_EQ(protectionOf(out, expected.owner),
                      std::string("R3 ") + expected.permissions + " owner");
            EXPECT_EQ(protectionOf(out, expected.user), std::string("R3 ") + expected.permissions + " user");
        }
    }

    // Empty passwords would remove the protection, but this request keeps the old passwords.
    EncryptOptionTD option = request("", "");
    option.sourcePasswords = PdfCommon::KEEP_BOTH_PASSWORDS;
    Rewriter owner(source, "o");
    EXPECT_TRUE(owner.document.SetDestEncryptOption(option));
    EXPECT_EQ(protectionOf(owner.write(), ""), "closed");

    // The document was opened with the user's password, so nobody knows the owner's.
    Rewriter user(source, "u");
    user.document.SetDestEncryptOption(option);
    std::ostringstream out;
    EXPECT_EQ(user.document.DoEncryptFile(out), 3002);
    EXPECT_EQ(out.str(), "");

    // One password can be both the user's and the owner's.
    Rewriter same(protectPdf(plainPdf(), "s", "s", {"128", "--print=none"}), "s");
    option.sourcePasswords = PdfCommon::KEEP_OWNER_PASSWORD;
    EXPECT_TRUE(same.document.SetDestEncryptOption(option));
    EXPECT_EQ(protectionOf(same.write(), "s"), "R3 P-2056 owner");
}

TEST(EncryptFile, KeepsNoPasswordsOfADocumentForCertificates) {
    const TestIdentity& reader = TestPki::signer();
    const PdfCommon::Recipient recipient{reader.certificateHandle(), -1};
    EncryptOptionTD forReader;
    forReader.forRecipients = 1;
    forReader.recipients = &recipient;
    forReader.recipientCount = 1;
    Rewriter plain(plainPdf());
    EXPECT_TRUE(plain.document.SetDestEncryptOption(forReader));
    std::istringstream sealed(plain.write());
    CPDFEncryptFile source(sealed, reader.keyHandle(), reader.certificateHandle());
    for (const int choice :
         {PdfCommon::KEEP_OWNER_PASSWORD, PdfCommon::KEEP_USER_PASSWORD, PdfCommon::KEEP_BOTH_PASSWORDS}) {
        SCOPED_TRACE(choice);
        EncryptOptionTD option = request("", "");
        option.sourcePasswords = choice;
        source.SetDestEncryptOption(option);
        std::ostringstream out;
        EXPECT_EQ(source.DoEncryptFile(out), 3002);
        EXPECT_EQ(out.str(), "");

        forReader.sourcePasswords = choice;
        EXPECT_TRUE(source.SetDestEncryptOption(forReader));
        EXPECT_EQ(source.DoEncryptFile(out), 0);
        std::istringstream again(out.str());
        EXPECT_EQ(CPDFEncryptFile(again, nullptr, 0U).getDocument(), nullptr);
        EXPECT_NE(CPDFEncryptFile(again, reader.keyHandle(), reader.certificateHandle()).getDocument(),
                  nullptr);
    }
}

TEST(EncryptFile, GrantsWhatIsAsked) {
    const struct {
        const char* header;
        EncryptOptionTD option;
        const char *password, *seen;
    } cases[] = {
        {"%PDF-1.3", request("u", "o", 4 | 16, 2), "u", "R2 P-3884 user"},
        {"%PDF-1.5", request("u", "o", 4 | 0x300, 2), "u", "R3 P-3132 user"},
        {"%PDF-1.5", request("u", "o", 4 | 0x800), "u", "R3 P-1852 user"},
        {"%PDF-1.5", request("u", "o", 0x800), "u", "R3 P-3904 user"},
        {"%PDF-1.5", request("u", "o"), "u", "R3 P-4 user"},
        {"%PDF-1.5", request("", "o"), "", "R3 P-4 user"},
        {"%PDF-1.5", request("", "", 4), "", "R3 P-3900 owner user"},
        {"%PDF-1.5", request("", ""), "", "plain"},
        {"%PDF-1.5", request("same", "same"), "same", "R3 P-4 owner user"},
        {"%PDF-1.5", request(std::string(40, 'x'), ""), "xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx",
         "R3 P-4 owner user"},
    };
    const std::string encrypted = protectPdf(plainPdf(), "before", "before too");
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.seen);
        Rewriter plain(plainPdf(expected.header));
        const bool isEncrypted = plain.document.SetDestEncryptOption(expected.option);
        EXPECT_EQ(isEncrypted, std::string(expected.seen) != "plain");
        EXPECT_EQ(protectionOf(plain.write(), expected.password), expected.seen);
        if (std::string(expected.header) == "%PDF-1.5") {
            Rewriter again(encrypted, "before too");
            again.document.SetDestEncryptOption(expected.option);
            EXPECT_EQ(protectionOf(again.write(), expected.password), expected.seen);
        }
    }
}

TEST(EncryptFile, EachOutputHasWhatWasAskedLast) {
    for (const std::string& file : {plainPdf(), protectPdf(plainPdf(), "u", "o")}) {
        Rewriter rewriter(file, "o");
        rewriter.document.SetDestEncryptOption(request("one", ""));
        EXPECT_EQ(protectionOf(rewriter.write(), "one"), "R3 P-4 owner user");
        rewriter.document.SetDestEncryptOption(request("", ""));
        EXPECT_EQ(protectionOf(rewriter.write(), ""), "plain");

        PdfCommon::EncryptionTD denied;
        denied.userPassword = password("two");
        denied.denied.copy = 1;
        denied.keyLength = 128;
        EXPECT_TRUE(rewriter.document.SetEncryptionTD(denied));
        EXPECT_EQ(protectionOf(rewriter.write(), "two"), "R3 P-20 owner user");
        // After SetEncryptionTD(), SetDestEncryptOption() expects the permissions as they stand in /P.
        rewriter.document.SetDestEncryptOption(request("three", "", -3904));
        EXPECT_EQ(protectionOf(rewriter.write(), "three"), "R3 P-3904 owner user");
    }
}

TEST(EncryptFile, WritesNothingThatItCannotWriteWhole) {
    const std::string file = protectPdf(plainPdf(), "u", "o");
    const struct {
        std::string file;
        const char* password;
        int state, code;
    } cases[] = {{file, "wrong", PdfCommon::PASSWORD_WRONG, 5002},
                 {"no PDF", "", PdfCommon::PASSWORD_NONE_FITS, 5000}};
    for (const auto& expected : cases) {
        Rewriter rewriter(expected.file, expected.password);
        EXPECT_EQ(rewriter.document.getDocument(), nullptr);
        rewriter.document.SetDestEncryptOption(request("", ""));
        EXPECT_EQ(rewriter.document.SetSourcePassword(), expected.state);
        std::ostringstream out;
        EXPECT_EQ(rewriter.document.DoEncryptFile(out), expected.code);
        EXPECT_EQ(out.str(), "");
    }
    std::ofstream full("/dev/full");
    EXPECT_EQ(Rewriter(file, "u").document.DoEncryptFile(full), 1003);
}

TEST(EncryptFile, NeverLowersTheVersion) {
    const struct {
        const char *source, *asked, *written;
    } cases[] = {
        {"%PDF-1.6", "%PDF-1.3", "%PDF-1.6"},
        {"%PDF-1.3", "%PDF-1.7", "%PDF-1.7"},
    };
    for (const auto& expected : cases) {
        Rewriter rewriter(plainPdf(expected.source));
        rewriter.document.SetPDFVersion(expected.asked);
        EXPECT_EQ(rewriter.write().substr(0, 8), expected.written);
    }
    EXPECT_EQ(CPDFEncryptFile::CheckPDFVersion("%PDF-1.7"), 170);
    EXPECT_EQ(CPDFEncryptFile::CheckPDFVersion("%PDF-1.8"), 0);
    EXPECT_STREQ(CPDFEncryptFile::FindPDFVersion("%PDF-1.5 %PDF-1.4"), "%PDF-1.4");
    EXPECT_EQ(CPDFEncryptFile::FindPDFVersion("PDF-1.4"), nullptr);
}

TEST(EncryptFile, CopiesShareTheSourceAndOwnTheirSettings) {
    std::optional<Rewriter> original(std::in_place, plainPdf());
    std::string uri = "http://one.example/";
    EXPECT_TRUE(original->document.SetUriEntry({uri.c_str(), static_cast<std::int32_t>(uri.size()), 0}));
    uri.assign(uri.size(), 'x');
    CPDFEncryptFile copy(original->document);
    copy.SetDestEncryptOption(request("u", ""));
    EXPECT_THAT(original->write(), HasSubstr("http://one.example/"));
    std::ostringstream out;
    EXPECT_EQ(copy.DoEncryptFile(out), 0);
    EXPECT_EQ(protectionOf(out.str(), ""), "closed");

    PdfCommon::URIEntry found;
    ASSERT_TRUE(Rewriter(original->write()).document.GetUriEntry(found));
    const struct {
        PdfCommon::URIEntry entry;
        bool isAccepted;
    } entries[] = {{{nullptr, 0, 0}, true}, {{"x", 0, 0}, false},  {{"2F", 2, 1}, true},
                   {{"2G", 2, 1}, false},   {{"2F", 2, 2}, false}, {{"2F", -1, 0}, false}};
    for (const auto& expected : entries) {
        EXPECT_EQ(copy.SetUriEntry(expected.entry), expected.isAccepted);
    }
}

TEST(EncryptFile, ReadsWhatAnApplicationLeft) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/PieceInfo<</App 20 0 R>>>>";
    builder.objects[20] = "<</Private<</Key(the text)>>>>";
    const Rewriter rewriter(builder.build());
    std::string text;
    EXPECT_TRUE(rewriter.document.GetCatalogAppData("App", "/Key", text));
    EXPECT_EQ(text, "the text");
    EXPECT_FALSE(rewriter.document.GetCatalogAppData("App", "Other", text));
    float width = 0, height = 0;
    EXPECT_TRUE(rewriter.document.GetPageSize(width, height, 1));
    EXPECT_EQ(width, 200);
    EXPECT_FALSE(rewriter.document.GetPageSize(width, height, 2));
}

}  // namespace
}  // namespace PLEXO_ENCRYPT
