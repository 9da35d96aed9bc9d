#include <gmock/gmock.h>
#include <sys/resource.h>
#include <zlib.h>

#include <random>

#include "imaging/picture.h"
#include "support/pictureFiles.h"
#include "support/texts.h"

using namespace qmgs;

// Any file soon gives a whole picture, or the reason why it can't be read.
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
            // Half of the cuts lie near the end, where only marks may be missing.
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
            // The headers are the dangerous part.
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

// A little-endian TIFF file with one directory of 4-byte entries behind the header. The directory names
// itself as the next one.
std::string tiff(const std::vector<std::pair<std::uint32_t, std::uint32_t>>& entries) {
    std::string file = "II*" + std::string(1, '\0') + littleEndian(8, 4) +
                       littleEndian(static_cast<std::uint32_t>(entries.size()), 2);
    for (const auto& [tag, value] : entries) {
        file += littleEndian(tag, 2) + littleEndian(4, 2) + littleEndian(1, 4) + littleEndian(value, 4);
    }
    return file + littleEndian(8, 4) + std::string(100, 'x');
}

std::string resized(std::string jpeg, char frame, std::uint32_t size) {
    const std::size_t start = jpeg.find(std::string("\xFF") + frame);
    return jpeg.replace(start + 5, 4, bigEndian(size, 2) + bigEndian(size, 2));
}

long peakOfMemory() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;  // KiB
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
    EXPECT_TRUE(read(png(10, "\x08\2\0\0\0"s, packed)));  // more than its rows need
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

}  // namespace
