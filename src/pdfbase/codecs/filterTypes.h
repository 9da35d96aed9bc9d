#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// The numbers of the filters that PDF streams can have.
enum FILTER_TYPE : std::int32_t {
    FILTER_FLATE = 1,
    FILTER_LZW = 2,
    FILTER_ASCIIHEX = 3,
    FILTER_ASCII85 = 4,
    FILTER_RUNLENGTH = 5,
    FILTER_CCITT = 6,
    FILTER_DCT = 7,
    FILTER_JBIG2 = 8,
    FILTER_JPX = 9,
    FILTER_UNSUPPORTED = 10,
};

// The results of the filter engine (filterEngine.h) and of PDFFilter. When LZW decoding can use only the
// first part of its input, it returns the length of this part instead.
enum FILTER_RESULT : int {
    FILTER_SUCCESS = 0,
    FILTER_NO_MEMORY = 2,  // there is no memory, or the input or output is too large
    FILTER_NOT_SUPPORTED = 5,
    FILTER_JPEG_ERROR = 6,
    FILTER_JPX_ERROR = 7,
    FILTER_DATA_ERROR = 8,  // Flate, LZW, CCITT and predictors
    FILTER_ASCII85_ERROR = 9,
    FILTER_ASCIIHEX_ERROR = 10,
    FILTER_JBIG2_ERROR = 11,
    FILTER_CHAIN_UNSUPPORTED = 2000,
};

// What the samples of JPEG and JPEG 2000 pictures mean.
enum FILTER_COLOR_SPACE : std::int32_t {
    COLOR_SPACE_GRAY = 1,
    COLOR_SPACE_RGB = 3,
    COLOR_SPACE_CMYK = 5,
    COLOR_SPACE_YCBCR = 6,
    COLOR_SPACE_LAB = 7,
    COLOR_SPACE_XYZ = 10,
    COLOR_SPACE_YCCK = 11,
    COLOR_SPACE_UNKNOWN = 10000,
};

namespace PDF_Base {

using ByteView = std::span<const std::uint8_t>;

// The largest number of bytes that one filter may produce, unless a caller sets another limit. Flate data can
// become a thousand times larger when it is decoded.
inline constexpr std::size_t maximumFilterOutput = std::size_t{1} << 30;

// One filter with its parameters: fifteen 32-bit integers, whose order callers rely on, and the globals of
// JBIG2. `earlyChange` is 0 by default, but LZW data of PDF files usually needs 1.
struct FilterContTD {
    std::int32_t type = 0;
    std::int32_t columns = 0;
    std::int32_t rows = 0;     // for CCITT and predictors, 0 means all rows of the data
    std::int32_t quality = 0;  // for Flate, 1 packs quickly, 9 and 0 pack best; for pictures, 0 to 100
    std::int32_t colors = 0;
    std::int32_t k = 0;
    std::int32_t encodedByteAlign = 1;
    std::int32_t predictor = 0;
    std::int32_t bitsPerComponent = 0;
    std::int32_t blackIs1 = 0;  // for CCITT
    std::int32_t jbig2GlobalsLength = 0;
    std::int32_t lzwVariant = 0;  // 0 for LZW as in PDF files, any other value for LZW as in GIF files
    std::int32_t earlyChange = 0;
    std::int32_t gifMinimumCodeSize = 0;
    std::int32_t forceYCbCr = 0;
    const std::uint8_t* jbig2Globals = nullptr;  // not owned
};

static_assert(offsetof(FilterContTD, forceYCbCr) == 14 * sizeof(std::int32_t));

// The copy of a filter's parameters that the filter engine gives to the codecs. What a codec writes here
// doesn't reach the callers of the engine.
struct FtCParamTD : FilterContTD {
    std::int32_t colorSpace = COLOR_SPACE_UNKNOWN;
};

}  // namespace PDF_Base
