#include <algorithm>

#include "imaging/pictureFormats.h"
#include "imaging/samples.h"
#include "pdfbase/codecs/lzw.h"

// A GIF file is a sequence of blocks: extensions, one of which tells the transparent colour, and pictures.
// Only the first picture is read.
namespace qmgs {

namespace {

constexpr int tableFlag = 0x80;
constexpr int interlaceFlag = 0x40;

// Joins the data of small blocks. Each block begins with its length, and an empty block marks the end.
Bytes joinBlocks(ByteView file, std::size_t& position) {
    Bytes data;
    while (const std::size_t length = littleEndian(file, position, 1)) {
        const ByteView block = part(file, position + 1, length);
        data.insert(data.end(), block.begin(), block.end());
        position += 1 + length;
    }
    ++position;
    return data;
}

// Returns the colour table at the position, and moves the position behind the table. Returns nothing when the
// flags say that there is no table.
ByteView colorTable(ByteView file, std::size_t& position, unsigned flags) {
    if ((flags & tableFlag) == 0) {
        return {};
    }
    const ByteView colors = part(file, position, std::size_t{3} << ((flags & 7) + 1));
    position += colors.size();
    return colors;
}

Bytes decode(ByteView packed, int codeSize, std::size_t count) {
    // The last piece of unpacked data may be longer than the rest of the picture.
    PDF_Base::FilterOutput output(count + 4096);
    try {
        PDF_Base::decodeLzw(packed, PDF_Base::LzwFormat::gif(codeSize), output);
    } catch (const std::length_error&) {
        // The data behind the last pixel isn't needed.
    }
    if (output.size() < count) {
        refuseCutFile();
    }
    return output.take();
}

// Returns for each row, from top to bottom, which place the row has in the data.
std::vector<std::size_t> rowOrder(int rows, bool interlaced) {
    std::vector<std::size_t> order(static_cast<std::size_t>(rows));
    std::size_t next = 0;
    struct Pass {
        std::size_t start, step;
    };
    const std::vector<Pass> passes =
        interlaced ? std::vector<Pass>{{0, 8}, {4, 8}, {2, 4}, {1, 2}} : std::vector<Pass>{{0, 1}};
    for (const auto& [start, step] : passes) {
        for (std::size_t row = start; row < order.size(); row += step) {
            order[row] = next++;
        }
    }
    return order;
}

}  // namespace

Picture readGif(Bytes file, std::size_t limit) {
    std::size_t position = 13;
    ByteView colors = colorTable(file, position, littleEndian(file, 10, 1));
    std::optional<std::uint32_t> transparent;
    while (true) {
        const std::uint32_t kind = littleEndian(file, position++, 1);
        if (kind == ',') {
            break;
        }
        if (kind != '!') {
            refuse("The GIF file holds no picture");
        }
        const std::uint32_t label = littleEndian(file, position++, 1);
        const Bytes extension = joinBlocks(file, position);
        if (label == 0xF9 && extension.size() >= 4 && (extension[0] & 1) != 0) {
            transparent = extension[3];
        }
    }

    Picture picture;
    picture.type = GS_GIF;
    picture.colorSpace = GS_INDEXED;
    const std::uint32_t flags = littleEndian(file, position + 8, 1);
    setSize(picture, littleEndian(file, position + 4, 2), littleEndian(file, position + 6, 2), 8, limit);
    position += 9;
    if (const ByteView own = colorTable(file, position, flags); !own.empty()) {
        colors = own;
    }
    if (colors.empty()) {
        refuse("The GIF file has no colours");
    }
    const int codeSize = static_cast<int>(littleEndian(file, position++, 1));
    const std::size_t width = static_cast<std::size_t>(picture.columns);
    const std::size_t count = width * static_cast<std::size_t>(picture.rows);
    const Bytes points = decode(joinBlocks(file, position), codeSize, count);

    picture.palette.assign(colors.begin(), colors.end());
    const std::size_t largest = *std::max_element(points.begin(), points.begin() + static_cast<long>(count));
    if (largest >= colors.size() / 3) {
        picture.palette.resize(std::size_t{3} * 256);  // colours that the table lacks are black
    }
    const std::size_t entries = picture.palette.size() / 3;
    picture.bits = entries <= 2 ? 1 : entries <= 4 ? 2 : entries <= 16 ? 4 : 8;
    if (transparent && *transparent < entries) {
        picture.transparent = {*transparent, *transparent};
    }
    for (const std::size_t row : rowOrder(picture.rows, (flags & interlaceFlag) != 0)) {
        appendPacked(picture, points.data() + row * width);
    }
    return picture;
}

}  // namespace qmgs
