/*
 * Converts bytes to the text of the PDF filters ASCIIHex and ASCII85, and back. Each function goes
 * through its input once, appends to `output` and returns a status. A decoder that reports an
 * error leaves in `output` what it has written up to then. For ASCII85, Group85 collects the
 * digits while decoding; the encoder computes its groups itself.
 */
#include "pdfbase/codecs/asciiFilters.h"

#include <array>

#include "pdfbase/codecs/filterTypes.h"
#include "platform/hexText.h"

namespace PDF_Base {

using quillmark::HexCase;
using quillmark::hexDigit;

namespace {

// Has two uses: the result of hexDigitValue() for other characters, and the state in which no
// first digit is waiting.
constexpr int noDigit = -1;

bool isWhiteSpace(std::uint8_t character) {
    return character == 0 || character == '\t' || character == '\n' || character == '\f' ||
           character == '\r' || character == ' ';
}

// A group of up to five base-85 digits, the most significant first. N digits stand for N - 1 bytes.
struct Group85 {
    std::uint32_t value = 0;
    int digits = 0;

    void add(std::uint32_t digit) {
        value = value * 85 + digit;  // a value of more than 32 bits wraps around
        ++digits;
    }
    void writeTo(FilterOutput& output) {
        // Taken before the padding, which changes `digits`. An empty group gives -1 and a single
        // digit 0, so neither writes a byte.
        const int count = digits - 1;
        while (digits > 0 && digits < 5) {
            // Pads with the highest digit, because the missing digits were cut off and zeros would
            // make the value too small. The digits 20 and 75 give the byte 0x41 in this way; with
            // zeros they would give 0x40.
            add(84);
        }
        for (int i = 0; i < count; ++i) {
            output.append(static_cast<std::uint8_t>(value >> (24 - 8 * i)));
        }
        *this = {};
    }
};

}  // namespace

int FtCAsciiHexDecode(ByteView input, FilterOutput& output) {
    int high = noDigit;
    for (const std::uint8_t character : input) {
        if (character == '>') {
            // The end mark may be missing; the end of the input does the same.
            break;
        }
        if (isWhiteSpace(character)) {
            continue;
        }
        const int digit = quillmark::hexDigitValue(character);
        if (digit == noDigit) {
            return FILTER_ASCIIHEX_ERROR;
        }
        if (high == noDigit) {
            high = digit;
        } else {
            output.append(static_cast<std::uint8_t>(high * 16 + digit));
            high = noDigit;
        }
    }
    // A last digit without a partner counts as if a 0 followed: "417>" gives 0x41 and 0x70.
    if (high != noDigit) {
        output.append(static_cast<std::uint8_t>(high * 16));
    }
    return FILTER_SUCCESS;
}

int FtCAsciiHexEncode(ByteView input, FilterOutput& output) {
    // Two digits for each byte, with no line breaks and no end mark.
    std::uint8_t* next = output.extend(2 * input.size());
    for (const std::uint8_t byte : input) {
        *next++ = static_cast<std::uint8_t>(hexDigit(byte >> 4U, HexCase::lower));
        *next++ = static_cast<std::uint8_t>(hexDigit(byte, HexCase::lower));
    }
    return FILTER_SUCCESS;
}

int FtCAscii85Decode(ByteView input, FilterOutput& output) {
    Group85 group;
    for (const std::uint8_t character : input) {
        if (character == '~') {
            group.writeTo(output);
            return FILTER_SUCCESS;
        }
        if (character == 'z') {
            // 'z' stands for four zero bytes, and is allowed only between groups.
            if (group.digits > 0) {
                return FILTER_ASCII85_ERROR;
            }
            // Characters that are neither digits nor marks are skipped, not just white space.
            output.append(4, std::uint8_t{0});
        } else if (character >= '!' && character <= 'u') {
            group.add(character - std::uint32_t{'!'});
            if (group.digits == 5) {
                group.writeTo(output);
            }
        }
    }
    // Without the end mark the result is an error, but the digits read so far are still written.
    group.writeTo(output);
    return FILTER_ASCII85_ERROR;
}

int FtCAscii85Encode(ByteView input, FilterOutput& output, bool endMark) {
    constexpr int fullLine = 65;
    int column = 0;
    while (!input.empty()) {
        const std::size_t count = input.size() < 4 ? input.size() : 4;
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < 4; ++i) {
            value = value << 8 | (i < count ? input[i] : 0U);
        }
        input = input.subspan(count);
        // A short group of zeros is written in full, since 'z' would decode to four bytes. One
        // zero byte becomes "!!".
        if (value == 0 && count == 4) {
            output.append('z');
            ++column;
        } else {
            std::array<std::uint8_t, 5> characters;
            for (std::size_t i = 5; i-- > 0; value /= 85) {
                characters[i] = static_cast<std::uint8_t>('!' + value % 85);
            }
            // One character more than there are bytes, which is how the decoder learns the length.
            // The byte 0x41 becomes "5l".
            output.append(ByteView(characters).first(count + 1));
            column += 5;
        }
        // Breaks come only between groups, so a line that contains 'z' can grow to 69 characters.
        if (column >= fullLine && count == 4) {
            output.append('\n');
            column = 0;
        }
    }
    if (endMark) {
        output.append('~');
        output.append('>');
    }
    output.append('\n');
    return FILTER_SUCCESS;
}

}  // namespace PDF_Base
