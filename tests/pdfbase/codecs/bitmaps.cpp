/*
 * Makes, converts and reads the black and white pictures that the codec tests compare. A
 * DotPicture has one fixed form, with 1 for black and cleared padding, so two pictures can be
 * compared as a whole. Programs from outside supply the other side of a comparison: tiffcp
 * compresses pictures, and pdfimages takes them out of PDF files.
 */
#include "bitmaps.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <random>
#include <sstream>

#include "support/pictureFiles.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

// Samples of the wrong size fail the test and leave the picture white, so nothing is read beyond
// their end.
DotPicture::DotPicture(int width, int height, const Bytes& samples, int black) : DotPicture(width, height) {
    EXPECT_EQ(samples.size(), bits.size());
    if (samples.size() == bits.size()) {
        for (std::size_t i = 0; i < bits.size(); ++i) {
            bits[i] = static_cast<std::uint8_t>(black == 1 ? samples[i] : ~samples[i]);
            if (columns % 8 != 0 && (i + 1) % rowBytes() == 0) {
                // For 10 columns the mask is 0xFF shifted by 6. Its low byte 0xC0 keeps the two
                // dots that belong to the row. Without this, different padding would make equal
                // pictures unequal.
                bits[i] &= static_cast<std::uint8_t>(0xFF << (8 - columns % 8));
            }
        }
    }
}

// Dots outside the picture are ignored, so shapes may reach over its edge. Dot 10 of a row is the
// bit 0x20 of its second byte.
void DotPicture::set(int x, int y, bool black) {
    if (x >= 0 && x < columns && y >= 0 && y < rows) {
        std::uint8_t& byte = bits[std::size_t(y) * rowBytes() + std::size_t(x) / 8];
        const int bit = 0x80 >> x % 8;
        byte = static_cast<std::uint8_t>(black ? byte | bit : byte & ~bit);
    }
}

// The padding in `bits` is 0. Inverting whole bytes for black == 0 turns it into 1, which is white
// there.
Bytes DotPicture::samples(int black) const {
    Bytes samples = bits;
    for (std::uint8_t& byte : samples) {
        byte = static_cast<std::uint8_t>(black == 1 ? byte : ~byte);
    }
    return samples;
}

DotPicture drawnPage(int columns, int rows) {
    // The seed is the width, so a picture of a given size is the same in each run and a failure
    // can be repeated.
    std::mt19937 random(static_cast<unsigned>(columns));
    const auto below = [&random](int limit) { return static_cast<int>(random() % unsigned(limit)); };
    DotPicture page(columns, rows);
    // There is one shape for about 250 dots: 1728 by 60 gives 415 shapes. They start at rows
    // divisible by 12 and are at most 9 high, which leaves white rows between them.
    for (int forms = columns * rows / 250 + 1; forms > 0; --forms) {
        const int x = below(columns), y = below(rows) / 12 * 12;
        // The slope is -1, 0 or 1 and moves each row of the shape sideways, so that runs begin
        // near those of the row above.
        const int width = 1 + below(9), height = 1 + below(9), slope = below(3) - 1;
        for (int i = 0; i < width * height; ++i) {
            page.set(x + i % width + slope * (i / width), y + i / width, true);
        }
    }
    for (int x = 0; x < columns; ++x) {
        page.set(x, rows / 2, true);
        for (int y = 0; y < 3; ++y) {
            // This also clears dots, so the three rows are random even where a shape was drawn.
            page.set(x, rows / 4 + y, below(2) == 0);
        }
    }
    return page;
}

std::string pbmOf(const DotPicture& picture) {
    return "P4\n" + std::to_string(picture.columns) + " " + std::to_string(picture.rows) + "\n" +
           std::string(picture.bits.begin(), picture.bits.end());
}

DotPicture readPbm(const std::string& text) {
    std::istringstream in(text);
    std::string kind;
    int columns = 0, rows = 0;
    in >> kind;
    while ((in >> std::ws).peek() == '#') {
        std::string comment;
        std::getline(in, comment);
    }
    in >> columns >> rows;
    // Exactly one white space character separates the header from the dots. Skipping more could
    // swallow dots whose byte happens to look like a space.
    in.get();
    EXPECT_EQ(kind, "P4");
    return {columns, rows, Bytes(std::istreambuf_iterator<char>(in), {}), 1};
}

Bytes faxDataOf(const DotPicture& picture, const std::string& method) {
    // The large number of rows per strip keeps the picture in one piece, so that one offset and
    // one length describe all its data.
    const std::string file = runPipeline({{"pamtotiff", "-miniswhite", "-output=@out"},
                                          {"tiffcp", "-c", method, "-r", "100000", "@in", "@out"}},
                                         pbmOf(picture));
    const auto number = [&file](std::size_t at, int bytes) {
        std::size_t value = 0;
        for (int i = bytes; i-- > 0;) {
            // The loop begins with the highest byte, because the file stores the lowest one first.
            // This is what the "II" checked below stands for.
            value = value << 8 | static_cast<std::uint8_t>(file.at(at + std::size_t(i)));
        }
        return value;
    };
    EXPECT_EQ(file.substr(0, 2), "II");
    const std::size_t directory = number(4, 4);
    std::size_t start = 0, length = 0;
    for (std::size_t i = 0; i < number(directory, 2); ++i) {
        // The directory begins with a count of two bytes, followed by entries of 12 bytes each:
        // the tag at 0, the type at 2 and the value at 8. Type 3 has values of two bytes.
        const std::size_t entry = directory + 2 + i * 12;
        const std::size_t value = number(entry + 8, number(entry + 2, 2) == 3 ? 2 : 4);
        start = number(entry, 2) == 273 ? value : start;
        length = number(entry, 2) == 279 ? value : length;
    }
    return {file.begin() + std::ptrdiff_t(start), file.begin() + std::ptrdiff_t(start + length)};
}

std::vector<DotPicture> pdfImages(const std::string& path) {
    const TemporaryFolder folder;
    const ToolResult result = runTool({"pdfimages", path, folder.file("i")});
    EXPECT_EQ(result.exitCode, 0) << result.errors;
    std::vector<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder.path())) {
        if (entry.path().extension() == ".pbm") {
            names.push_back(entry.path());
        }
    }
    // The directory gives its files in no particular order. Sorting by name restores the order in
    // which pdfimages numbered them.
    std::sort(names.begin(), names.end());
    std::vector<DotPicture> pictures;
    for (const std::string& name : names) {
        pictures.push_back(readPbm(readFile(name)));
    }
    return pictures;
}

Bytes bits(const std::string& text) {
    Bytes bytes;
    int count = 0;
    for (const char digit : text) {
        if (digit == ' ') {
            continue;
        }
        if (count++ % 8 == 0) {
            bytes.push_back(0);
        }
        // `count` has already moved on, so the first digit of a byte is shifted by 7 and the
        // eighth by 0. "0011 01" becomes 0x34.
        bytes.back() |= static_cast<std::uint8_t>((digit - '0') << (8 - (count - 1) % 8 - 1));
    }
    return bytes;
}
