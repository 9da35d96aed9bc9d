#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "pdfbase/object/array.h"
#include "pdfbase/security/standardHandler.h"
#include "smallPdf.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace PDF_Base {
namespace {

const unsigned char* bytesOf(const std::string& text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}

// The sample written by qpdf. Objects keep their numbers' order but not the numbers.
class QpdfFile {
public:
    QpdfFile(std::vector<std::string> options) {
        writeFile(folder_.file("plain.pdf"), samplePdf());
        std::vector<std::string> command = {"qpdf", "--allow-weak-crypto", "--object-streams=disable",
                                            "--stream-data=preserve", "--encrypt"};
        command.insert(command.end(), options.begin(), options.end());
        command.insert(command.end(), {"--", folder_.file("plain.pdf"), folder_.file("protected.pdf")});
        const ToolResult result = runTool(command);
        if (result.exitCode != 0)
            throw std::runtime_error(result.errors);
        pdf = SmallPdf::parse(readFile(folder_.file("protected.pdf")));
    }
    SmallPdf pdf;

private:
    TemporaryFolder folder_;
};

// What a reader of this file gets to see.
void expectReadable(const SmallPdf& stored, const PDFEncrypt& security) {
    const SmallPdf pdf = stored.decrypted(security);
    EXPECT_EQ(objectAs<PDFString>(pdf.fromTrailer("/Info")->getValueOf("/Title"))->bytes(), sampleTitle);
    std::vector<std::string> streams;
    for (const auto& entry : pdf.objects)
        if (const auto* stream = objectAs<PDFStream>(entry.second.get()))
            streams.emplace_back(stream->getContent(), stream->bytes().size());
    EXPECT_THAT(streams, testing::UnorderedElementsAre(sampleContents, sampleMetadata));
}

const std::vector<std::string> revisions[] = {{"40"},
                                              {"128", "--use-aes=n"},
                                              {"128", "--use-aes=y"},
                                              {"128", "--force-V4"},
                                              {"128", "--cleartext-metadata"}};

TEST(Passwords, StatesOfProtectedFiles) {
    struct Given {
        const char* password;
        int state;
        bool hasUser, hasOwner;
        const char *user, *owner;  // stored afterwards
    };
    const struct {
        const char *user, *owner;
        std::vector<Given> given;
    } documents[] = {
        {"", "", {{"", 2, false, true, "", ""}, {"wrong", 6, false, true, "", ""}}},
        {"user",
         "",
         {{"", 5, true, false, "", ""},
          {"user", 7, true, false, "user", ""},
          {"wrong", 5, true, false, "", ""}}},
        {"",
         "owner",
         {{"", 6, false, true, "", ""},
          {"owner", 2, false, true, "", "owner"},
          {"wrong", 6, false, true, "", ""}}},
        {"user",
         "owner",
         {{"", 5, true, false, "", ""},
          {"user", 4, true, true, "user", ""},
          {"owner", 3, true, true, "user", "owner"},
          {"wrong", 5, true, false, "", ""}}},
        {"same",
         "same",
         {{"", 5, true, false, "", ""},
          {"same", 7, true, false, "same", ""},
          {"wrong", 5, true, false, "", ""}}},
    };
    for (const auto& revision : revisions)
        for (const auto& document : documents) {
            std::vector<std::string> options = {document.user, document.owner};
            options.insert(options.end(), revision.begin(), revision.end());
            const QpdfFile file(options);
            for (const Given& given : document.given) {
                SCOPED_TRACE(testing::Message()
                             << revision.back() << " user '" << document.user << "' owner '" << document.owner
                             << "' given '" << given.password << "'");
                PDFEncrypt security;
                security.setOpenPwd(bytesOf(given.password), 0);
                file.pdf.open(security);
                EXPECT_EQ(security.GetPassWordState(), given.state);
                EXPECT_EQ(security.hasUserPwd(), given.hasUser);
                EXPECT_EQ(security.hasOwnerPwd(), given.hasOwner);
                EXPECT_STREQ(security.getUserPwd(), given.user);
                EXPECT_STREQ(security.getOwnerPwd(), given.owner);
                if (given.state != 5)
                    expectReadable(file.pdf, security);
            }
        }
}

}  // namespace
}  // namespace PDF_Base
