#pragma once

#include <array>

#include "pdfbase/codecs/jbig2/arithmeticDecoder.h"
#include "pdfbase/codecs/jbig2/bitmap.h"

namespace jbig2 {

// The place of a pixel, relative to the pixel that is being decoded.
struct Offset {
    int x = 0;
    int y = 0;
    bool operator==(const Offset&) const = default;
};

// How a bitmap in arithmetic coding is decoded. The decoder estimates each pixel from its context, which is a
// group of pixels around it. The template says which pixels these are. Some of them are adaptive: the data
// says where they are.
struct GenericParams {
    std::int64_t width = 0;
    std::int64_t height = 0;
    int contextTemplate = 0;           // 0 to 3
    bool typicalRows = false;          // rows may be marked as equal to the row above
    std::array<Offset, 4> adaptive{};  // template 0 uses all four, the others only the first
    const Bitmap* skip = nullptr;      // pixels that are black here have no code, and become white
};

// adaptivePixels() returns how many adaptive pixels a template has, and usualAdaptive() their usual places.
constexpr int adaptivePixels(int contextTemplate) {
    return contextTemplate == 0 ? 4 : 1;
}
std::array<Offset, 4> usualAdaptive(int contextTemplate);

// Decodes bitmaps that aren't coded by their differences to other bitmaps. In arithmetic coding, several
// bitmaps can share a decoder and the contexts that it has learned.
class GenericRegion {
public:
    static Contexts newContexts(int contextTemplate, Budget& budget);
    static Bitmap decode(const GenericParams& parameters, ArithDecoder& decoder, Contexts& contexts);

    // Decodes a bitmap in fax coding. `used` gets the number of bytes that were read, including the end mark
    // if there is one.
    static Bitmap decodeFax(std::int64_t width, std::int64_t height, ByteView data, Budget& budget,
                            std::size_t* used = nullptr);
};

}  // namespace jbig2
