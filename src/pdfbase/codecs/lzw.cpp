#include "pdfbase/codecs/lzw.h"

#include <algorithm>
#include <array>
#include <bit>

// Each code stands for a text of one or more bytes. Until the table is full, each code adds an entry to it:
// the text of the previous code, followed by the first byte of the text of this code. A clear code empties
// the table. The first code of the data, and the first code after a clear code, add no entry. The bytes of an
// entry stand side by side in the output, so the entry only notes their place there.
namespace PDF_Base {

namespace {

constexpr std::size_t tableSize = 4096;
constexpr unsigned widestCode = 12;

struct Text {
    std::size_t start = 0;
    std::size_t length = 0;  // 0 when there is no text
};

class CodeReader {
public:
    CodeReader(ByteView input, bool lowestBitFirst) : input_(input), lowestBitFirst_(lowestBitFirst) {}

    // Returns false when fewer than `width` bits are left.
    bool next(unsigned width, unsigned& code) {
        while (available_ < width) {
            if (position_ == input_.size()) {
                return false;
            }
            const std::uint32_t byte = input_[position_++];
            bits_ = lowestBitFirst_ ? bits_ | byte << available_ : bits_ << 8 | byte;
            available_ += 8;
        }
        available_ -= width;
        const std::uint32_t mask = (1U << width) - 1;
        code = (lowestBitFirst_ ? bits_ : bits_ >> available_) & mask;
        if (lowestBitFirst_) {
            bits_ >>= width;
        }
        return true;
    }
    // The number of bytes of which at least one bit has been read.
    std::size_t bytesRead() const { return position_ - available_ / 8; }

private:
    ByteView input_;
    bool lowestBitFirst_;
    std::size_t position_ = 0;
    std::uint32_t bits_ = 0;
    unsigned available_ = 0;
};

}  // namespace

std::size_t decodeLzw(ByteView input, LzwFormat format, FilterOutput& output) {
    if (format.minimumCodeSize < 1 || format.minimumCodeSize >= static_cast<int>(widestCode)) {
        return 0;
    }
    const unsigned clearCode = 1U << format.minimumCodeSize;
    const unsigned endCode = clearCode + 1;
    std::array<Text, tableSize> table;
    unsigned next = endCode + 1;
    Text previous;

    CodeReader reader(input, format.lowestBitFirst);
    std::size_t consumed = 0;
    unsigned code = 0;
    while (reader.next(std::min(widestCode, unsigned(std::bit_width(next + format.earlyChange))), code)) {
        if (code == endCode) {
            return reader.bytesRead();
        }
        if (code == clearCode) {
            next = endCode + 1;
            previous = {};
        } else {
            const std::size_t start = output.size();
            if (previous.length > 0 && next < tableSize) {
                table[next++] = {previous.start, previous.length + 1};
            }
            if (code < clearCode) {
                output.append(static_cast<std::uint8_t>(code));
                previous = {start, 1};
            } else if (code < next) {
                // When `code` stands for the newest entry, the last byte of its text is the first byte that
                // is written here. So the bytes are copied one by one, in their order.
                const Text text = table[code];
                std::uint8_t* to = output.extend(text.length);
                const std::uint8_t* from = output.data() + text.start;
                for (std::size_t i = 0; i < text.length; ++i) {
                    to[i] = from[i];
                }
                previous = {start, text.length};
            } else {
                return consumed;
            }
        }
        consumed = reader.bytesRead();
    }
    return input.size();
}

int FtCLzwDecode(ByteView input, const FilterContTD& parameters, FilterOutput& output) {
    const bool isPdf = parameters.lzwVariant == 0;
    std::size_t consumed = decodeLzw(
        input,
        isPdf ? LzwFormat::pdf(parameters.earlyChange != 0) : LzwFormat::gif(parameters.gifMinimumCodeSize),
        output);
    if (consumed == 0 && !input.empty()) {
        return FILTER_DATA_ERROR;
    }
    while (isPdf && consumed < input.size() && (input[consumed] == '\r' || input[consumed] == '\n')) {
        ++consumed;
    }
    return consumed == input.size() ? FILTER_SUCCESS : static_cast<int>(consumed);
}

}  // namespace PDF_Base
