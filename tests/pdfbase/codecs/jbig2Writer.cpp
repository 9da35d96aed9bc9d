/*
 * Produces JBIG2 test data in two layers. The encoder turns pixels, numbers and ids into binary
 * decisions, which pass through bit() and renormalize() into writeByte(), and finish() closes a
 * run of bytes and hands it out. The statistics outlive finish(), so the order of calls has to
 * match the order in which a decoder reads. The free functions wrap such bytes in region and
 * segment headers with big-endian fields.
 */
#include "jbig2Writer.h"

#include <cstdlib>
#include <sstream>

namespace {

using Places = std::vector<std::pair<int, int>>;

// Some pixels of a row, counted from the pixel that is being written. placesOf() lists them from right to
// left.
struct Row {
    // Offsets from the current pixel. Both ends are included, so {0, -1, -4} stands for the four
    // pixels to its left.
    int y, right, left;
};
Places placesOf(std::initializer_list<Row> rows) {
    Places places;
    for (const Row& row : rows) {
        for (int x = row.right; x >= row.left; --x) {
            places.emplace_back(x, row.y);
        }
    }
    return places;
}

// For each template, the pixels that make the context of a pixel in a generic region. The first one gives
// bit 0 of the context.
const Places genericPlaces[] = {
    placesOf({{0, -1, -4}, {-1, 3, -3}, {-2, 2, -2}}), placesOf({{0, -1, -3}, {-1, 3, -2}, {-2, 2, -1}}),
    placesOf({{0, -1, -2}, {-1, 2, -2}, {-2, 1, -1}}), placesOf({{0, -1, -4}, {-1, 2, -3}})};
// These contexts depend on the bit order of the places above. The flag of a typical row shares its
// statistics with the pixels that have this context, so another order would need other numbers.
constexpr std::size_t typicalContexts[] = {0x9B25, 0x0795, 0x00E5, 0x0195};

// For each template, the pixels that make the context of a pixel in a refinement. `refinedPlaces` are in the
// new picture, and `referencePlaces` are in the old picture, from which the new one is made.
const Places refinedPlaces[] = {placesOf({{0, -1, -1}, {-1, 1, -1}}), placesOf({{0, -1, -1}, {-1, 1, -1}})};
// The old picture is complete, so even the row below the pixel can be used. Template 0 has 4 + 9
// places in both pictures, template 1 has 4 + 6.
const Places referencePlaces[] = {placesOf({{1, 1, -1}, {0, 1, -1}, {-1, 1, -1}}),
                                  placesOf({{1, 1, 0}, {0, 1, -1}, {-1, 0, 0}})};

// Bit i is the pixel at places[i]. In template 3, bit 0 is the left neighbour, bit 4 is the pixel
// at (2, -1) and bit 9 the one at (-3, -1). Near the edges this asks for pixels outside the
// picture, so at() has to accept them.
std::size_t contextOf(const DotPicture& picture, const Places& places, int x, int y) {
    std::size_t context = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        context |= std::size_t(picture.at(x + places[i].first, y + places[i].second)) << i;
    }
    return context;
}

}  // namespace

// Splits the interval in two: the lower part has the estimated size of the unlikely value, the
// upper part is the rest. The lowest bit of the context is the likely value, and the whole context
// selects the entry of the table.
void Jbig2Encoder::bit(jbig2::Context& context, unsigned value) {
    const jbig2::Estimate& estimate = jbig2::estimates[context];
    const std::uint32_t unlikely = estimate.unlikely >> 16;
    interval_ -= unlikely;
    if (value == (context & 1U)) {
        // While the interval stays at 0x8000 or more, nothing is shifted and the statistics don't
        // change.
        if (interval_ >= 0x8000) {
            code_ += unlikely;
            return;
        }
        // The likely value should get the larger part. When the rest has become smaller than the
        // estimate, the two values swap their parts, here and in the branch below.
        if (interval_ < unlikely) {
            interval_ = unlikely;
        } else {
            code_ += unlikely;
        }
        context = estimate.afterLikely;
    } else {
        if (interval_ < unlikely) {
            code_ += unlikely;
        } else {
            interval_ = unlikely;
        }
        context = estimate.afterUnlikely;
    }
    renormalize();
}

void Jbig2Encoder::renormalize() {
    do {
        interval_ <<= 1;
        code_ <<= 1;
        if (--free_ == 0) {
            writeByte();
        }
    } while (interval_ < 0x8000);
}

void Jbig2Encoder::writeByte() {
    // Bit 27 is a carry into the byte before. A byte of 0xFF can't take it, so there the carry
    // stays in the code and becomes the top bit of the next byte.
    if (bytes_.back() != 0xFF && code_ >= 0x8000000) {
        ++bytes_.back();
        code_ &= 0x7FFFFFF;
    }
    // This has to follow the carry, which may just have made the byte 0xFF. The byte after 0xFF
    // takes only seven new bits, which leaves its top bit for a carry.
    const bool stuffs = bytes_.back() == 0xFF;
    const int shift = stuffs ? 20 : 19;
    bytes_.push_back(static_cast<std::uint8_t>(code_ >> shift));
    code_ &= (1U << shift) - 1;
    free_ = stuffs ? 7 : 8;
}

Bytes Jbig2Encoder::finish() {
    // Picks a value inside the interval that ends in many 1 bits. Code 0x12345 with interval
    // 0x8000 ends at 0x1A345; 0x1FFFF is too large, so 0x17FFF is taken.
    const std::uint32_t end = code_ + interval_;
    code_ |= 0xFFFF;
    if (code_ >= end) {
        code_ -= 0x8000;
    }
    for (int i = 0; i < 2; ++i) {
        code_ <<= free_;
        writeByte();
    }
    // The data end with the marker 0xFF 0xAC. If the last byte is 0xFF already, it serves as the
    // first half.
    if (bytes_.back() != 0xFF) {
        bytes_.push_back(0xFF);
    }
    bytes_.push_back(0xAC);
    // The first byte is the 0 that writeByte() needed to look back at. It isn't data.
    const Bytes done(bytes_.begin() + 1, bytes_.end());
    bytes_ = {0};
    code_ = 0;
    interval_ = 0x8000;
    free_ = 12;
    return done;
}

// Writes a sign, a prefix of ones that selects the range, and the offset in that range. For -30
// that is 1, then 110, then 30 - 20 = 10 in six bits. std::nullopt becomes a minus zero, which no
// number uses.
void Jbig2Encoder::number(const std::string& kind, std::optional<int> value) {
    constexpr struct {
        int bits, first;
    } ranges[] = {{2, 0}, {4, 4}, {6, 20}, {8, 84}, {12, 340}, {32, 4436}};
    auto& contexts = numbers_[kind];
    std::size_t previous = 1;
    const auto write = [&](unsigned one) {
        bit(contexts[previous], one);
        // The context is a 1 followed by the bits so far. From 256 on, only the last eight bits
        // are kept behind the 1, so the index stays below 512.
        previous = previous < 256 ? previous << 1 | one : ((previous << 1 | one) & 511) | 256;
    };
    const int size = std::abs(value.value_or(0));
    write(!value || *value < 0 ? 1 : 0);
    std::size_t range = 0;
    while (range < 5 && size >= ranges[range + 1].first) {
        write(1);
        ++range;
    }
    if (range < 5) {
        write(0);
    }
    for (int i = ranges[range].bits; i-- > 0;) {
        write(static_cast<unsigned>(std::int64_t{size - ranges[range].first} >> i & 1));
    }
}

// The context of a bit is a 1 followed by the bits before it: the value 5 in three bits uses the
// contexts 1, 3 and 6.
void Jbig2Encoder::id(int bits, unsigned value) {
    jbig2::Contexts& contexts = ids_[bits];
    contexts.resize(std::size_t{1} << bits);
    std::size_t previous = 1;
    for (int i = bits; i-- > 0;) {
        bit(contexts[previous], value >> i & 1);
        previous = previous << 1 | (value >> i & 1);
    }
}

void Jbig2Encoder::picture(const DotPicture& picture, int contextTemplate, bool typical,
                           const DotPicture& skip) {
    const Places& places = genericPlaces[contextTemplate];
    jbig2::Contexts& contexts = generic_[contextTemplate];
    contexts.resize(std::size_t{1} << places.size());
    bool before = false;
    for (int y = 0; y < picture.rows; ++y) {
        bool repeats = typical;
        for (int x = 0; x < picture.columns; ++x) {
            repeats = repeats && picture.at(x, y) == picture.at(x, y - 1);
        }
        if (typical) {
            // The bit tells whether the state has changed since the last row. Rows that repeat no,
            // yes, yes, no give 0, 1, 0, 1.
            bit(contexts[typicalContexts[contextTemplate]], repeats != before ? 1 : 0);
            before = repeats;
        }
        for (int x = 0; x < picture.columns && !repeats; ++x) {
            if (!skip.at(x, y)) {
                bit(contexts[contextOf(picture, places, x, y)], picture.at(x, y) ? 1 : 0);
            }
        }
    }
}

void Jbig2Encoder::refinement(const DotPicture& picture, const DotPicture& reference, int contextTemplate,
                              int shiftX, int shiftY) {
    const Places& own = refinedPlaces[contextTemplate];
    jbig2::Contexts& contexts = refinement_[contextTemplate];
    contexts.resize(8192);
    for (int y = 0; y < picture.rows; ++y) {
        for (int x = 0; x < picture.columns; ++x) {
            // The low four bits come from the new picture, the higher ones from the old picture,
            // where the pixel lies at (x - shiftX, y - shiftY).
            const std::size_t context =
                contextOf(picture, own, x, y) |
                contextOf(reference, referencePlaces[contextTemplate], x - shiftX, y - shiftY) << own.size();
            bit(contexts[context], picture.at(x, y) ? 1 : 0);
        }
    }
}

Bytes bigEndianBytes(std::uint64_t value, int width) {
    Bytes bytes;
    while (width-- > 0) {
        bytes.push_back(static_cast<std::uint8_t>(value >> (8 * width)));
    }
    return bytes;
}

void append(Bytes& bytes, const Bytes& more) {
    bytes.insert(bytes.end(), more.begin(), more.end());
}

Bytes joined(const std::vector<Bytes>& parts) {
    Bytes all;
    for (const Bytes& part : parts) {
        append(all, part);
    }
    return all;
}

// The number of references goes into the upper three bits of its byte, and each reference takes
// one byte. This short form is meant for at most four references. The segment always belongs to
// page 1.
Bytes segmentOf(std::uint32_t number, int type, const Bytes& references, const Bytes& data,
                std::optional<std::uint32_t> length) {
    return joined({bigEndianBytes(number, 4),
                   {static_cast<std::uint8_t>(type), static_cast<std::uint8_t>(references.size() << 5)},
                   references,
                   {1},
                   bigEndianBytes(length.value_or(static_cast<std::uint32_t>(data.size())), 4),
                   data});
}

// Bytes(8) gives eight zero bytes, which leave both resolutions unknown.
Bytes pageSegment(std::uint32_t width, std::uint32_t height, int flags, int striping) {
    return segmentOf(0, 48, {},
                     joined({bigEndianBytes(width, 4),
                             bigEndianBytes(height, 4),
                             Bytes(8),
                             {static_cast<std::uint8_t>(flags)},
                             bigEndianBytes(static_cast<std::uint64_t>(striping), 2)}));
}

Bytes regionInfo(std::uint32_t width, std::uint32_t height, int x, int y, int operation) {
    return joined({bigEndianBytes(width, 4),
                   bigEndianBytes(height, 4),
                   bigEndianBytes(static_cast<std::uint32_t>(x), 4),
                   bigEndianBytes(static_cast<std::uint32_t>(y), 4),
                   {static_cast<std::uint8_t>(operation)}});
}

// The template is in bits 1 and 2 and `typical` in bit 3, so template 2 with `typical` gives 12.
// Bit 0 stays 0, which means arithmetic coding.
Bytes genericStart(int contextTemplate, bool typical) {
    return joined({{static_cast<std::uint8_t>(contextTemplate << 1 | (typical ? 8 : 0))},
                   usualAdaptivePixels(contextTemplate)});
}

// Pairs of signed bytes, x before y: 3, 0xFF is the pixel at (3, -1). genericPlaces already
// contains these places, so the two have to change together.
Bytes usualAdaptivePixels(int contextTemplate) {
    return contextTemplate == 0   ? Bytes{3, 0xFF, 0xFD, 0xFF, 2, 0xFE, 0xFE, 0xFE}
           : contextTemplate == 1 ? Bytes{3, 0xFF}
                                  : Bytes{2, 0xFF};
}

Bytes annexH() {
    std::istringstream text(
        "974A42320D0A1A0A0100000003000000000001000000001800010000000100000001E9CBF40026AF04BFF0782FE000400000"
        " "
        "00013000010000001300000040000000380000000000000000010000000000020001010000001C00010000000200000002E5"
        " "
        "CDF80079E0841081F08210861079F000800000000307420002010000003100000025000000080000000400000001000C0900"
        " "
        "100000000501100000000000000000000000000000000C4007087041D0000000042700010000002C000000360000002C0000"
        " "
        "00040000000B000126A071CEA7FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF8F0000000051001010000002D0104040000"
        " "
        "000F20D184611845F2F97C8F11C39E45F2F97D42850AAA84622FEEEC446222352A0A83B9DCEE778000000006172005010000"
        " "
        "00570000002000000024000000100000000F00010000000800000009000000000000000004000000AAAAAAAA8008008036D5"
        " "
        "556B5AD40040042EE952D2D2D28AA54A00200223E09524B4928A4A925492D24A292A49400400400000000731000100000000"
        " "
        "000000083000020000001300000040000000380000000000000000010000000000090001020000001B080002FF0000000200"
        " "
        "0000024FE78C200E1DC7CF0111C4B26FFFAC0000000A07400009020000001F00000025000000080000000400000001000C08"
        " "
        "000000058D6E5A124085FFAC0000000B27000200000023000000360000002C000000040000000B000803FFFDFF02FEFEFE04"
        " "
        "EEED87FBCB2BFFAC0000000C1001020000001C0604040000000F90716B6D99A7AA497DF2E5481FDC68BC6E40BBFFAC000000"
        " "
        "0D17200C020000003E0000002000000024000000100000000F0002000000080000000900000000000000000400000087CB82"
        " "
        "1E66A414EB3C4A15FACCD6F3B16F4CEDBFA7BFFFAC0000000E310002000000000000000F3000030000001300000025000000"
        " "
        "0800000000000000000100000000001000010000000016080002FF00000001000000014FE78D681B142F3FFFAC0000001100"
        " "
        "21100300000020080202FFFFFFFFFF00000003000000024FE9D7D590C3B526A7FB6D14983FFFAC0000001207201103000000"
        " "
        "2500000025000000080000000000000000008C1200000004A95C8BF4C37D966A28E5768FFFAC000000133100030000000000"
        " "
        "00001433000000000000 ");
    Bytes file;
    std::string line;
    // Pairs of digits are taken within one word, so a space mustn't split a byte.
    while (text >> line) {
        for (std::size_t i = 0; i < line.size(); i += 2) {
            file.push_back(static_cast<std::uint8_t>(std::stoi(line.substr(i, 2), nullptr, 16)));
        }
    }
    return file;
}
