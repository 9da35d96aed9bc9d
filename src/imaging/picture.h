#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "imaging/export.h"

namespace qmgs {

enum GS_GraphicType : int { GS_PNG = 0, GS_JPEG = 1, GS_GIF = 2, GS_TIFF = 3, GS_BMP = 4 };
enum GS_CompressionType : int { GS_PLAIN = 0, GS_FLATE = 1, GS_DCT = 7 };
enum GS_ColorSpace : int { GS_GREY = 1, GS_RGB = 3, GS_CMYK = 5, GS_LAB = 7, GS_INDEXED = 8 };
constexpr int componentsOf(GS_ColorSpace colorSpace) {
    return colorSpace == GS_CMYK ? 4 : colorSpace == GS_RGB || colorSpace == GS_LAB ? 3 : 1;
}
enum GS_Predictor : int { GS_NO_PREDICTOR = 1, GS_PNG_PREDICTOR = 15 };

// The transparent colours are those from `low` to `high`. A grey value or palette index is in bits 0-7, RGB
// begins with red in bits 16-23, CMYK with cyan in bits 24-31.
struct GS_TransColor {
    std::uint32_t low = 0;
    std::uint32_t high = 0;
};

using Bytes = std::vector<std::uint8_t>;

// The content of a picture file, whatever its format. Samples are stored as a PDF image needs them: the
// components of a pixel side by side, and 16-bit components with the high byte first. Each row begins at a
// byte, and the top row comes first. If `compression` isn't GS_PLAIN, `samples` holds the compressed data of
// the file instead.
struct Picture {
    GS_GraphicType type = GS_PNG;
    int columns = 0;
    int rows = 0;
    // How viewers have to turn the picture. The numbers are the same as in Exif and TIFF: 1 not at all, 3
    // upside down, 6 a quarter turn clockwise, 8 a quarter turn counterclockwise. With 2, 4, 5 and 7, the
    // picture is also mirrored.
    int orientation = 1;
    int bits = 8;  // 1, 2, 4, 8 or 16 bits for each component
    GS_ColorSpace colorSpace = GS_RGB;
    GS_CompressionType compression = GS_PLAIN;
    GS_Predictor predictor = GS_NO_PREDICTOR;
    Bytes samples;
    Bytes palette;  // red, green, blue
    Bytes alpha;    // 8 bits for each pixel, or empty; only with uncompressed samples of 8 or 16 bits
    std::optional<GS_TransColor> transparent;
    bool zeroIsWhite = false;
    std::optional<std::array<float, 3>> whitePoint;  // this and the range are for Lab
    std::optional<std::array<int, 4>> range;
};

// The largest size of a file, and of the samples in it.
inline constexpr std::size_t largestPicture = std::size_t{1} << 30;

// Reads a whole file in one of the formats of GS_GraphicType. Throws a std::runtime_error that says what is
// wrong with the file. A file that is larger than the limit is refused. When the samples would be larger than
// the limit, the file is refused before memory is taken for them.
QMGRAPHIC_EXPORT Picture readPicture(Bytes file, std::size_t limit = largestPicture);

}  // namespace qmgs
