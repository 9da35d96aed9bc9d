/*
 * Turns the bytes of a BMP file into a Picture whose rows run from top to bottom, holding either
 * palette indexes or red, green and blue samples with optional alpha. readBmp reads the header
 * first, and isKnown must accept its bit count and compression before the other steps rely on
 * them. Pictures of up to 8 bits then get a palette, and run-length data is unpacked to one byte
 * for each pixel. After that, all kinds share one loop, which picks the stored row and appends it
 * in one of four ways.
 */
#include <algorithm>
#include <array>
#include <bit>

#include "imaging/pictureFormats.h"
#include "imaging/samples.h"

// A BMP file has a file header that tells where the pixels begin, an information header (there are several
// versions of it), often a palette or masks, and the rows, normally the lowest first.
namespace qmgs {

namespace {

constexpr std::size_t fileHeaderSize = 14;
enum Compression : std::uint32_t { PLAIN, RLE8, RLE4, BIT_FIELDS, ALPHA_BIT_FIELDS = 6 };

// After readHeader, the sign of the stored height lives in topFirst alone, and rows isn't
// negative.
struct Header {
    std::uint32_t size = 0;
    std::int64_t columns = 0;
    std::int64_t rows = 0;
    bool topFirst = false;
    int bits = 0;
    std::uint32_t compression = PLAIN;
    std::uint32_t colors = 0;  // in the palette; 0: as many as the bits allow
    std::size_t points = 0;    // where the pixels begin in the file
};

Header readHeader(ByteView file) {
    Header header;
    header.points = littleEndian(file, 10, 4);
    header.size = littleEndian(file, fileHeaderSize, 4);
    // Positions count from the start of the information header, so field(4, 4) reads the bytes 18
    // to 21 of the file.
    const auto field = [&](std::size_t position, int width) {
        return littleEndian(file, fileHeaderSize + position, width);
    };
    constexpr std::uint32_t known[] = {12, 40, 52, 56, 108, 124};
    if (std::find(std::begin(known), std::end(known), header.size) == std::end(known)) {
        refuse("The BMP file has a header of an unknown kind");
    }
    // The 12-byte header has unsigned 16-bit sizes and no fields for compression or colour count,
    // so these keep their defaults: PLAIN and 0.
    if (header.size == 12) {
        header.columns = field(4, 2);
        header.rows = field(6, 2);
        header.bits = static_cast<int>(field(10, 2));
        return header;
    }
    // The cast to 32 signed bits must come before the widening to 64. Otherwise a height stored as
    // 0xFFFFFFFE would be 4294967294 instead of -2, and topFirst would stay false.
    header.columns = static_cast<std::int32_t>(field(4, 4));
    header.rows = static_cast<std::int32_t>(field(8, 4));
    header.topFirst = header.rows < 0;
    header.rows = std::abs(header.rows);
    header.bits = static_cast<int>(field(14, 2));
    header.compression = field(16, 4);
    header.colors = field(32, 4);
    return header;
}

void readPalette(ByteView file, const Header& header, Picture& picture) {
    const std::size_t entrySize = header.size == 12 ? 3 : 4;
    const std::size_t start = fileHeaderSize + header.size;
    // The shift relies on isKnown, which leaves only 1, 4 or 8 bits for pictures with a palette.
    const std::size_t most = std::size_t{1} << header.bits;
    const std::size_t wanted = header.colors == 0 ? most : std::min<std::size_t>(header.colors, most);
    // When the header doesn't tell the size of the palette, the palette is often shorter than the largest
    // possible one.
    const std::size_t room = header.points > start ? (header.points - start) / entrySize : 0;
    // With 8 bits, no colour count and pixels at 118 behind a 40-byte header, room is (118 - 54) /
    // 4 = 16. So 16 colours are read, and the resize below adds 240 black ones, which gives every
    // possible index an entry.
    const std::size_t count = std::min(wanted, room);
    if (count == 0) {
        refuse("The BMP file has no colours");
    }
    const ByteView entries = part(file, start, count * entrySize);
    for (std::size_t i = 0; i < count; ++i) {
        const ByteView entry = entries.subspan(i * entrySize, 3);
        // The file stores blue, green, red. A fourth byte, where there is one, is skipped.
        picture.palette.insert(picture.palette.end(), {entry[2], entry[1], entry[0]});
    }
    picture.palette.resize(most * 3);  // black for pixels with a colour that is missing
}

// Unpacks the runs to one byte for each pixel, from the lowest row up. Pixels that the data leaves out get
// the colour 0.
Bytes unpackRuns(ByteView data, const Header& header) {
    const std::size_t columns = static_cast<std::size_t>(header.columns);
    const std::size_t rows = static_cast<std::size_t>(header.rows);
    constexpr std::size_t smallPicture = std::size_t{1} << 24;
    // Two bytes of a run give at most 255 pixels, so 128 pixels for each byte are enough for runs.
    // Smaller pictures pass regardless, because the data may leave out pixels. The check comes
    // before the allocation, so that a short file can't claim a huge buffer.
    if (columns * rows > std::max(smallPicture, data.size() * 128)) {
        refuseCutFile();  // the data is too short for so many pixels
    }
    Bytes points(columns * rows);
    std::size_t column = 0;
    std::size_t row = 0;
    const auto put = [&](std::uint32_t index) {
        if (column < columns && row < rows) {
            points[row * columns + column] = static_cast<std::uint8_t>(index);
        }
        // The column also advances beyond the row's end. Surplus pixels are thus dropped instead
        // of wrapping into the next row, and the loop below can tell that the last row is full.
        ++column;
    };
    const bool halves = header.compression == RLE4;
    std::size_t position = 0;
    // The end mark may be missing behind the last row.
    while (row < rows && !(position == data.size() && row + 1 == rows && column >= columns)) {
        const std::uint32_t count = littleEndian(data, position, 1);
        const std::uint32_t value = littleEndian(data, position + 1, 1);
        position += 2;
        if (count > 0) {
            for (std::uint32_t i = 0; i < count; ++i) {
                // With RLE4, a run alternates between the two halves of the byte, upper half
                // first: count 5 and value 0x12 give 1 2 1 2 1.
                put(!halves ? value : i % 2 == 0 ? value >> 4 : value & 15);
            }
        } else if (value == 0) {
            column = 0;
            ++row;
        } else if (value == 1) {
            break;
        } else if (value == 2) {
            // This mark moves the position right and up without writing, so the pixels passed over
            // keep 0.
            column += littleEndian(data, position, 1);
            row += littleEndian(data, position + 1, 1);
            position += 2;
        } else {
            const ByteView plain = part(data, position, halves ? (value + 1) / 2 : value);
            for (std::uint32_t i = 0; i < value; ++i) {
                put(!halves ? plain[i] : i % 2 == 0 ? plain[i / 2] >> 4 : plain[i / 2] & 15U);
            }
            // Literal pixels are padded to an even number of bytes. With RLE4, 5 pixels take 3
            // bytes, and the position moves by 4.
            position += (plain.size() + 1) / 2 * 2;
        }
    }
    return points;
}

struct Mask {
    std::uint32_t bits = 0;

    std::uint8_t valueIn(std::uint32_t point) const {
        // An empty mask would make the shift 32 bits wide and the divisor 0.
        if (bits == 0) {
            return 0;
        }
        const int shift = std::countr_zero(bits);
        const std::uint64_t largest = bits >> shift;
        // Scales the field to 0..255, rounding down. For the mask 0x7C00 and the point 0x4000,
        // this is 16 * 255 / 31 = 131. The product needs 64 bits because a mask may be up to 32
        // bits wide.
        return static_cast<std::uint8_t>(((point & bits) >> shift) * std::uint64_t{255} / largest);
    }
};

// The masks for red, green, blue and alpha.
std::array<Mask, 4> readMasks(ByteView file, const Header& header) {
    std::array<Mask, 4> masks = header.bits == 16 ? std::array<Mask, 4>{Mask{0x7C00}, {0x3E0}, {0x1F}, {}}
                                                  : std::array<Mask, 4>{Mask{0xFF0000}, {0xFF00}, {0xFF}, {}};
    // The masks stand behind a header of 40 bytes. Longer headers contain the masks, at the same place.
    constexpr std::size_t start = fileHeaderSize + 40;
    if (header.compression != PLAIN) {
        for (std::size_t i = 0; i < 3; ++i) {
            masks[i].bits = littleEndian(file, start + 4 * i, 4);
        }
    }
    // An alpha mask is read even when the compression is PLAIN, provided that the header is long
    // enough to contain it.
    if (header.size >= 56 || header.compression == ALPHA_BIT_FIELDS) {
        masks[3].bits = littleEndian(file, start + 12, 4);
    }
    return masks;
}

void appendMasked(Picture& picture, const std::uint8_t* row, int bytes, const std::array<Mask, 4>& masks) {
    for (int column = 0; column < picture.columns; ++column, row += bytes) {
        const std::uint32_t point = littleEndian({row, static_cast<std::size_t>(bytes)}, 0, bytes);
        for (std::size_t i = 0; i < 3; ++i) {
            picture.samples.push_back(masks[i].valueIn(point));
        }
        // Without an alpha mask, picture.alpha stays empty. Otherwise it gets one value for each
        // pixel, apart from the colour samples.
        if (masks[3].bits != 0) {
            picture.alpha.push_back(masks[3].valueIn(point));
        }
    }
}

// Here bytes is 3 or 4. A fourth byte is passed over, as this path is taken only when there is no
// alpha mask.
void appendBlueFirst(Picture& picture, const std::uint8_t* row, int bytes) {
    const std::size_t start = picture.samples.size();
    picture.samples.resize(start + static_cast<std::size_t>(picture.columns) * 3);
    std::uint8_t* to = picture.samples.data() + start;
    for (int column = 0; column < picture.columns; ++column, row += bytes, to += 3) {
        to[0] = row[2];
        to[1] = row[1];
        to[2] = row[0];
    }
}

// Runs are accepted only with 4 or 8 bits, so readBmp can treat every picture with runs as
// indexed.
bool isKnown(const Header& header) {
    switch (header.bits) {
        case 1:
            return header.compression == PLAIN;
        case 4:
            return header.compression == PLAIN || header.compression == RLE4;
        case 8:
            return header.compression == PLAIN || header.compression == RLE8;
        case 24:
            return header.compression == PLAIN;
        case 16:
        case 32:
            return header.compression == PLAIN || header.compression == BIT_FIELDS ||
                   header.compression == ALPHA_BIT_FIELDS;
        default:
            return false;
    }
}

}  // namespace

Picture readBmp(Bytes file, std::size_t limit) {
    const Header header = readHeader(file);
    if (!isKnown(header)) {
        refuse("The BMP file is packed in an unknown way");
    }
    Picture picture;
    picture.type = GS_BMP;
    const bool hasRuns = header.compression == RLE4 || header.compression == RLE8;
    setSize(picture, header.columns, header.rows, hasRuns ? 8 : std::max(header.bits, 8), limit);
    const std::size_t rows = static_cast<std::size_t>(picture.rows);
    const bool isIndexed = header.bits <= 8;
    if (isIndexed) {
        picture.colorSpace = GS_INDEXED;
        picture.bits = header.bits;
        readPalette(file, header, picture);
    }

    // std::min keeps the subtraction from wrapping around when the header places the pixels behind
    // the end of the file.
    const ByteView data = part(file, header.points, file.size() - std::min(header.points, file.size()));
    const Bytes unpacked = hasRuns ? unpackRuns(data, header) : Bytes();
    // Stored rows are padded to a multiple of 4 bytes, so 15 bytes take 16. Unpacked runs have no
    // padding.
    const std::size_t stride = hasRuns ? static_cast<std::size_t>(picture.columns)
                                       : (rowBytes(picture.columns, header.bits) + 3) / 4 * 4;
    // The last row may lack its padding.
    const std::size_t length =
        stride * (rows - 1) + (hasRuns ? stride : rowBytes(picture.columns, header.bits));
    // For runs, this is a view into unpacked, which must therefore outlive the loop below.
    const ByteView points = part(hasRuns ? ByteView(unpacked) : data, 0, length);
    const auto masks = isIndexed ? std::array<Mask, 4>() : readMasks(file, header);
    const bool isPlain = header.bits >= 24 && header.compression == PLAIN && masks[3].bits == 0;
    picture.samples.reserve(rows * rowBytes(picture.columns, isIndexed ? header.bits : 24));
    for (std::size_t i = 0; i < rows; ++i) {
        // Among 3 rows stored lowest first, the first row of the picture is the stored row 2.
        const std::uint8_t* const row = points.data() + stride * (header.topFirst ? i : rows - 1 - i);
        if (hasRuns) {
            appendPacked(picture, row);
        } else if (isIndexed) {
            // These indexes are already packed with header.bits each, so the row is copied without
            // its padding.
            picture.samples.insert(picture.samples.end(), row, row + rowBytes(picture.columns, header.bits));
        } else if (isPlain) {
            appendBlueFirst(picture, row, header.bits / 8);
        } else {
            appendMasked(picture, row, header.bits / 8, masks);
        }
    }
    // Many programs write alpha 0 for all pixels, and mean a picture without alpha.
    if (std::all_of(picture.alpha.begin(), picture.alpha.end(), [](auto alpha) { return alpha == 0; })) {
        picture.alpha = {};
    }
    finishAlpha(picture);
    return picture;
}

}  // namespace qmgs
