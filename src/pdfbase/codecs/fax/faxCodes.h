#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// The codes of fax data (Group 3 and Group 4), for reading and for writing.
namespace PDF_Base::fax {

struct Code {
    std::uint16_t bits = 0;
    std::uint8_t length = 0;
};

// A run is a group of neighbouring pixels with the same colour. There are codes for runs of 0 to 63 pixels,
// and for the multiples of 64 up to 2560. A run of 64 or more pixels has codes for multiples of 64 first, and
// then one code for the rest. runOf() returns the length that the code with this index stands for.
inline constexpr int runCodes = 64 + 40;
inline constexpr int longestCodedRun = 2560;
constexpr int runOf(int index) {
    return index < 64 ? index : (index - 63) * 64;
}

enum Mode : std::uint8_t {
    VERTICAL_LEFT_3,
    VERTICAL_LEFT_2,
    VERTICAL_LEFT_1,
    VERTICAL_0,
    VERTICAL_RIGHT_1,
    VERTICAL_RIGHT_2,
    VERTICAL_RIGHT_3,
    PASS,
    HORIZONTAL,
    NO_MODE,
};

// The end of a line: eleven 0 bits and a 1. Other programs may write more 0 bits.
inline constexpr Code endOfLine = {1, 12};

namespace detail {

// The codes for the runs of one colour, in the order of runOf(). Both colours share the codes of runs from
// 1792 on.
using Texts = std::array<std::string_view, runCodes>;
inline constexpr Texts white = {
    "00110101",     "000111",       "0111",         "1000",         "1011",         "1100",
    "1110",         "1111",         "10011",        "10100",        "00111",        "01000",
    "001000",       "000011",       "110100",       "110101",       "101010",       "101011",
    "0100111",      "0001100",      "0001000",      "0010111",      "0000011",      "0000100",
    "0101000",      "0101011",      "0010011",      "0100100",      "0011000",      "00000010",
    "00000011",     "00011010",     "00011011",     "00010010",     "00010011",     "00010100",
    "00010101",     "00010110",     "00010111",     "00101000",     "00101001",     "00101010",
    "00101011",     "00101100",     "00101101",     "00000100",     "00000101",     "00001010",
    "00001011",     "01010010",     "01010011",     "01010100",     "01010101",     "00100100",
    "00100101",     "01011000",     "01011001",     "01011010",     "01011011",     "01001010",
    "01001011",     "00110010",     "00110011",     "00110100",     "11011",        "10010",
    "010111",       "0110111",      "00110110",     "00110111",     "01100100",     "01100101",
    "01101000",     "01100111",     "011001100",    "011001101",    "011010010",    "011010011",
    "011010100",    "011010101",    "011010110",    "011010111",    "011011000",    "011011001",
    "011011010",    "011011011",    "010011000",    "010011001",    "010011010",    "011000",
    "010011011",    "00000001000",  "00000001100",  "00000001101",  "000000010010", "000000010011",
    "000000010100", "000000010101", "000000010110", "000000010111", "000000011100", "000000011101",
    "000000011110", "000000011111",
};
inline constexpr Texts black = {
    "0000110111",
    "010",
    "11",
    "10",
    "011",
    "0011",
    "0010",
    "00011",
    "000101",
    "000100",
    "0000100",
    "0000101",
    "0000111",
    "00000100",
    "00000111",
    "000011000",
    "0000010111",
    "0000011000",
    "0000001000",
    "00001100111",
    "00001101000",
    "00001101100",
    "00000110111",
    "00000101000",
    "00000010111",
    "00000011000",
    "000011001010",
    "000011001011",
    "000011001100",
    "000011001101",
    "000001101000",
    "000001101001",
    "000001101010",
    "000001101011",
    "000011010010",
    "000011010011",
    "000011010100",
    "000011010101",
    "000011010110",
    "000011010111",
    "000001101100",
    "000001101101",
    "000011011010",
    "000011011011",
    "000001010100",
    "000001010101",
    "000001010110",
    "000001010111",
    "000001100100",
    "000001100101",
    "000001010010",
    "000001010011",
    "000000100100",
    "000000110111",
    "000000111000",
    "000000100111",
    "000000101000",
    "000001011000",
    "000001011001",
    "000000101011",
    "000000101100",
    "000001011010",
    "000001100110",
    "000001100111",
    "0000001111",
    "000011001000",
    "000011001001",
    "000001011011",
    "000000110011",
    "000000110100",
    "000000110101",
    "0000001101100",
    "0000001101101",
    "0000001001010",
    "0000001001011",
    "0000001001100",
    "0000001001101",
    "0000001110010",
    "0000001110011",
    "0000001110100",
    "0000001110101",
    "0000001110110",
    "0000001110111",
    "0000001010010",
    "0000001010011",
    "0000001010100",
    "0000001010101",
    "0000001011010",
    "0000001011011",
    "0000001100100",
    "0000001100101",
    "00000001000",
    "00000001100",
    "00000001101",
    "000000010010",
    "000000010011",
    "000000010100",
    "000000010101",
    "000000010110",
    "000000010111",
    "000000011100",
    "000000011101",
    "000000011110",
    "000000011111",
};
inline constexpr std::array<std::string_view, NO_MODE> modes = {"0000010", "000010",  "010",  "1",  "011",
                                                                "000011",  "0000011", "0001", "001"};

template <std::size_t Count>
constexpr std::array<Code, Count> codesOf(const std::array<std::string_view, Count>& texts) {
    std::array<Code, Count> codes;
    for (std::size_t i = 0; i < Count; ++i) {
        for (const char digit : texts[i]) {
            codes[i].bits = static_cast<std::uint16_t>(codes[i].bits * 2 + (digit - '0'));
            ++codes[i].length;
        }
    }
    return codes;
}

}  // namespace detail

inline constexpr std::array<std::array<Code, runCodes>, 2> runCodesOf = {detail::codesOf(detail::white),
                                                                         detail::codesOf(detail::black)};
inline constexpr std::array<Code, NO_MODE> modeCodes = detail::codesOf(detail::modes);

// lookupOf() makes a table for reading codes. To find the next code, take the next `Bits` bits of the data as
// a number, and look at the element with this number. `index` is the place of the code in `codes`, and
// `length` says how many bits the code has. `length` is 0 when the data doesn't go on with a code.
struct Found {
    std::uint8_t index = NO_MODE;
    std::uint8_t length = 0;
};
template <int Bits, std::size_t Count>
constexpr std::array<Found, std::size_t{1} << Bits> lookupOf(const std::array<Code, Count>& codes) {
    std::array<Found, std::size_t{1} << Bits> table;
    for (std::size_t i = 0; i < Count; ++i) {
        const int free = Bits - codes[i].length;
        for (int rest = 0; rest < 1 << free; ++rest) {
            table[(std::size_t{codes[i].bits} << free) + static_cast<std::size_t>(rest)] = {
                static_cast<std::uint8_t>(i), codes[i].length};
        }
    }
    return table;
}

inline constexpr int longestRunCode = 13;
inline constexpr int longestModeCode = 7;

}  // namespace PDF_Base::fax
