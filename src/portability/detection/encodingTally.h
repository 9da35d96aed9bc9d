#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "portability/export.h"

// Counts, block by block, how well a text fits an encoding. dtctText() compares these counts.

namespace quillmark {

// The bytes of a block. In front of them is room for the bytes that a tally has kept from the block before.
struct TextBlock {
    static constexpr std::size_t room = 8;
    // What is known about the bytes of the block. A `plain` block has no control characters except white
    // space. An `ascii` block is plain, and all its bytes are ASCII.
    enum Content { anything, plain, ascii };

    std::uint8_t* start;
    std::size_t length;
    bool isLast;  // the text ends with this block
    Content content = anything;
};

struct EncodingTally {
    std::int64_t good = 0;
    std::int64_t bad = 0;
    // The line ends and separators that were found, as bits such as DTCT_CRLF and DTCT_U2028. Of the line
    // ends, normally only the first kind is noted.
    std::uint32_t seen = 0;

    // The last bytes of a block when they can't be judged without the next block, for example the first half
    // of a character. They are put in front of the next block.
    std::array<std::uint8_t, TextBlock::room> kept{};
    std::size_t keptCount = 0;
    bool endedInCr = false;  // the CR is already counted, but an LF may follow

    // Returns how many per cent of the characters are good.
    int score() const { return good == 0 ? 0 : static_cast<int>(100 * good / (good + bad)); }
};

enum class TextEncoding {
    ascii,
    utf8,
    eucJp,
    eucJpFix,
    shiftJis,
    gbk,
    big5,
    eucKr,
    iso2022Jp,
    ucs2Big,
    ucs2Little,
    ucs4Big,
    ucs4Little,
};
constexpr std::size_t textEncodingCount = 13;

// Updates the tally with a block, and returns the new score.
KVL_EXPORT int scoreBlock(TextEncoding encoding, const TextBlock& block, EncodingTally& tally);

}  // namespace quillmark
