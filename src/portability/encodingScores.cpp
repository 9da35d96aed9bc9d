/*
 * Rates how well a sample fits each encoding, from 0 for no fit to 10,000 when no counted
 * character is bad. Each scorer walks the whole sample by itself, sorts what it finds into good
 * and bad in its own Count, and turns that into a score, so the scorers can run in any order. The
 * byte-oriented ones step with a ByteReader and rely on a negative value at the end, while UTF-16
 * and UCS-4 cut off units of fixed width. Some bytes or units rule an encoding out at once,
 * whatever was counted before.
 */
#include "portability/encodingScores.h"

#include <algorithm>
#include <cstdint>

#include "portability/codecSteps.h"

namespace quillmark {

namespace {

class Count {
public:
    void add(bool isGood) { ++(isGood ? good_ : bad_); }
    // The share of good characters in ten-thousandths, rounded down: 2 good and 1 bad give 6666.
    // The test for zero also keeps an empty sample from dividing by zero.
    int score() const { return good_ == 0 ? 0 : static_cast<int>(good_ * 10000 / (good_ + bad_)); }

private:
    std::int64_t good_ = 0;
    std::int64_t bad_ = 0;
};

struct Range {
    std::uint32_t first, last;
};

// Checks that the ranges ascend and don't overlap, which the binary search in contains() needs.
// The tables are checked at compile time, so a misplaced entry stops the build.
template <std::size_t size>
constexpr bool isInOrder(const Range (&ranges)[size]) {
    for (std::size_t i = 1; i < size; ++i) {
        if (ranges[i].first <= ranges[i - 1].last) {
            return false;
        }
    }
    return true;
}

template <std::size_t size>
bool contains(const Range (&ranges)[size], std::uint32_t code) {
    // Finds the first range that doesn't end before the code, then checks that it has begun. For
    // 0x81B0 in the Shift-JIS table this is 0x81B8 to 0x81BF, which begins too late, so the code
    // isn't contained.
    const Range* range =
        std::lower_bound(ranges, ranges + size, code,
                         [](const Range& each, std::uint32_t wanted) { return each.last < wanted; });
    return range != ranges + size && range->first <= code;
}

// Two-byte codes with the lead byte in the upper half. No range begins with a lead byte from 0xA0
// to 0xDF, so scoreShiftJis() takes those as single bytes.
constexpr Range shiftJisCodes[] = {
    {0x8140, 0x81AC}, {0x81B8, 0x81BF}, {0x81C8, 0x81CE}, {0x81DA, 0x81E8}, {0x81F0, 0x81F7},
    {0x81FC, 0x81FC}, {0x824F, 0x8258}, {0x8260, 0x8279}, {0x8281, 0x829A}, {0x829F, 0x82F1},
    {0x8340, 0x8396}, {0x839F, 0x83B6}, {0x83BF, 0x83D6}, {0x8440, 0x8460}, {0x8470, 0x8491},
    {0x849F, 0x84BE}, {0x8740, 0x8775}, {0x877E, 0x877E}, {0x8780, 0x879C}, {0x889F, 0x9872},
    {0x989F, 0x9FFC}, {0xE040, 0xEAA4}, {0xED40, 0xEEEC}, {0xEEEF, 0xEEFC}, {0xFA40, 0xFC4B},
};
static_assert(isInOrder(shiftJisCodes));

// Used for UTF-16 units and for the low half of UCS-4 units. Surrogates are in no range, so each
// half of a surrogate pair counts as bad.
constexpr Range assignedCodePoints[] = {
    {0x0009, 0x000A}, {0x000D, 0x000D}, {0x0020, 0x007E}, {0x00A0, 0x01F5}, {0x0250, 0x02A8},
    {0x02B0, 0x02E9}, {0x0300, 0x037E}, {0x0384, 0x03F3}, {0x0400, 0x04F9}, {0x0531, 0x055F},
    {0x0561, 0x05F4}, {0x060C, 0x0652}, {0x0660, 0x06F9}, {0x0901, 0x0970}, {0x0981, 0x09FA},
    {0x0A02, 0x0A74}, {0x0A81, 0x0AEF}, {0x0B82, 0x0BF2}, {0x0C01, 0x0C6F}, {0x0C82, 0x0CEF},
    {0x0D02, 0x0D6F}, {0x0E01, 0x0EDD}, {0x0F00, 0x0FB9}, {0x10A0, 0x10F9}, {0x1100, 0x11F9},
    {0x1E00, 0x1EF9}, {0x1F00, 0x1F7D}, {0x2010, 0x20E1}, {0x2100, 0x21EA}, {0x2200, 0x22F1},
    {0x2300, 0x237A}, {0x2400, 0x24EA}, {0x2500, 0x25EF}, {0x2600, 0x266F}, {0x2701, 0x27BE},
    {0x3000, 0x30FE}, {0x3105, 0x319F}, {0x3200, 0x327F}, {0x3300, 0x33FE}, {0x4E00, 0x4EA5},
    {0x4F00, 0x9FA5}, {0xAC00, 0xD7A3}, {0xF900, 0xFA2D}, {0xFB00, 0xFBB1}, {0xFBD3, 0xFDFB},
    {0xFE20, 0xFEFC}, {0xFFCA, 0xFFEE},
};
static_assert(isInOrder(assignedCodePoints));

constexpr char escape = 0x1B;

bool isIn(int byte, int first, int last) {
    return byte >= first && byte <= last;
}

bool isPrintableAscii(int byte) {
    return isIn(byte, 0x21, 0x7E);
}

bool isTextAscii(int byte) {
    return isPrintableAscii(byte) || byte == ' ' || byte == '\r' || byte == '\n' || byte == '\t';
}

// The size must fit into 32 bits. The reader works on the sample's own bytes, which must outlive
// it.
ByteReader readerOf(std::string_view sample) {
    return ByteReader(sample.data(), 0, static_cast<std::int32_t>(sample.size()));
}

bool has(std::string_view sample, char byte) {
    return sample.find(byte) != std::string_view::npos;
}

enum class JisSet { oneByte, kana, twoByte, unknown };

// Reads the rest of an escape sequence, behind the ESC.
JisSet readDesignation(ByteReader& in, JisSet current) {
    const int kind = in.next();
    // A second byte is read only behind $ or (. After another byte, -1 leads to the unknown set,
    // and reading goes on right behind that byte.
    const int set = kind == '$' || kind == '(' ? in.next() : -1;
    if (kind == '(') {
        return set == 'J' || set == 'B' ? JisSet::oneByte : set == 'I' ? JisSet::kana : JisSet::unknown;
    }
    if (kind == '$' && set == '(') {
        return in.next() == 'D' ? JisSet::twoByte : current;
    }
    return set == 'B' || set == '@' ? JisSet::twoByte : JisSet::unknown;
}

}  // namespace

int scoreIso2022Jp(std::string_view sample) {
    Count count;
    JisSet set = JisSet::oneByte;
    ByteReader in = readerOf(sample);
    for (int byte = in.next(); byte >= 0; byte = in.next()) {
        if (byte == escape) {
            set = readDesignation(in, set);
        } else if (set == JisSet::twoByte) {
            // The second byte is read only when the first fits, so after a bad byte the next one
            // is tried as a first byte. A pair cut by the end of the sample counts as bad.
            count.add(isPrintableAscii(byte) && isPrintableAscii(in.next()));
        } else if (set == JisSet::kana) {
            // The second part lets through only space, tab, CR and LF, as printable ASCII doesn't
            // belong to this set.
            count.add(isIn(byte, 0xA1, 0xDF) || (isTextAscii(byte) && !isPrintableAscii(byte)));
        } else {
            count.add(set == JisSet::oneByte && isTextAscii(byte));
        }
    }
    return count.score();
}

Utf8Score scoreUtf8(std::string_view sample) {
    if (has(sample, '\0') || has(sample, escape)) {
        return {0, 0};
    }
    Count count;
    int multibyte = 0;
    ByteReader in = readerOf(sample);
    for (int lead = in.next(); lead >= 0; lead = in.next()) {
        // 0xFE and 0xFF count as neither good nor bad.
        if (lead >= 0xFE) {
            continue;
        }
        if (lead < 0xC0) {
            count.add(isTextAscii(lead));
            continue;
        }
        const int following = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : lead < 0xF8 ? 3 : lead < 0xFC ? 4 : 5;
        if (in.left() < following) {
            count.add(false);
            continue;
        }
        // The mask keeps the payload bits of the lead byte, fewer the more bytes follow. For E3 81
        // 82 two bytes follow, the mask is 0x0F, and the value grows from 3 over 0xC1 to 0x3042.
        auto codePoint = static_cast<std::uint32_t>(lead & (0x3F >> following));
        for (int i = 0; i < following; ++i) {
            codePoint = codePoint << 6 | static_cast<std::uint32_t>(in.next() & 0x3F);
        }
        // The smallest code point for each number of bytes. A smaller code point would need fewer bytes, and
        // is wrong here.
        constexpr std::uint32_t smallest[] = {0x80, 0x800, 0x10000, 0x200000, 0x4000000};
        // C1 81 gives 0x41, which is below 0x80, so it is bad and doesn't count as multibyte
        // either.
        const bool isGood = codePoint >= smallest[following - 1];
        count.add(isGood);
        multibyte += isGood ? 1 : 0;
    }
    return {count.score(), multibyte};
}

int scoreEucJp(std::string_view sample) {
    if (has(sample, '\0') || has(sample, escape)) {
        return 0;
    }
    Count count;
    ByteReader in = readerOf(sample);
    for (int lead = in.next(); lead >= 0; lead = in.next()) {
        if (isIn(lead, 0xA1, 0xDF)) {
            count.add(in.next() >= 0xA1);
        } else if (lead == 0x8E) {
            count.add(isIn(in.next(), 0xA1, 0xDF));
        } else if (lead == 0x8F) {
            // The third byte is read only when the second fits. Otherwise it is taken as the next
            // lead byte.
            count.add(isIn(in.next(), 0xA1, 0xDF) && in.next() >= 0xA1);
        } else {
            count.add(isTextAscii(lead));
        }
    }
    return count.score();
}

int scoreEucJpFix(std::string_view sample) {
    if (has(sample, escape)) {
        return 0;
    }
    Count count;
    ByteReader in = readerOf(sample);
    for (int high = in.next(); high >= 0; high = in.next()) {
        if (high == 0) {
            const int low = in.next();
            count.add(isTextAscii(low) || isIn(low, 0xA1, 0xDF));
        } else if (isIn(high, 0xA1, 0xDF)) {
            const int low = in.next();
            count.add(isPrintableAscii(low) || low >= 0xA1);
        } else {
            // Only this one byte is used up, so the next pair begins one byte later.
            count.add(false);
        }
    }
    return count.score();
}

ShiftJisScore scoreShiftJis(std::string_view sample) {
    Count count;
    ShiftJisScore result = {};
    ByteReader in = readerOf(sample);
    for (int byte = in.next(); byte >= 0; byte = in.next()) {
        // The copy looks one byte ahead without moving the real reader. Only when both bytes form
        // a known code does the reader take over the new position.
        ByteReader ahead = in;
        const int trail = ahead.next();
        if (trail >= 0 && contains(shiftJisCodes, static_cast<std::uint32_t>(byte << 8 | trail))) {
            in = ahead;
            count.add(true);
            ++result.doubleByte;
            continue;
        }
        // This comes after the pair test, so these bytes rule the encoding out only where they
        // don't belong to a two-byte code.
        if (byte == 0 || byte == escape || byte == 0x7F) {
            return {};
        }
        count.add(isTextAscii(byte) || isIn(byte, 0xA1, 0xDF));
        // Together with doubleByte, this lets the caller tell apart charsets that share this one
        // score.
        result.high += byte >= 0xA0 ? 1 : 0;
    }
    result.score = count.score();
    return result;
}

int scoreUtf16(std::string_view sample, bool bigEndian) {
    Count count;
    bool hasAscii = false;
    for (; sample.size() >= 2; sample.remove_prefix(2)) {
        const std::uint32_t unit = readNumber(sample.data(), 2, bigEndian);
        count.add(contains(assignedCodePoints, unit));
        // At least one printable ASCII character is required, else the score is 0. Bytes 00 41
        // pass in big-endian order, but give 0x4100 in little-endian order, which is neither ASCII
        // nor assigned.
        hasAscii = hasAscii || isPrintableAscii(static_cast<int>(unit));
    }
    return hasAscii ? count.score() : 0;
}

int scoreUcs4(std::string_view sample, bool bigEndian) {
    Count count;
    for (; sample.size() >= 4; sample.remove_prefix(4)) {
        const std::uint32_t unit = readNumber(sample.data(), 4, bigEndian);
        const std::uint32_t plane = unit >> 16;
        // One unit in these planes rules UCS-4 out. A higher plane only counts as bad, as when 00
        // 00 00 41 is read in little-endian order and gives plane 0x4100.
        if (plane >= 17 && plane <= 127) {
            return 0;
        }
        count.add(plane <= 16 && contains(assignedCodePoints, unit & 0xFFFF));
    }
    return count.score();
}

}  // namespace quillmark
