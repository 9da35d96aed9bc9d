/*
 * Tests the two converting streams from end to end: bytes of a character set are read as UTF-16
 * with the low byte first, and UTF-16 is written as bytes of a character set. Most tests send a
 * text through decode or encode, which put a converting stream over a string stream, and compare
 * the result with fixed bytes or with what iconvText gives. Others build the streams themselves to
 * reach limits, flushes, failing sources and detection of the encoding.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <random>
#include <sstream>

#include "common/streams/LxGzipStream.h"
#include "common/streams/LxKVLOStream.h"
#include "common/streams/LxKVLStream.h"
#include "support/faults.h"
#include "support/iconvText.h"
#include "support/runTool.h"

using TrelCommon::LxGzipStream;
using TrelCommon::LxKVLOStream;
using TrelCommon::LxKVLStream;
using LineEnd = LxKVLOStream::LF_CONVERT;
using namespace std::string_literals;

namespace {

// The iterators work on the stream's buffer, so white space is kept and the reading itself sets no
// state bits. A bad bit found afterwards comes from the stream class.
std::string readAll(std::istream& stream) {
    return {std::istreambuf_iterator<char>(stream), {}};
}

// Gives UTF-16LE bytes, so "a" becomes "a\0". A null charset makes the stream find the encoding
// itself.
std::string decode(const std::string& bytes, const char* charset) {
    std::istringstream source(bytes);
    LxKVLStream stream(&source, charset);
    EXPECT_TRUE(stream.is_open()) << charset;
    return readAll(stream);
}

// The inner block destroys the stream before the target is read, because the stream may hold back
// its last characters until then. The last argument, false, leaves out the byte order mark.
std::string encode(const std::u16string& text, const char* charset, LineEnd lineEnd = LineEnd::LF,
                   bool bigEndian = true) {
    std::ostringstream target;
    {
        LxKVLOStream stream(&target, charset, bigEndian, lineEnd, false);
        EXPECT_TRUE(stream.is_open()) << charset;
        stream.writeString(icu::UnicodeString(text.data(), static_cast<int>(text.size())));
        EXPECT_TRUE(stream.good());
    }
    return target.str();
}

// The reading stream gets name, iconv gets iconvName, and letters is the UTF-8 text that both
// convert. Each letter must exist in the character set, since whole texts are compared in both
// directions.
struct Charset {
    const char* name;
    const char* iconvName;
    const char* letters;
};
// The UTF-8 row has characters of one, two, three and four bytes; the last of them takes two
// UTF-16 units.
const Charset charsets[] = {
    {"Shift_JIS", "CP932", "aZ 漢字かなカナ｡ｱ"},
    {"windows-31j", "CP932", "①髙"},
    {"EUC-JP", "EUC-JP", "漢字かな9"},
    {"ISO-2022-JP", "ISO-2022-JP", "漢字ab"},
    {"gb2312", "GBK", "汉字abc中"},
    {"Big5", "BIG5", "漢字abc中"},
    {"KS_C_5601-1987", "EUC-KR", "한글abc"},
    {"UTF-8", "UTF-8", "aé漢😀"},
};

}  // namespace

TEST(CharsetStreams, ConvertAsIconvDoes) {
    std::mt19937 random(7);
    for (const Charset& charset : charsets) {
        SCOPED_TRACE(charset.name);
        // The streams convert a text in blocks. This text is so long that in most character sets, some
        // characters lie across the end of a block.
        std::string text;
        // The zero to two x's in each round shift the following characters, so that they meet the
        // end of a block at varying places. The fixed seed gives the same text in every run.
        while (text.size() < 30000) {
            text += charset.letters + std::string(random() % 3, 'x') + "\n";
        }
        const std::string bytes = iconvText("UTF-8", charset.iconvName, text);
        const std::string utf16 = iconvText("UTF-8", "UTF-16LE", text);
        // With EXPECT_EQ, a failure would print both texts, each tens of thousands of bytes long.
        EXPECT_TRUE(decode(bytes, charset.name) == utf16);
        std::u16string units(utf16.size() / 2, u' ');
        // This takes over the bytes as they are, so it needs a machine that stores the low byte
        // first, like UTF-16LE.
        std::memcpy(units.data(), utf16.data(), utf16.size());
        // The writing stream is tested with other names for some character sets. The suffix s
        // makes the comparison one of contents; two plain pointers would be compared by address.
        const char* const target = charset.iconvName == "CP932"s    ? "WINDOWS31J"
                                   : charset.iconvName == "GBK"s    ? "ChineseGBK"
                                   : charset.iconvName == "BIG5"s   ? "ChineseBIG5"
                                   : charset.iconvName == "EUC-KR"s ? "KoreanKSC"
                                                                    : charset.name;
        EXPECT_TRUE(encode(units, target) == bytes);
        // The byte order must make no difference to character sets that are made of single bytes.
        EXPECT_TRUE(encode(units, target, LineEnd::LF, false) == bytes);
    }
    // The character is U+6708, so the two byte orders give 67 08 and 08 67.
    EXPECT_EQ(encode(u"月", "UTF-16", LineEnd::LF, true), "\x67\x08");
    EXPECT_EQ(encode(u"月", "UTF-16", LineEnd::LF, false), "\x08\x67");
}

TEST(CharsetStreams, ReadingGoesOnBehindInvalidBytes) {
    // The invalid bytes vanish without a replacement character, and even ten thousand of them
    // don't end the reading.
    EXPECT_EQ(decode(std::string(10000, '\xFF') + "ab", "UTF-8"), "a\0b\0"s);
    // 83 begins a character of two bytes. Without its second byte it gives nothing.
    EXPECT_EQ(decode("\x83", "Shift_JIS"), "");
    // The byte order mark selects the low byte first and isn't part of the result. The literal is
    // in two pieces because the a would otherwise be read as another digit of the escape \xFE.
    EXPECT_EQ(decode("\xFF\xFE"
                     "a\0"s,
                     "UTF-16"),
              "a\0"s);
    // Without a mark, the high byte comes first. The next line has only half a unit, which is
    // dropped.
    EXPECT_EQ(decode("\0a"s, "UTF-16"), "a\0"s);
    EXPECT_EQ(decode("a", "UTF-16"), "");
    // At the end of the input the whole sequence disappears. With text behind it, only the escape
    // byte is dropped and "(I" is read as letters, so length 1 gives "a(Ix".
    for (const std::size_t length : {0, 1, 5000}) {
        // The escape sequence for half-width katakana isn't known.
        const std::string rest(length, 'x');
        EXPECT_EQ(decode("a\x1B(I" + rest, "ISO-2022-JP"),
                  iconvText("UTF-8", "UTF-16LE", length == 0 ? "a" : "a(I" + rest));
    }

    std::istringstream source("abc");
    // A stream with an unknown name must leave the source as it was, because the next stream still
    // expects to find all of "abc" there.
    LxKVLStream unknown(&source, "no-such-charset");
    EXPECT_FALSE(unknown.is_open());
    EXPECT_EQ(readAll(unknown), "");
    LxKVLStream stream(&source, "Shift_JIS");
    char byte = 0;
    // Three bytes are read, 'a', 0 and 'b', and two are put back, so reading goes on with the high
    // byte of 'a'.
    stream.get(byte).get(byte).get(byte);
    stream.unget().unget();
    EXPECT_EQ(readAll(stream), "\0b\0c\0"s);
}

// Each text is written once in one call and once byte by byte with a flush after every byte. Both
// ways must give the same bytes.
TEST(CharsetStreams, TextIsWrittenAsOneWhateverThePieces) {
    struct {
        std::u16string text;
        LineEnd lineEnd;
        // The expected bytes end at the first null byte, which suffices here: a null character
        // becomes a space within a text and is dropped at its end. Half a surrogate pair at the
        // end is dropped too. Characters that the character set lacks become '?' or 81 AC.
        const char* bytes;
    } const cases[] = {
        {u"A\r\nB\rC\nD\u2028E", LineEnd::CRLF, "A\r\nB\r\nC\r\nD\r\nE"},
        {u"A\r\nB", LineEnd::CR, "A\rB"},
        {u"A\0\nB"s, LineEnd::CRLF, "A \r\nB"},
        {u"A\xE9\u0E01", LineEnd::LF, "A?\x81\xAC"},
        {u"AB\xD800", LineEnd::LF, "AB"},
        {u"AB\0"s, LineEnd::LF, "AB"},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.bytes);
        EXPECT_EQ(encode(expected.text, "WINDOWS31J", expected.lineEnd), expected.bytes);
        std::ostringstream target;
        {
            LxKVLOStream stream(&target, "WINDOWS31J", true, expected.lineEnd, false);
            // Each unit goes in with its low byte first, although the stream is created with
            // bigEndian set: that argument concerns the output only. A flush may thus come in the
            // middle of a unit or between "\r" and "\n", and must neither convert half a unit nor
            // produce a second line end.
            for (const char16_t unit : expected.text) {
                stream.put(static_cast<char>(unit)).flush();
                stream.put(static_cast<char>(unit >> 8)).flush();
            }
        }
        EXPECT_EQ(target.str(), expected.bytes);
    }
    // The text switches to the Japanese set and has to switch back to ASCII at its end, which is
    // known only when the stream is closed.
    EXPECT_EQ(encode(u"漢", "ISO-2022-JP"), "\x1B$B4A\x1B(B");

    // The converted text is a little longer than the stream's buffer of 4,096 bytes. The last character has
    // to wait until the buffer has been written.
    EXPECT_EQ(encode(std::u16string(1366, u'あ'), "UTF-8").size(), 3U * 1366);
    // Every line end grows to two units, or four bytes. 1024 of them fill the 4096 bytes exactly
    // and the last one comes on top.
    EXPECT_EQ(encode(std::u16string(1025, u'\n'), "UTF-16", LineEnd::CRLF).size(), 4U * 1025);
}

TEST(CharsetStreams, LimitsCutTheOutput) {
    for (const bool writeBom : {false, true}) {
        // The limit counts bytes. An odd limit can't be filled with whole units, so less output is
        // fine but never more. With a limit of 1 there isn't even room for the byte order mark.
        for (unsigned int limit = 1; limit < 45; ++limit) {
            std::ostringstream target;
            LxKVLOStream stream(&target, "UTF-16", true, LineEnd::LF, writeBom);
            stream.setLimit(limit);
            stream.writeString(std::u16string(5000, u'a').c_str());
            EXPECT_TRUE(stream.isLimitOver());
            EXPECT_LE(target.str().size(), limit);
        }
    }
    // The line end "\r\n" comes in two pieces, but still becomes one line end.
    std::ostringstream lines;
    LxKVLOStream pieces(&lines, "WINDOWS31J", true, LineEnd::LF, false);
    pieces.setLimit(10);
    pieces.writeString(u"a\r").flush();
    pieces.writeString(u"\n").flush();
    EXPECT_FALSE(pieces.isLimitOver());
    pieces.writeString(u"b").flush();
    EXPECT_EQ(lines.str(), "a\nb");

    std::ostringstream target;
    LxKVLOStream stream(&target, "WINDOWS31J", true, LineEnd::LF, false);
    stream.setLimit(10);
    stream.writeString(u"abc");
    // Raw and converted output share one limit: 3 bytes of text and 5 raw bytes leave room for 2
    // of the 5 bytes from the stream. The text must come out before the raw bytes although nobody
    // flushes it.
    stream.writeRawBuffer("0123456789", 5);
    std::istringstream rest("ABCDE");
    stream.writeRawStream(rest);
    EXPECT_EQ(target.str(), "abc01234AB");
    // The length includes what was cut off: 3 + 5 + 5.
    EXPECT_EQ(stream.getOutputLength(), 13);
    EXPECT_TRUE(stream.isLimitOver());
    // Zero lifts the limit. What is written then passes whole and isn't added to the length.
    stream.setLimit(0);
    std::istringstream all("xyz");
    stream.writeRawStream(all);
    EXPECT_EQ(target.str(), "abc01234ABxyz");
    EXPECT_EQ(stream.getOutputLength(), 13);
}

TEST(CharsetStreams, FailuresOfTheOtherStreamShow) {
    const std::string text(20000, 'x');
    failAtEveryPoint("decode", [&](Faults& faults) {
        FaultyInput input(faults, text);
        LxKVLStream stream(&input, "Shift_JIS");
        const std::string result = readAll(stream);
        // A failed read ends the text just as a normal end does. Only the bad bit tells them
        // apart, so it is turned into an exception here.
        if (stream.bad()) {
            throw std::runtime_error("bad");
        }
        return result;
    });
    failAtEveryPoint("encode", [&](Faults& faults) {
        FaultyOutput output(faults);
        LxKVLOStream stream(&output, "WINDOWS31J", true, LineEnd::LF, false);
        // Without the flush, text could still wait in the stream when its state and the output are
        // checked.
        stream.writeString(icu::UnicodeString::fromUTF8(text)).flush();
        if (!stream.good()) {
            throw std::runtime_error("bad");
        }
        return output.bytes();
    });
    std::ostringstream target;
    LxKVLOStream stream(&target, "WINDOWS31J", true, LineEnd::LF, false);
    std::istringstream source(text);
    EXPECT_TRUE(stream.writeRawStream(source).good());
    EXPECT_TRUE(stream.writeRawStream(source).good());  // the source has ended, which is no failure
    // A source that could not be opened counts as a failure, unlike one that has ended, and adds
    // nothing to the target.
    std::ifstream missing("no/such/file");
    EXPECT_TRUE(stream.writeRawStream(missing).bad());
    EXPECT_EQ(target.str(), text);
}

TEST(CharsetStreams, LongReadsGiveWhatArrivedBeforeAFailure) {
    std::string text;
    for (int i = 0; i < 30000; ++i) {
        text += std::to_string(i);
    }
    const std::string packed = runTool({"gzip", "-c"}, text).output;
    // Half of the packed file makes the gzip stream fail in the middle of the text.
    std::istringstream source(packed.substr(0, packed.size() / 2));
    LxGzipStream cut(source);
    LxKVLStream stream(&cut, "Shift_JIS");
    // The block has room for the whole text at two bytes per character, so that a single read runs
    // into the failure.
    std::string block(2 * text.size(), '\0');
    stream.read(block.data(), static_cast<std::streamsize>(block.size()));
    EXPECT_TRUE(stream.bad());
    const auto count = static_cast<std::size_t>(stream.gcount());
    // The count is in UTF-16 bytes. The text has 138,890 characters, so more than 69,445 of
    // 277,780 bytes must arrive, about a quarter.
    EXPECT_GT(count, text.size() / 2);
    EXPECT_EQ(block.substr(0, count), iconvText("UTF-8", "UTF-16LE", text).substr(0, count));
}

TEST(CharsetStreams, FindTheEncodingThemselves) {
    const std::string japanese = "吾輩は猫である。名前はまだ無い。どこで生れたかとんと見当がつかぬ。\n";
    for (const char* name : {"EUC-JP", "ISO-2022-JP", "UTF-8"}) {
        std::istringstream source(iconvText("UTF-8", name, japanese + japanese));
        // The detection has to look at the source from its start, wherever it stands, and must
        // leave it there for the stream that reads it next.
        source.seekg(5);
        icu::UnicodeString charset;
        bool bigEndian = false;
        EXPECT_TRUE(LxKVLStream::detectEncoding(&source, charset, bigEndian));
        EXPECT_EQ(charset, icu::UnicodeString(name));
        EXPECT_EQ(source.tellg(), 0);
        LxKVLStream stream(&source, nullptr);
        EXPECT_EQ(readAll(stream), iconvText("UTF-8", "UTF-16LE", japanese + japanese));
    }
    const std::string declared = "<?xml version='1.0' encoding='utf8'?><a>é</a>";
    EXPECT_EQ(decode(declared, nullptr), iconvText("UTF-8", "UTF-16LE", declared));
    // Nothing can be detected in an empty source, so the stream doesn't open.
    std::istringstream empty;
    EXPECT_FALSE(LxKVLStream(&empty, nullptr).is_open());
}

TEST(CharsetStreams, UseStreamsThatThrow) {
    std::istringstream source("This text is short.");
    std::ostringstream target;
    // A short read at the end of the source sets failbit and would throw here. The converting
    // streams must keep such exceptions from the caller and leave both masks as they were.
    source.exceptions(std::ios::failbit | std::ios::badbit);
    target.exceptions(std::ios::failbit | std::ios::badbit);
    LxKVLStream decoded(&source, nullptr);
    EXPECT_EQ(readAll(decoded), iconvText("UTF-8", "UTF-16LE", source.str()));
    // The first stream has read the source to its end, so its state and position are reset before
    // it is copied.
    source.clear();
    source.seekg(0);
    LxKVLOStream encoded(&target, "WINDOWS31J", true, LineEnd::LF, false);
    EXPECT_TRUE(encoded.writeRawStream(source).good());
    EXPECT_EQ(target.str(), source.str());
    EXPECT_EQ(source.exceptions(), std::ios::failbit | std::ios::badbit);
    EXPECT_EQ(target.exceptions(), std::ios::failbit | std::ios::badbit);
}

TEST(CharsetStreams, TextsMayBeShorterThanAByteOrderMark) {
    // The cast gives both elements the same type, without which the list's type can't be deduced.
    // A UTF-8 byte order mark has three bytes, more than any of these texts, so bytes read in
    // search of it must not get lost.
    for (const char* const charset : {"UTF-8", static_cast<const char*>(nullptr)}) {
        EXPECT_EQ(decode("A", charset), "A\0"s);
        EXPECT_EQ(decode("OK", charset), "O\0K\0"s);
        EXPECT_EQ(decode("ä", charset), "\xE4\0"s);
    }
}

TEST(CharsetStreams, LoseNothingBehindALongEnglishBeginning) {
    // The beginning fits all the encodings below and is longer than the 2048 bytes used for
    // detection, so only the text behind it can show which one is right.
    const std::string english(5000, 'e');
    const std::string european = "Größe: 5 m, München, Łódź, 日本";
    const std::string japanese = "吾輩は猫である。名前はまだ無い。どこで生れたかとんと見当がつかぬ。\n";
    const std::pair<const char*, std::string> cases[] = {{"UTF-8", european},
                                                         {"UTF-8", japanese},
                                                         {"EUC-JP", japanese},
                                                         {"SHIFT_JIS", japanese},
                                                         {"ISO-2022-JP", japanese}};
    for (const auto& [name, text] : cases) {
        SCOPED_TRACE(name + text);
        std::istringstream source(iconvText("UTF-8", name, english + text));
        LxKVLStream stream(&source, nullptr);
        // Skips the English part, which takes 10,000 bytes in UTF-16.
        EXPECT_EQ(readAll(stream).substr(2 * english.size()), iconvText("UTF-8", "UTF-16LE", text));
    }
    // The stream finds the encoding from the first 2048 bytes. With one of the lengths below, these bytes end
    // within a character.
    for (std::size_t length = 2040; length < 2049; ++length) {
        const std::string text = "Für " + std::string(length, 'e') + "ü";
        std::istringstream source(text + "!");
        LxKVLStream stream(&source, nullptr);
        EXPECT_TRUE(readAll(stream) == iconvText("UTF-8", "UTF-16LE", text + "!")) << length;
    }
}
