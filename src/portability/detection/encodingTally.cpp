// Scores ASCII, UTF-8, and the encodings that mix single bytes and pairs. unitScorers.cpp scores the other
// encodings.
#include "portability/detection/encodingTally.h"

#include <bitset>
#include <initializer_list>

#include "portability/detection/blockScan.h"

namespace quillmark {

namespace {

// Lead bytes from `first` to `last` may be followed by bytes from `trailFirst` to `trailLast`.
struct PairRange {
    int first, last, trailFirst, trailLast;
};

// An encoding of single bytes and pairs. `kinds` tells what each byte is at the start of a character.
// `trails` tells which bytes may follow a lead byte.
struct PairSet {
    enum Kind : std::uint8_t { goodByte, badByte, lineEnd, lead, leadAlone, leadOfThree, stop };

    explicit PairSet(std::initializer_list<PairRange> ranges) {
        for (int byte = 0; byte < 256; ++byte) {
            kinds[static_cast<std::size_t>(byte)] = byte == 0x0A || byte == 0x0D ? lineEnd
                                                    : byte == 0 || byte == 0x1B  ? stop
                                                    : isWithin(byte, 0x21, 0x7E) || isWhiteSpace(byte)
                                                        ? goodByte
                                                        : badByte;
        }
        for (const PairRange& range : ranges) {
            std::bitset<256> behind;
            for (int trail = range.trailFirst; trail <= range.trailLast; ++trail) {
                behind.set(static_cast<std::size_t>(trail));
            }
            set(range.first, range.last, lead);
            for (int byte = range.first; byte <= range.last; ++byte) {
                trails[static_cast<std::size_t>(byte)] |= behind;
            }
        }
    }
    PairSet& set(int first, int last, Kind kind) {
        std::fill(kinds.begin() + first, kinds.begin() + last + 1, kind);
        return *this;
    }

    std::array<Kind, 256> kinds;
    std::array<std::bitset<256>, 256> trails;
};

const PairSet& eucJpSet() {
    static const PairSet set =
        PairSet({{0xA1, 0xF4, 0xA1, 0xFF}, {0x8E, 0x8E, 0xA1, 0xDF}}).set(0x8F, 0x8F, PairSet::leadOfThree);
    return set;
}

const PairSet& shiftJisSet() {
    static const PairSet set = PairSet({{0x81, 0x86, 0x40, 0x7E},
                                        {0x81, 0x86, 0x80, 0xFC},
                                        {0x87, 0x87, 0x3F, 0xFC},
                                        {0x88, 0x9F, 0x40, 0x7E},
                                        {0x88, 0x9F, 0x80, 0xFC},
                                        {0xE0, 0xEC, 0x40, 0x7E},
                                        {0xE0, 0xEC, 0x80, 0xFC},
                                        {0xED, 0xEE, 0x40, 0xFC},
                                        {0xEF, 0xEF, 0x40, 0x7E},
                                        {0xEF, 0xEF, 0x80, 0xFC},
                                        {0xFA, 0xFB, 0x40, 0xFC},
                                        {0xFC, 0xFC, 0x40, 0x4B}})
                                   .set(0xA1, 0xDF, PairSet::goodByte)
                                   .set(0xFA, 0xFC, PairSet::leadAlone)
                                   .set(0x7F, 0x7F, PairSet::stop);
    return set;
}

const PairSet& gbkSet() {
    static const PairSet set({{0x81, 0xA0, 0x40, 0x7E}, {0x81, 0xA0, 0x80, 0xFE}, {0xB0, 0xD6, 0x40, 0x7E},
                              {0xB0, 0xD6, 0x80, 0xFE}, {0xD8, 0xF7, 0x40, 0x7E}, {0xD8, 0xF7, 0x80, 0xFE},
                              {0xA1, 0xA1, 0xA1, 0xFE}, {0xA3, 0xA3, 0xA1, 0xFE}, {0xA2, 0xA2, 0xA1, 0xAA},
                              {0xA2, 0xA2, 0xB1, 0xE2}, {0xA2, 0xA2, 0xE5, 0xEE}, {0xA2, 0xA2, 0xF1, 0xFC},
                              {0xA4, 0xA4, 0xA1, 0xF3}, {0xA5, 0xA5, 0xA1, 0xF6}, {0xA6, 0xA6, 0xA1, 0xB8},
                              {0xA6, 0xA6, 0xC1, 0xD8}, {0xA6, 0xA6, 0xE0, 0xEB}, {0xA6, 0xA6, 0xEE, 0xF2},
                              {0xA6, 0xA6, 0xF4, 0xF5}, {0xA7, 0xA7, 0xA1, 0xC1}, {0xA7, 0xA7, 0xD1, 0xF1},
                              {0xA8, 0xA8, 0x40, 0x7E}, {0xA8, 0xA8, 0x80, 0x95}, {0xA8, 0xA8, 0xA1, 0xBE},
                              {0xA8, 0xA8, 0xC0, 0xC0}, {0xA8, 0xA8, 0xC5, 0xE9}, {0xA9, 0xA9, 0x40, 0x57},
                              {0xA9, 0xA9, 0x59, 0x5A}, {0xA9, 0xA9, 0x5C, 0x5C}, {0xA9, 0xA9, 0x60, 0x88},
                              {0xA9, 0xA9, 0x96, 0x96}, {0xA9, 0xA9, 0xA4, 0xEF}, {0xAA, 0xAF, 0x40, 0x7E},
                              {0xAA, 0xAF, 0x80, 0xA0}, {0xF8, 0xFE, 0x40, 0x7E}, {0xF8, 0xFE, 0x80, 0xA0},
                              {0xD7, 0xD7, 0x40, 0x7E}, {0xD7, 0xD7, 0x80, 0xF9}});
    return set;
}

const PairSet& big5Set() {
    static const PairSet set({{0xA1, 0xC7, 0x40, 0x7E},
                              {0xA1, 0xC7, 0xA1, 0xFE},
                              {0xC9, 0xF9, 0x40, 0x7E},
                              {0xC9, 0xF9, 0xA1, 0xFE},
                              {0xC8, 0xC8, 0x40, 0x79},
                              {0xC8, 0xC8, 0x7B, 0x7B},
                              {0xC8, 0xC8, 0x7D, 0x7D},
                              {0xC8, 0xC8, 0xA2, 0xA2},
                              {0xC8, 0xC8, 0xCD, 0xD3}});
    return set;
}

const PairSet& eucKrSet() {
    static const PairSet set({{0xA1, 0xFE, 0x41, 0xA0},
                              {0xA1, 0xA4, 0xA1, 0xFE},
                              {0xA8, 0xA9, 0xA1, 0xFE},
                              {0xAD, 0xFE, 0xA1, 0xFE},
                              {0xA5, 0xA5, 0xA1, 0xAA},
                              {0xA5, 0xA5, 0xB0, 0xB9},
                              {0xA5, 0xA5, 0xC1, 0xD8},
                              {0xA5, 0xA5, 0xE1, 0xF8},
                              {0xA6, 0xA6, 0xA1, 0xE4},
                              {0xA7, 0xA7, 0xA1, 0xEF},
                              {0xAA, 0xAA, 0xA1, 0xF3},
                              {0xAB, 0xAB, 0xA1, 0xF6},
                              {0xAC, 0xAC, 0xA1, 0xC1},
                              {0xAC, 0xAC, 0xD1, 0xF1}});
    return set;
}

// See takePlainPairs() for `mayLead` and `isDoubtful`.
template <typename MayLead, typename IsDoubtful>
void scorePairs(BlockScan& scan, const PairSet& set, MayLead mayLead, IsDoubtful isDoubtful) {
    scan.finishCr();
    while (scan.hasMore()) {
        scan.takePlain([&](std::span<const std::uint8_t> bytes) {
            return takePlainPairs(bytes, mayLead, isDoubtful,
                                  [&](const std::uint8_t* pair) { return set.trails[pair[0]][pair[1]]; });
        });
        scan.takeGood([&](const std::uint8_t* place, std::size_t left) -> std::size_t {
            const PairSet::Kind first = set.kinds[*place];
            const bool isPair = first == PairSet::lead && left > 1 && set.trails[*place][place[1]];
            return first == PairSet::goodByte ? 1 : isPair ? 2 : 0;
        });
        if (!scan.hasMore()) {
            break;
        }
        const int byte = scan.next();
        const PairSet::Kind kind = set.kinds[static_cast<std::size_t>(byte)];
        switch (kind) {
            case PairSet::goodByte:
                ++scan.good;
                continue;
            case PairSet::badByte:
                ++scan.bad;
                continue;
            case PairSet::lineEnd:
                scan.takeLineEnd(byte, true);
                continue;
            case PairSet::stop:
                return;
            default:
                break;
        }
        if (!scan.hasMore()) {
            scan.cutOff(1);
            break;
        }
        const auto trail = static_cast<std::size_t>(scan.peek());
        const bool isPair = set.trails[static_cast<std::size_t>(byte)][trail];
        if (kind == PairSet::leadOfThree && isWithin(scan.peek(), 0xA1, 0xDF)) {
            if (!scan.hasMore(2)) {
                scan.cutOff(1);
                break;
            }
            scan.count(scan.peek(1) >= 0xA1);
            scan.skip(2);
        } else {
            scan.count(isPair);
            scan.skip(isPair || kind != PairSet::leadAlone ? 1 : 0);
        }
    }
    scan.addIfGood();
}

constexpr auto isNotAscii = [](Bytes bytes) { return bytes; };

void scoreEucJp(BlockScan& scan) {
    scorePairs(scan, eucJpSet(), isNotAscii,
               [](Bytes lead, Bytes trail) { return within(lead, 0xF5, 0xA0) | within(trail, 0x00, 0xA0); });
}

void scoreShiftJis(BlockScan& scan) {
    scorePairs(
        scan, shiftJisSet(), [](Bytes bytes) { return bytes & ~within(bytes, 0xA1, 0xDF); },
        [](Bytes lead, Bytes trail) {
            return within(lead, 0xF0, 0x80) | within(lead, 0xA0, 0xA0) | within(trail, 0xFD, 0x3F);
        });
}

void scoreGbk(BlockScan& scan) {
    scorePairs(scan, gbkSet(), isNotAscii, [](Bytes lead, Bytes trail) {
        // Each of the last two lines has some lead bytes, and trail bytes that are always good behind them.
        // Only pairs with other trail bytes get a closer look. This saves time, because the good pairs are
        // frequent when UTF-8 is read as GBK. The trail byte 7F isn't good, but blocks with control
        // characters never come here.
        return within(lead, 0xFF, 0x80) | within(trail, 0xFF, 0x3F) |
               ((within(lead, 0xAA, 0xAF) | within(lead, 0xF8, 0xFE)) & ~within(trail, 0x40, 0xA0)) |
               ((within(lead, 0xA1, 0xA9) | within(lead, 0xD7, 0xD7)) & ~within(trail, 0xE5, 0xE9));
    });
}

void scoreBig5(BlockScan& scan) {
    scorePairs(scan, big5Set(), isNotAscii, [](Bytes lead, Bytes trail) {
        return within(lead, 0xFA, 0xA0) | within(lead, 0xC8, 0xC8) | within(trail, 0xFF, 0x3F) |
               within(trail, 0x7F, 0xA0);
    });
}

void scoreEucKr(BlockScan& scan) {
    scorePairs(scan, eucKrSet(), isNotAscii, [](Bytes lead, Bytes trail) {
        return within(lead, 0xFF, 0xA0) | within(lead, 0xA5, 0xAC) | within(trail, 0xFF, 0x40);
    });
}

void scoreUtf8(BlockScan& scan) {
    scan.finishCr();
    while (scan.hasMore()) {
        scan.takePlain(takePlainUtf8);
        scan.takeGood([](const std::uint8_t* place, std::size_t left) -> std::size_t {
            if (isWithin(*place, 0x20, 0x7E)) {
                return 1;
            }
            // Three bytes that begin with E3 to EF always count as a good character. Other characters are
            // checked below.
            return isWithin(*place, 0xE3, 0xEF) && left > 2 ? 3 : 0;
        });
        if (!scan.hasMore()) {
            break;
        }
        const int byte = scan.next();
        if (byte == 0 || byte == 0x1B) {
            return;
        }
        if (byte == 0x0A || byte == 0x0D) {
            scan.takeLineEnd(byte, true);
        } else if (byte < 0xC0) {
            scan.count(isWithin(byte, 0x21, 0x7E) || isWhiteSpace(byte));
        } else if (byte < 0xFE) {
            const std::size_t following = byte < 0xE0   ? 1
                                          : byte < 0xF0 ? 2
                                          : byte < 0xF8 ? 3
                                          : byte < 0xFC ? 4
                                                        : 5;
            if (!scan.hasMore(following)) {
                if (!scan.isLast()) {
                    scan.cutOff(1);
                    break;
                }
                ++scan.bad;
                continue;
            }
            std::uint32_t value = static_cast<std::uint32_t>(byte) & (0x3FU >> following);
            for (std::size_t index = 0; index < following; ++index) {
                value = value << 6 | (static_cast<std::uint32_t>(scan.next()) & 0x3F);
            }
            constexpr std::array<std::uint32_t, 6> ends = {0x80, 0x800, 0x10000, 0x200000, 0x4000000, 0};
            scan.count(value >= ends[following - 1] && value < ends[following]);
            if (following == 2 && (value == 0x2028 || value == 0x2029)) {
                scan.saw(value == 0x2028 ? DTCT_U2028 : DTCT_U2029);
            }
        }
    }
    scan.addIfGood();
}

// The score stays 100 as long as the blocks have nothing but ASCII text.
void scoreAscii(BlockScan& scan, EncodingTally& tally) {
    while (scan.hasMore()) {
        const int byte = scan.next();
        if (byte == 0 || byte == 0x1B || byte >= 0x7F) {
            scan.good = 0;
            break;
        }
        if (byte == 0x0A || byte == 0x0D) {
            scan.takeLineEnd(byte, false);
        } else {
            scan.count(byte >= 0x20 || byte == 0x09);
        }
    }
    if (scan.good > 0) {
        scan.add();
    } else {
        tally.good = tally.bad = 0;
    }
}

}  // namespace

int scoreBlock(TextEncoding encoding, const TextBlock& block, EncodingTally& tally) {
    // In these encodings, every byte of an ASCII text is a good character, and only the first line end has to
    // be found. When it is known already, an ASCII block is counted without reading it. Most texts have many
    // such blocks.
    const bool mixesAscii = encoding == TextEncoding::ascii || encoding == TextEncoding::utf8 ||
                            encoding == TextEncoding::eucJp || encoding == TextEncoding::shiftJis ||
                            encoding == TextEncoding::gbk || encoding == TextEncoding::big5 ||
                            encoding == TextEncoding::eucKr;
    if (block.content == TextBlock::ascii && mixesAscii && tally.keptCount == 0 &&
        (tally.seen & (DTCT_CR | DTCT_LF | DTCT_CRLF)) != 0) {
        tally.good += static_cast<std::int64_t>(block.length);
        tally.endedInCr = false;
        return tally.score();
    }
    BlockScan scan(block, tally);
    switch (encoding) {
        case TextEncoding::ascii:
            scoreAscii(scan, tally);
            break;
        case TextEncoding::utf8:
            scoreUtf8(scan);
            break;
        case TextEncoding::eucJp:
            scoreEucJp(scan);
            break;
        case TextEncoding::eucJpFix:
            scoreEucJpFix(scan);
            break;
        case TextEncoding::shiftJis:
            scoreShiftJis(scan);
            break;
        case TextEncoding::gbk:
            scoreGbk(scan);
            break;
        case TextEncoding::big5:
            scoreBig5(scan);
            break;
        case TextEncoding::eucKr:
            scoreEucKr(scan);
            break;
        case TextEncoding::iso2022Jp:
            scoreIso2022Jp(scan);
            break;
        case TextEncoding::ucs2Big:
        case TextEncoding::ucs2Little:
            scoreUcs2(scan, encoding == TextEncoding::ucs2Big);
            break;
        case TextEncoding::ucs4Big:
        case TextEncoding::ucs4Little:
            scoreUcs4(scan, encoding == TextEncoding::ucs4Big);
            break;
    }
    return tally.score();
}

}  // namespace quillmark
