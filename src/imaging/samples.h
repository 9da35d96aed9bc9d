#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>

#include "imaging/picture.h"

// What the readers of all formats do with samples.
namespace qmgs {

using ByteView = std::span<const std::uint8_t>;

[[noreturn]] inline void refuse(const std::string& reason) {
    throw std::runtime_error(reason);
}
[[noreturn]] inline void refuseCutFile() {
    refuse("The picture's data ends early");
}

// Unsigned numbers of a file; a place beyond its end refuses the picture.
std::uint32_t littleEndian(ByteView file, std::size_t position, int width);
std::uint32_t bigEndian(ByteView file, std::size_t position, int width);
ByteView part(ByteView file, std::size_t position, std::size_t length);

// Sets the size. A picture without points is refused, and one that would take more than the limit.
void setSize(Picture& picture, std::int64_t columns, std::int64_t rows, int bitsPerPoint, std::size_t limit);
inline int usableOrientation(unsigned noted) {
    return noted >= 1 && noted <= 8 ? static_cast<int>(noted) : 1;
}
inline std::size_t rowBytes(int columns, int bitsPerPoint) {
    return (static_cast<std::size_t>(columns) * static_cast<std::size_t>(bitsPerPoint) + 7) / 8;
}

// What a file of this size can stand for at most with the usual compressions, and some room for small ones:
// as much may be taken before anything has been decoded.
inline std::size_t plausibleSize(std::size_t fileSize) {
    return (std::size_t{4} << 20) + fileSize * 1400;
}

// How decoded rows of 8 or 16 bits are made up.
struct PointLayout {
    int samples = 0;          // of each point
    int alpha = -1;           // which of them is alpha; the colours are the first ones
    bool divides = false;     // colours have been multiplied by alpha
    bool swapsBytes = false;  // 16-bit samples have the low byte first
};
// Appends a row to samples and alpha. Colour space and bits must be set.
void appendRow(Picture& picture, const std::uint8_t* row, const PointLayout& layout);
// Alpha that hides nothing is dropped.
void finishAlpha(Picture& picture);

// Appends a row of one byte for each point, packed to the picture's bits.
void appendPacked(Picture& picture, const std::uint8_t* row);

// Both change plain samples in place.
void reduceTo8Bits(Picture& picture);
void blendWithWhite(Picture& picture);

}  // namespace qmgs
