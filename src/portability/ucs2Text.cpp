/*
 * Classifies single UCS-2 units and handles zero-terminated strings of them. The tests for
 * Japanese characters first get the Shift_JIS code from KVL_unicodetosjis() and then check its
 * range, so a character without a code, which gives 0, fails them. The string functions work unit
 * by unit and don't join surrogates. Those that write receive no buffer size, so the caller must
 * provide enough room.
 */
#include <algorithm>
#include <string>

#include "portability/kvl.h"

namespace {

using Units = std::char_traits<char16_t>;

bool isWithin(std::uint32_t value, std::uint32_t first, std::uint32_t last) {
    return value >= first && value <= last;
}

// The Shift_JIS codes of the characters in JIS X 0208. The ranges also include some codes without a
// character, such as 817F.
constexpr struct {
    std::uint16_t first, last;
} jisCodes[] = {
    {0x8140, 0x81AC}, {0x81B8, 0x81BF}, {0x81C8, 0x81CE}, {0x81DA, 0x81E8}, {0x81F0, 0x81F7},
    {0x81FC, 0x81FC}, {0x824F, 0x8258}, {0x8260, 0x8279}, {0x8281, 0x829A}, {0x829F, 0x82F1},
    {0x8340, 0x8396}, {0x839F, 0x83B6}, {0x83BF, 0x83D6}, {0x8440, 0x8460}, {0x8470, 0x8491},
    {0x849F, 0x84BE}, {0x889F, 0x9872}, {0x989F, 0x9FFC}, {0xE040, 0xEAA4},
};

// Compares up to `count` units, and stops at the end of a string. Returns -1, 0 or 1.
int compare(const char16_t* left, const char16_t* right, std::size_t count) {
    for (std::size_t index = 0; index < count; ++index) {
        if (left[index] != right[index]) {
            return left[index] < right[index] ? -1 : 1;
        }
        // Both units are equal here, so a zero means that both strings end together.
        if (left[index] == 0) {
            break;
        }
    }
    return 0;
}

char16_t* shift(char16_t* text, char16_t first, int distance) {
    for (char16_t* unit = text; *unit; ++unit) {
        // The range covers 26 letters: with `first` 'A' and `distance` 32, 0x41 becomes 0x61.
        // Full-width and accented letters stay as they are.
        if (isWithin(*unit, first, first + 25U)) {
            *unit = static_cast<char16_t>(*unit + distance);
        }
    }
    return text;
}

}  // namespace

int KVL_isucs2alnum(uint16_t character) {
    // Setting bit 0x20 maps capital letters onto small ones, such as 0x41 to 0x61, so one range
    // covers both cases.
    return KVL_isucs2digit(character) || isWithin(character | 0x20U, 'a', 'z') ? 1 : 0;
}

int KVL_isucs2ascii(uint16_t character) {
    return character < 0x80 ? 1 : 0;
}

int KVL_isucs2cntrl(uint16_t character) {
    return character < 0x20 || character == 0x7F ? 1 : 0;
}

int KVL_isucs2digit(uint16_t character) {
    return isWithin(character, '0', '9') ? 1 : 0;
}

int KVL_isucs2jis(uint16_t character) {
    return KVL_isjis(KVL_unicodetosjis(character)) != 0 ? character : 0;
}

int KVL_isucs2ank(uint16_t character) {
    // The result is the character itself and not its Shift_JIS code: U+FF71 has the code 0xB1, and
    // 0xFF71 is returned.
    return KVL_isank(KVL_unicodetosjis(character)) != 0 ? character : 0;
}

int KVL_isucs2zenhira(uint16_t character) {
    return isWithin(KVL_unicodetosjis(character), 0x829F, 0x82F1) ? character : 0;
}

int KVL_isucs2zenkata(uint16_t character) {
    return isWithin(KVL_unicodetosjis(character), 0x8340, 0x8396) ? character : 0;
}

uint32_t KVL_isjis(uint32_t code) {
    // Some ranges span several lead bytes, so the low byte needs a test of its own: 0x8910 lies
    // between 0x889F and 0x9872, but its low byte 0x10 is too small.
    const bool isCode =
        isWithin(code & 0xFF, 0x30, 0xFC) && std::ranges::any_of(jisCodes, [&](const auto& range) {
            return isWithin(code, range.first, range.last);
        });
    return isCode ? code : 0;
}

uint32_t KVL_isank(uint32_t code) {
    const std::uint32_t low = code & 0xFFFF;
    // A failed test clears only the low 16 bits: 0x10041 is returned whole, while 0x10005 gives
    // 0x10000.
    return isWithin(low, 0x20, 0x7E) || isWithin(low, 0xA0, 0xDF) ? code : code - low;
}

char16_t* KVL_ucs2strcat(char16_t* destination, const char16_t* source) {
    KVL_ucs2strcpy(destination + Units::length(destination), source);
    return destination;
}

char16_t* KVL_ucs2strchr(const char16_t* text, char16_t unit) {
    // The terminator isn't searched, so looking for 0 gives null, unlike in strchr().
    return const_cast<char16_t*>(Units::find(text, Units::length(text), unit));
}

int KVL_ucs2strcmp(const char16_t* left, const char16_t* right) {
    return compare(left, right, SIZE_MAX);
}

char16_t* KVL_ucs2strcpy(char16_t* destination, const char16_t* source) {
    // The added 1 copies the terminator too. The two buffers must not overlap.
    return Units::copy(destination, source, Units::length(source) + 1);
}

int KVL_ucs2strncmp(const char16_t* left, const char16_t* right, size_t count) {
    return compare(left, right, count == SIZE_MAX ? count : count + 1);
}

char16_t* KVL_ucs2strncpy(char16_t* destination, const char16_t* source, size_t count) {
    std::size_t length = 0;
    for (; length < count && source[length]; ++length) {
        destination[length] = source[length];
    }
    // The terminator is written even after `count` copied units, so the destination may need room
    // for `count` + 1 units. Unlike strncpy(), this doesn't fill the rest with zeros.
    destination[length] = 0;
    return destination;
}

char16_t* KVL_ucs2strlwr(char16_t* text) {
    return shift(text, u'A', 'a' - 'A');
}

char16_t* KVL_ucs2strupr(char16_t* text) {
    return shift(text, u'a', 'A' - 'a');
}

size_t KVL_ucs2strlen(const char16_t* text) {
    return Units::length(text);
}
