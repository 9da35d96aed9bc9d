#pragma once

#include <cstdint>

namespace PdfCommon {

// Tells for each right whether it is denied to the readers of a protected document: 1 is denied, 0 is
// allowed.
struct DeniedRights {
    std::uint8_t print = 0;
    std::uint8_t modify = 0;
    std::uint8_t copy = 0;
    std::uint8_t annotate = 0;
    std::uint8_t fillIn = 0;
    std::uint8_t accessibility = 0;
    std::uint8_t assemble = 0;
    std::uint8_t highQualityPrint = 0;

    bool operator==(const DeniedRights&) const = default;
};
static_assert(sizeof(DeniedRights) == 8);

struct RightBit {
    std::uint8_t DeniedRights::*right;
    std::int32_t bit;  // the bit of /P that is set when the right is granted
};
inline constexpr RightBit rightBits[] = {
    {&DeniedRights::print, 4},       {&DeniedRights::modify, 8},
    {&DeniedRights::copy, 16},       {&DeniedRights::annotate, 32},
    {&DeniedRights::fillIn, 256},    {&DeniedRights::accessibility, 512},
    {&DeniedRights::assemble, 1024}, {&DeniedRights::highQualityPrint, 2048},
};

// The bits of the rights that are not denied.
constexpr std::int32_t allowedBits(const DeniedRights& denied) {
    std::int32_t bits = 0;
    for (const auto& [right, bit] : rightBits) {
        bits |= denied.*right ? 0 : bit;
    }
    return bits;
}

// The value of /P for a document protected by passwords.
constexpr std::int32_t permissionWord(const DeniedRights& denied) {
    return -3904 + allowedBits(denied);
}
static_assert(permissionWord({}) == -4);

constexpr DeniedRights deniedRights(std::int32_t permissions) {
    DeniedRights denied;
    for (const auto& [right, bit] : rightBits) {
        denied.*right = (permissions & bit) == 0;
    }
    return denied;
}

}  // namespace PdfCommon
