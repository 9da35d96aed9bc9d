#pragma once

// For the project's own sources; not installed.

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "platform/export.h"

namespace quillmark {

// Finds data that were made to have the SHA-1 digest of others: who has the one signed can show the other.
class QUILLMARK_PLATFORM_EXPORT Sha1Collisions {
public:
    void add(std::string_view data);
    bool found();  // in everything that was added

private:
    static constexpr std::size_t blockSize = 64;
    static constexpr std::size_t blocksAtOnce = 4;

    void examine(std::string_view blocks);

    std::array<std::uint32_t, 5> digest_ = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
    std::array<char, blockSize * blocksAtOnce> waiting_;
    std::size_t waitingSize_ = 0;
    bool isFound_ = false;
};

}  // namespace quillmark
