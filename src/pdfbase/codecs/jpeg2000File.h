#pragma once

#include <optional>

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"

// Reads the header of JPEG 2000 data, for two reasons. OpenJPEG doesn't know some colour spaces, and it takes
// memory for everything that a header announces, even when the data isn't there.
namespace PDF_Base::jpeg2000 {

struct Header {
    bool isFile = false;  // whether the data is a JP2 file and not only its codestream
    std::optional<FILTER_COLOR_SPACE> colorSpace;
    std::size_t colorSpaceField = 0;  // where the four bytes of the colour space begin, or 0
    // The sizes and counts in the codestream. All are 0 when there is no valid codestream. A tile is a part
    // of the picture, and a precinct is a part of a tile.
    std::uint64_t columns = 0;
    std::uint64_t rows = 0;
    std::uint64_t tiles = 0;
    std::uint64_t components = 0;
    std::uint64_t precincts = 0;  // an estimate for the tile with the most precincts, mostly too low
};

// Returns no value for data that isn't JPEG 2000, and for JP2 files with unsigned samples of less than 8
// bits.
std::optional<Header> readHeader(ByteView data);

// Returns the number that stands for a colour space in JP2 files, or 0 when there is none.
std::uint32_t jp2NumberOf(std::int32_t colorSpace);

}  // namespace PDF_Base::jpeg2000
