/*
 * Checks conversions between Shift_JIS and UCS-2, access to binary files, and the cutting of
 * encoded text at a byte limit. Single codes are converted in both directions, then whole strings,
 * where a character without a code becomes a question mark. The file test writes values, reads
 * them back through the same stream, and finally compares the raw bytes on disk. The cutting test
 * is a table of texts, limits and expected lengths.
 */
#include "portability/kvl.h"

#include <gtest/gtest.h>

#include <string>

#include "portability/cconv.h"
#include "support/temporaryFolder.h"

using namespace std::string_literals;

TEST(Kvl, ConvertsSingleShiftJisCodes) {
    const struct {
        std::uint16_t shiftJis, unicode;
    } pairs[] = {{0x20, 0x20},     {0x5C, 0x5C},     {0x7E, 0x7E},     {0xA1, 0xFF61},
                 {0x815F, 0xFF3C}, {0x8160, 0xFF5E}, {0x8161, 0x2225}, {0x817C, 0xFF0D},
                 {0x8191, 0xFFE0}, {0x8192, 0xFFE1}, {0x81CA, 0xFFE2}, {0xEAA4, 0x7199}};
    for (const auto& [shiftJis, unicode] : pairs) {
        EXPECT_EQ(KVL_sjistounicode(shiftJis), unicode);
        EXPECT_EQ(KVL_unicodetosjis(unicode), shiftJis);
    }
    // Codes without a character give 0. This includes 0x8740, although KVL_ucs2sjisstr() writes
    // that very code in the next test.
    for (const std::uint16_t code :
         {0, 0x1F, 0x7F, 0x80, 0xA0, 0xFD, 0x8740, 0xED40, 0xF040, 0xFA40, 0xFFFF}) {
        EXPECT_EQ(KVL_sjistounicode(code), 0) << code;
    }
    // These characters are checked in one direction only. U+203E becomes 0x7E, for example, but
    // 0x7E is read as U+007E.
    EXPECT_EQ(KVL_unicodetosjis(0xAD), 0x2D);
    EXPECT_EQ(KVL_unicodetosjis(0xB7), 0x8145);
    EXPECT_EQ(KVL_unicodetosjis(0x203E), 0x7E);
    EXPECT_EQ(KVL_unicodetosjis(0xA5), 0);
}

TEST(Kvl, ConvertsShiftJisStrings) {
    char narrow[16] = {};
    EXPECT_EQ(KVL_ucs2sjisstr(narrow, u"\u3042a\u2460\u00E9"), 1);
    EXPECT_STREQ(narrow,
                 "\x82\xA0"
                 "a\x87\x40?");
    char16_t wide[16] = {};
    // The literal is split because a hexadecimal escape takes in all hexadecimal digits that
    // follow, and `a` is one.
    EXPECT_EQ(KVL_sjis2ucsstr(wide,
                              "\x82\xA0"
                              "a"),
              1);
    EXPECT_EQ(std::u16string(wide), u"\u3042a");
}

TEST(Kvl, ReadsAndWritesFiles) {
    TemporaryFolder folder;
    // Widens the path byte by byte, which is right only as long as the temporary folder has an
    // ASCII path.
    const std::u16string folderName(folder.path().begin(), folder.path().end());
    FILE* file = KVL_FileWOpen((folderName + u"/\u6F22").c_str(), u"w+b");
    ASSERT_NE(file, nullptr);
    EXPECT_EQ(
        KVL_FilePutByte(file, 0x12) + KVL_FilePutWord(file, 0x3456) + KVL_FilePutDWord(file, 0x789ABCDE), 3);
    EXPECT_EQ(KVL_FileSeek(file, 1, SEEK_SET), 0);
    // One byte, two bytes and four bytes make 7. Asking for the size must not move the position,
    // which the next line checks.
    EXPECT_EQ(KVL_FileTellSize(file), 7);
    EXPECT_EQ(KVL_FileTell(file), 1);
    char word[2];
    EXPECT_EQ(KVL_FileGetWord(file, word), 1);
    // The word arrives as it is stored, low byte first: 0x3456 was written as 56 34.
    EXPECT_EQ(std::string(word, 2), "\x56\x34");
    KVL_FileSeek(file, -1, SEEK_END);
    // Only one byte is left before the end, so a whole word can't be read.
    EXPECT_EQ(KVL_FileGetWord(file, word), 0);
    EXPECT_EQ(KVL_FileClose(file), 0);
    EXPECT_EQ(readFile(folder.file("\xE6\xBC\xA2")), "\x12\x56\x34\xDE\xBC\x9A\x78");
    EXPECT_EQ(KVL_FileWOpen(std::u16string(1, char16_t{0xD800}).c_str(), u"wb"), nullptr);
}

TEST(CutStr, KeepsCharactersAndLineEndsWhole) {
    const struct {
        const char* charset;
        std::string text;
        int limit, expected;
    } cases[] = {
        {"Shift_JIS", "ab\r\ncd", 3, 2},
        {"Shift_JIS", "ab\r\ncd", 4, 4},
        {"Shift_JIS", "ab\r", 3, 3},
        {"WINDOWS31J", "a\x83\x41\xB1\x83\x41", 2, 1},
        {"WINDOWS31J", "a\x83\x41\xB1\x83\x41", 5, 4},
        {"EUC-JP", "\x8F\xB0\xA1\x8E\xB1\xA5\xA2", 4, 3},
        {"EUC-JP-FIX", "\xA5\xA2\xA5\xA2", 3, 2},
        {"ChineseGBK", "\xC4\xE3\xC4\xE3", 3, 2},
        {"GB18030",
         "a\x81\x30\x81\x30"
         "b",
         4, 1},
        {"GB18030",
         "a\x81\x30\x81\x30"
         "b",
         5, 5},
        {"GB18030",
         "\xC4\xE3\x81\x20"
         "b",
         4, 4},
        {"GB18030", "\x81\x20", 1, 1},
        {"GB18030", "a\xC4\xE3", 2, 1},
        {"UTF-8", "a\xE6\xBC\xA2\xF0\x9F\x98\x80", 7, 4},
        {"UTF-8", "a\xE6\xBC", 3, 1},
        {"ISO8859-1", "\xE9\xE9\xE9", 2, 2},
        {"UTF-16", "\0\r\0\n\0a"s, 3, 0},
        {"UTF-16", "\0\r\0\n\0a"s, 5, 4},
        {"ISO-10646-UCS-2", "\0a\0\r"s, 9, 4},
        {"ISO-10646-UCS-4", "\r\0\0\0\n\0\0\0"s, 7, 0},
        {"ISO-2022-JP", "abc", 3, 0},
        {"ISO-2022-JP", "\x1B(Babc", 5, 5},
        {"ISO-2022-JP", "\x1B(Bab\r\nc", 6, 5},
        {"ISO-2022-JP", "\x1B$B\x25\x22\x1B(B\r\nc", 9, 5},
        {"ISO-2022-JP", "\x1B$B\x25\x22\x25\x22\x1B(B", 6, 5},
        {"ISO-2022-JP", "\x1B(B\x1B$B\x25\x22\x25\x22", 9, 8},
        {"klingon", "abc", 1, 3},
        {"UTF-8", "abc", -1, 0},
        {"UTF-8", "", 5, 0},
    };
    for (const auto& [charset, text, limit, expected] : cases) {
        // The copy has exactly the size of the text, so that the sanitizer reports any read behind its end.
        const std::vector<char> copy(text.begin(), text.end());
        // The result is the length to keep. "ab\r\ncd" with limit 3 would be cut inside the line
        // end, so 2 remain. An incomplete character is dropped even within the limit. An
        // ISO-2022-JP text without a leading escape sequence gives 0, and an unknown charset gives
        // the full length.
        EXPECT_EQ(CutStr(copy.data(), static_cast<int>(copy.size()), limit, charset), expected)
            << charset << ' ' << testing::PrintToString(text) << " to " << limit;
    }
    EXPECT_EQ(CutStr("abc", -1, 2, "UTF-8"), 0);
}
