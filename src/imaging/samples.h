#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>

#include "imaging/picture.h"

// Functions that the readers of picture files in pictureFormats.h share, and functions that change the
// samples of a picture.
namespace qmgs {

using ByteView = std::span<const std::uint8_t>;

[[noreturn]] inline void refuse(const std::string& reason) {
    throw std::runtime_error(reason);
}
[[noreturn]] inline void refuseCutFile() {
    refuse("The picture's data ends early");
}

// The next two functions read an unsigned number of `width` bytes. They refuse the picture when the file ends
// before the number does.
std::uint32_t littleEndian(ByteView file, std::size_t position, int width);
std::uint32_t bigEndian(ByteView file, std::size_t position, int width);
ByteView part(ByteView file, std::size_t position, std::size_t length);

// Sets the size. A picture without pixels is refused, and so is a picture whose samples would take more bytes
// than the limit.
void setSize(Picture& picture, std::int64_t columns, std::int64_t rows, int bitsPerPoint, std::size_t limit);
inline int usableOrientation(unsigned noted) {
    return noted >= 1 && noted <= 8 ? static_cast<int>(noted) : 1;
}
inline std::size_t rowBytes(int columns, int bitsPerPoint) {
    return (static_cast<std::size_t>(columns) * static_cast<std::size_t>(bitsPerPoint) + 7) / 8;
}

// Returns the most bytes that a file of this size can unpack to with the usual compressions, and some more
// for small files. This much memory may be taken before anything has been decoded.
inline std::size_t plausibleSize(std::size_t fileSize) {
    return (std::size_t{4} << 20) + fileSize * 1400;
}

// The samples of each pixel in a decoded row. Rows with fewer than 8 bits for each sample can only be copied
// as they are.
struct PointLayout {
    int samples = 0;          // the number of samples for each pixel
    int alpha = -1;           // the position of alpha among the samples, or -1; the colours come first
    bool divides = false;     // the colours were multiplied by alpha, and have to be divided
    bool swapsBytes = false;  // 16-bit samples have the low byte first, and have to be swapped
};
// Appends a row to samples and alpha. The picture's size, colour space and bits must be set before.
void appendRow(Picture& picture, const std::uint8_t* row, const PointLayout& layout);
// Drops alpha when no pixel is transparent.
void finishAlpha(Picture& picture);

// Appends a row that has one byte for each pixel. The pixels are packed to the number of bits that the
// picture has.
void appendPacked(Picture& picture, const std::uint8_t* row);

// Changes samples of 16 bits to 8 bits. The samples must not be compressed.
void reduceTo8Bits(Picture& picture);
// Puts a white background behind a picture that has alpha, and drops alpha.
void blendWithWhite(Picture& picture);

}  // namespace qmgs
