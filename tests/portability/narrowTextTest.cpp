/*
 * Converts UTF-16 to the narrow encoding named by PLX_MBCS_ENCODING and back, and compares the
 * result with the text expected for that encoding. The tests change the variable while the process
 * runs, so each change must affect the conversions that follow.
 */
#include "portability/narrowText.h"

#include <gtest/gtest.h>

#include "support/environmentVariable.h"

using quillmark::narrowToUtf16;
using quillmark::utf16ToNarrow;

TEST(NarrowText, ComesBackWholeInEveryEncoding) {
    const std::u16string common = u"a\r\n\u3042\u6F22\u5B57\uFF5E";
    const std::u16string rareName = u"\U00020BB7\u91CE\u5BB6";
    const struct {
        const char* encoding;
        std::u16string text, result;
    } cases[] = {
        {"UTF-8", common + u"\uFF71" + rareName, common + u"\uFF71" + rareName},
        {"WINDOWS31J", common + u"\uFF71\u2460", common + u"\uFF71\u2460"},
        {"EUC-JP", common + u"\uFF71\u4E02", common + u"\uFF71\u4E02"},
        {"ISO-2022-JP", common, common},
        {"WINDOWS31J", rareName + u"\u00E9", u"\u3013\u91CE\u5BB6?"},
        {"EUC-JP", rareName, u"\u3013\u91CE\u5BB6"},
        {"ISO-2022-JP", rareName, u"\u3013\u91CE\u5BB6"},
    };
    for (const auto& [encoding, text, result] : cases) {
        SCOPED_TRACE(encoding);
        EnvironmentVariable chosen("PLX_MBCS_ENCODING", encoding);
        // Long texts are converted in several pieces. The text grows in each round, so that the pieces end at
        // different places in it. No piece may cut a character.
        std::u16string longText, longResult;
        // A character that the encoding lacks comes back as U+3013 or a question mark, so
        // longResult can differ from longText.
        for (int i = 0; i < 700; ++i) {
            longText += text;
            longResult += result;
            ASSERT_EQ(narrowToUtf16(utf16ToNarrow(longText)), longResult);
        }
        // In both directions the text ends at the first null character, even when the view is
        // longer.
        EXPECT_EQ(utf16ToNarrow(std::u16string_view(u"\u3042\0c", 3)), utf16ToNarrow(u"\u3042"));
        EXPECT_EQ(narrowToUtf16(std::string_view("ab\0c", 4)), u"ab");
        EXPECT_EQ(narrowToUtf16(""), u"");
    }
}

TEST(NarrowText, PassesOverWhatIsNoText) {
    EnvironmentVariable chosen("PLX_MBCS_ENCODING", "ISO-2022-JP");
    // The escape sequence isn't one that the encoding knows. Only the escape character vanishes,
    // and the rest stays as text.
    EXPECT_EQ(narrowToUtf16("a\x1B$A!"), u"a$A!");
    EnvironmentVariable other("PLX_MBCS_ENCODING", "WINDOWS31J");
    // A lead byte without its trail byte is dropped, as is half of a surrogate pair below.
    EXPECT_EQ(narrowToUtf16("a\x83"), u"a");
    EXPECT_EQ(utf16ToNarrow(std::u16string{u'a', char16_t{0xD83D}}), "a");
}
