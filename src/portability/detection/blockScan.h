#pragma once

#include <algorithm>
#include <span>

#include "portability/detection/dtctText.h"
#include "portability/detection/encodingTally.h"
#include "portability/detection/plainText.h"

namespace quillmark {

constexpr bool isWithin(int value, int first, int last) {
    return value >= first && value <= last;
}

constexpr bool isWhiteSpace(int byte) {
    return byte == 0x09 || byte == 0x0A || byte == 0x0D || byte == 0x20;
}

// Reads the characters of a block, and counts those that fit an encoding (`good`) and those that don't
// (`bad`). Bytes that were kept from the block before are read first. The tally gets the counts only when
// add() or addIfGood() is called.
class BlockScan {
public:
    BlockScan(const TextBlock& block, EncodingTally& tally)
        : tally_(tally), isLast_(block.isLast), isPlain_(block.content != TextBlock::anything) {
        std::uint8_t* const start = block.start - tally.keptCount;
        std::copy_n(tally.kept.begin(), tally.keptCount, start);
        tally.keptCount = 0;
        bytes_ = {start, block.start + block.length};
    }

    bool hasMore(std::size_t count = 1) const { return bytes_.size() - at_ >= count; }
    int next() { return bytes_[at_++]; }
    int peek(std::size_t ahead = 0) const { return bytes_[at_ + ahead]; }
    void skip(std::size_t count) { at_ += count; }
    std::size_t length() const { return bytes_.size(); }
    bool isLast() const { return isLast_; }

    void count(bool isGood) { ++(isGood ? good : bad); }

    // Counts and skips good characters quickly. `width` returns the length of the character at a place, or 0
    // when a character needs a closer look.
    template <typename Width>
    void takeGood(Width width) {
        const std::uint8_t* const end = bytes_.data() + bytes_.size();
        const std::uint8_t* place = bytes_.data() + at_;
        std::int64_t characters = 0;
        while (place != end) {
            const std::size_t length = width(place, static_cast<std::size_t>(end - place));
            if (length == 0) {
                break;
            }
            place += length;
            ++characters;
        }
        good += characters;
        at_ = static_cast<std::size_t>(place - bytes_.data());
    }

    // Counts and skips good characters in long texts, by one of the functions of plainText.h. When such a
    // function stops, the next bytes get a closer look before it is called again.
    template <typename Take>
    void takePlain(Take take) {
        // The quick functions don't look for line ends, so they are only called after the first line end was
        // found.
        if (isPlain_ && at_ >= closeUntil_ && (tally_.seen & (DTCT_CR | DTCT_LF | DTCT_CRLF)) != 0) {
            const PlainText plain = take(bytes_.subspan(at_));
            good += plain.characters;
            at_ += plain.length;
            closeUntil_ = at_ + 64;
        }
    }

    // Notes a line end. Only the first kind counts.
    void sawLineEnd(std::uint32_t kind) {
        if ((tally_.seen & (DTCT_CR | DTCT_LF | DTCT_CRLF)) == 0) {
            tally_.seen |= kind;
        }
    }
    void saw(std::uint32_t kind) { tally_.seen |= kind; }

    // Counts a line end in an encoding where CR and LF have one byte each. `byte` is the CR or LF that was
    // just read. `keepsCr` must be true if finishCr() is called for the next block, and false otherwise.
    void takeLineEnd(int byte, bool keepsCr) {
        ++good;
        if (byte == 0x0A) {
            sawLineEnd(DTCT_LF);
        } else if (hasMore()) {
            takeBehindCr();
        } else if (isLast_) {
            sawLineEnd(DTCT_CR);
        } else {
            tally_.endedInCr = keepsCr;
        }
    }
    // Call this at the start of a block: the block before may have ended in a CR.
    void finishCr() {
        if (tally_.endedInCr && hasMore()) {
            tally_.endedInCr = false;
            takeBehindCr();
        }
    }

    // Call this when the end of the block cuts a character, which begins `count` bytes before the present
    // place. The character is kept for the next block. When there is no next block, no character of this
    // block counts as good.
    void cutOff(std::size_t count) {
        if (isLast_) {
            good = 0;
        } else {
            const auto rest = bytes_.subspan(at_ - count);
            std::ranges::copy(rest, tally_.kept.begin());
            tally_.keptCount = rest.size();
        }
        at_ = bytes_.size();
    }

    void add() {
        tally_.good += good;
        tally_.bad += bad;
    }
    void addIfGood() {
        if (good > 0) {
            add();
        }
    }

    std::int64_t good = 0;
    std::int64_t bad = 0;

private:
    void takeBehindCr() {
        if (peek() == 0x0A) {
            ++good;
            skip(1);
            sawLineEnd(DTCT_CRLF);
        } else {
            sawLineEnd(DTCT_CR);
        }
    }

    EncodingTally& tally_;
    std::span<const std::uint8_t> bytes_;
    std::size_t at_ = 0;
    bool isLast_;
    bool isPlain_;
    std::size_t closeUntil_ = 0;
};

void scoreIso2022Jp(BlockScan& scan);
void scoreEucJpFix(BlockScan& scan);
void scoreUcs2(BlockScan& scan, bool bigEndian);
void scoreUcs4(BlockScan& scan, bool bigEndian);

}  // namespace quillmark
