#include <gmock/gmock.h>
#include <zlib.h>

#include <random>

#include "imaging/picture.h"
#include "support/peakOfMemory.h"
#include "support/pictureFiles.h"
#include "support/texts.h"

using namespace qmgs;

// Reading a damaged file ends quickly. It gives a whole picture, or the reason why the file can't be read.
namespace {

std::optional<Picture> read(const std::string& file) {
    try {
        return readPicture(bytesOf(file));
    } catch (const std::runtime_error& failure) {
        EXPECT_STRNE(failure.what(), "");
        return std::nullopt;
    }
}

TEST(DamagedPictures, CutOnesAreWholeOrRefused) {
    for (const PictureFile& one : pictureFiles()) {
        SCOPED_TRACE(one.name);
        const std::string file = one.bytes();
        const std::optional<Picture> whole = read(file);
        ASSERT_TRUE(whole);
        for (std::size_t i = 0; i < 100; ++i) {
            // Half of the cuts are near the end. Such a file may still hold the whole picture.
            const std::size_t length = i < 50 ? file.size() * i / 50 : file.size() - (i - 49);
            const std::optional<Picture> cut = read(file.substr(0, length));
            if (cut) {
                EXPECT_TRUE(cut->samples == whole->samples && cut->palette == whole->palette)
                    << length << " of " << file.size();
            }
        }
    }
}

TEST(DamagedPictures, FlippedBytes) {
    std::mt19937 random(20);
    for (const PictureFile& one : pictureFiles()) {
        SCOPED_TRACE(one.name);
        const std::string file = one.bytes();
        for (int i = 0; i < 1000; ++i) {
            std::string damaged = file;
            // Every second change is near the start of the file, because damaged headers are most dangerous.
            const std::size_t range = i % 2 == 0 ? file.size() : std::min<std::size_t>(file.size(), 200);
            damaged[random() % range] = static_cast<char>(random());
            const std::optional<Picture> picture = read(damaged);
            if (picture) {
                EXPECT_GT(picture->samples.size(), 0U);
            }
        }
    }
}

std::string chunk(const std::string& name, const std::string& content) {
    const std::string named = name + content;
    const auto sum = crc32_z(0, reinterpret_cast<const Bytef*>(named.data()), named.size());
    return bigEndian(static_cast<std::uint32_t>(content.size()), 4) + named +
           bigEndian(static_cast<std::uint32_t>(sum), 4);
}
std::string png(std::uint32_t size, const std::string& kind, const std::string& data) {
    return "\x89PNG\r\n\x1A\n" + chunk("IHDR", bigEndian(size, 4) + bigEndian(size, 4) + kind) +
           chunk("IDAT", data) + chunk("IEND", "");
}

TEST(DamagedPictures, PngFilesMayEndAnywhereBehindThePicture) {
    const std::string file = runPipeline({{"pnmtopng"}}, pnmPicture(3));
    const std::size_t end = file.size() - 12;  // the last chunk is empty
    const std::string longer = file.substr(0, end) + chunk("tEXt", std::string(30, 'x'));
    for (std::size_t length = end; length < longer.size(); ++length) {
        EXPECT_TRUE(read(longer.substr(0, length))) << length - end;
    }
}

// A little-endian TIFF file with one directory behind the header. Each entry holds one 4-byte number. The
// directory names itself as the next one.
std::string tiff(const std::vector<std::pair<std::uint32_t, std::uint32_t>>& entries) {
    std::string file = "II*" + std::string(1, '\0') + littleEndian(8, 4) +
                       littleEndian(static_cast<std::uint32_t>(entries.size()), 2);
    for (const auto& [tag, value] : entries) {
        file += littleEndian(tag, 2) + littleEndian(4, 2) + littleEndian(1, 4) + littleEndian(value, 4);
    }
    return file + littleEndian(8, 4) + std::string(100, 'x');
}

// A black and white TIFF file with data compressed by JBIG. When `order` is 1, the bits of each byte are
// stored in reverse order.
std::string jbig(std::uint32_t columns, std::uint32_t rows, std::string data, std::uint32_t order) {
    for (char& byte : data) {
        unsigned turned = 0;
        for (int bit = 0; bit < 8; ++bit) {
            turned = turned << 1 | (static_cast<unsigned char>(byte) >> bit & 1U);
        }
        byte = order == 1 ? static_cast<char>(turned) : byte;
    }
    std::vector<std::pair<std::uint32_t, std::uint32_t>> entries = {
        {256, columns}, {257, rows}, {258, 1},    {259, 34661},
        {266, order},   {273, 0},    {278, rows}, {279, static_cast<std::uint32_t>(data.size())}};
    entries.insert(entries.begin() + 4, {262, 0});
    entries[6].second = static_cast<std::uint32_t>(tiff(entries).size());
    return tiff(entries) + data;
}

std::string resized(std::string jpeg, char frame, std::uint32_t size) {
    const std::size_t start = jpeg.find(std::string("\xFF") + frame);
    return jpeg.replace(start + 5, 4, bigEndian(size, 2) + bigEndian(size, 2));
}

TEST(DamagedPictures, AnnouncedSizesCostNothing) {
    using namespace std::string_literals;
    const std::string jpeg = runPipeline({{"cjpeg"}}, pnmPicture(3));
    const std::string progressive = runPipeline({{"cjpeg", "-progressive"}}, pnmPicture(3));
    const std::string arithmetic = runPipeline({{"cjpeg", "-arithmetic"}}, pnmPicture(3));
    std::string zeros(100 << 20, '\0');
    uLongf length = compressBound(zeros.size());
    std::string packed(length, '\0');
    compress(reinterpret_cast<Bytef*>(packed.data()), &length, reinterpret_cast<const Bytef*>(zeros.data()),
             zeros.size());
    packed.resize(length);
    zeros = {};

    const long before = peakOfMemory();
    EXPECT_TRUE(read(png(10, "\x08\2\0\0\0"s, packed)));  // data that no row needs is ignored
    EXPECT_FALSE(read(png(60000, "\1\0\0\0\0"s, packed)));
    for (const std::uint32_t size : {16000U, 60000U}) {
        SCOPED_TRACE(size);
        const std::string tags = littleEndian(size, 4) + littleEndian(size, 4) + "\1\0"s;
        const std::string bmp =
            "BM"s + std::string(8, '\0') + littleEndian(62, 4) + littleEndian(40, 4) + tags;
        const std::string rest = std::string(20, '\0') + "\0\0\0\0\xFF\xFF\xFF\0"s + "\0\1"s;
        const auto tiffOf = [size](std::uint32_t bits, std::uint32_t compression, bool tiled) {
            std::vector<std::pair<std::uint32_t, std::uint32_t>> entries = {
                {256, size}, {257, size}, {258, bits}, {259, compression}, {262, 1}};
            if (tiled) {
                entries.insert(entries.end(), {{322, 16384}, {323, 16384}, {324, 100}, {325, 90}});
            } else {
                entries.insert(entries.end(), {{273, 100}, {278, size}, {279, 90}});
            }
            return tiff(entries);
        };
        const std::string files[] = {
            resized(jpeg.substr(0, jpeg.size() - 2), '\xC0', size),
            resized(progressive.substr(0, progressive.size() - 2), '\xC2', size),
            resized(arithmetic, '\xC9', size),
            png(size, "\x08\0\0\0\0"s, "x\x9C"),
            png(size, "\x08\0\0\0\1"s, packed.substr(0, 1000)),
            "GIF89a" + littleEndian(0, 4) + "\x80\0\0\0\0\0\1\1\1,"s + littleEndian(0, 4) +
                littleEndian(size, 2) + littleEndian(size, 2) + "\0\2\2\x4C\1\0;"s,
            bmp + "\x18\0\0\0\0\0"s + rest,
            bmp + "\x08\0\1\0\0\0"s + rest,
            tiffOf(8, 1, false),
            tiffOf(8, 5, false),
            tiffOf(1, 4, false),
            tiffOf(8, 8, true),
            tiffOf(12, 1, false),
            tiffOf(1, 34661, false),
        };
        for (const std::string& file : files) {
            EXPECT_FALSE(read(file)) << &file - files;
        }
    }
    EXPECT_LT(peakOfMemory() - before, 100 << 10);
}

// Tiles that stand side by side can only be joined where their rows end at a whole byte.
TEST(DamagedPictures, TilesThatEndWithinBytes) {
    const struct {
        std::uint32_t tileColumns, bits;
        bool isRead;
    } cases[] = {{1, 1, false}, {12, 1, false}, {16, 1, true}, {36, 1, true}, {3, 4, false}, {2, 4, true}};
    for (const auto& one : cases) {
        SCOPED_TRACE(&one - cases);
        // There is one tile more than needed: a file with a single tile would have no lists of tiles.
        const std::uint32_t count = 31 / one.tileColumns + 2;
        const std::uint32_t tileSize = (one.tileColumns * one.bits + 7) / 8 * 16;
        std::vector<std::pair<std::uint32_t, std::uint32_t>> entries = {
            {256, 32}, {257, 16}, {258, one.bits}, {259, 1}, {262, 1}, {322, one.tileColumns}, {323, 16}};
        const auto lists = static_cast<std::uint32_t>(tiff(entries).size()) + 2 * 12;
        entries.insert(entries.end(), {{324, lists}, {325, lists + 4 * count}});
        std::string file = tiff(entries);
        for (const std::size_t entry : {7, 8}) {
            file.replace(10 + 12 * entry + 4, 4, littleEndian(count, 4));
        }
        file += repeated(littleEndian(lists + 8 * count, 4), count) +
                repeated(littleEndian(tileSize, 4), count) + std::string(tileSize, '\x5A');
        const std::optional<Picture> picture = read(file);
        ASSERT_EQ(picture.has_value(), one.isRead);
        EXPECT_TRUE(!picture || picture->samples == Bytes(32 * one.bits / 8 * 16, 0x5A));
    }
}

// The data of a nearly empty page is tiny, however large the page is. Not only the TIFF entries state the
// page's size, but also the data itself. The decoder ends the program when it gets no memory for the size in
// the data.
TEST(JbigPictures, HaveTheSizeOfTheirData) {
    using namespace std::string_literals;
    constexpr std::uint32_t open = 0xFFFFFFFF;  // for a fax, which tells its length at the end
    const std::string end = "\xFF\2"s;
    const struct {
        std::uint32_t columns, rows, columnsOfData, rowsOfData;
        std::string options, content;
        bool isRead;
    } cases[] = {
        {4960, 7016, 4960, 7016, "\x08"s, end, true},
        {9921, 14031, 9921, 14031, "\x08"s, end, true},
        {100, 100, 100, open, "\x28"s, end + "\xFF\5\0\0\0\x64"s, true},
        {100, 100, 100, open - 1, "\x28"s, end + "\xFF\5\x7F\0\0\0"s, true},
        {100, 100, 100, 1 << 30, "\x08"s, end, false},
        {100, 100, 1 << 30, 100, "\x08"s, end, false},
        {100, 100, 1 << 30, 1 << 30, "\x28"s, end, false},
    };
    for (const auto& one : cases) {
        for (const std::uint32_t order : {1U, 2U}) {
            SCOPED_TRACE(std::to_string(&one - cases) + " " + std::to_string(order));
            const std::string data = "\0\0\1\0"s + bigEndian(one.columnsOfData, 4) +
                                     bigEndian(one.rowsOfData, 4) + bigEndian(one.rows, 4) + "\0\0\0"s +
                                     one.options + one.content;
            const std::optional<Picture> picture = read(jbig(one.columns, one.rows, data, order));
            ASSERT_EQ(picture.has_value(), one.isRead);
            EXPECT_TRUE(!picture || picture->samples == Bytes((one.columns + 7) / 8 * one.rows));
        }
    }

    // A staircase whose steps are one point wide and high.
    const std::string stairs =
        "\0\0\1\0\0\0\0\x14\0\0\0\x10\0\0\0\2\x08\0\3\x1C\x81\xC0\xFF\2\xE4\x90\xFF\2\xAD\x80"s +
        repeated(end, 6);
    const std::optional<Picture> picture = read(jbig(20, 16, stairs, 1));
    ASSERT_TRUE(picture && picture->zeroIsWhite && picture->samples.size() == 48);
    for (std::size_t row = 0; row < 16; ++row) {
        const std::uint8_t* const bytes = &picture->samples[3 * row];
        EXPECT_EQ(bytes[0] << 16 | bytes[1] << 8 | bytes[2], 0xFFFFFF << (24 - row) & 0xFFFFFF);
    }
}

}  // namespace
