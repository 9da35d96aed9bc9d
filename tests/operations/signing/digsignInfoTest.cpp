/*
 * Checks the description of a signature: its defaults, how values get into and out of the caller's
 * buffers, and what it forgets when it is used again. One description is filled from a signed
 * document and then passed to a toolkit that holds another one, so what came from the signature
 * has to be kept apart from what the caller has set.
 */
#include "operations/signing/digsignInfo.h"

#include <gtest/gtest.h>

#include <array>

#include "operations/signing/signedFile.h"
#include "support/environmentVariable.h"
#include "support/pdfBuilder.h"

using namespace QMPlexaCP;

TEST(DigsignInfo, StartsWithItsDefaults) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    QmDigsignInfo info;
    // The first round sees what the constructor sets, the second what clear() restores after the
    // setters at the end of the body.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(info.getFilter() + info.getSubFilter(), "/Adobe.PPKLite/adbe.pkcs7.detached");
        EXPECT_EQ(info.getFontName(), "\x82\x6C\x82\x72\x20\x96\xBE\x92\xA9");
        EXPECT_EQ((std::array{info.getPage(), info.getFlag(), int{info.getGraphic()}, info.getDisplayInfo(),
                              info.getFontWeight()}),
                  (std::array{1, 133, 2, 127, 100}));
        EXPECT_FALSE(info.getVisible() || info.getHasSigDict());
        DIGSIGN_PERMS_TYPE permission{};
        // Starts as the opposite of what is expected, to show that getPermission() writes the flag
        // even when it returns false.
        bool flag = false;
        EXPECT_FALSE(info.getPermission(permission, flag));
        EXPECT_TRUE(flag);
        info.setFilter("");
        info.setPermission(PERMS_REQUEST_ANNOTATE, false);
        info.setRect(3, 1, 2, 3, 4);
        info.setFontName("");
        info.clear();
    }
}

TEST(DigsignInfo, FillsBuffers) {
    QmDigsignInfo info;
    char text[20] = "old";
    // The size includes the terminator: 4 bytes hold "/Ad" and the null.
    EXPECT_STREQ(info.getFilter(text, 4), "/Ad");
    // A missing date gives null, but the buffer is emptied all the same, so the "/Ad" from above
    // doesn't stay in it.
    EXPECT_EQ(info.getTimeStampDate(text, 20), nullptr);
    EXPECT_STREQ(text, "");
    info.setFilter(static_cast<const char*>(nullptr));
    EXPECT_EQ(info.getFilter(), "/Adobe.PPKLite");
    info.setFilter("");
    EXPECT_EQ(info.getFilter(text, 20), text);

    std::array<float, 300> values;
    values.fill(7);
    info.setBorderPattern(values.data(), 300);
    // Of the 300 values 256 are kept, so index 255 is the last one read back and index 256 keeps
    // its zero.
    EXPECT_EQ(info.getBorderPatternCounter(), 256);
    std::array<float, 300> read{};
    info.getBorderPattern(read.data(), 300);
    EXPECT_EQ(read[255], 7);
    EXPECT_EQ(read[256], 0);
}

// A program may use one description for all documents. What was read of the last signature says nothing about
// the next field; what the caller has set since stays.
TEST(DigsignInfo, ForgetsTheSignatureThatItWasReadFrom) {
    const std::string source = PdfBuilder::withPages(1).build();
    const std::string certified = sign(source, {.field = "First", .certify = 2, .reason = "Somebody agrees"});
    DIGSIGN_PERMS_TYPE permission{};
    bool flag = false;
    const auto knowsNothing = [&](const QmDigsignInfo& info) {
        return !info.getHasSigDict() && !info.verifyDigsign() && !info.getPermission(permission, flag) &&
               info.getSigName().empty() && info.getSigDateStr().empty() && info.getSigContactInfo().empty();
    };
    SigningToolkit reader(certified), toolkit(source);
    QmDigsignInfo info;
    // Fills info from the certified document again before each step. A failed ASSERT_TRUE leaves
    // just this lambda, not the test.
    const auto read = [&] {
        ASSERT_TRUE(reader.getDigsign(info, "First"));
        ASSERT_TRUE(info.verifyDigsign() && info.getPermission(permission, flag));
    };
    read();
    info.setSigReason("I agree");
    EXPECT_FALSE(toolkit.getDigsign(info, "First"));
    EXPECT_TRUE(knowsNothing(info));
    EXPECT_EQ(info.getSigReason(), "I agree");

    read();
    EXPECT_FALSE(toolkit.enumDigsign(0, info));
    EXPECT_TRUE(knowsNothing(info));

    read();
    EXPECT_FALSE(reader.nextDigsign(info));
    EXPECT_TRUE(info.verifyDigsign());  // loops may look at the last field
    info.setName("Second");
    info.setSigLocation("Here");
    ASSERT_TRUE(toolkit.createDigsign(info));
    EXPECT_TRUE(knowsNothing(info));
    // The reason came from the signature and is gone; the location was set after reading and
    // stays.
    EXPECT_EQ(info.getSigReason() + info.getSigLocation(), "Here");
    info.setCertInfo(certInfo(TestPki::signer()), CERTADD_SIGNER);
    std::ostringstream output;
    toolkit.outputSignDigsign(output, info, plain(), nullptr, SIGN_REAL);
    EXPECT_EQ(complaintsAbout(output.str(), 1), "");

    // A name that createDigsign() has chosen is no wish of the caller.
    QmDigsignInfo unnamed;
    std::string file = source;
    // The second round opens a file that already has the field of the first. Had the chosen name
    // stayed in the description, createDigsign() would find it in use there.
    for (int round = 0; round < 2; ++round) {
        SigningToolkit next(file);
        EXPECT_EQ(codeOf([&] { next.createDigsign(unnamed); }), 0);
        std::ostringstream written;
        next.outputDigsign(written, plain(), nullptr);
        file = written.str();
    }
}
