#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>

#include "bitmaps.h"
#include "pdfbase/codecs/jbig2/arithmeticDecoder.h"

// Writes JBIG2 data with features that none of our sample files has. It follows the definitions of the
// standard, pixel by pixel. The tests let other programs read the data, too.
class Jbig2Encoder {
public:
    void bit(jbig2::Context& context, unsigned value);
    // Writes a number. The statistics, which tell the coder how likely a bit is, are separate for each `kind`
    // of number. std::nullopt is the value "out-of-band".
    void number(const std::string& kind, std::optional<int> value);
    void id(int bits, unsigned value);

    // With `typical`, a row that is the same as the row above is only marked as such. Pixels that are black
    // in `skip` aren't written.
    void picture(const DotPicture& picture, int contextTemplate, bool typical = false,
                 const DotPicture& skip = {});
    void refinement(const DotPicture& picture, const DotPicture& reference, int contextTemplate,
                    int shiftX = 0, int shiftY = 0);

    // Returns the bytes that were written since the last call. The statistics are kept for the next bytes.
    Bytes finish();
    void forgetNumbers() { numbers_.clear(); }

private:
    void writeByte();
    void renormalize();

    std::uint32_t code_ = 0, interval_ = 0x8000;
    int free_ = 12;
    Bytes bytes_{0};
    std::map<std::string, std::array<jbig2::Context, 512>> numbers_;
    std::map<int, jbig2::Contexts> ids_, generic_, refinement_;
};

Bytes bigEndianBytes(std::uint64_t value, int width);
void append(Bytes& bytes, const Bytes& more);
Bytes joined(const std::vector<Bytes>& parts);

// A segment. When `length` is given, the segment states it in place of its real length.
Bytes segmentOf(std::uint32_t number, int type, const Bytes& references, const Bytes& data,
                std::optional<std::uint32_t> length = {});
Bytes pageSegment(std::uint32_t width, std::uint32_t height, int flags = 0, int striping = 0);
Bytes regionInfo(std::uint32_t width, std::uint32_t height, int x = 0, int y = 0, int operation = 0);
// genericStart() returns what follows regionInfo() in a generic region: the flags, and then the usual places
// of the adaptive pixels.
Bytes genericStart(int contextTemplate, bool typical);
Bytes usualAdaptivePixels(int contextTemplate);

// The example file of the JBIG2 standard. It has three pages.
Bytes annexH();
