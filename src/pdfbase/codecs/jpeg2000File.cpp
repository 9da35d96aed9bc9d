/*
 * Reads from JPEG 2000 data what has to be known before a library decodes it: size, tiles,
 * components, a lower limit for the precincts, and the colour space. readHeader() walks through
 * the boxes of a JP2 file until it reaches the codestream, or starts with the codestream directly.
 * readCodestream() then takes the sizes from the main header, and mostPrecincts() goes on through
 * the marker segments behind them. Fields does the reading, so that a caller can read several
 * fields and test complete() once.
 */
#include "pdfbase/codecs/jpeg2000File.h"

#include <algorithm>
#include <array>
#include <string_view>

#include "pdfbase/codecs/bigEndianField.h"

namespace PDF_Base::jpeg2000 {

namespace {

constexpr std::array<std::uint8_t, 6> fileStart = {0, 0, 0, 12, 0x6A, 0x50};
constexpr std::size_t signatureBox = 12;
constexpr std::array<std::uint8_t, 4> codestreamStart = {0xFF, 0x4F, 0xFF, 0x51};

constexpr struct {
    std::uint32_t number;
    FILTER_COLOR_SPACE code;
} colorSpaces[] = {{12, COLOR_SPACE_CMYK}, {13, COLOR_SPACE_YCCK}, {14, COLOR_SPACE_LAB},
                   {16, COLOR_SPACE_RGB},  {17, COLOR_SPACE_GRAY}, {18, COLOR_SPACE_YCBCR}};

// Reads fields one after the other. A missing field gives 0, and complete() is false from then on.
class Fields {
public:
    explicit Fields(ByteView data, std::size_t position = 0) : data_(data), position_(position) {}
    std::uint64_t next(int width) {
        std::uint64_t value = 0;
        complete_ = readBigEndianField(data_, position_, width, value) && complete_;
        return value;
    }
    bool complete() const { return complete_; }
    std::size_t position() const { return position_; }

private:
    ByteView data_;
    std::size_t position_;
    bool complete_ = true;
};

struct Box {
    std::uint32_t type = 0;
    std::size_t start = 0;  // where the content begins
    std::size_t size = 0;
};

// Packs the letters as a big-endian field holds them, so "ihdr" gives 0x69686472.
constexpr std::uint32_t typeOf(std::string_view name) {
    std::uint32_t type = 0;
    for (const char letter : name) {
        type = type << 8 | static_cast<std::uint8_t>(letter);
    }
    return type;
}

// Returns the box that begins at `position`. Returns no value when the box is damaged or goes beyond `end`.
std::optional<Box> boxAt(ByteView data, std::size_t position, std::size_t end) {
    Fields fields(data.first(end), position);
    std::uint64_t length = fields.next(4);
    Box box;
    box.type = static_cast<std::uint32_t>(fields.next(4));
    if (length == 1) {
        length = fields.next(8);
    } else if (length == 0) {
        length = end - position;
    }
    box.start = fields.position();
    // The length counts the box's own header, so it can't be less than the 8 or 16 bytes just
    // read. Comparing it with the space left avoids a sum that could overflow. A box of length 20
    // at position 12 has its content at 20 and a size of 12.
    if (!fields.complete() || length < box.start - position || length > end - position) {
        return {};
    }
    box.size = position + static_cast<std::size_t>(length) - box.start;
    return box;
}

// The first box that names its colour space by number wins. A number that isn't in the table still
// sets colorSpaceField, so that the encoder can overwrite it, but leaves colorSpace unset.
void readColorSpace(ByteView data, const Box& box, Header& header) {
    Fields fields(data.first(box.start + box.size), box.start);
    const bool named = fields.next(1) == 1;
    fields.next(2);
    const std::size_t field = fields.position();
    const std::uint64_t number = fields.next(4);
    if (!named || !fields.complete() || header.colorSpaceField != 0) {
        return;
    }
    header.colorSpaceField = field;
    for (const auto& one : colorSpaces) {
        if (one.number == number) {
            header.colorSpace = one.code;
        }
    }
}

struct Size {
    std::uint64_t width = 0;
    std::uint64_t height = 0;
};

// Returns a lower limit for the number of precincts that a tile of this size has in all resolutions together.
// The next field in `fields` must be the number of levels in a coding style. `hasOwnSizes` says whether the
// coding style has sizes of precincts. Without these sizes, the result is 0.
std::uint64_t precinctsIn(Size tile, Fields fields, bool hasOwnSizes) {
    const std::uint64_t levels = fields.next(1);
    fields.next(4);
    std::uint64_t count = 0;
    // The sizes begin with the lowest resolution, whose side is halved `levels` times, so `level`
    // runs down to 0. For a tile of 1024 by 1024, 5 levels and exponents of 7, the counts are 1,
    // 1, 1, 4, 16 and 64, together 87.
    for (std::uint64_t level = levels + 1; hasOwnSizes && level-- > 0 && fields.complete();) {
        const std::uint64_t exponents = fields.next(1);
        const auto pieces = [level](std::uint64_t side, std::uint64_t exponent) {
            // The sides have at most 32 bits, so a shift of 32 already gives 0. Without the limit,
            // a large number of levels could lead to a shift of 64 or more, which is undefined.
            const std::uint64_t shift = std::min<std::uint64_t>(level + exponent, 32);
            return std::max<std::uint64_t>(side >> shift, 1);
        };
        count += pieces(tile.width, exponents & 15) * pieces(tile.height, exponents >> 4);
    }
    return count;
}

// The largest result of precinctsIn() for the coding styles in the main header and in the header of each
// tile.
std::uint64_t mostPrecincts(ByteView stream, std::size_t position, Size tile, std::uint64_t components) {
    constexpr std::uint64_t codingStyle = 0xFF52, componentStyle = 0xFF53, startOfTile = 0xFF90,
                            startOfData = 0xFF93;
    std::uint64_t most = 0;
    std::size_t nextTile = stream.size();
    while (position < stream.size()) {
        Fields fields(stream, position);
        const std::uint64_t marker = fields.next(2);
        if (marker == startOfData) {
            // The data of a tile has no lengths to follow, so the walk jumps to the next tile.
            // That place must lie ahead, or the loop wouldn't end.
            if (nextTile <= position) {
                break;  // damaged: a tile that ends before its data
            }
            position = nextTile;
            continue;
        }
        const std::uint64_t length = fields.next(2);
        if (!fields.complete() || length < 2) {
            break;
        }
        if (marker == startOfTile) {
            fields.next(2);
            const std::uint64_t tileLength = fields.next(4);
            // The tile's length counts from its marker. 0 stands for a tile that goes on to the
            // end of the stream, and an impossible length is treated in the same way.
            const bool isLast = tileLength < length || tileLength > stream.size() - position;
            nextTile = isLast ? stream.size() : position + static_cast<std::size_t>(tileLength);
        } else if (marker == codingStyle || marker == componentStyle) {
            // These reads bring `fields` to the number of levels, where precinctsIn() begins. A
            // component's style starts with the component's index, of one or two bytes; the
            // general style has four more bytes before the levels instead.
            fields.next(marker == codingStyle ? 0 : components < 257 ? 1 : 2);
            const bool hasOwnSizes = (fields.next(1) & 1) != 0;
            fields.next(marker == codingStyle ? 4 : 0);
            most = std::max(most, precinctsIn(tile, fields, hasOwnSizes));
        }
        // The length includes its own two bytes but not the marker.
        position += 2 + static_cast<std::size_t>(length);
    }
    return most;
}

void readCodestream(ByteView stream, Header& header) {
    if (stream.size() < codestreamStart.size() ||
        !std::equal(codestreamStart.begin(), codestreamStart.end(), stream.begin())) {
        return;
    }
    Fields fields(stream, codestreamStart.size() + 4);
    std::array<std::uint64_t, 8> sizes;
    for (std::uint64_t& size : sizes) {
        size = fields.next(4);
    }
    const std::uint64_t components = fields.next(2);
    const auto [right, bottom, left, top, tileWidth, tileHeight, tileLeft, tileTop] = sizes;
    // Returning here leaves the columns unset, by which FtCJpxDecode() refuses the data.
    if (!fields.complete() || right <= left || bottom <= top || tileWidth == 0 || tileHeight == 0 ||
        tileLeft > left || tileTop > top) {
        return;
    }
    header.columns = right - left;
    header.rows = bottom - top;
    // Tiles cut off at the edge count too: 1000 columns in tiles of 256 make 4.
    header.tiles =
        ((right - tileLeft + tileWidth - 1) / tileWidth) * ((bottom - tileTop + tileHeight - 1) / tileHeight);
    header.components = components;
    // The smallest steps belong to the component with the most samples, and 255 is the largest
    // step that a byte can hold.
    std::uint64_t stepX = 255, stepY = 255;
    for (std::uint64_t i = 0; i < components; ++i) {
        fields.next(1);
        stepX = std::min(stepX, fields.next(1));
        stepY = std::min(stepY, fields.next(1));
    }
    if (fields.complete() && stepX > 0 && stepY > 0) {
        const Size tile = {std::min(tileWidth, header.columns) / stepX,
                           std::min(tileHeight, header.rows) / stepY};
        header.precincts = mostPrecincts(stream, fields.position(), tile, components);
    }
}

}  // namespace

std::optional<Header> readHeader(ByteView data) {
    Header header;
    if (data.size() < signatureBox || !std::equal(fileStart.begin(), fileStart.end(), data.begin())) {
        readCodestream(data, header);
        return data.size() >= 2 && data[0] == codestreamStart[0] && data[1] == codestreamStart[1]
                   ? std::optional(header)
                   : std::nullopt;
    }
    header.isFile = true;
    auto box = boxAt(data, signatureBox, data.size());
    if (!box || box->type != typeOf("ftyp") || box->size % 4 != 0) {
        return {};
    }
    // The loop enters the box jp2h, and then goes on with the boxes behind it.
    std::size_t position = box->start + box->size;
    // Inside jp2h or behind a box, the position moves on by at least a box header, so the loop
    // ends. A damaged box ends it as well, and what was read so far is returned.
    while ((box = boxAt(data, position, data.size()))) {
        position = box->start + box->size;
        if (box->type == typeOf("jp2h")) {
            position = box->start;
        } else if (box->type == typeOf("ihdr")) {
            // This byte holds the number of bits less one, so components of fewer than 8 bits are
            // refused. 255, which says that the depths differ, passes.
            Fields fields(data.first(position), box->start + 10);
            const std::uint64_t depth = fields.next(1);
            if (!fields.complete() || depth < 7) {
                return {};
            }
        } else if (box->type == typeOf("colr")) {
            readColorSpace(data, *box, header);
        } else if (box->type == typeOf("jp2c")) {
            readCodestream(data.subspan(box->start, box->size), header);
            break;
        }
    }
    return header;
}

// Returns 0 for a colour space without a number in the table; CMYK, for example, gives 12.
std::uint32_t jp2NumberOf(std::int32_t colorSpace) {
    for (const auto& one : colorSpaces) {
        if (one.code == colorSpace) {
            return one.number;
        }
    }
    return 0;
}

}  // namespace PDF_Base::jpeg2000
