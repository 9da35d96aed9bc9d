#include "operations/signing/digsignInfo.h"

#include <gtest/gtest.h>

#include <array>

#include "support/environmentVariable.h"

using namespace QMPlexaCP;

TEST(DigsignInfo, StartsWithItsDefaults) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    QmDigsignInfo info;
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(info.getFilter() + info.getSubFilter(), "/Adobe.PPKLite/adbe.pkcs7.detached");
        EXPECT_EQ(info.getFontName(), "\x82\x6C\x82\x72\x20\x96\xBE\x92\xA9");
        EXPECT_EQ((std::array{info.getPage(), info.getFlag(), int{info.getGraphic()}, info.getDisplayInfo(),
                              info.getFontWeight()}),
                  (std::array{1, 133, 2, 127, 100}));
        EXPECT_FALSE(info.getVisible() || info.getHasSigDict());
        DIGSIGN_PERMS_TYPE permission{};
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
    EXPECT_STREQ(info.getFilter(text, 4), "/Ad");
    EXPECT_EQ(info.getTimeStampDate(text, 20), nullptr);
    EXPECT_STREQ(text, "");
    info.setFilter(static_cast<const char*>(nullptr));
    EXPECT_EQ(info.getFilter(), "/Adobe.PPKLite");
    info.setFilter("");
    EXPECT_EQ(info.getFilter(text, 20), text);

    std::array<float, 300> values;
    values.fill(7);
    info.setBorderPattern(values.data(), 300);
    EXPECT_EQ(info.getBorderPatternCounter(), 256);
    std::array<float, 300> read{};
    info.getBorderPattern(read.data(), 300);
    EXPECT_EQ(read[255], 7);
    EXPECT_EQ(read[256], 0);
}
