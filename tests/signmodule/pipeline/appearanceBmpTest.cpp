/*
 * Draws small 24-bit bitmaps, has convertAppearanceBmp() turn them into bitmaps with one bit per
 * dot, and compares the results as text. Bmp describes a picture by a function of its coordinates,
 * and its file() writes the bytes. converted() runs the conversion, checks the fixed parts of the
 * output's headers and draws the rows with "#" and ".", so that an expected picture can be written
 * as a string, often with solid(). Bad input comes from the same Bmp, either through changed
 * fields or through numbers overwritten in the finished file.
 */
#include "signmodule/pipeline/appearanceBmp.h"

#include <gtest/gtest.h>

#include <functional>
#include <sstream>

using PdfDigSigSub::convertAppearanceBmp;

namespace {

using Dot = std::uint32_t;  // 0xRRGGBB
constexpr Dot white = 0xFFFFFF;

// Writes the lowest byte first, as BMP files need it. With three bytes, the colour 0xRRGGBB comes
// out as blue, green, red, the order of a 24-bit dot.
std::string little(std::uint32_t value, int bytes = 4) {
    std::string text;
    for (int i = 0; i < bytes; ++i) {
        text += static_cast<char>(value >> (8 * i) & 0xFF);
    }
    return text;
}

struct Bmp {
    int width, height;
    std::function<Dot(int x, int y)> dotAt;
    std::uint32_t header = 40;
    // This changes only the number in the header. The rows are written with 24 bits in any case.
    int bits = 24;
    std::uint32_t compression = 0;
    std::uint32_t extraSize = 0;  // how much larger the stated file size is than the real one

    std::string file() const {
        std::string rows;
        // The rows of a BMP file with a positive height start at the bottom.
        for (int y = height - 1; y >= 0; --y) {
            for (int x = 0; x < width; ++x) {
                rows += little(dotAt(x, y), 3);
            }
            // Each row is padded to a multiple of four bytes: ten dots take 30 bytes and become
            // 32. The total length can be rounded because the rows before are already padded.
            rows.resize((rows.size() + 3) / 4 * 4);
        }
        const std::uint32_t offset = 14 + header;
        // The four letters fill the reserved bytes, and converted() expects to find them again in
        // the output.
        std::string text = "BM" + little(offset + static_cast<std::uint32_t>(rows.size()) + extraSize) +
                           "r1r2" + little(offset) + little(header) +
                           little(static_cast<std::uint32_t>(width)) +
                           little(static_cast<std::uint32_t>(height)) + little(1, 2) +
                           little(static_cast<std::uint32_t>(bits), 2) + little(compression);
        // The text so far has 34 bytes. The rest of the header is filled with zeros, up to offset
        // 54 with a header of 40 bytes or 122 with one of 108.
        text.resize(offset);
        return text + rows;
    }
};

// White paper with a rectangle of ink.
Bmp ink(Dot color, int left, int top, int right, int bottom, int width = 10, int height = 8) {
    return {width, height,
            [=](int x, int y) { return x >= left && x <= right && y >= top && y <= bottom ? color : white; }};
}

// Converts the file. Returns the colour and size of the result as "RRGGBB WxH", followed by its rows from the
// top with "#" for ink. Returns "refused" when the file can't be converted and nothing was written.
std::string converted(const std::string& file) {
    std::istringstream input(file);
    std::ostringstream output;
    if (!convertAppearanceBmp(input, output)) {
        return output.str().empty() ? "refused" : "refused with output";
    }
    const std::string bytes = output.str();
    // Reads a number whose lowest byte comes first, the reverse of little().
    const auto number = [&bytes](std::size_t at, int count) {
        std::uint32_t value = 0;
        for (int i = count - 1; i >= 0; --i) {
            value = value << 8 | static_cast<std::uint8_t>(bytes[at + static_cast<std::size_t>(i)]);
        }
        return value;
    };
    // A row has one bit per dot and is padded to four bytes, so 33 dots take 8 bytes. The rows
    // start at 62, behind 14 and 40 bytes of headers and two colours of four bytes each.
    const std::size_t width = number(18, 4), height = number(22, 4), stride = (width + 31) / 32 * 4;
    EXPECT_EQ(bytes.size(), 62 + stride * height);
    EXPECT_EQ(number(2, 4), bytes.size());
    EXPECT_EQ(bytes.substr(6, 4), "r1r2");
    EXPECT_EQ(number(10, 4), 62U);
    EXPECT_EQ(number(28, 2), 1U);
    EXPECT_EQ(number(58, 4), white);
    char text[40];
    std::snprintf(text, sizeof text, "%06x %zux%zu", number(54, 4), width, height);
    std::string result = text;
    // The last stored row is the top one, so counting down gives the rows from the top.
    for (std::size_t y = height; y-- > 0;) {
        result += '\n';
        for (std::size_t x = 0; x < width; ++x) {
            // The leftmost dot is the highest bit of its byte: dot 10 is bit 5 of byte 1. A bit of
            // 0 selects the first colour, the ink, and 1 selects white.
            result += (number(62 + y * stride + x / 8, 1) >> (7 - x % 8) & 1) != 0 ? '.' : '#';
        }
    }
    return result;
}

std::string solid(std::size_t width, std::size_t height) {
    std::string rows;
    for (std::size_t y = 0; y < height; ++y) {
        // The line break comes first, so the rows can be appended directly to the colour and size.
        rows += '\n' + std::string(width, '#');
    }
    return rows;
}

}  // namespace

TEST(AppearanceBmp, CutsOutTheInkInItsColour) {
    // The enlargement keeps the proportions: 6 x 3 dots in a picture of 10 x 8 grow by 5/3 to 10 x
    // 5. In "ink up to the edge" the ink has five columns, which would give 10 x 8. The expected 8
    // x 8 shows that the column on the edge doesn't count.
    const struct {
        const char* what;
        std::string file;
        std::string expected;
    } cases[] = {
        // The ink has 4 x 4 dots. A dot counts only when ink is on at least three of its four sides. So the
        // four corners don't count, but the box around all other dots still has 4 x 4 dots. This box is
        // enlarged to fit into 10 x 8.
        {"black", ink(0, 3, 2, 6, 5).file(), "000000 8x8" + solid(8, 8)},
        {"blue", ink(0x0000FF, 3, 2, 6, 5).file(), "0000ff 8x8" + solid(8, 8)},
        {"wider than high", ink(0xFF0000, 2, 3, 7, 5).file(), "ff0000 10x5" + solid(10, 5)},
        {"a header of 108 bytes",
         [] {
             Bmp it = ink(0, 3, 2, 6, 5);
             it.header = 108;
             return it.file();
         }(),
         "000000 8x8" + solid(8, 8)},
        {"a header of 124 bytes",
         [] {
             Bmp it = ink(0, 3, 2, 6, 5);
             it.header = 124;
             return it.file();
         }(),
         "000000 8x8" + solid(8, 8)},
        {"black specks beside red",
         Bmp{12, 12,
             [](int x, int y) {
                 // Red has 36 dots and black six. The red square alone grows from 6 x 6 to 12 x
                 // 12. If the specks widened the box to nine columns, the result would be 12 x 8.
                 return x >= 2 && x <= 7 && y >= 2 && y <= 7    ? Dot{0xFF0000}
                        : x >= 9 && x <= 10 && y >= 2 && y <= 4 ? Dot{0}
                                                                : white;
             }}
             .file(),
         "ff0000 12x12" + solid(12, 12)},
        {"a single dot beside ink",
         Bmp{10, 8,
             [](int x, int y) {
                 // The dot at 1, 1 has no ink on any side, so it must not widen the box of 4 x 4.
                 return (x >= 4 && x <= 7 && y >= 2 && y <= 5) || (x == 1 && y == 1) ? Dot{0} : white;
             }}
             .file(),
         "000000 8x8" + solid(8, 8)},
        {"ink up to the edge", ink(0, 0, 2, 4, 5).file(), "000000 8x8" + solid(8, 8)},
        {"two equally frequent colours",
         Bmp{10, 8,
             [](int x, int y) {
                 // Green and blue have eight dots each, and blue is chosen for the whole picture.
                 // The green columns still count as ink: a box of the blue ones alone, 2 x 4,
                 // would give 4 x 8.
                 return x < 3 || x > 6 || y < 2 || y > 5 ? white
                        : x == 3 || x == 6               ? Dot{0x00FF00}
                                                         : Dot{0x0000FF};
             }}
             .file(),
         "0000ff 8x8" + solid(8, 8)},
    };
    for (const auto& [what, file, expected] : cases) {
        EXPECT_EQ(converted(file), expected) << what;
    }
}

// The picture has the grey levels 0, 100 and 255. It already has black and white dots, so the contrast isn't
// increased. The level 100 is shown by the dither pattern 6, which is for the levels from 96 to 111.
TEST(AppearanceBmp, DotsWhatIsNotSolid) {
    // The ink has 16 x 16 dots and is enlarged to 18 x 18, so each half grows from eight to nine
    // columns.
    const Bmp halves{18, 18, [](int x, int y) {
                         return x < 1 || x > 16 || y < 1 || y > 16 ? white : x < 9 ? Dot{0} : Dot{0x646464};
                     }};
    std::string expected = "000000 18x18";
    for (std::size_t y = 0; y < 18; ++y) {
        // The pattern repeats every four rows and columns. For level 6 it has six white dots among
        // 16: two, one, two and one in these rows.
        constexpr const char* rows[] = {"\n###########.#.#.#.", "\n##########.###.###",
                                        "\n###########.#.#.#.", "\n############.###.#"};
        expected += rows[y % 4];
    }
    EXPECT_EQ(converted(halves.file()), expected);
}

// The paper is grainy, and the ink covers only about two percent of it.
TEST(AppearanceBmp, KeepsThePaperClean) {
    const Bmp scan{100, 100, [](int x, int y) {
                       // The grain lies between 0 and 15, so the paper has levels from 0xE0 to
                       // 0xEF and is nowhere quite white. None of this may show up as dots in the
                       // result.
                       const auto grain = static_cast<Dot>(x * 7919 + y * 104729) / 16 % 16;
                       const Dot paper = 0xE0 + grain;
                       // An upright stroke with a foot, 20 dots wide and 60 high. Enlarged to the
                       // full height of 100, it is 33 wide.
                       const bool isInk = (x >= 40 && x < 43 && y >= 20 && y < 80) ||
                                          (y >= 77 && y < 80 && x >= 40 && x < 60);
                       return isInk ? 0x203080 + grain : paper << 16 | paper << 8 | paper;
                   }};
    std::string expected = "000066 33x100";
    for (int y = 0; y < 96; ++y) {
        expected += "\n######...........................";
    }
    EXPECT_EQ(converted(scan.file()), expected + solid(33, 4));
}

// A seal is as solid as without the dark speck of dust in the corner of the scan.
TEST(AppearanceBmp, IgnoresDust) {
    const struct {
        const char* what;
        Dot ink, paper;
        int size;  // of the seal
    } cases[] = {{"a small red seal", 0xD73232, white, 10},
                 {"orange ink", 0xFAA03C, white, 40},
                 {"light blue ink on grey paper", 0x64B4FA, 0xC8C8C8, 40}};
    for (const auto& [what, ink, paper, size] : cases) {
        // Draws the scan with a speck of 3 x 3 dots near the corner. Five of its dots have ink on
        // at least three sides, so the rule for single dots doesn't remove it. The speck's colour
        // is captured by value because the picture is drawn after this function has returned.
        const auto scan = [&](Dot speck) {
            return Bmp{100, 100, [&, speck](int x, int y) {
                           const bool isSeal = x >= 50 && x < 50 + size && y >= 50 && y < 50 + size;
                           return isSeal ? ink : x > 2 && x < 6 && y > 2 && y < 6 ? speck : paper;
                       }};
        };
        // A speck in the colour of the paper is invisible, which gives the picture to compare
        // with.
        const std::string clean = converted(scan(paper).file());
        EXPECT_TRUE(clean.ends_with(solid(100, 100))) << what;
        // This compares the colour too, so the dark dust must not influence it either.
        EXPECT_EQ(converted(scan(0x141414).file()), clean) << what;
    }
}

TEST(AppearanceBmp, RefusesWhatItCannotUse) {
    const Bmp good = ink(0, 3, 2, 6, 5);
    // Changes the description before the file is written, so the offset and the stated size still
    // follow from it.
    const auto changed = [&good](auto change) {
        Bmp it = good;
        change(it);
        return it.file();
    };
    // Overwrites four bytes of the finished file, so the number contradicts the rest. The size of
    // the file is at 2, the width at 18 and the height at 22.
    const auto withNumber = [&good](std::size_t at, std::uint32_t value) {
        return good.file().replace(at, 4, little(value));
    };
    // The unchanged picture must be accepted, or the refusals below would prove nothing.
    ASSERT_NE(converted(good.file()), "refused");
    // The headers take 54 bytes, so 53 is one too few, both as a real and as a stated size. The
    // last three pictures are well formed but have no dot that counts: in a line one dot high, ink
    // is on at most two sides of a dot, and the same holds for a square of 2 x 2.
    const struct {
        const char* what;
        std::string file;
    } cases[] = {
        {"nothing", ""},
        {"no whole header", good.file().substr(0, 53)},
        {"8 bits", changed([](Bmp& it) { it.bits = 8; })},
        {"compressed", changed([](Bmp& it) { it.compression = 1; })},
        {"the stated file size is larger than the file", changed([](Bmp& it) { it.extraSize = 1; })},
        {"the stated height is larger than the number of rows", withNumber(22, 9)},
        {"a negative height: the top row comes first", withNumber(22, static_cast<std::uint32_t>(-8))},
        {"a width of 0", withNumber(18, 0)},
        {"an enormous width", withNumber(18, 0x7FFFFFFF)},
        {"the stated file size is smaller than the headers", withNumber(2, 53)},
        {"white paper", ink(white, 0, 0, 0, 0).file()},
        {"thin lines", ink(0, 2, 3, 8, 3).file()},
        {"two dots wide", ink(0, 0, 0, 1, 1, 2, 2).file()},
    };
    for (const auto& [what, file] : cases) {
        EXPECT_EQ(converted(file), "refused") << what;
    }
}
