#include "pdfbase/codecs/fax/faxRows.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "pdfbase/codecs/fax/faxCodes.h"

namespace PDF_Base::fax {

namespace {

constexpr auto whiteRuns = lookupOf<longestRunCode>(runCodesOf[0]);
constexpr auto blackRuns = lookupOf<longestRunCode>(runCodesOf[1]);
constexpr auto modes = lookupOf<longestModeCode>(modeCodes);

constexpr int zerosOfEndOfLine = 11;

// Inverts the bits from `begin` up to `end`. All of them must have the same value; `turned` is a byte filled
// with the inverted value.
void turnBits(std::uint8_t* bytes, std::int32_t begin, std::int32_t end, int turned) {
    std::uint8_t* const first = bytes + begin / 8;
    std::uint8_t* const last = bytes + (end - 1) / 8;
    const int fromBegin = 0xFF >> begin % 8;
    const int toEnd = 0xFF << (7 - (end - 1) % 8) & 0xFF;
    if (first == last) {
        *first ^= static_cast<std::uint8_t>(fromBegin & toEnd);
        return;
    }
    *first ^= static_cast<std::uint8_t>(fromBegin);
    std::memset(first + 1, turned, static_cast<std::size_t>(last - first - 1));
    *last ^= static_cast<std::uint8_t>(toEnd);
}

}  // namespace

// Reads a run and returns its length, or -1 when there is no valid code. A run that is longer than the row
// gets the length of the row.
std::int64_t RowReader::readRun(bool black) {
    const auto& codes = black ? blackRuns : whiteRuns;
    std::int64_t run = 0;
    while (true) {
        const Found code = codes[bits_.peek(longestRunCode)];
        if (code.length == 0 || code.length > bits_.bitsLeft()) {
            return -1;
        }
        bits_.skip(code.length);
        run = std::min<std::int64_t>(run + runOf(code.index), columns_);
        if (code.index < 64) {
            return run;
        }
    }
}

// Notes a change of colour. A second change at the same place cancels the first. A change at the end of the
// row isn't noted.
void RowReader::changeAt(std::int32_t place) {
    if (!row_.empty() && row_.back() == place) {
        row_.pop_back();
    } else if (place < columns_) {
        row_.push_back(place);
    }
}

// Ends a row that can't be read further. The rest of the row, from `place` on, becomes white.
RowResult RowReader::failAt(std::int64_t place) {
    if (row_.size() % 2 != 0) {
        changeAt(static_cast<std::int32_t>(place));
    }
    return bits_.bitsLeft() < longestRunCode ? RowResult::CUT : RowResult::DAMAGED;
}

RowResult RowReader::readPlainRow() {
    row_.clear();
    std::int64_t position = 0;
    for (bool black = false; position < columns_; black = !black) {
        const std::int64_t run = readRun(black);
        if (run < 0) {
            return failAt(position);
        }
        position = std::min<std::int64_t>(position + run, columns_);
        changeAt(static_cast<std::int32_t>(position));
    }
    return RowResult::COMPLETE;
}

// Passes over the changes at the start of the row that are equal to those of the row above, and returns their
// number. In the data, each such change is a single 1 bit. The end of the row counts as a change, too.
std::size_t RowReader::passEqualChanges() {
    const std::size_t most = std::min(above_.size() + 1, bits_.bitsLeft());
    std::size_t changes = 0;
    for (int found = 32; found == 32 && changes < most; changes += static_cast<std::size_t>(found)) {
        found = std::countl_one(bits_.peek(32));
        bits_.skip(std::min(static_cast<std::size_t>(found), most - changes));
    }
    return std::min(changes, most);
}

RowResult RowReader::readRowByAbove() {
    std::swap(row_, above_);
    const std::size_t changesAbove = above_.size();
    const auto above = [&](std::size_t index) { return index < changesAbove ? above_[index] : columns_; };
    // This row is read up to `position`. `next` is the index of the next change to the right in the row
    // above: a change to black if this row is white at `position`, and otherwise a change to white. Changes
    // to black have even indices.
    std::size_t next = passEqualChanges();
    row_.assign(above_.begin(), above_.begin() + static_cast<std::ptrdiff_t>(std::min(next, changesAbove)));
    // -1 is the place before the first pixel. A change of the row above at the first pixel is further right.
    std::int32_t position = next > 0 ? above(next - 1) : -1;
    bool black = next % 2 != 0;
    while (position < columns_) {
        const Found mode = modes[bits_.peek(longestModeCode)];
        if (mode.length == 0 || mode.length > bits_.bitsLeft()) {
            return failAt(position);
        }
        bits_.skip(mode.length);
        const std::int32_t before = position;
        if (mode.index < PASS) {
            const std::int64_t place = std::int64_t{above(next)} + mode.index - VERTICAL_0;
            position =
                static_cast<std::int32_t>(std::clamp<std::int64_t>(place, std::max(position, 0), columns_));
            changeAt(position);
            black = !black;
            // After a step to the left, an earlier change of the row above may be the next change again.
            next = next > 0 ? next - 1 : next + 1;
        } else if (mode.index == PASS) {
            position = above(next + 1);
        } else {
            std::int64_t place = std::max(position, 0);
            for (const bool colour : {black, !black}) {
                const std::int64_t run = readRun(colour);
                if (run < 0) {
                    return failAt(place);
                }
                place = std::min<std::int64_t>(place + run, columns_);
                changeAt(static_cast<std::int32_t>(place));
            }
            position = static_cast<std::int32_t>(place);
        }
        if (position <= before) {
            failAt(position);
            return RowResult::DAMAGED;
        }
        while (next < changesAbove && above_[next] <= position) {
            next += 2;
        }
    }
    return RowResult::COMPLETE;
}

bool RowReader::passEndOfLine() {
    BitReader ahead = bits_;
    if (ahead.peek(zerosOfEndOfLine) != 0) {
        return false;
    }
    return ahead.bitsLeft() > zerosOfEndOfLine && findEndOfLine();
}

bool RowReader::findEndOfLine() {
    int zeros = 0;
    while (!bits_.atEnd()) {
        const std::uint32_t ahead = bits_.peek(32);
        if (ahead == 0) {
            zeros = zerosOfEndOfLine;
            bits_.skip(32);
            continue;
        }
        const int leading = std::countl_zero(ahead);
        zeros += leading;
        bits_.skip(static_cast<std::size_t>(leading) + 1);
        if (zeros >= zerosOfEndOfLine) {
            return true;
        }
        zeros = 0;
    }
    return false;
}

void drawBlackRuns(const Changes& row, std::int32_t columns, bool blackBit, std::uint8_t* bytes) {
    for (std::size_t i = 0; i < row.size(); i += 2) {
        turnBits(bytes, row[i], i + 1 < row.size() ? row[i + 1] : columns, blackBit ? 0xFF : 0);
    }
}

}  // namespace PDF_Base::fax
