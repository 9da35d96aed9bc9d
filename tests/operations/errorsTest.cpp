#include "operations/errors.h"

#include <gtest/gtest.h>

#include "support/environmentVariable.h"

using namespace QMPlexaCP;

TEST(ToolException, CarriesCodeAndTexts) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    const struct {
        int code;
        const char* english;
        const char16_t* japanese;
        const char* shiftJis;
    } cases[] = {
        {131, "mergeFile: No input file", u"mergeFile の入力ファイルが設定されていません",
         "mergeFile \x82\xCC\x93\xFC\x97\xCD\x83\x74\x83\x40\x83\x43\x83\x8B\x82\xAA\x90\xDD\x92\xE8\x82\xB3"
         "\x82\xEA\x82\xC4\x82\xA2\x82\xDC\x82\xB9\x82\xF1"},
        // The code 171 has no text of its own.
        {171, "Other errors", u"その他のエラーです",
         "\x82\xBB\x82\xCC\x91\xBC\x82\xCC\x83\x47\x83\x89\x81\x5B\x82\xC5\x82\xB7"},
    };
    for (const auto& expected : cases) {
        const QmToolException error(static_cast<QM_ERROR_CODE>(expected.code));
        EXPECT_EQ(error.getErrorCode(), expected.code);
        EXPECT_EQ(error.getErrorMessage(), expected.english);
        EXPECT_EQ(error.getErrorMessageJpnW(), expected.japanese);
        EXPECT_EQ(error.getErrorMessageJpn(), expected.shiftJis);
    }
    const EnvironmentVariable utf8("PLX_MBCS_ENCODING", "UTF-8");
    EXPECT_EQ(QmToolException(QM_ERROR_OTHER).getErrorMessageJpn(), "その他のエラーです");
}

TEST(ToolException, FindsTheCodeOfAMessage) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    EXPECT_EQ(QmToolException(std::string("Invalid owner password")).getErrorCode(), 3002);
    EXPECT_EQ(QmToolException(std::string("オーナーパスワード不正です")).getErrorCode(), 3002);
    const QmToolException unknown(std::string("invalid owner password"));
    EXPECT_EQ(unknown.getErrorCode(), 190);
    EXPECT_EQ(unknown.getErrorMessage(), "Other errors");
}

TEST(ToolException, FillsBuffers) {
    const QmToolException error(QM_ERROR_OTHER);
    char text[] = "xxxxxxxx";
    EXPECT_EQ(error.getErrorMessage(text, 0), text);
    EXPECT_STREQ(text, "xxxxxxxx");
    EXPECT_STREQ(error.getErrorMessage(text, 6), "Other");
    EXPECT_EQ(text[6], 'x');
    EXPECT_STREQ(error.getErrorMessage(text, 1), "");
    char16_t wide[] = u"xxxx";
    EXPECT_EQ(error.getErrorMessageJpnW(wide, 3), std::u16string(u"その"));
    EXPECT_EQ(error.getErrorMessageW(nullptr, 5), nullptr);
}
