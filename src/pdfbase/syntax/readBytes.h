#pragma once

#include <algorithm>
#include <cstdint>
#include <istream>

namespace PDF_Base {

// Reads up to `count` bytes from the stream's position. Memory grows with the bytes that really arrive, since
// the count usually comes from a file and may be anything.
template <class Bytes>
Bytes readBytes(std::istream& source, std::int64_t count) {
    Bytes bytes;
    std::int64_t piece = 64 * 1024;
    while (count > 0 && source) {
        const std::size_t before = bytes.size();
        piece = std::min(count, piece);
        bytes.resize(before + static_cast<std::size_t>(piece));
        source.read(reinterpret_cast<char*>(bytes.data()) + before, piece);
        bytes.resize(before + static_cast<std::size_t>(source.gcount()));
        count -= source.gcount();
        piece = static_cast<std::int64_t>(bytes.size());
    }
    return bytes;
}

}  // namespace PDF_Base
