#include <gmock/gmock.h>

#include <sstream>

#include "imaging/graphic.h"
#include "support/pictureFiles.h"
#include "support/temporaryFolder.h"
#include "support/texts.h"

using namespace qmgs;

namespace {

// The colours of all points of an uncompressed picture. Each point has 6 hexadecimal digits for red, green
// and blue, and 2 more when the picture has alpha.
std::string colorsOf(const Picture& picture) {
    std::ostringstream text;
    text << std::hex;
    const auto put = [&text](unsigned value) { text << value / 16 << value % 16; };
    const std::size_t perRow = picture.samples.size() / static_cast<std::size_t>(picture.rows);
    for (std::size_t i = 0; i < static_cast<std::size_t>(picture.columns * picture.rows); ++i) {
        const std::size_t row = i / static_cast<std::size_t>(picture.columns);
        const std::size_t column = i % static_cast<std::size_t>(picture.columns);
        const std::uint8_t* point = &picture.samples[row * perRow] + 3 * column;
        if (picture.colorSpace == GS_INDEXED) {
            const std::size_t bit = column * static_cast<std::size_t>(picture.bits);
            const unsigned byte = picture.samples[row * perRow + bit / 8];
            const unsigned index =
                byte >> (8 - static_cast<std::size_t>(picture.bits) - bit % 8) & ((1U << picture.bits) - 1);
            point = &picture.palette.at(3 * index);
        }
        text << (i == 0 ? "" : " ");
        std::for_each(point, point + 3, put);
        if (!picture.alpha.empty()) {
            put(picture.alpha[i]);
        }
    }
    return text.str();
}

// --- BMP, whose header has many versions

struct Bmp {
    std::uint32_t headerSize = 40;
    int bits = 24;
    std::uint32_t compression = 0;
    std::string masks = {};    // behind the first 40 bytes of the header
    std::string palette = {};  // each entry has 3 or 4 bytes
    std::string points = {};
    int rows = 2;
    std::uint32_t colors = 0;

    std::string file() const {
        std::string header = littleEndian(headerSize, 4);
        if (headerSize == 12) {
            header += littleEndian(3, 2) + littleEndian(static_cast<std::uint32_t>(rows), 2);
        } else {
            header += littleEndian(3, 4) + littleEndian(static_cast<std::uint32_t>(rows), 4);
        }
        header += littleEndian(1, 2) + littleEndian(static_cast<std::uint32_t>(bits), 2);
        if (headerSize != 12) {
            header += littleEndian(compression, 4) + std::string(12, '\0') + littleEndian(colors, 4) +
                      littleEndian(0, 4) + masks;
        }
        header.resize(std::max<std::size_t>(header.size(), headerSize));
        // Behind the palette there is a gap, which the offset of the points takes into account.
        const std::string front = header + palette + "gap";
        return "BM" + std::string(8, '\0') + littleEndian(static_cast<std::uint32_t>(14 + front.size()), 4) +
               front + points;
    }
};

using namespace std::string_literals;

TEST(Bmp, EveryHeaderAndPacking) {
    const std::string expected = "ff0000 00ff00 0000ff ffffff 000000 ff00ff";
    const std::string quads =
        "\0\0\0\0\0\0\xFF\0\0\xFF\0\0\xFF\0\0\0\xFF\xFF\xFF\0\xFF\0\xFF\0"s;  // black, red, green, ...
    const std::string triples = "\0\0\0\0\0\xFF\0\xFF\0\xFF\0\0\xFF\xFF\xFF\xFF\0\xFF"s;
    const std::string byteMasks = littleEndian(0xFF0000, 4) + littleEndian(0xFF00, 4) + littleEndian(0xFF, 4);
    const std::string alphaMask = littleEndian(0xFF000000, 4);
    const std::string highMasks =
        littleEndian(0xFF000000, 4) + littleEndian(0xFF0000, 4) + littleEndian(0xFF00, 4);
    const std::string high = "\0\0\0\xFF\0\0\xFF\0\0\xFF\0\0\0\xFF\xFF\xFF\0\0\0\0\0\xFF\0\xFF"s;
    const auto shorts = [](std::vector<std::uint32_t> values) {
        std::string text;
        for (const std::uint32_t value : values) {
            text += littleEndian(value, 2);
        }
        return text;
    };
    const std::string five = shorts({0x7C00, 0x3E0, 0x1F, 0, 0x7FFF, 0, 0x7C1F, 0});
    const std::string six = shorts({0xF800, 0x7E0, 0x1F, 0, 0xFFFF, 0, 0xF81F, 0});
    const std::string sixMasks = littleEndian(0xF800, 4) + littleEndian(0x7E0, 4) + littleEndian(0x1F, 4);
    const std::string wideUp = "\xFF\xFF\xFF\0\0\0\xFF\0\xFF\0\0\0\0\0\xFF\0\xFF\0\xFF\0\0\0\0\0"s;

    const Bmp cases[] = {
        {.points = wideUp},
        {.headerSize = 12, .points = wideUp},
        {.points = wideUp.substr(12) + wideUp.substr(0, 12), .rows = -2},
        {.bits = 8, .palette = quads, .points = "\4\0\5\0\1\2\3\0"s, .colors = 6},
        {.headerSize = 12, .bits = 8, .palette = triples, .points = "\4\0\5\0\1\2\3\0"s},
        {.bits = 4, .palette = quads, .points = "\x40\x50\0\0\x12\x30\0\0"s, .colors = 6},
        {.headerSize = 124, .bits = 16, .points = five.substr(8) + five.substr(0, 8)},
        {.bits = 16, .compression = 3, .masks = sixMasks, .points = six.substr(8) + six.substr(0, 8)},
        {.headerSize = 52, .bits = 16, .compression = 3, .masks = sixMasks, .points = six, .rows = -2},
        {.bits = 32, .compression = 3, .masks = highMasks, .points = high, .rows = -2},
        {.headerSize = 108, .bits = 32, .compression = 3, .masks = highMasks, .points = high, .rows = -2},
        // Runs, single points, a jump over the black point, and the end mark.
        {.bits = 8,
         .compression = 1,
         .palette = quads,
         .points = "\1\4\0\2\1\0\1\5\0\0\0\3\1\2\3\0\0\1"s,
         .colors = 6},
        {.bits = 4, .compression = 2, .palette = quads, .points = "\3\x40\0\0\0\3\x12\x30\0\1"s, .colors = 6},
    };
    for (const Bmp& one : cases) {
        SCOPED_TRACE(&one - cases);
        // With compression 2, the two colours of a run take turns: here white, black, white.
        const bool lastIsWhite = one.compression == 2;
        EXPECT_EQ(colorsOf(readPicture(bytesOf(one.file()))),
                  lastIsWhite ? "ff0000 00ff00 0000ff ffffff 000000 ffffff" : expected);
    }

    // Alpha counts only when the header has a mask for it, and when it isn't 0 in all points.
    const std::string rest = "\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"s;
    const auto colorsWith = [&](std::uint32_t headerSize, char alpha) {
        const Bmp bmp{headerSize, 32, 3, byteMasks + alphaMask, {}, "\0\0\xFF"s + alpha + rest, -2};
        return colorsOf(readPicture(bytesOf(bmp.file()))).substr(0, 15);
    };
    EXPECT_EQ(colorsWith(56, '\x80'), "ff000080 000000");
    EXPECT_EQ(colorsWith(56, '\0'), "ff0000 000000 0");
    EXPECT_EQ(colorsWith(52, '\x80'), "ff0000 000000 0");
}

// --- what is passed on and what is decoded

TEST(Jpeg, PassesOnWhatPdfReadersUnderstand) {
    const auto compressionOf = [](const std::string& file) { return readPicture(bytesOf(file)).compression; };
    const std::string colors = pnmPicture(3);
    EXPECT_EQ(compressionOf(runPipeline({{"cjpeg"}}, colors)), GS_DCT);
    EXPECT_EQ(compressionOf(runPipeline({{"cjpeg", "-progressive"}}, colors)), GS_DCT);
    EXPECT_EQ(compressionOf(runPipeline({{"cjpeg", "-arithmetic"}}, colors)), GS_PLAIN);

    // Without Adobe's marker only the names of the components tell that they are red, green and blue.
    std::string named = runPipeline({{"cjpeg", "-rgb", "-quality", "100"}}, colors);
    EXPECT_EQ(compressionOf(named), GS_DCT);
    const std::size_t marker = named.find("\xFF\xEE");
    ASSERT_NE(marker, std::string::npos);
    named.erase(marker, 16);
    const Picture picture = readPicture(bytesOf(named));
    EXPECT_EQ(picture.compression, GS_PLAIN);
    const std::string& expected = colors;
    const std::size_t start = expected.size() - picture.samples.size();
    for (std::size_t i = 0; i < picture.samples.size(); ++i) {
        ASSERT_NEAR(picture.samples[i], static_cast<std::uint8_t>(expected[start + i]), 4);
    }
}

TEST(Gif, FirstPictureInItsOwnSizeAndColors) {
    const std::string screen =
        "GIF89a" + littleEndian(100, 2) + littleEndian(100, 2) + "\x80\0\0"s + "\1\1\1\2\2\2"s;
    const std::string comment = "!\xFE\5hello\0"s;
    const std::string second = "!\xF9\4\1\0\0\1\0"s;
    const std::string place =
        "," + littleEndian(9, 2) + littleEndian(9, 2) + littleEndian(2, 2) + littleEndian(2, 2);
    // The codes are 4 for "clear", 0 1 1 3 for the points, and 5 for the end. The first four codes have 3
    // bits, and the last two have 4.
    const std::string data = "\2\3\x44\x32\5\0;"s;
    Picture picture = readPicture(
        bytesOf(screen + comment + second + place + "\x81" + "\0\0\0\xFF\0\0\0\xFF\0\0\0\xFF"s + data));
    EXPECT_EQ(picture.bits, 2);
    EXPECT_EQ(colorsOf(picture), "000000 ff0000 ff0000 0000ff");
    ASSERT_TRUE(picture.transparent);
    EXPECT_EQ(picture.transparent->low, 1U);

    // A picture without colours of its own uses those of `screen`. These are only the colours 0 and 1, so the
    // last point, which has the colour 3, becomes black.
    picture = readPicture(bytesOf(screen + place + "\0"s + data));
    EXPECT_EQ(colorsOf(picture), "010101 020202 020202 000000");
    EXPECT_FALSE(picture.transparent);
}

TEST(Graphic, ReadsFromTheStreamsPositionAndSaysWhatFailed) {
    const std::string file = runPipeline({{"pnmtopng"}}, pnmPicture(3));
    std::istringstream stream("in front" + file);
    stream.seekg(8);
    stream.exceptions(std::ios::failbit | std::ios::badbit);
    const GS_Graphic graphic(stream, 72);
    EXPECT_TRUE(graphic.Loaded());
    EXPECT_EQ(graphic.getRasterImage()->Columns(), pictureColumns);
    EXPECT_EQ(graphic.failure(), "");

    const TemporaryFolder folder;
    EXPECT_EQ(GS_Graphic(folder.path().c_str(), 72).failure(), "There is no such file");
    EXPECT_EQ(GS_Graphic("/dev/zero", 72).failure(), "There is no such file");
    writeFile(folder.file("picture.png"), "text");
    EXPECT_EQ(GS_Graphic(folder.file("picture.png").c_str(), 72).failure(),
              "The file is no picture of a known format");
    writeFile(folder.file("text"), file);  // the name doesn't matter
    EXPECT_TRUE(GS_Graphic(folder.file("text").c_str(), 72).Loaded());
    EXPECT_EQ(stream.exceptions(), std::ios::failbit | std::ios::badbit);
    stream.exceptions(std::ios::goodbit);
    stream.setstate(std::ios::badbit);
    EXPECT_EQ(GS_Graphic(stream, 72).failure(), "The file cannot be read");
}

}  // namespace
