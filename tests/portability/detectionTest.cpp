/*
 * Tests how the encoding of a text is guessed, from single blocks up to files. scoreBlock() counts
 * good and bad characters for one encoding and adds them to an EncodingTally. detectText() gets
 * its blocks through a callback and returns a set of bits, in which several encodings can remain
 * side by side. dtctText() does the same for a file and returns -1 when there is nothing to judge.
 * The tests therefore compare whole sets of bits for short texts, but for long ones only ask that
 * the right encoding is among them.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstring>
#include <tuple>
#include <vector>

#include "portability/detection/dtctText.h"
#include "portability/detection/encodingTally.h"
#include "portability/detection/textDetection.h"
#include "support/iconvText.h"
#include "support/temporaryFolder.h"

using quillmark::EncodingTally;
using quillmark::TextEncoding;
using namespace std::string_literals;

namespace {

// DTCT_DECIDED doesn't mean that a single encoding is left: the Japanese text in EUC-JP below has
// this flag together with four encodings.
constexpr std::uint32_t bytes = DTCT_DECIDED | DTCT_BIG_ENDIAN;

// The callback copies without checking the range, so it relies on detectText() asking only for
// bytes within the length it was given.
std::uint32_t detect(const std::string& text) {
    return static_cast<std::uint32_t>(quillmark::detectText(
        static_cast<std::int64_t>(text.size()), [&](std::int64_t offset, std::span<std::uint8_t> block) {
            std::memcpy(block.data(), text.data() + offset, block.size());
            return true;
        }));
}

// Appends whole copies, so no character is cut and the result can be longer than `length`: 6 bytes
// repeated for a length of 70 give 72. The text must not be empty, or the loop wouldn't end.
std::string repeat(const std::string& text, std::size_t length) {
    std::string result;
    while (result.size() < length) {
        result += text;
    }
    return result;
}

}  // namespace

// The score is the share of good characters in percent, rounded down: 2 good and 1 bad give 66. A
// score of 0 with empty counts means that the encoding is ruled out. The byte 80 does this for
// ASCII, and the good letters in front of it aren't counted either. In A CR A LF only the first
// kind of line end is noted.
TEST(TextDetection, ScoresOneBlock) {
    using enum TextEncoding;
    const struct {
        TextEncoding encoding;
        std::string text;
        int score;
        std::int64_t good, bad;
        std::uint32_t seen = 0;
    } cases[] = {
        {ascii, "ab\r\n"s, 100, 4, 0, DTCT_CRLF},
        {ascii, "ab\x80"s, 0, 0, 0},
        {utf8, "\xC3\xA9"s, 100, 1, 0},
        {utf8, "A\xC0\x80"s, 50, 1, 1},
        {utf8, "\xE2\x80\xA8"s, 100, 1, 0, DTCT_U2028},
        {utf8, "\xFE\x41"s, 100, 1, 0},
        {utf8, "a\0b"s, 0, 0, 0},
        {utf8, "ab\xE2\x80"s, 50, 2, 2},
        {eucJp, "\x8F\xA1\xA1"s, 100, 1, 0},
        {eucJp, "A\x8F\xE0\xA1\xA1"s, 66, 2, 1},
        {eucJp, "A\x8F\xE0\xA1"s, 0, 0, 0},
        {eucJp, "A\rA\n"s, 100, 4, 0, DTCT_CR},
        {eucJpFix, "\0\r\0\n\0A"s, 100, 3, 0, DTCT_CRLF},
        {eucJpFix, "\0\r\0A\xA4\xA2"s, 100, 3, 0, DTCT_CR},
        {eucJpFix, "\0A\0"s, 0, 0, 0},
        {shiftJis, "\xFC\x4C"s, 50, 1, 1},
        {shiftJis, "\x87\x3F"s, 100, 1, 0},
        {shiftJis, "A\x7F\x41"s, 0, 0, 0},
        {gbk, "A\xA2\xB0"s, 50, 1, 1},
        {gbk, "A\xD7\xFA"s, 50, 1, 1},
        {gbk, "\xA2\xB1"s, 100, 1, 0},
        {gbk, "\xD7\xF9"s, 100, 1, 0},
        {big5, "A\xC8\x7A"s, 50, 1, 1},
        {big5, "\xC8\x7B"s, 100, 1, 0},
        {eucKr, "A\xA5\xAB"s, 50, 1, 1},
        {eucKr, "\xA5\xB0"s, 100, 1, 0},
        {eucKr, "\xB0\x41"s, 100, 1, 0},
        {iso2022Jp, "\x1B$B0!"s, 100, 1, 0},
        {iso2022Jp, "\x1B(ZA"s, 0, 0, 1},
        {iso2022Jp, "\r\n"s, 100, 2, 0, DTCT_CRLF},
        {iso2022Jp, "\n\r"s, 100, 2, 0, DTCT_CRLF},
        {iso2022Jp, "a\nb\r"s, 100, 4, 0, DTCT_LF},
        {iso2022Jp, "ab\x1B$"s, 0, 0, 0},
        {ucs2Big, "\0A\xD8\0"s, 50, 1, 1},
        {ucs2Big, "\x4E\xBA"s, 100, 1, 0},
        {ucs2Big, "\0A\0B\0"s, 0, 0, 0},
        {ucs2Big, "\0\r\0\n"s, 100, 2, 0, DTCT_CRLF},
        {ucs2Little, "\x29\x20\n\0"s, 100, 2, 0, DTCT_U2029 | DTCT_LF},
        {ucs4Big, "\0\0\0A\1\0\0A"s, 50, 1, 1},
        {ucs4Big, "\0\0\0A\0\x11\0A"s, 0, 0, 0},
        {ucs4Big, "\0\x10\0A"s, 100, 1, 0},
    };
    for (const auto& [encoding, text, score, good, bad, seen] : cases) {
        SCOPED_TRACE(testing::PrintToString(text));
        // The block starts TextBlock::room bytes into the buffer, so there is memory in front of
        // it that belongs to the same buffer.
        std::vector<std::uint8_t> buffer(quillmark::TextBlock::room);
        buffer.insert(buffer.end(), text.begin(), text.end());
        EncodingTally tally;
        // `true` marks the last block. A character that is cut at its end can't be completed any
        // more, which is why ab E2 80 has two bad bytes in UTF-8.
        EXPECT_EQ(quillmark::scoreBlock(
                      encoding, {buffer.data() + quillmark::TextBlock::room, text.size(), true}, tally),
                  score);
        EXPECT_EQ(tally.good, good);
        EXPECT_EQ(tally.bad, bad);
        EXPECT_EQ(tally.seen, seen);
    }
}

// Blocks without control characters, except white space, are read in a faster way. The counts must be the
// same as with the slower way, which reads all other blocks.
TEST(TextDetection, ScoresLongTextsAsCarefully) {
    using enum TextEncoding;
    using quillmark::TextBlock;
    // Feeds the text in blocks of 2048 bytes into a single tally, as a long text is read.
    // Characters may be cut at the borders, and only the block that reaches the end of the text is
    // marked as the last.
    const auto score = [](TextEncoding encoding, const std::string& text, TextBlock::Content content) {
        EncodingTally tally;
        for (std::size_t at = 0; at < text.size(); at += 2048) {
            const std::string block = std::string(TextBlock::room, ' ') + text.substr(at, 2048);
            std::vector<std::uint8_t> buffer(block.begin(), block.end());
            const std::size_t length = buffer.size() - TextBlock::room;
            const bool isLast = at + length == text.size();
            quillmark::scoreBlock(encoding, {buffer.data() + TextBlock::room, length, isLast, content},
                                  tally);
        }
        return std::tuple(tally.good, tally.bad, tally.seen);
    };
    // Each text has pairs of bytes between characters that are good in the encoding. The first byte of a pair
    // is 0x80 or more.
    const struct {
        TextEncoding encoding;
        std::string good;
    } cases[] = {
        {utf8, "a\u00E9\u3042"},    {eucJp, "a\xA4\xA2"}, {shiftJis, "a\xB1\x82\xA0"},
        {gbk, "a\xB0\xA1\xE5\x41"}, {big5, "a\xA4\x40"},  {eucKr, "a\xB0\xA1"},
    };
    for (const auto& [encoding, good] : cases) {
        std::string text = "\n";
        for (int lead = 0x80; lead <= 0xFF; ++lead) {
            // 128 first bytes and 224 second bytes give 28672 pairs for each encoding.
            for (int trail = 0x20; trail <= 0xFF; ++trail) {
                text += repeat(good, 70);
                // 7F is a control character and would break the promise of TextBlock::plain, so
                // CR, which counts as white space, takes its place.
                text += {static_cast<char>(lead), static_cast<char>(trail == 0x7F ? '\r' : trail)};
                // After an odd second byte, the next good character follows directly. So a pair
                // that is read out of step meets both a line feed and ordinary text.
                text += trail % 2 == 0 ? "\n" : "";
            }
        }
        // `content` may only change how a block is read, so both calls must give the same counts
        // for the same bytes.
        EXPECT_EQ(score(encoding, text, TextBlock::plain), score(encoding, text, TextBlock::anything))
            << static_cast<int>(encoding);
    }
}

TEST(TextDetection, DecidesOrNamesAllThatFit) {
    const std::string japanese = "\u3053\u3093\u306B\u3061\u306F\u4E16\u754C";
    const auto in = [](const std::string& text, const char* charset) {
        return iconvText("UTF-8", charset, text);
    };
    // ASCII letters in big-endian UTF-16 are also valid EUC-JP-FIX, where A is 00 41 too, so both
    // bits stay set. In little-endian order the same text is decided. The bytes of Japanese EUC-JP
    // also fit GBK, BIG5 and KSC, and a short text doesn't separate them.
    const struct {
        std::string text;
        std::uint32_t result;
    } cases[] = {
        {"A", DTCT_ASCII},
        {"abc\ndef\n", DTCT_ASCII | DTCT_LF},
        {"abc\rdef\r", DTCT_ASCII | DTCT_CR},
        {std::string(100, '\0'), DTCT_UNKNOWN | bytes},
        {in("Hello\n", "UTF-16LE"), DTCT_UCS2 | DTCT_DECIDED | DTCT_LF},
        {in("Hello\n", "UTF-16BE"), DTCT_EUCJP_FIX | DTCT_UCS2 | DTCT_LF},
        {"\xEF\xBB\xBFhello\n", DTCT_UTF8 | DTCT_BOM | bytes | DTCT_LF},
        {"\xFF\xFE\0\0"s + in("Hello\n", "UCS-4LE"), DTCT_UCS4 | DTCT_BOM | DTCT_DECIDED | DTCT_LF},
        {"\xFF\xFE" + in(japanese + "\n", "UTF-16LE"), DTCT_UCS2 | DTCT_BOM | DTCT_DECIDED | DTCT_LF},
        {in(japanese + "\r\n", "CP932"), DTCT_SJIS | DTCT_GBK | DTCT_UCS2},
        {in(japanese + "\n", "EUC-JP"), DTCT_EUCJP | DTCT_GBK | DTCT_BIG5 | DTCT_KSC | bytes | DTCT_LF},
        {japanese + "\n", DTCT_UTF8 | DTCT_SJIS | bytes},
        {"Gr\xFC\xDF"
         "e aus K\xF6ln\n",
         DTCT_KSC | bytes | DTCT_LF},
    };
    for (const auto& [text, result] : cases) {
        EXPECT_EQ(detect(text), result) << testing::PrintToString(text) << std::hex << detect(text);
    }
    // A UTF-16 mark in front of a text that isn't UTF-16 is ignored.
    EXPECT_EQ(detect("\xFF\xFE" + std::string(100, '\xD9')) & DTCT_BOM, 0U);
}

// Other encodings may be named as well; only a missing bit for the right one is an error.
TEST(TextDetection, NeverMissesTheRightEncodingOfLongTexts) {
    const std::string english =
        "The caf\u00E9 in Z\u00FCrich is open, says Ren\u00E9e; so come \u2013 soon.\n";
    const std::string japanese =
        "\u5951\u7D04\u66F8\u3092\u78BA\u8A8D\u3057\u3066\u304F\u3060\u3055\u3044\u3002\n";
    const std::string simplified =
        "\u8BF7\u4ED4\u7EC6\u9605\u8BFB\u5408\u540C\uFF0C\u7136\u540E\u7B7E\u5B57\u3002\n";
    const std::string traditional =
        "\u8ACB\u4ED4\u7D30\u95B1\u8B80\u5408\u7D04\uFF0C\u7136\u5F8C\u7C3D\u5B57\u3002\n";
    const std::string korean = "\uACC4\uC57D\uC11C\uB97C \uC77D\uACE0 \uC11C\uBA85\uD558\uC138\uC694.\n";
    const struct {
        // A reference, so the rows point to the strings above instead of copying them.
        const std::string& text;
        const char* charset;
        std::uint32_t bit;
    } cases[] = {
        {english, "UTF-8", DTCT_UTF8},       {english, "UTF-16LE", DTCT_UCS2},
        {english, "UTF-16BE", DTCT_UCS2},    {english, "UCS-4LE", DTCT_UCS4},
        {japanese, "UTF-8", DTCT_UTF8},      {japanese, "CP932", DTCT_SJIS},
        {japanese, "EUC-JP", DTCT_EUCJP},    {japanese, "ISO-2022-JP", DTCT_ISO2022JP},
        {japanese, "UTF-16LE", DTCT_UCS2},   {japanese, "UCS-4BE", DTCT_UCS4},
        {simplified, "UTF-8", DTCT_UTF8},    {simplified, "GBK", DTCT_GBK},
        {simplified, "UTF-16BE", DTCT_UCS2}, {traditional, "UTF-8", DTCT_UTF8},
        {traditional, "BIG5", DTCT_BIG5},    {korean, "UTF-8", DTCT_UTF8},
        {korean, "EUC-KR", DTCT_KSC},        {korean, "UTF-16LE", DTCT_UCS2},
    };
    for (const auto& [text, charset, bit] : cases) {
        // Each line is encoded on its own and ends with a line feed. In ISO-2022-JP this brings
        // the text back to ASCII, so copies can follow each other.
        const std::string line = iconvText("UTF-8", charset, text);
        // The prefix UTF-1 matches the two forms of UTF-16 but not UTF-8.
        const std::size_t unit = std::strncmp(charset, "UCS", 3) == 0     ? 4
                                 : std::strncmp(charset, "UTF-1", 5) == 0 ? 2
                                                                          : 1;
        // The extra letters move the characters against the borders of the blocks. For wide
        // encodings the letters are converted too, so that the code units stay aligned: 3 letters
        // in UCS-4 are 12 bytes.
        for (std::size_t shift = 0; shift <= 5; ++shift) {
            const std::string start =
                unit == 1 ? std::string(shift, 'a') : iconvText("UTF-8", charset, std::string(shift, 'a'));
            const std::uint32_t result = detect(start + repeat(line, 300'000));
            EXPECT_NE(result & bit, 0U)
                << charset << " " << text << " shifted by " << shift << ": " << std::hex << result;
        }
    }
}

TEST(TextDetection, ReadsFilesAndNothingElse) {
    TemporaryFolder folder;
    writeFile(folder.file("text"), "abc\n");
    writeFile(folder.file("empty"), "");
    // Opening a pipe for reading normally waits for a writer, and there is none here. If
    // dtctText() tried it, the test would hang.
    ASSERT_EQ(mkfifo(folder.file("pipe").c_str(), 0600), 0);
    EXPECT_EQ(dtctText(folder.file("text").c_str()), static_cast<std::int32_t>(DTCT_ASCII | DTCT_LF));
    for (const char* name : {"empty", "missing", "pipe", "."}) {
        EXPECT_EQ(dtctText(folder.file(name).c_str()), -1) << name;
    }
    EXPECT_EQ(dtctText(nullptr), -1);

    // As long as no encoding fits better than all others, reading goes on. The last block that is read begins
    // at 4 MiB. When a block can't be read, the result of the earlier blocks counts.
    std::vector<std::int64_t> offsets;
    // Pretends to be a text of 1 TiB that consists of the letter a, without storing it. Blocks
    // that begin at `end` or later can't be read. The offset is noted before that is decided, so
    // refused blocks are in the list too.
    const auto tied = [&](std::int64_t end) {
        return quillmark::detectText(std::int64_t{1} << 40,
                                     [&](std::int64_t offset, std::span<std::uint8_t> block) {
                                         offsets.push_back(offset);
                                         std::ranges::fill(block, 'a');
                                         return offset < end;
                                     });
    };
    EXPECT_EQ(tied(INT64_MAX), static_cast<std::int32_t>(DTCT_ASCII));
    // Must stay right after the first call, because the later calls append to the same list.
    EXPECT_EQ(offsets.back(), 0x400000);
    EXPECT_EQ(tied(4096), static_cast<std::int32_t>(DTCT_ASCII));
    // Not even the first block can be read, so there is no earlier result to return.
    EXPECT_EQ(tied(0), -1);
}
