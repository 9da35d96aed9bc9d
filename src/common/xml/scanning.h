#pragma once

#include <cstdint>
#include <string_view>

// Loops over long texts. They take 16 units at a time without leaving early, which compilers turn into vector
// instructions; the last few go one by one.
namespace TrelCommon {

// How many units there are before the first one that `stops`. That has to work without branches: compare with
// | instead of ||.
template <typename Stops>
std::size_t lengthUntil(std::u16string_view units, Stops stops) {
    const char16_t* const start = units.data();
    const char16_t* const end = start + units.size();
    const char16_t* position = start;
    for (; end - position >= 16; position += 16) {
        std::uint16_t found = 0;
        for (int i = 0; i < 16; ++i) {
            found |= static_cast<std::uint16_t>(stops(position[i]));
        }
        if (found != 0) {
            break;
        }
    }
    while (position != end && !stops(*position)) {
        ++position;
    }
    return static_cast<std::size_t>(position - start);
}

inline int countUnit(std::u16string_view units, char16_t wanted) {
    const char16_t* position = units.data();
    const char16_t* const end = position + units.size();
    int count = 0;
    for (; end - position >= 16; position += 16) {
        std::uint16_t found = 0;
        for (int i = 0; i < 16; ++i) {
            found = static_cast<std::uint16_t>(found + (position[i] == wanted));
        }
        count += found;
    }
    for (; position != end; ++position) {
        count += *position == wanted ? 1 : 0;
    }
    return count;
}

}  // namespace TrelCommon
