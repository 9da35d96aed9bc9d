#pragma once

#include <optional>

#include "pdfbase/codecs/filterOutput.h"
#include "pdfbase/codecs/filterTypes.h"

// The parts of JPEG 2000 data that we read ourselves: OpenJPEG has no names for some colour spaces, and takes
// memory for everything that a header announces.
namespace PDF_Base::jpeg2000 {

struct Header {
    bool isFile = false;  // JP2; a bare codestream otherwise
    std::optional<FILTER_COLOR_SPACE> colorSpace;
    std::size_t colorSpaceField = 0;  // where the four bytes of the colour space begin, or 0
    // The sizes and counts in the codestream. All are 0 when there is no valid codestream.
    std::uint64_t columns = 0;
    std::uint64_t rows = 0;
    std::uint64_t tiles = 0;
    std::uint64_t components = 0;
    std::uint64_t precincts = 0;  // some tile has at least this number of precincts
};

// Returns no value for data that isn't JPEG 2000, and for JP2 files with samples of less than 8 bits.
std::optional<Header> readHeader(ByteView data);

// The number that JP2 files have for a colour space, or 0.
std::uint32_t jp2NumberOf(std::int32_t colorSpace);

}  // namespace PDF_Base::jpeg2000
