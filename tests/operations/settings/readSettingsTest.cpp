/*
 * Checks what a toolkit reports about a document's protection, page count and permissions. Each
 * protected sample is built in memory, encrypted by protectPdf() and read back from a stream, by
 * getFileInfoSimple(), getFileInfo() or both. The tables pair the passwords or encryption options
 * that go in with the values that must come out. The last test covers input that can't be read.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "operations/signing/signedFile.h"
#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"

using namespace QMPlexaCP;

TEST(ReadSettings, TellsWhichPasswordOpenedTheDocument) {
    const std::string plain = PdfBuilder::withPages(3).build();
    // With "x" the quick reading still reports the user password, but no owner password, and just
    // the full reading fails, with 5002. If both passwords are the same, all three flags are
    // expected to be false, although the document opens.
    const struct {
        const char *user, *owner, *given;
        bool hasUser, hasOwner, isOwner;
        int quickCode, fullCode;
    } cases[] = {
        {"", "", "", false, true, true, 0, 0},    {"u", "o", "o", true, true, true, 0, 0},
        {"u", "o", "u", true, true, false, 0, 0}, {"u", "o", "x", true, false, false, 0, 5002},
        {"", "o", "", false, true, false, 0, 0},  {"same", "same", "same", false, false, false, 0, 0},
    };
    QmToolkit toolkit;
    for (const auto& expected : cases) {
        SCOPED_TRACE(std::string(expected.user) + "/" + expected.owner + "/" + expected.given);
        std::istringstream in(protectPdf(plain, expected.user, expected.owner));
        QmFileInfo quick;
        toolkit.getFileInfoSimple(in, std::string(expected.given), quick);
        EXPECT_EQ(quick.getHaveUserPassword(), expected.hasUser);
        EXPECT_EQ(quick.getHaveOwnerPassword(), expected.hasOwner);
        EXPECT_EQ(quick.getHaveOpenOwnerPassword(), expected.isOwner);
        EXPECT_EQ(quick.getEncryptType(), ENCRYPT_TYPE_RC4);

        QmFileInfo full;
        // Reads the same stream again, so getFileInfo() must not depend on where the quick reading
        // left it.
        EXPECT_EQ(codeOf([&] { toolkit.getFileInfo(in, expected.given, full); }), expected.fullCode);
        if (expected.fullCode == 0) {
            EXPECT_EQ(full.getMaxPageNumber(), 3);
            EXPECT_EQ(full.getHaveOpenOwnerPassword(), expected.isOwner);
        }
    }
    std::istringstream in(plain);
    QmFileInfo info;
    // A password given for an unprotected document is no error.
    toolkit.getFileInfoSimple(in, std::string("any"), info);
    EXPECT_EQ(info.getMaxPageNumber(), 3);
    EXPECT_FALSE(info.getHaveUserPassword() || info.getHaveOwnerPassword());
    EXPECT_EQ(info.getEncryptType(), ENCRYPT_TYPE_NONE);
}

TEST(ReadSettings, TranslatesPermissions) {
    // The first option is the key length, the others are restrictions. With 128 bits, forbidding
    // modification and assembly leaves filling in and annotating; "--annotate=n" on top leaves
    // filling in alone, and AES doesn't change that. Forbidding extraction takes away copying, but
    // not access.
    const struct {
        std::vector<std::string> options;
        DOC_PRINT_TYPE print;
        DOC_EDIT_TYPE edit;
        bool canCopy, canAccess;
    } cases[] = {
        {{"40", "--print=n", "--annotate=n"}, PRINT_NONE, EDIT_FILL_IN, true, false},
        {{"128", "--print=low", "--extract=n"}, PRINT_LOW_RESOLUTION, EDIT_ALL, false, true},
        {{"128", "--modify-other=n", "--assemble=n"}, PRINT_ALL, EDIT_FILL_IN_AND_ANNOTATE, true, true},
        {{"128", "--modify-other=n", "--assemble=n", "--annotate=n", "--use-aes=y"},
         PRINT_ALL,
         EDIT_FILL_IN,
         true,
         true},
        {{"128", "--modify=assembly"}, PRINT_ALL, EDIT_ASSEMBLE, true, true},
        {{"128", "--assemble=n"}, PRINT_ALL, EDIT_ALL_BUT_ASSEMBLE, true, true},
        {{"128", "--modify=none"}, PRINT_ALL, EDIT_NONE, true, true},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::PrintToString(expected.options));
        std::istringstream in(protectPdf(PdfBuilder::withPages(1).build(), "u", "o", expected.options));
        QmFileInfo info;
        QmToolkit().getFileInfo(in, "u", info);
        EXPECT_EQ(info.getDocPrint(), expected.print);
        EXPECT_EQ(info.getDocEdit(), expected.edit);
        EXPECT_EQ(info.getCopyPermission(), expected.canCopy);
        EXPECT_EQ(info.getAccessPermission(), expected.canAccess);
    }
}

TEST(ReadSettings, KeepsTheValueWhenNothingCanBeRead) {
    QmToolkit toolkit;
    QmFileInfo info;
    // Marks the object, to show at the end that three failed readings haven't reset it.
    info.setPageLayout(PAGE_LAYOUT_ONE_COLUMN);
    std::istringstream text("This is no PDF.");
    EXPECT_EQ(codeOf([&] { toolkit.getFileInfo(text, "", info); }), 1000);
    EXPECT_EQ(codeOf([&] { toolkit.getFileInfoSimple(text, std::string(), info); }), 1000);
    // A path that can't be opened has a code of its own; 1000 is for content that is no PDF.
    EXPECT_EQ(codeOf([&] { toolkit.getFileInfo("/missing.pdf", "", info); }), 1005);
    EXPECT_EQ(info.getPageLayout(), PAGE_LAYOUT_ONE_COLUMN);
}
