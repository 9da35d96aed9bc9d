#include "platform/textEncoding.h"

#include <gtest/gtest.h>

#include "support/environmentVariable.h"

using quillmark::decodeText;
using quillmark::encodeText;
using quillmark::Unmappable;

TEST(TextEncoding, FollowsTheEnvironment) {
    struct {
        std::optional<std::string> chosen, language;
        const char* expected;
        const char* afterDefault;
    } const cases[] = {
        {{}, {}, "WINDOWS31J", "UTF-8"},
        {{}, "C", "WINDOWS31J", "UTF-8"},
        {{}, "ja_JP.UTF-8", "UTF-8", "UTF-8"},
        {{}, "ja_JP.utf8", "WINDOWS31J", "UTF-8"},
        {{}, "ja_JP.EUC-JP", "EUC-JP", "EUC-JP"},
        {{}, "ja_JP.SJIS", "WINDOWS31J", "WINDOWS31J"},
        {{}, "ja_JP.sjis", "WINDOWS31J", "WINDOWS31J"},
        {{}, "ja_JP.PCK", "WINDOWS31J", "WINDOWS31J"},
        {{}, "ja_JP.eucJP", "EUC-JP", "EUC-JP"},
        {{}, "ja_JP.ujis@local", "EUC-JP", "EUC-JP"},
        {{}, "japanese.euc", "EUC-JP", "EUC-JP"},
        {{}, "korean.euc", "WINDOWS31J", "UTF-8"},
        {{}, "ja_JP", "WINDOWS31J", "UTF-8"},
        {"utf-8", {}, "WINDOWS31J", "UTF-8"},
        {"utf-8", "ja_JP.UTF-8", "WINDOWS31J", "WINDOWS31J"},
        {"", "ja_JP.UTF-8", "WINDOWS31J", "WINDOWS31J"},
        {"EUC-JP", "ja_JP.UTF-8", "EUC-JP", "EUC-JP"},
        {"ujis", "ja_JP.UTF-8", "EUC-JP", "EUC-JP"},
    };
    for (bool withDefault : {false, true}) {
        if (withDefault) {
            quillmark::useUtf8WhenUnset();
        }
        for (const auto& [chosen, language, expected, afterDefault] : cases) {
            SCOPED_TRACE(chosen.value_or("unset") + " / " + language.value_or("unset"));
            EnvironmentVariable first("PLX_MBCS_ENCODING", chosen), second("LANG", language);
            EXPECT_EQ(quillmark::narrowEncoding(), withDefault ? afterDefault : expected);
        }
    }
}

TEST(TextEncoding, ConvertsByName) {
    EXPECT_EQ(encodeText(u"\uFF5E", "WINDOWS31J"), "\x81\x60");
    EXPECT_EQ(decodeText("\x81\x60", "WINDOWS31J"), u"\uFF5E");
    const std::u16string name = u"\U00020BB7\u91CE\u5BB6\0x";
    EXPECT_EQ(decodeText(*encodeText(name, "UTF-8"), "UTF-8"), name);
    const std::u16string longText(10001, u'\u3042');  // converted in several pieces
    EXPECT_EQ(decodeText(*encodeText(longText, "ISO-2022-JP"), "ISO-2022-JP"), longText);

    EXPECT_EQ(encodeText(u"a", "no such encoding"), std::nullopt);
    EXPECT_EQ(encodeText(u"a", ""), std::nullopt);
    EXPECT_EQ(encodeText(u"\U00020BB7", "WINDOWS31J", Unmappable::refuse), std::nullopt);
    EXPECT_EQ(encodeText(std::u16string(1, char16_t(0xD800)), "UTF-8", Unmappable::refuse), std::nullopt);
    EXPECT_EQ(decodeText("a\xFF", "UTF-8", Unmappable::refuse), std::nullopt);
    EXPECT_EQ(decodeText("a\xE3\x81", "UTF-8", Unmappable::refuse), std::nullopt);
}

// One letter that an encoding lacks costs this letter only, and names that differ in a dash stay different.
TEST(TextEncoding, SubstitutesSingleLetters) {
    const std::u16string names[] = {u"\u5C71\u301C\u7530", u"\u5C71\u2212\u7530",
                                    u"\u5C71\U00020BB7\u7530\\"};
    const std::u16string readBack[] = {u"\u5C71\uFF5E\u7530", u"\u5C71\uFF0D\u7530", u"\u5C71\u3013\u7530\\"};
    for (const char* const encoding : {"WINDOWS31J", "EUC-JP", "ISO-2022-JP"}) {
        for (std::size_t index = 0; index < std::size(names); ++index) {
            EXPECT_EQ(decodeText(*encodeText(names[index], encoding), encoding, Unmappable::refuse),
                      readBack[index])
                << encoding << index;
            EXPECT_EQ(encodeText(names[index], encoding, Unmappable::refuse), std::nullopt);
        }
        // A backslash would end the quotes that programs put around names.
        EXPECT_EQ(encodeText(u"\u00A5", encoding)->find('\\') == std::string::npos,
                  encoding != std::string("ISO-2022-JP"));
    }
    EXPECT_EQ(encodeText(std::u16string(1, char16_t(0xD800)), "UTF-8"), "\xEF\xBF\xBD");
}
