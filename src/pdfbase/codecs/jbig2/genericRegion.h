#pragma once

#include <array>

#include "pdfbase/codecs/jbig2/arithmeticDecoder.h"
#include "pdfbase/codecs/jbig2/bitmap.h"

namespace jbig2 {

// The place of a pixel that the coder looks at, relative to the pixel that it decodes.
struct Offset {
    int x = 0;
    int y = 0;
    bool operator==(const Offset&) const = default;
};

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

// Bitmaps in arithmetic coding, pixel by pixel. Several bitmaps can share a decoder and the contexts that it
// has learned.
class GenericRegion {
public:
    static Contexts newContexts(int contextTemplate, Budget& budget);
    static Bitmap decode(const GenericParams& parameters, ArithDecoder& decoder, Contexts& contexts);

    // Decodes a bitmap in fax coding. `used` gets the number of bytes that were read, including the end mark.
    static Bitmap decodeFax(std::int64_t width, std::int64_t height, ByteView data, Budget& budget,
                            std::size_t* used = nullptr);
};

}  // namespace jbig2
