// How the encoding is found: the text is read in blocks. A byte-order mark decides, if the first block fits
// the encoding of the mark. Otherwise each encoding gets a score for the block. Only the encodings with the
// best score are tried with the next block. This ends when one encoding is better than all others, when none
// fits, or when enough text was read.
#include "portability/detection/textDetection.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>

#include "platform/regularFile.h"
#include "portability/detection/dtctText.h"
#include "portability/detection/encodingTally.h"
#include "portability/detection/plainText.h"

namespace quillmark {

namespace {

constexpr std::int64_t blockSize = 2048;
constexpr std::int64_t lastBlockOffset = 0x400000;
constexpr int leastScore = 90;

constexpr std::uint32_t lineEnds = DTCT_CR | DTCT_LF | DTCT_CRLF;

struct Mark {
    std::string_view bytes;
    TextEncoding encoding;
    std::uint32_t bits;
};

// The marks are looked for in this order. When a mark was accepted, the next mark is looked for behind it.
constexpr Mark marks[] = {
    {{"\0\0\xFE\xFF", 4}, TextEncoding::ucs4Big, DTCT_UCS4 | DTCT_BIG_ENDIAN},
    {{"\xFF\xFE\0\0", 4}, TextEncoding::ucs4Little, DTCT_UCS4},
    {{"\xEF\xBB\xBF", 3}, TextEncoding::utf8, DTCT_UTF8 | DTCT_BIG_ENDIAN},
    {{"\xFE\xFF", 2}, TextEncoding::ucs2Big, DTCT_UCS2 | DTCT_BIG_ENDIAN},
    {{"\xFF\xFE", 2}, TextEncoding::ucs2Little, DTCT_UCS2},
};

TextBlock::Content contentOf(std::span<const std::uint8_t> block) {
    if (block.size() % sizeof(Bytes) != 0) {
        // Only the last block of a text can have such a length. Its bytes aren't checked here.
        return TextBlock::anything;
    }
    Bytes controls{};
    Bytes all{};
    for (std::size_t at = 0; at < block.size(); at += sizeof(Bytes)) {
        const Bytes bytes = loadBytes(&block[at]);
        const auto whiteSpace = (bytes == '\n') | (bytes == '\r') | (bytes == '\t');
        controls |= Bytes(((bytes < 0x20) & ~whiteSpace) | (bytes == 0x7F));
        all |= bytes;
    }
    return maskOf(controls) != 0 ? TextBlock::anything
           : maskOf(all) != 0    ? TextBlock::plain
                                 : TextBlock::ascii;
}

// An encoding that exists in both byte orders gets a score for each of them. When both scores are equal, the
// text counts as little-endian.
struct Candidate {
    std::uint32_t bit;
    TextEncoding encoding;
    std::optional<TextEncoding> littleEndian{};
};

constexpr Candidate candidates[] = {
    {DTCT_GBK, TextEncoding::gbk},
    {DTCT_BIG5, TextEncoding::big5},
    {DTCT_KSC, TextEncoding::eucKr},
    {DTCT_SJIS, TextEncoding::shiftJis},
    {DTCT_EUCJP, TextEncoding::eucJp},
    {DTCT_EUCJP_FIX, TextEncoding::eucJpFix},
    {DTCT_ISO2022JP, TextEncoding::iso2022Jp},
    {DTCT_UTF8, TextEncoding::utf8},
    {DTCT_UCS2, TextEncoding::ucs2Big, TextEncoding::ucs2Little},
    {DTCT_UCS4, TextEncoding::ucs4Big, TextEncoding::ucs4Little},
};

class Detection {
public:
    // findMark() and scoreRound() return the final result, or nothing when they can't decide yet.
    std::optional<std::uint32_t> findMark(const TextBlock& block);
    std::optional<std::uint32_t> scoreRound(const TextBlock& block);
    // The result if no more text is read. This is ASCII if the text has nothing else, and otherwise all
    // encodings that share the best score.
    std::uint32_t tie() const;

private:
    EncodingTally& tally(TextEncoding encoding) { return tallies_[static_cast<std::size_t>(encoding)]; }
    std::uint32_t seen(TextEncoding encoding) const {
        return tallies_[static_cast<std::size_t>(encoding)].seen;
    }

    std::array<EncodingTally, textEncodingCount> tallies_;
    std::uint32_t remaining_ = ~0U;
};

std::optional<std::uint32_t> Detection::findMark(const TextBlock& block) {
    std::optional<std::uint32_t> result;
    std::string_view rest(reinterpret_cast<const char*>(block.start), block.length);
    for (const Mark& mark : marks) {
        if (!rest.starts_with(mark.bytes)) {
            continue;
        }
        // The text behind the mark is counted in a tally of its own. When no mark decides, scoreRound()
        // counts the same block again, and the counts in `tallies_` must still be 0 then.
        const std::size_t behind = block.length - rest.size() + mark.bytes.size();
        EncodingTally fresh;
        const TextBlock text{block.start + behind, block.length - behind, block.isLast};
        if (scoreBlock(mark.encoding, text, fresh) >= leastScore) {
            result = mark.bits | DTCT_BOM | DTCT_DECIDED | fresh.seen;
            rest.remove_prefix(mark.bytes.size());
        }
    }
    return result;
}

std::optional<std::uint32_t> Detection::scoreRound(const TextBlock& block) {
    int best = 0;
    int second = 0;
    std::uint32_t bestBits = 0;
    std::uint32_t bestSeen = 0;
    std::uint32_t tied = 0;
    for (const Candidate& candidate : candidates) {
        if ((remaining_ & candidate.bit) == 0) {
            continue;
        }
        int score = scoreBlock(candidate.encoding, block, tally(candidate.encoding));
        TextEncoding order = candidate.encoding;
        if (candidate.littleEndian) {
            const int little = scoreBlock(*candidate.littleEndian, block, tally(*candidate.littleEndian));
            if (little >= score) {
                score = little;
                order = *candidate.littleEndian;
            }
        }
        if (score > best) {
            second = best;
            best = score;
            bestBits = candidate.bit | (order == candidate.encoding ? DTCT_BIG_ENDIAN : 0);
            bestSeen = seen(order);
            tied = candidate.bit;
        } else {
            second = std::max(second, score);
            tied |= score == best ? candidate.bit : 0;
        }
    }
    const bool isAscii = (remaining_ & DTCT_ASCII) != 0 &&
                         scoreBlock(TextEncoding::ascii, block, tally(TextEncoding::ascii)) == 100;
    if (best >= leastScore && best > second) {
        return bestBits | DTCT_DECIDED | bestSeen;
    }
    remaining_ = (best >= leastScore ? tied : 0) | (isAscii ? DTCT_ASCII : 0);
    return remaining_ == 0 ? std::optional(DTCT_UNKNOWN | DTCT_DECIDED | DTCT_BIG_ENDIAN) : std::nullopt;
}

std::uint32_t Detection::tie() const {
    if ((remaining_ & DTCT_ASCII) != 0) {
        return DTCT_ASCII | (seen(TextEncoding::ascii) & lineEnds);
    }
    if ((remaining_ & (DTCT_UCS2 | DTCT_UCS4)) != 0) {
        const std::uint32_t big = seen(TextEncoding::ucs2Big);
        const bool isFixed = remaining_ == (DTCT_EUCJP_FIX | DTCT_UCS2) && (big & ~lineEnds) == 0;
        return remaining_ | (isFixed ? big : 0);
    }
    const std::uint32_t result = remaining_ | DTCT_DECIDED | DTCT_BIG_ENDIAN;
    return (remaining_ & DTCT_UTF8) != 0 ? result : result | (seen(TextEncoding::iso2022Jp) & lineEnds);
}

}  // namespace

std::int32_t detectText(std::int64_t size, const BlockReader& read) {
    std::array<std::uint8_t, TextBlock::room + blockSize> buffer{};
    std::uint8_t* const start = buffer.data() + TextBlock::room;
    Detection detection;
    std::int32_t result = -1;
    for (std::int64_t offset = 0; offset < size && offset <= lastBlockOffset;) {
        const auto length = static_cast<std::size_t>(std::min(blockSize, size - offset));
        if (!read(offset, {start, length})) {
            return result;
        }
        const bool isFirst = offset == 0;
        offset += static_cast<std::int64_t>(length);
        const TextBlock block{start, length, offset == size, contentOf({start, length})};
        std::optional<std::uint32_t> decided = isFirst ? detection.findMark(block) : std::nullopt;
        if (!decided) {
            decided = detection.scoreRound(block);
        }
        if (decided) {
            return static_cast<std::int32_t>(*decided);
        }
        result = static_cast<std::int32_t>(detection.tie());
    }
    return result;
}

}  // namespace quillmark

int32_t dtctText(const char* path) {
    const quillmark::RegularFile file(path);
    if (!file.isOpen()) {
        return -1;
    }
    // Reads more than one block at once, since asking the system takes longer than judging a block.
    std::array<std::uint8_t, 16384> ahead;
    std::span<const std::uint8_t> unused;
    return quillmark::detectText(file.size(), [&](std::int64_t offset, std::span<std::uint8_t> block) {
        if (unused.empty()) {
            unused = std::span(ahead).first(file.read(offset, ahead));
        }
        if (unused.size() < block.size()) {
            return false;
        }
        std::copy_n(unused.data(), block.size(), block.data());
        unused = unused.subspan(block.size());
        return true;
    });
}
