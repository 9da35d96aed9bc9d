/*
 * Turns rows of pixels into fax codes and packs these into bytes. findChanges() reduces a row to
 * the places where its colour changes, and the row functions take such lists, code each row on its
 * own or by its differences to the row above, and pass every code through write(). Bits that don't
 * yet fill 32 stay in the writer between calls, so a row may begin in the middle of a byte, and
 * finish() has to come last.
 */
#include "pdfbase/codecs/fax/faxEncoder.h"

#include <array>
#include <cstdlib>

#include "pdfbase/codecs/bitReader.h"
#include "pdfbase/codecs/fax/faxCodes.h"

namespace PDF_Base::fax {

// `bits` must fit in `length` bits, or it would change bits that wait already. At most 31 bits
// wait between calls. Bits that were already output stay above them in `waiting_`, and the cast to
// 32 bits cuts them off.
void RowWriter::write(unsigned bits, int length) {
    waiting_ = waiting_ << length | bits;
    waitingBits_ += length;
    if (waitingBits_ >= 32) {
        waitingBits_ -= 32;
        const auto word = static_cast<std::uint32_t>(waiting_ >> waitingBits_);
        const std::array<std::uint8_t, 4> bytes = {
            static_cast<std::uint8_t>(word >> 24), static_cast<std::uint8_t>(word >> 16),
            static_cast<std::uint8_t>(word >> 8), static_cast<std::uint8_t>(word)};
        output_.append(bytes);
    }
}

void RowWriter::writeRun(bool black, std::int32_t length) {
    const auto& codes = runCodesOf[black ? 1 : 0];
    const auto writeCode = [&](int index) {
        const Code code = codes[static_cast<std::size_t>(index)];
        write(code.bits, code.length);
    };
    // A run of exactly 2560 leaves the loop and gets the last code below, as 63 + 2560 / 64 is
    // 103. A run of 5200 becomes 2560, 2560, 64 and 16.
    for (; length > longestCodedRun; length -= longestCodedRun) {
        writeCode(runCodes - 1);
    }
    if (length >= 64) {
        writeCode(63 + length / 64);
    }
    // This code is written even for a rest of 0, because it is what ends the run for the reader.
    writeCode(length % 64);
}

// The first run is white, so a row that begins with black gets a white run of length 0 first.
void RowWriter::writePlainRow(const Changes& row) {
    std::int32_t position = 0;
    bool black = false;
    for (const std::int32_t change : row) {
        writeRun(black, change - position);
        position = change;
        black = !black;
    }
    writeRun(black, columns_ - position);
}

// An empty `above` acts as a white row, since places behind the last change count as `columns_`.
void RowWriter::writeRowByAbove(const Changes& row, const Changes& above) {
    const auto placeIn = [this](const Changes& changes, std::size_t index) {
        return index < changes.size() ? changes[index] : columns_;
    };
    // `next` is the index of the next change in this row, and `nextAbove` that of the next change in the row
    // above. Both changes lead from the current colour to the other.
    std::size_t next = 0;
    std::size_t nextAbove = 0;
    std::int32_t position = -1;
    const auto writeMode = [this](int mode) {
        const Code code = modeCodes[static_cast<std::size_t>(mode)];
        write(code.bits, code.length);
    };
    // Tells whether the mode PASS is worth using. This is so when one of the next changes in the row above is
    // at most 3 pixels away from `change`, because a short code can then stand for `change`.
    const auto passesTowards = [&](std::int32_t change) {
        // `other - 1` is a change in the same direction as `change`. With changes above at 10, 20,
        // 98 and 120 and `change` at 100, 98 is close enough: PASS moves to 20, then
        // VERTICAL_RIGHT_2 reaches 100.
        std::size_t other = nextAbove + 3;
        for (int seen = 1; seen < 5 && placeIn(above, other) < change; ++seen) {
            other += 2;
        }
        return std::abs(placeIn(above, other - 1) - change) <= 3;
    };
    while (position < columns_) {
        const std::int32_t change = placeIn(row, next);
        const std::int32_t changeAbove = placeIn(above, nextAbove);
        const std::int32_t endAbove = placeIn(above, nextAbove + 1);
        const bool passed = endAbove < change;
        if (passed && passesTowards(change)) {
            writeMode(PASS);
            position = endAbove;
        } else if (!passed && std::abs(change - changeAbove) <= 3) {
            writeMode(VERTICAL_0 + change - changeAbove);
            position = change;
            ++next;
            // The colour has changed, so `nextAbove` must change between even and odd. It goes
            // back by one because, after a step to the left, the earlier change may still be
            // ahead. The loop below then skips in twos, which keeps the colour right.
            nextAbove = nextAbove > 0 ? nextAbove - 1 : nextAbove + 1;
        } else {
            const std::int32_t end = placeIn(row, next + 1);
            writeMode(HORIZONTAL);
            // The first pixel is at 0, but `position` starts at -1, which would make the first run
            // one pixel too long.
            writeRun(next % 2 != 0, change - std::max(position, 0));
            writeRun(next % 2 == 0, end - change);
            position = end;
            next += 2;
        }
        while (nextAbove < above.size() && above[nextAbove] <= position) {
            nextAbove += 2;
        }
    }
}

void RowWriter::writeEndOfLine() {
    write(endOfLine.bits, endOfLine.length);
}

void RowWriter::alignToByte() {
    // The outer remainder avoids a needless zero byte when the bits already end at a byte: 13
    // waiting bits get 3 more, 16 get none.
    write(0, (8 - waitingBits_ % 8) % 8);
}

void RowWriter::finish() {
    alignToByte();
    while (waitingBits_ > 0) {
        waitingBits_ -= 8;
        output_.append(static_cast<std::uint8_t>(waiting_ >> waitingBits_));
    }
}

void findChanges(ByteView bytes, std::int32_t columns, Changes& row) {
    row.clear();
    constexpr int step = 32;
    BitReader bits(bytes);
    std::uint32_t last = 1;  // the pixel in front of the row counts as white
    for (std::int64_t position = 0; position < columns; position += step) {
        const std::uint32_t pixels = bits.peek(step);
        bits.skip(step);
        // A bit is set where a pixel differs from its left neighbour; `last` brings in the
        // neighbour from the previous step. Pixels 11100111 give changes at 3 and 5.
        std::uint32_t changes = pixels ^ (pixels >> 1 | last << (step - 1));
        last = pixels & 1;
        while (changes != 0) {
            const int offset = std::countl_zero(changes);
            changes &= ~(std::uint32_t{1} << (step - 1) >> offset);
            // Padding bits and the zeros read behind the end can look like changes, so places from
            // `columns` on are dropped.
            if (position + offset >= columns) {
                return;
            }
            row.push_back(static_cast<std::int32_t>(position + offset));
        }
    }
}

}  // namespace PDF_Base::fax
