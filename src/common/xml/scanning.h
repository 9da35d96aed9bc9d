#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>

// Loops over texts. They handle blocks of several units without a branch inside a block, so that compilers
// can use vector instructions. When the rest of a text is shorter than a block, lengthUntil() and copyUnits()
// let the last block begin earlier, and handle some units again.
namespace TrelCommon {

constexpr std::ptrdiff_t longBlock = 16;
constexpr std::ptrdiff_t shortBlock = 8;

template <std::ptrdiff_t blockUnits, typename Stops>
bool stopsInBlock(const char16_t* units, Stops stops) {
    std::uint16_t found = 0;
    for (int i = 0; i < blockUnits; ++i) {
        found |= static_cast<std::uint16_t>(stops(units[i]));
    }
    return found != 0;
}

// Returns the number of units in front of the first one for which `stops` is true, or of all units when there
// is none. `stops` has to work without branches: use | instead of ||.
template <typename Stops>
std::size_t lengthUntil(std::u16string_view units, Stops stops) {
    const char16_t* const start = units.data();
    const char16_t* const end = start + units.size();
    const char16_t* position = start;
    while (end - position >= longBlock && !stopsInBlock<longBlock>(position, stops)) {
        position += longBlock;
    }
    if (end - position >= shortBlock && !stopsInBlock<shortBlock>(position, stops)) {
        position += shortBlock;
    }
    if (position != start && end - position < shortBlock &&
        !stopsInBlock<shortBlock>(end - shortBlock, stops)) {
        return units.size();
    }
    while (position != end && !stops(*position)) {
        ++position;
    }
    return static_cast<std::size_t>(position - start);
}

template <std::ptrdiff_t blockUnits, typename From, typename To>
void copyBlock(const From* from, To* to) {
    From block[blockUnits];  // compilers can only speed up the loop for a copy that nothing else can change
    std::memcpy(block, from, sizeof block);
    for (int i = 0; i < blockUnits; ++i) {
        to[i] = static_cast<To>(block[i]);
    }
}

// Copies units and converts each one to the type `To`, which must be able to hold its value.
template <typename From, typename To>
void copyUnits(const From* from, std::ptrdiff_t count, To* to) {
    std::ptrdiff_t done = 0;
    for (; count - done >= longBlock; done += longBlock) {
        copyBlock<longBlock>(from + done, to + done);
    }
    if (count - done >= shortBlock) {
        copyBlock<shortBlock>(from + done, to + done);
        done += shortBlock;
    }
    if (done != 0) {
        copyBlock<shortBlock>(from + count - shortBlock, to + count - shortBlock);
        return;
    }
    for (; done != count; ++done) {
        to[done] = static_cast<To>(from[done]);
    }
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
