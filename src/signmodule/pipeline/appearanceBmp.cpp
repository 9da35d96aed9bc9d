// The colours of the dots tell where the ink is; small specks are ignored. The contrast of the scan is then
// increased. Finally, the box around the ink is enlarged: each new dot shows the nearest old dot. The box
// never reaches the edges of the scan, so it never has to be made smaller.

#include "signmodule/pipeline/appearanceBmp.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <istream>
#include <numeric>
#include <optional>
#include <ostream>
#include <span>
#include <string>
#include <vector>

#include "imaging/picture.h"
#include "pdfbase/syntax/readBytes.h"
#include "platform/storedNumber.h"

namespace PdfDigSigSub {

namespace {

using quillmark::storedNumber;
using Levels = std::array<std::uint8_t, 256>;

constexpr std::size_t fileHeaderSize = 14;
constexpr std::size_t headerSize = 54;  // both headers of the file together
constexpr int background = 200;         // dots of this grey level, or lighter ones, aren't ink

// The patterns that stand for grey, each for 16 grey levels, from dark to light. A byte is a row of 8 dots:
// the lowest bit is the leftmost dot, and 1 is white.
constexpr std::uint8_t ditherPatterns[16][8] = {
    {0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00}, {0x88, 0x00, 0x00, 0x00, 0x88, 0x00, 0x00, 0x00},
    {0x88, 0x00, 0x22, 0x00, 0x88, 0x00, 0x22, 0x00}, {0xAA, 0x00, 0x22, 0x00, 0xAA, 0x00, 0x22, 0x00},
    {0xAA, 0x00, 0xAA, 0x00, 0xAA, 0x00, 0xAA, 0x00}, {0xAA, 0x44, 0xAA, 0x00, 0xAA, 0x44, 0xAA, 0x00},
    {0xAA, 0x44, 0xAA, 0x11, 0xAA, 0x44, 0xAA, 0x11}, {0xAA, 0x55, 0xAA, 0x11, 0xAA, 0x55, 0xAA, 0x11},
    {0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55}, {0xAA, 0x55, 0xAA, 0xDD, 0xAA, 0x55, 0xAA, 0xDD},
    {0xAA, 0x77, 0xAA, 0xDD, 0xAA, 0x77, 0xAA, 0xDD}, {0xAA, 0x77, 0xAA, 0xFF, 0xAA, 0x77, 0xAA, 0xFF},
    {0xAA, 0xFF, 0xAA, 0xFF, 0xAA, 0xFF, 0xAA, 0xFF}, {0xAA, 0xFF, 0xBB, 0xFF, 0xAA, 0xFF, 0xBB, 0xFF},
    {0xEE, 0xFF, 0xFF, 0xFF, 0xEE, 0xFF, 0xFF, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};

void putNumber(std::string& bytes, std::size_t position, std::uint32_t value) {
    for (std::size_t i = 0; i < 4; ++i) {
        bytes[position + i] = static_cast<char>(value >> (8 * i) & 0xFF);
    }
}

constexpr std::size_t strideOf(std::size_t width, std::size_t bits) {
    return (width * bits + 31) / 32 * 4;
}

// A scan. Each dot has three bytes: blue, green and red. Rows are counted from the top.
struct Scan {
    std::string file;
    std::size_t width = 0;
    std::size_t height = 0;
    std::size_t start = 0;

    const std::uint8_t* row(std::size_t y) const {
        return reinterpret_cast<const std::uint8_t*>(file.data()) + start +
               (height - 1 - y) * strideOf(width, 24);
    }
};

std::optional<Scan> readScan(std::istream& stream) {
    Scan scan;
    scan.file = PDF_Base::readBytes<std::string>(stream, headerSize);
    if (scan.file.size() < headerSize) {
        return std::nullopt;
    }
    const std::span header(reinterpret_cast<const std::uint8_t*>(scan.file.data()), headerSize);
    const std::size_t size = storedNumber<std::uint32_t>(header, 2);
    const auto width = static_cast<std::int32_t>(storedNumber<std::uint32_t>(header, 18));
    const auto height = static_cast<std::int32_t>(storedNumber<std::uint32_t>(header, 22));
    const std::uint32_t bits = storedNumber<std::uint16_t>(header, 28);
    const std::uint32_t compression = storedNumber<std::uint32_t>(header, 30);
    if (size < headerSize || width <= 0 || height <= 0 || bits != 24 || compression != 0) {
        return std::nullopt;
    }
    scan.width = static_cast<std::size_t>(width);
    scan.height = static_cast<std::size_t>(height);
    const std::size_t stride = strideOf(scan.width, 24);
    const std::size_t offset = storedNumber<std::uint32_t>(header, 10);
    scan.start = offset >= headerSize && offset <= size ? offset : headerSize;
    if (scan.height > qmgs::largestPicture / stride || scan.height * stride > size - scan.start) {
        return std::nullopt;
    }
    scan.file += PDF_Base::readBytes<std::string>(stream, static_cast<std::int64_t>(size - headerSize));
    return scan.file.size() == size ? std::optional(std::move(scan)) : std::nullopt;
}

// --- where the ink is

// Bits 0, 1 and 2 tell whether blue, green and red are light.
constexpr std::uint8_t classOf(const std::uint8_t* dot) {
    return static_cast<std::uint8_t>(dot[0] >> 7 | dot[1] >> 7 << 1 | dot[2] >> 7 << 2);
}
enum DotClass : std::size_t { BLACK = 0, WHITE = 7 };

// `firstInk` is BLACK, or the class behind it when black doesn't count as ink.
constexpr bool isInk(std::uint8_t dotClass, std::uint8_t firstInk) {
    return dotClass >= firstInk && dotClass != WHITE;
}

// Whether some colour is more frequent than black, compared in whole percent. If so, black doesn't count as
// ink.
bool hasColoredInk(const std::array<std::uint64_t, 8>& counts) {
    std::uint64_t total = 0;
    for (std::size_t dotClass = BLACK; dotClass < WHITE; ++dotClass) {
        total += counts[dotClass];
    }
    const auto percent = [&](std::size_t dotClass) {
        return total == 0 ? 0 : counts[dotClass] * 100 / total;
    };
    for (std::size_t dotClass = BLACK + 1; dotClass < WHITE; ++dotClass) {
        if (percent(dotClass) > percent(BLACK)) {
            return true;
        }
    }
    return false;
}

struct Box {
    std::size_t left, top, width, height;
    std::uint8_t firstInk;  // as for isInk()
};

std::optional<Box> findInk(const Scan& scan) {
    if (scan.width < 3 || scan.height < 3) {
        return std::nullopt;
    }
    std::vector<std::uint8_t> dots(scan.width * scan.height);  // the class of each dot, later 1 for ink
    std::array<std::uint64_t, 8> counts{};
    for (std::size_t y = 0; y < scan.height; ++y) {
        const std::uint8_t* const row = scan.row(y);
        std::uint8_t* const classes = &dots[y * scan.width];
        for (std::size_t x = 0; x < scan.width; ++x) {
            classes[x] = classOf(row + 3 * x);
        }
        for (std::size_t x = 0; x < scan.width; ++x) {
            ++counts[classes[x]];
        }
    }
    const std::uint8_t firstInk = hasColoredInk(counts) ? BLACK + 1 : BLACK;
    for (std::uint8_t& dot : dots) {
        dot = isInk(dot, firstInk);
    }
    const auto rowOf = [&](std::size_t y) { return std::span(dots).subspan(y * scan.width, scan.width); };
    std::ranges::fill(rowOf(0), std::uint8_t{0});
    std::ranges::fill(rowOf(scan.height - 1), std::uint8_t{0});
    for (std::size_t y = 0; y < scan.height; ++y) {
        rowOf(y).front() = rowOf(y).back() = 0;
    }

    std::size_t left = scan.width, right = 0, top = scan.height, bottom = 0;
    for (std::size_t y = 1; y + 1 < scan.height; ++y) {
        const std::uint8_t* const here = rowOf(y).data();
        const std::uint8_t* const above = here - scan.width;
        const std::uint8_t* const below = here + scan.width;
        for (std::size_t x = 1; x + 1 < scan.width; ++x) {
            // A dot with fewer than three neighbours of ink counts as a speck.
            if (here[x] != 0 && here[x - 1] + here[x + 1] + above[x] + below[x] >= 3) {
                left = std::min(left, x);
                right = std::max(right, x);
                top = std::min(top, y);
                bottom = y;
            }
        }
    }
    return right == 0 ? std::nullopt
                      : std::optional(Box{left, top, right - left + 1, bottom - top + 1, firstInk});
}

// --- contrast

std::uint8_t greyOf(const std::uint8_t* dot) {
    return static_cast<std::uint8_t>((dot[0] + dot[1] + dot[2]) / 3);
}

using Histogram = std::array<std::uint64_t, 256>;

// Returns the grey level of the darkest ink, without specks of dust. `darkest` is the level of the darkest
// dot of all; it is also the result when the paper has such a strong colour that its dots count as ink.
int darkestInk(const Scan& scan, std::uint8_t firstInk, int darkest) {
    Histogram histogram{};
    for (std::size_t y = 0; y < scan.height; ++y) {
        const std::uint8_t* const row = scan.row(y);
        for (std::size_t x = 0; x < scan.width; ++x) {
            if (isInk(classOf(row + 3 * x), firstInk)) {
                ++histogram[greyOf(row + 3 * x)];
            }
        }
    }
    const std::uint64_t ink = std::accumulate(histogram.begin(), histogram.end(), std::uint64_t{0});
    if (ink > std::uint64_t{scan.width} * scan.height / 2) {
        return darkest;
    }
    // The edge of a dark speck has dots that look like light ink.
    std::uint64_t specks = ink / 100;
    int level = darkest;
    while (level < background && histogram[static_cast<std::size_t>(level)] <= specks) {
        specks -= histogram[static_cast<std::size_t>(level)];
        ++level;
    }
    return level;
}

// Returns the new value of each grey level. The darkest dots become black, and the lightest dots become
// white.
Levels stretchedLevels(const Scan& scan, std::uint8_t firstInk) {
    Histogram histogram{};
    for (std::size_t y = 0; y < scan.height; ++y) {
        const std::uint8_t* const row = scan.row(y);
        for (std::size_t x = 0; x < scan.width; ++x) {
            ++histogram[greyOf(row + 3 * x)];
        }
    }
    const std::uint64_t dots = std::uint64_t{scan.width} * scan.height;
    int low = 255, high = 0, smallest = 255;
    std::uint64_t sum = dots;
    for (int level = 255; level >= 0; --level) {
        const std::uint64_t count = histogram[static_cast<std::size_t>(level)];
        if (sum > dots * 5 / 100) {
            low = level;
        }
        if (sum >= dots * 95 / 100) {
            high = level;
        }
        if (count > 0) {
            smallest = level;
        }
        sum -= count;
    }
    // `low` is the level of the darkest twentieth of the dots. Handwriting covers less of a scan, so `low`
    // may be a level of the paper. Slightly darker places in the paper would then become dots of ink.
    constexpr int light = 128;
    if (low >= std::min(high, light)) {
        low = darkestInk(scan, firstInk, smallest);
    }
    const int middle = (low + high) / 2;
    Levels levels;
    for (int level = 0; level < 256; ++level) {
        const int value = level < middle ? (level - low) * 127 / std::max(middle - low, 1)
                                         : (level - middle) * 128 / std::max(high - middle, 1) + 127;
        levels[static_cast<std::size_t>(level)] = static_cast<std::uint8_t>(std::clamp(value, 0, 255));
    }
    return levels;
}

// --- the result

// Enlarges a row or column from `source` to `target` dots. Returns, for each new dot, the place of the old
// dot that it shows.
std::vector<std::size_t> nearest(std::size_t source, std::size_t target) {
    std::vector<std::size_t> places(target);
    for (std::size_t i = 0; i < target; ++i) {
        places[i] = i * (source - 1) / std::max<std::size_t>(target - 1, 1);
    }
    return places;
}

class Ink {
public:
    Ink(const Scan& scan, const Box& box)
        : scan_(scan), box_(box), levels_(stretchedLevels(scan, box.firstInk)) {
        const double ratio = std::max(static_cast<double>(box.width) / static_cast<double>(scan.width),
                                      static_cast<double>(box.height) / static_cast<double>(scan.height));
        const auto enlarged = [ratio](std::size_t side) {
            return nearest(
                side, std::max<std::size_t>(static_cast<std::size_t>(static_cast<double>(side) / ratio), 1));
        };
        columns_ = enlarged(box.width);
        rows_ = enlarged(box.height);
    }

    std::size_t width() const { return columns_.size(); }
    std::size_t height() const { return rows_.size(); }

    // Returns red, green and blue of the most frequent colour, or nothing when no dot is dark enough.
    std::optional<std::array<std::uint8_t, 3>> keyColor() const {
        const auto uses = [](const std::vector<std::size_t>& places, std::size_t size) {
            std::vector<std::uint64_t> counts(size);
            for (const std::size_t place : places) {
                ++counts[place];
            }
            return counts;
        };
        const auto columnUses = uses(columns_, box_.width);
        const auto rowUses = uses(rows_, box_.height);
        std::array<std::uint64_t, 4096> bins{};
        for (std::size_t y = 0; y < box_.height; ++y) {
            const std::uint8_t* const row = rowOfBox(y);
            for (std::size_t x = 0; x < box_.width; ++x) {
                const std::uint8_t* const dot = row + 3 * x;
                if (levels_[greyOf(dot)] < background) {
                    const auto bin = static_cast<std::size_t>(
                        levels_[dot[2]] / 16 * 256 + levels_[dot[1]] / 16 * 16 + levels_[dot[0]] / 16);
                    bins[bin] += columnUses[x] * rowUses[y];
                }
            }
        }
        const auto most = std::max_element(bins.begin(), bins.end());
        if (*most == 0) {
            return std::nullopt;
        }
        const auto bin = static_cast<unsigned>(most - bins.begin());
        return std::array{static_cast<std::uint8_t>(bin / 256 * 17),
                          static_cast<std::uint8_t>(bin / 16 % 16 * 17),
                          static_cast<std::uint8_t>(bin % 16 * 17)};
    }

    // Rows of bits, the lowest row first; 1 is white.
    std::string mask() const {
        const std::size_t stride = strideOf(width(), 1);
        std::string bits(stride * height(), '\0');
        std::vector<std::uint8_t> greys(box_.width);
        for (std::size_t y = 0; y < height(); ++y) {
            const std::uint8_t* const row = rowOfBox(rows_[y]);
            for (std::size_t x = 0; x < box_.width; ++x) {
                greys[x] = levels_[greyOf(row + 3 * x)];
            }
            char* const target = &bits[(height() - 1 - y) * stride];
            for (std::size_t x = 0; x < width(); ++x) {
                const std::uint8_t grey = greys[columns_[x]];
                const bool isWhite = grey >= background || (ditherPatterns[grey / 16][y % 8] >> (x % 8) & 1);
                target[x / 8] = static_cast<char>(target[x / 8] | int{isWhite} << (7 - x % 8));
            }
        }
        return bits;
    }

private:
    const std::uint8_t* rowOfBox(std::size_t y) const { return scan_.row(box_.top + y) + 3 * box_.left; }

    const Scan& scan_;
    Box box_;
    Levels levels_;
    std::vector<std::size_t> columns_, rows_;
};

}  // namespace

bool convertAppearanceBmp(std::istream& stream, std::ostream& output) {
    const std::optional<Scan> scan = readScan(stream);
    const std::optional<Box> box = scan ? findInk(*scan) : std::nullopt;
    if (!box) {
        return false;
    }
    const Ink ink(*scan, *box);
    const auto color = ink.keyColor();
    if (!color) {
        return false;
    }
    const std::string rows = ink.mask();

    constexpr std::size_t paletteSize = 8;
    std::string header(headerSize + paletteSize, '\0');
    scan->file.copy(header.data(), fileHeaderSize);
    putNumber(header, 2, static_cast<std::uint32_t>(header.size() + rows.size()));
    putNumber(header, 10, static_cast<std::uint32_t>(header.size()));
    putNumber(header, fileHeaderSize, headerSize - fileHeaderSize);
    putNumber(header, 18, static_cast<std::uint32_t>(ink.width()));
    putNumber(header, 22, static_cast<std::uint32_t>(ink.height()));
    header[26] = 1;  // number of planes
    header[28] = 1;  // bits for each dot
    const auto& [red, green, blue] = *color;
    putNumber(header, headerSize, blue | std::uint32_t{green} << 8 | std::uint32_t{red} << 16);
    putNumber(header, headerSize + 4, 0xFFFFFF);
    output << header << rows;
    return output.good();
}

}  // namespace PdfDigSigSub
