/*
 * Reads numbers from a file in memory within its bounds, and builds up and changes the samples of
 * a Picture. A reader calls setSize() and sets the bits and colour space, then appends row after
 * row. Samples of 16 bits are stored with the high byte first, while alpha is kept apart with one
 * byte for each pixel. finishAlpha(), reduceTo8Bits() and blendWithWhite() then work in place on
 * the collected samples or alpha.
 */
#include "imaging/samples.h"

#include <algorithm>
#include <limits>

namespace qmgs {

namespace {

constexpr std::uint32_t opaque = 255;

std::uint32_t sampleAt(const std::uint8_t* at, int bytes, bool lowFirst = false) {
    return bytes == 1 ? at[0] : lowFirst ? at[1] * 256U + at[0] : at[0] * 256U + at[1];
}

void storeSample(std::uint8_t* at, int bytes, std::uint32_t value) {
    if (bytes == 2) {
        *at++ = static_cast<std::uint8_t>(value >> 8);
    }
    *at = static_cast<std::uint8_t>(value);
}

std::uint8_t to8Bits(std::uint32_t value) {
    // Adding half the divisor rounds to the nearest: 32768 becomes 8388607 / 65535 = 128. The
    // largest product still fits into 32 bits.
    return static_cast<std::uint8_t>((value * 255 + 32767) / 65535);
}

}  // namespace

ByteView part(ByteView file, std::size_t position, std::size_t length) {
    // Adding position and length could wrap round, so the length is compared with what is left
    // after position. An empty part at the very end is allowed.
    if (position > file.size() || length > file.size() - position) {
        refuseCutFile();
    }
    return file.subspan(position, length);
}

std::uint32_t littleEndian(ByteView file, std::size_t position, int width) {
    const ByteView bytes = part(file, position, static_cast<std::size_t>(width));
    std::uint32_t value = 0;
    // Starts at the last byte, which is the highest: 34 12 gives 0x1234.
    for (std::size_t i = bytes.size(); i-- > 0;) {
        value = value << 8 | bytes[i];
    }
    return value;
}

std::uint32_t bigEndian(ByteView file, std::size_t position, int width) {
    std::uint32_t value = 0;
    for (const std::uint8_t byte : part(file, position, static_cast<std::size_t>(width))) {
        value = value << 8 | byte;
    }
    return value;
}

void setSize(Picture& picture, std::int64_t columns, std::int64_t rows, int bitsPerPoint, std::size_t limit) {
    constexpr std::int64_t largest = std::numeric_limits<std::int32_t>::max();
    if (columns <= 0 || rows <= 0) {
        refuse("The picture has no size");
    }
    // The limit is divided because a product could overflow. With 3 bytes for each row, 4 rows and
    // a limit of 11, 3 > 11 / 4 refuses the picture.
    if (columns > largest || rows > largest ||
        rowBytes(static_cast<int>(columns), bitsPerPoint) > limit / static_cast<std::size_t>(rows)) {
        refuse("The picture is too large");
    }
    picture.columns = static_cast<int>(columns);
    picture.rows = static_cast<int>(rows);
}

void appendRow(Picture& picture, const std::uint8_t* row, const PointLayout& layout) {
    const int bytes = picture.bits / 8;
    const int colors = componentsOf(picture.colorSpace);
    const std::uint32_t largest = picture.bits == 8 ? 0xFF : 0xFFFF;
    const std::size_t start = picture.samples.size();
    picture.samples.resize(start + rowBytes(picture.columns, colors * picture.bits));
    std::uint8_t* to = picture.samples.data() + start;
    // Samples below 8 bits must take this path, because `bytes` is 0 for them.
    if (layout.samples == colors && !layout.swapsBytes) {
        std::copy_n(row, picture.samples.size() - start, to);
        return;
    }

    // The step covers all samples of the pixel, so extra ones that aren't alpha are skipped.
    for (int column = 0; column < picture.columns; ++column, row += layout.samples * bytes) {
        std::uint32_t alpha = largest;
        if (layout.alpha >= 0) {
            alpha = sampleAt(row + layout.alpha * bytes, bytes, layout.swapsBytes);
            picture.alpha.push_back(bytes == 1 ? static_cast<std::uint8_t>(alpha) : to8Bits(alpha));
        }
        for (int i = 0; i < colors; ++i, to += bytes) {
            std::uint32_t value = sampleAt(row + i * bytes, bytes, layout.swapsBytes);
            // Zero alpha can't be a divisor, and full alpha changes nothing. With 8 bits, value 64
            // and alpha 128 give (16320 + 64) / 128 = 128. A colour above its alpha is capped at
            // the largest value.
            if (layout.divides && alpha != 0 && alpha != largest) {
                value = std::min(largest, (value * largest + alpha / 2) / alpha);
            }
            storeSample(to, bytes, value);
        }
    }
}

void finishAlpha(Picture& picture) {
    if (std::all_of(picture.alpha.begin(), picture.alpha.end(), [](auto alpha) { return alpha == opaque; })) {
        picture.alpha = {};
    }
}

void appendPacked(Picture& picture, const std::uint8_t* row) {
    const int pointsPerByte = 8 / picture.bits;
    for (int column = 0; column < picture.columns; column += pointsPerByte) {
        unsigned byte = 0;
        for (int i = 0; i < pointsPerByte; ++i) {
            // Missing pixels at the row's end become zero bits: with 2 bits, the pixels 1, 2, 3
            // give 0x6C. Values must fit into the bits, as nothing masks them.
            byte = byte << picture.bits | (column + i < picture.columns ? row[column + i] : 0U);
        }
        picture.samples.push_back(static_cast<std::uint8_t>(byte));
    }
}

void reduceTo8Bits(Picture& picture) {
    const std::size_t count = picture.samples.size() / 2;
    for (std::size_t i = 0; i < count; ++i) {
        // Writing at i never overtakes reading at 2 * i, so no second buffer is needed.
        picture.samples[i] = to8Bits(sampleAt(picture.samples.data() + 2 * i, 2));
    }
    picture.samples.resize(count);
    picture.bits = 8;
}

void blendWithWhite(Picture& picture) {
    const int bytes = picture.bits / 8;
    const int colors = componentsOf(picture.colorSpace);
    const std::uint32_t largest = picture.bits == 8 ? 0xFF : 0xFFFF;
    // In CMYK, zero means no ink and so is white, unless the picture's flag turns that round.
    const bool zeroIsWhite = picture.zeroIsWhite != (picture.colorSpace == GS_CMYK);
    const std::uint32_t white = zeroIsWhite ? 0 : largest;
    std::uint8_t* at = picture.samples.data();
    for (const std::uint32_t alpha : picture.alpha) {
        for (int i = 0; i < colors; ++i, at += bytes) {
            const std::uint32_t value = sampleAt(at, bytes);
            storeSample(at, bytes, (value * alpha + white * (opaque - alpha) + opaque / 2) / opaque);
        }
    }
    picture.alpha = {};
}

}  // namespace qmgs
