#pragma once

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

// Quick functions for long texts. They count good characters in steps of 64 bytes, and stop at the first 64
// bytes that need a closer look. They always leave the last bytes of the text to the caller. The text must
// not have control characters other than white space. In a mask, bit n stands for byte n.

namespace quillmark {

// 16 bytes. A comparison gives FF for each byte for which it is true.
using Bytes = std::uint8_t __attribute__((vector_size(16)));

inline Bytes loadBytes(const std::uint8_t* place) {
    Bytes bytes;
    std::memcpy(&bytes, place, sizeof(bytes));
    return bytes;
}

// The highest bit of each byte, as a mask.
inline std::uint64_t maskOf(Bytes bytes) {
#ifdef __SSE2__
    return static_cast<std::uint64_t>(_mm_movemask_epi8(__m128i(bytes)));
#else
    std::uint64_t mask = 0;
    for (std::size_t index = 0; index < sizeof(bytes); ++index) {
        mask |= std::uint64_t{bytes[index]} >> 7 << index;
    }
    return mask;
#endif
}

// Finds the bytes from `first` to `last`. The range may go beyond FF: the range from FE to 01 has the bytes
// FE, FF, 00 and 01.
inline Bytes within(Bytes bytes, std::uint8_t first, std::uint8_t last) {
    return Bytes(bytes - first <= Bytes{} + static_cast<std::uint8_t>(last - first));
}

// Searches 64 bytes, and returns a mask of the bytes for which `find` sets the highest bit. `find` is called
// for 16 bytes at a time. For each of these bytes, the second argument has the byte that follows it.
template <typename Find>
std::uint64_t findBytes(const std::uint8_t* place, Find find) {
    const auto part = [&](std::size_t at) {
        return maskOf(find(loadBytes(place + at), loadBytes(place + at + 1))) << at;
    };
    return part(0) | part(16) | part(32) | part(48);
}

// Counts the bits that are set. std::popcount() is a slow call when the compiler can't rely on a newer
// processor.
inline std::int64_t countBits(std::uint64_t mask) {
    mask -= mask >> 1 & 0x5555'5555'5555'5555;
    mask = (mask & 0x3333'3333'3333'3333) + (mask >> 2 & 0x3333'3333'3333'3333);
    mask = (mask + (mask >> 4)) & 0x0F0F'0F0F'0F0F'0F0F;
    return static_cast<std::int64_t>(mask * 0x0101'0101'0101'0101 >> 56);
}

struct PlainText {
    std::size_t length = 0;
    std::int64_t characters = 0;
};

// Counts the characters of a text in which each character is one byte or a pair of bytes. The first byte of a
// pair is never ASCII. `mayLead` finds the bytes that begin a pair, unless they are the second byte of
// another pair. `isDoubtful` finds the pairs that may be bad: `isGood` is called for these pairs.
template <typename MayLead, typename IsDoubtful, typename IsGood>
[[gnu::flatten]] PlainText takePlainPairs(std::span<const std::uint8_t> bytes, MayLead mayLead,
                                          IsDoubtful isDoubtful, IsGood isGood) {
    constexpr std::uint64_t even = 0x5555'5555'5555'5555;
    PlainText plain;
    std::uint64_t carried = 0;  // 1 when the previous 64 bytes end with the first byte of a pair
    while (bytes.size() - plain.length > 64) {
        const std::uint8_t* const place = bytes.data() + plain.length;
        // In a run of bytes that `mayLead` has found, the first byte begins a pair, the third does, and so
        // on. The addition clears each run that begins at an even place. The runs that begin at an odd place
        // are left.
        const std::uint64_t runs =
            findBytes(place, [&](Bytes found, Bytes) { return mayLead(found); }) & ~carried;
        const std::uint64_t oddRuns = runs & (runs + (runs & ~(runs << 1) & even));
        const std::uint64_t leads = (runs & ~oddRuns & even) | (oddRuns & ~even);
        std::uint64_t doubtful = leads & findBytes(place, isDoubtful);
        while (doubtful != 0 && isGood(place + std::countr_zero(doubtful))) {
            doubtful &= doubtful - 1;
        }
        if (doubtful != 0) {
            break;
        }
        plain.characters += 64 - countBits(leads << 1 | carried);
        plain.length += 64;
        carried = leads >> 63;
    }
    // When only the first byte of the last pair was reached, this pair doesn't count.
    plain.length -= carried;
    plain.characters -= static_cast<std::int64_t>(carried);
    return plain;
}

[[gnu::flatten]] inline PlainText takePlainUtf8(std::span<const std::uint8_t> bytes) {
    PlainText plain;
    std::uint64_t carried = 0;  // marks the next bytes that still belong to the last character
    while (bytes.size() - plain.length > 64) {
        const std::uint8_t* const place = bytes.data() + plain.length;
        const auto find = [place](std::uint8_t first, std::uint8_t last) {
            return findBytes(place, [&](Bytes found, Bytes) { return within(found, first, last); });
        };
        const std::uint64_t trails = find(0x80, 0xBF);
        const std::uint64_t three = find(0xE3, 0xEF);  // E0 to E2 need a closer look
        const std::uint64_t leads = find(0xC2, 0xDF) | three;
        const std::uint64_t notAscii = findBytes(place, [](Bytes found, Bytes) { return found; });
        if ((leads | trails) != notAscii || trails != (leads << 1 | three << 2 | carried)) {
            break;
        }
        plain.characters += 64 - countBits(trails);
        plain.length += 64;
        carried = leads >> 63 | three >> 62;
    }
    if (carried != 0) {
        plain.length -= bytes[plain.length - 1] >= 0xC0 ? 1 : 2;
        --plain.characters;
    }
    return plain;
}

}  // namespace quillmark
