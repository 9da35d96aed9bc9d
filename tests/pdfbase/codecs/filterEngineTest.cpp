/*
 * Checks the filters one at a time, below the level of chains, and then the memory blocks and
 * codec streams that carry their data. The helpers decode() and encode() put a string into a
 * Block, call the C interface and return the error code and the output together as an Outcome, so
 * that the tables can list both. Sample encoders supply the LZW data, which the engine itself
 * can't produce. The last tests call the block and stream functions directly, and there the order
 * of calls matters, because each step starts from the position and capacity that the step before
 * left.
 */
#include "pdfbase/codecs/filterEngine.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <climits>
#include <memory>
#include <random>
#include <string>

#include "pdfbase/io/codecStream.h"
#include "sampleEncoders.h"

using PDF_Base::ByteView;
using PDF_Base::FilterContTD;
using PDF_Base::FilterOutput;

namespace {

using namespace std::string_literals;

// Owns the memory of a block and frees it at the end of the scope. Copying is deleted, because two
// copies would free the same data.
struct Block : FtCMemBlockTD {
    explicit Block(const std::string& content = {}) {
        FtCMemBlockAppend(this, content.data(), static_cast<int>(content.size()));
        // Appending leaves the position behind the new bytes. Without the rewind, a filter would
        // start reading at the end.
        FtCMemBlockRewind(this, 0);
    }
    ~Block() { FtCMemBlockFree(this); }
    Block(const Block&) = delete;
    Block& operator=(const Block&) = delete;
    // Takes everything up to `length`, wherever the position is.
    std::string text() const {
        return {reinterpret_cast<const char*>(data), static_cast<std::size_t>(length)};
    }
};

// The output counts even when the result is an error, so a table row also fixes what is left after
// a fault.
struct Outcome {
    int result;
    std::string output;
    bool operator==(const Outcome&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Outcome& outcome) {
    return out << outcome.result << " and " << testing::PrintToString(outcome.output);
}

FilterContTD filterOf(int type) {
    FilterContTD filter;
    filter.type = type;
    return filter;
}

Outcome decode(const FilterContTD& filter, const std::string& input) {
    // The output block isn't empty at the start. A filter has to replace the old content, so an
    // expected "" also shows that "left over" is gone.
    Block in(input), out("left over");
    const int result = FtCDecode(&in, &out, &filter);
    return {result, out.text()};
}
// With ASCII85, flag 2 finishes the data with "~>", and flag 0 leaves the end mark out.
Outcome encode(const FilterContTD& filter, const std::string& input, int flag = 0) {
    Block in(input), out;
    const int result = FtCEncode(&in, &out, &filter, flag);
    return {result, out.text()};
}
std::string textOf(const Bytes& bytes) {
    return {bytes.begin(), bytes.end()};
}

// The error code is dropped here, so a failure to encode only shows when the result is decoded.
std::string deflated(const std::string& data) {
    return encode(filterOf(FILTER_FLATE), data).output;
}

}  // namespace

TEST(FilterEngine, DecodesAndReportsFaults) {
    const std::string zipped = deflated("some text, some text, some text");
    // Only the checksum is wrong, and all data could be unpacked. Still the result must be 8 with
    // no output.
    const std::string damagedEnd = zipped.substr(0, zipped.size() - 1) + char(zipped.back() ^ 1);
    // Blanks in ASCIIHex are skipped, and a single last digit is completed with 0: "6" becomes
    // 0x60, a backquote. An incomplete ASCII85 group of n characters gives n - 1 bytes: "ab" is
    // filled up with "u", and the first byte of the value is 0xC9, while "a" alone gives nothing.
    // "z" is only valid between groups. In RunLength, 2 copies the next 3 bytes, 0xFE repeats one
    // byte 257 - 254 = 3 times, and 0x80 ends the data.
    const struct {
        int type;
        std::string input;
        // ASCIIHex, ASCII85 and RunLength keep what they decoded before the data broke off or went
        // wrong: "414G" gives 10 and still "A".
        Outcome expected;
    } cases[] = {
        {FILTER_FLATE, "", {0, ""}},
        {FILTER_FLATE, zipped + "rubbish", {0, "some text, some text, some text"}},
        {FILTER_FLATE, damagedEnd, {8, ""}},
        {FILTER_FLATE, "no zlib data", {8, ""}},
        {FILTER_ASCIIHEX, "4 1>zz", {0, "A"}},
        {FILTER_ASCIIHEX, "41 6", {0, "A`"}},
        {FILTER_ASCIIHEX, "4G", {10, ""}},
        {FILTER_ASCIIHEX, "414G", {10, "A"}},
        {FILTER_ASCII85, "z~>", {0, "\0\0\0\0"s}},
        {FILTER_ASCII85, "9jq\no^~>", {0, "Man "}},
        {FILTER_ASCII85, "!!z", {9, ""}},
        {FILTER_ASCII85, "ab~>", {0, "\xC9"}},
        {FILTER_ASCII85, "a~>", {0, ""}},
        {FILTER_ASCII85, "9jqo^5sdq,70", {9, "Man ABCDE"}},
        {FILTER_ASCII85, "", {9, ""}},
        {FILTER_RUNLENGTH, "\x02"s + "ABC\xFE" + "D\x80" + "rest", {0, "ABCDDD"}},
        {FILTER_RUNLENGTH, "\x05"s + "AB", {0, "AB"}},
        {FILTER_RUNLENGTH, "\x00"s + "A\xFE", {0, "A"}},
        {FILTER_CCITT, "x", {0, ""}},  // a picture with 0 columns is empty
        {FILTER_UNSUPPORTED, "x", {5, ""}},
        {0, "x", {0, ""}},
        {12, "x", {0, ""}},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(decode(filterOf(one.type), one.input), one.expected)
            << "type " << one.type << " of " << testing::PrintToString(one.input);
    }
}

TEST(FilterEngine, Encodes) {
    // RunLength writes at most 128 equal bytes at once: 300 are 128 + 128 + 44, with the length
    // bytes 0x81, 0x81 and 257 - 44 = 0xD5. A pair already counts as a run, so "AAB" becomes a run
    // of two and one single byte. In ASCII85, "ABCDE" gives five characters for the first four
    // bytes and two for the last.
    const struct {
        int type;
        std::string input;
        int flag;
        Outcome expected;
    } cases[] = {
        {FILTER_ASCIIHEX, "\0\xAB"s, 0, {0, "00ab"}},
        {FILTER_ASCII85, "\0\0\0\0"s, 0, {0, "z\n"}},
        {FILTER_ASCII85, "Man ", 0, {0, "9jqo^\n"}},
        {FILTER_ASCII85, "ABCDE", 2, {0, "5sdq,70~>\n"}},
        {FILTER_ASCII85, "", 2, {0, "~>\n"}},
        {FILTER_RUNLENGTH, "", 0, {0, "\x80"}},
        {FILTER_RUNLENGTH, "A", 0, {0, "\0A\x80"s}},
        {FILTER_RUNLENGTH, "AB", 0, {0, "\1AB\x80"}},
        {FILTER_RUNLENGTH, "AAB", 0, {0, "\xFF"s + "A\0B\x80"s}},
        {FILTER_RUNLENGTH, "ABB", 0, {0, "\0A\xFF"s + "B\x80"}},
        {FILTER_RUNLENGTH, std::string(300, 'A'), 0, {0, "\x81"s + "A\x81" + "A\xD5" + "A\x80"}},
        {FILTER_LZW, "A", 0, {0, ""}},
        {FILTER_JBIG2, "A", 0, {0, ""}},
        {FILTER_UNSUPPORTED, "A", 0, {5, ""}},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(encode(filterOf(one.type), one.input, one.flag), one.expected)
            << "type " << one.type << " of " << testing::PrintToString(one.input);
    }
    const std::string lines = encode(filterOf(FILTER_ASCII85), std::string(14 * 4, 'x')).output;
    // Each group of four bytes gives five characters, so the line breaks after 13 groups.
    EXPECT_EQ(lines.find('\n'), 65U);
    // Compressed empty data isn't an empty string, so this is another case than the empty input in
    // the decoding test.
    EXPECT_EQ(decode(filterOf(FILTER_FLATE), deflated("")), (Outcome{0, ""}));
}

TEST(FilterEngine, EncodedBytesComeBack) {
    std::mt19937 random(7);
    std::string noise(1000000, '\0'), text;
    for (char& byte : noise) {
        byte = static_cast<char>(random());
    }
    while (text.size() < 100000) {
        // Runs of up to 299 bytes are longer than one RunLength step can hold. The bytes are 0,
        // 100 or 200, and the zeros also bring "z" groups into the ASCII85 data.
        text.append(random() % 300, static_cast<char>(random() % 3 * 100));
    }
    for (const int type : {FILTER_FLATE, FILTER_ASCIIHEX, FILTER_ASCII85, FILTER_RUNLENGTH}) {
        for (const std::string& data : {noise, text}) {
            // Flag 2 matters for ASCII85: data that ends with an incomplete group and has no "~>"
            // is reported as 9.
            const Outcome encoded = encode(filterOf(type), data, 2);
            EXPECT_EQ(encoded.result, 0);
            EXPECT_TRUE(decode(filterOf(type), encoded.output) == (Outcome{0, data})) << type;
        }
    }
}

// The packed data is cut to every shorter length. Decoding must give everything that is packed in front of
// the cut. One packed byte can stand for a thousand bytes, so zlib may still have many bytes to hand out when
// it has read all its input.
TEST(FilterEngine, CutFlateDataGivesAllThatItStillHolds) {
    const std::string data(100000, 'x');
    const std::string zipped = deflated(data);
    std::size_t before = 0;
    for (std::size_t length = 1; length < zipped.size(); ++length) {
        const Outcome cut = decode(filterOf(FILTER_FLATE), zipped.substr(0, length));
        // A missing end is no fault, unlike a wrong checksum.
        EXPECT_EQ(cut.result, 0);
        EXPECT_GE(cut.output.size(), before);
        before = cut.output.size();
    }
    // The longest cut only lacks the last byte of the checksum, so all the data must be there.
    EXPECT_EQ(before, data.size());
}

TEST(FilterEngine, FlateDataWithPresetDictionaryIsRefused) {
    z_stream stream{};
    ASSERT_EQ(deflateInit(&stream, 9), Z_OK);
    const std::string dictionary = "some text";
    // zlib takes the dictionary only after deflateInit() and before the first deflate(). The
    // header then says that a dictionary is needed, which a PDF filter has no way to get.
    deflateSetDictionary(&stream, reinterpret_cast<const Bytef*>(dictionary.data()), 9);
    std::string data = dictionary, output(100, '\0');
    stream.next_in = reinterpret_cast<Bytef*>(data.data());
    stream.avail_in = 9;
    stream.next_out = reinterpret_cast<Bytef*>(output.data());
    stream.avail_out = 100;
    EXPECT_EQ(deflate(&stream, Z_FINISH), Z_STREAM_END);
    output.resize(stream.total_out);
    deflateEnd(&stream);
    EXPECT_EQ(decode(filterOf(FILTER_FLATE), output), (Outcome{8, ""}));
}

TEST(FilterEngine, DecodesLzw) {
    std::mt19937 random(3);
    Bytes data(60000);  // fills the table several times
    for (auto& byte : data) {
        // Only 16 values are used, because the last sample has a minimum code size of 4 and so has
        // codes of its own just for 0 to 15.
        byte = static_cast<std::uint8_t>(random() % 16);
    }
    const Bytes equal(5000, 7);  // most codes name a table entry that isn't complete yet
    for (const LzwSample sample : {LzwSample{}, LzwSample{false, false}, LzwSample{false, true, 8, false},
                                   LzwSample{true, false, 8}, LzwSample{true, false, 4}}) {
        FilterContTD filter = filterOf(FILTER_LZW);
        // The decoder can't see these settings in the data. They must match the ones used for
        // encoding, or the code width changes at the wrong place.
        filter.earlyChange = sample.earlyChange;
        filter.lzwVariant = sample.lowestBitFirst;
        filter.gifMinimumCodeSize = sample.minimumCodeSize;
        for (const Bytes& content : {data, equal, Bytes{}}) {
            EXPECT_TRUE(decode(filter, textOf(encodeLzw(content, sample))) == (Outcome{0, textOf(content)}))
                << sample.earlyChange << sample.lowestBitFirst << sample.minimumCodeSize << content.size();
        }
    }

    FilterContTD filter = filterOf(FILTER_LZW);
    filter.earlyChange = 1;
    const std::string packed = textOf(encodeLzw({'A', 'B', 'A', 'B', 'C'}));
    EXPECT_EQ(decode(filter, packed + "\r\n"), (Outcome{0, "ABABC"}));
    // After the end code, a line end is accepted. Another byte is a fault, and the result is then
    // its index in the input and not one of the usual codes.
    EXPECT_EQ(decode(filter, packed + "\r\nx"), (Outcome{static_cast<int>(packed.size()) + 2, ""}));
    // Four bytes hold three whole codes of 9 bits: the clear code, "A" and "B". The remaining 5
    // bits are dropped without an error.
    EXPECT_EQ(decode(filter, packed.substr(0, 4)), (Outcome{0, "AB"}));
    EXPECT_EQ(decode(filter, "\xFF\xFF\xFF\xFF"), (Outcome{8, ""}));  // a code that the table doesn't have
    EXPECT_EQ(decode(filter, ""), (Outcome{0, ""}));
}

TEST(FilterEngine, UndoesPredictors) {
    // Predictor 12 adds the row above, so 1 over 1 gives 2. With 11 each byte adds its left
    // neighbour: 5, 3, 3, 3 becomes 5, 8, 11, 14. TIFF (2) adds samples and not bytes: 0x00FF +
    // 0x0001 gives 0x0100, with a carry into the high byte. At 1 bit the sum wraps, so FF becomes
    // AA. The values 3 and 16 leave the data as it is.
    const struct {
        // `rows` is only an upper limit, and 0 means no limit. 21 bytes hold 4 PNG rows of 1 + 4
        // bytes, and the byte left over is dropped. Sizes near INT_MAX must be refused before a
        // row length computed from them can overflow.
        int predictor, columns, rows, bits, colors;
        std::string input;
        Outcome expected;
    } cases[] = {
        {12, 4, 0, 8, 1, "\2\1\1\1\1\2\1\1\1\1", {0, "\1\1\1\1\2\2\2\2"}},
        {11, 4, 0, 8, 1, "\1\5\3\3\3", {0, "\5\x8\xB\xE"}},
        {15, 4, 0, 8, 1, "\5\1\1\1\1", {8, ""}},
        {15, 4, 0, 8, 1, std::string(21, '\0'), {0, std::string(16, '\0')}},
        {15, 4, INT_MAX, 8, 1, std::string(21, '\0'), {0, std::string(16, '\0')}},
        {15, 4, 2, 8, 1, std::string(21, '\0'), {0, std::string(8, '\0')}},
        {15, 4, 0, 0, 1, std::string(21, '\0'), {8, ""}},
        {15, INT_MAX, 0, INT_MAX, INT_MAX, std::string(21, '\0'), {8, ""}},
        {2, INT_MAX, INT_MAX, 16, INT_MAX, std::string(21, '\0'), {8, ""}},
        {2, 4, 0, 8, 1, std::string(21, '\0'), {0, std::string(20, '\0')}},
        {2, 2, 0, 8, 3, "\x10\x20\x30\1\2\3", {0, "\x10\x20\x30\x11\x22\x33"}},
        {2, 2, 0, 16, 1, "\0\xFF\0\1"s, {0, "\0\xFF\1\0"s}},
        {2, 8, 0, 1, 1, "\xFF", {0, "\xAA"}},
        {2, 8, 0, 1, 3, "\xFF\xFF\xFF", {8, ""}},
        {3, 4, 0, 8, 1, "as it is", {0, "as it is"}},
        {16, 4, 0, 8, 1, "as it is", {0, "as it is"}},
    };
    for (const auto& one : cases) {
        FilterContTD filter = filterOf(FILTER_FLATE);
        filter.predictor = one.predictor;
        filter.columns = one.columns;
        filter.rows = one.rows;
        filter.bitsPerComponent = one.bits;
        filter.colors = one.colors;
        EXPECT_EQ(decode(filter, deflated(one.input)), one.expected)
            << one.predictor << " over " << testing::PrintToString(one.input);
    }
    // The predictor also runs when ASCII85 data lacks its end mark.
    FilterContTD filter = filterOf(FILTER_ASCII85);
    filter.predictor = 12;
    // A row is one tag and one byte. Both rows are 2, 1, so the second adds the 1 above it and
    // gives 2. The four bytes fill exactly one ASCII85 group.
    filter.columns = filter.colors = 1;
    filter.bitsPerComponent = 8;
    EXPECT_EQ(decode(filter, encode(filterOf(FILTER_ASCII85), "\2\1\2\1").output), (Outcome{0, "\1\2"}));
}

// A few kilobytes of data can stand for a very large output. Every filter stops before its output exceeds the
// limit.
TEST(FilterEngine, OutputStopsAtItsLimit) {
    constexpr std::size_t limit = 100000;
    const Bytes zeros(limit + 1);
    for (const int type : {FILTER_FLATE, FILTER_LZW, FILTER_ASCIIHEX, FILTER_ASCII85, FILTER_RUNLENGTH}) {
        // Output of exactly the limit is allowed, and one byte more gives 2.
        for (const std::size_t excess : {0U, 1U}) {
            FilterContTD filter = filterOf(type);
            filter.earlyChange = 1;
            const Bytes data(limit + excess);
            Bytes packed = encodeLzw(data);
            if (type != FILTER_LZW) {
                FilterOutput encoded;
                ASSERT_EQ(PDF_Base::encodeFilter(data, filter, true, encoded), 0);
                packed = encoded.take();
            }
            FilterOutput output(limit);
            EXPECT_EQ(PDF_Base::decodeFilter(packed, filter, output), excess == 0 ? 0 : 2) << type;
            EXPECT_LE(output.size(), limit);
        }
    }
}

// In these steps the capacity always stays above the length: 10 bytes get 32, but 64 bytes get 96,
// although 64 is a multiple of 32 itself.
TEST(MemoryBlock, GrowsInSteps) {
    FtCMemBlockTD block;
    EXPECT_EQ(FtCMemBlockAppend(&block, std::string(10, 'a').data(), 10), 0);
    EXPECT_EQ(block.capacity, 32);
    // A freed block must be ready for use again, since the next append starts with it directly.
    FtCMemBlockFree(&block);
    FtCMemBlockAppend(&block, std::string(64, 'a').data(), 64);
    EXPECT_EQ(block.capacity, 96);
    FtCMemBlockAppend(&block, std::string(32, 'b').data(), 32);  // 32 bytes would fit, but the block grows
    EXPECT_EQ(block.capacity, 5120);
    FtCMemBlockFree(&block);

    ASSERT_EQ(FtCMemBlockInit(&block, 4096), 0);
    FtCMemBlockAppend(&block, std::string(2000, 'a').data(), 2000);
    FtCMemBlockAppend(&block, std::string(3000, 'b').data(), 3000);
    EXPECT_EQ(block.capacity, 25600);

    // The content ends where the last append ends. A rewind keeps the content with flag 0, and drops it with
    // flag 1.
    block.position = 10;
    FtCMemBlockAppend(&block, "xyz", 3);
    EXPECT_EQ(block.length, 13);
    EXPECT_EQ(FtCMemBlockRewind(&block, 0)->length, 13);
    char read[20];
    // A read returns the number of bytes it got. Of 13 bytes, 11 come first, then the remaining 2,
    // then 0 at the end.
    EXPECT_EQ(FtCMemBlockRead(&block, read, 11), 11);
    EXPECT_EQ(std::string(read, 11), "aaaaaaaaaax");
    EXPECT_EQ(FtCMemBlockRead(&block, read, 11), 2);
    EXPECT_EQ(FtCMemBlockRead(&block, read, 11), 0);

    // An append with an impossible length changes nothing.
    const FtCMemBlockTD before = block;
    EXPECT_EQ(FtCMemBlockAppend(&block, read, -1), 2);
    // The position is 13 here, so the new length wouldn't fit into an int. The refusal must come
    // before any copying, because `read` has only 20 bytes.
    EXPECT_EQ(FtCMemBlockAppend(&block, read, INT_MAX), 2);
    EXPECT_EQ(block.length, before.length);
    EXPECT_EQ(block.data, before.data);
    FtCMemBlockRewind(&block, 1);
    EXPECT_EQ(block.length, 0);
    EXPECT_EQ(block.capacity, 25600);
    FtCMemBlockFree(&block);
}

TEST(CodecStream, BehavesLikeAFile) {
    // A hint is raised to the next multiple of 32, even when it is one already: 8160 gives 8192.
    // The large hint of 20000 gets a smaller block instead, and three blocks of 6688 bytes hold
    // 20064.
    const unsigned sizes[][2] = {{0, 8192}, {100, 128}, {8160, 8192}, {8192, 8224}, {20000, 6688}};
    for (const auto& [hint, size] : sizes) {
        EXPECT_EQ(PDF_Base::codecBlockSize(hint), size);
    }

    const std::string data = std::string(9000, 'a') + std::string(1000, 'b');
    std::unique_ptr<FtCMemStream, int (*)(FtCMemStream*)> stream(FtCMemStreamOpen(), FtCMemStreamClose);
    // The result counts bytes, where fwrite() would count the 1000 items. Writing leaves the
    // position at the start, so the data can be read at once.
    EXPECT_EQ(FtCMemStreamWrite(data.data(), 10, 1000, stream.get()), 10000U);
    EXPECT_EQ(FtCMemStreamTell(stream.get()), 0);
    FtCMemStreamSeek(stream.get(), 0, SEEK_END);
    EXPECT_EQ(FtCMemStreamTell(stream.get()), 10000);
    FtCMemStreamSeek(stream.get(), 10001, SEEK_SET);  // behind the end: the position stays
    EXPECT_EQ(FtCMemStreamTell(stream.get()), 10000);
    // 3 is none of the three seek origins.
    EXPECT_EQ(FtCMemStreamSeek(stream.get(), 0, 3), 1);

    FtCMemStreamSeek(stream.get(), 8995, SEEK_SET);
    Block block("head");
    // The constructor rewound the block. Without this line the append would write over "head".
    block.position = 4;
    EXPECT_EQ(FtCMemBlockAppendStream(&block, stream.get()), 0);
    EXPECT_EQ(block.text(), "head" + data.substr(8995));

    char rest[10];
    EXPECT_EQ(FtCMemStreamRead(rest, 1, 10, stream.get()), 0U);
    // A read at the end makes the position invalid, but it isn't an error: FtCMemStreamError()
    // still gives 0.
    EXPECT_EQ(FtCMemStreamTell(stream.get()), -1);
    EXPECT_EQ(FtCMemStreamRead(rest, 1, 10, stream.get()), 0U);
    EXPECT_EQ(FtCMemStreamError(stream.get()), 0);
    EXPECT_EQ(FtCMemStreamClose(nullptr), 0);
}
