#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "portability/export.h"

// How well a text fits an encoding, counted block by block. dtctText() chooses by these counts.

namespace quillmark {

// The bytes of a block. In front of them is room for what a tally kept from the block before.
struct TextBlock {
    static constexpr std::size_t room = 8;
    // What is known of the bytes: ASCII and plain ones have no control characters but white space.
    enum Content { anything, plain, ascii };

    std::uint8_t* start;
    std::size_t length;
    bool isLast;  // of the text
    Content content = anything;
};

struct EncodingTally {
    std::int64_t good = 0;
    std::int64_t bad = 0;
    std::uint32_t seen = 0;  // line ends and separators, by their DTCT_ bits

    // A character that the end of the block cut: it is judged anew in front of the next one.
    std::array<std::uint8_t, TextBlock::room> kept{};
    std::size_t keptCount = 0;
    bool endedInCr = false;  // counted already, but whether an LF follows is open

    // From 0 to 100.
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

// Adds a block to the tally and gives the new score.
KVL_EXPORT int scoreBlock(TextEncoding encoding, const TextBlock& block, EncodingTally& tally);

}  // namespace quillmark
