#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <type_traits>

namespace QMPlexaCP {

template <typename Character>
std::basic_string<Character> orEmpty(const Character* text) {
    return text ? text : std::basic_string<Character>();
}

// Fills a caller's buffer of `size` characters with as much of the text as fits, and a terminating zero.
// Without a buffer or size nothing happens. Returns the buffer.
template <typename Character>
Character* copyToBuffer(std::type_identity_t<std::basic_string_view<Character>> text, Character* buffer,
                        int size) {
    if (buffer && size > 0) {
        const std::size_t length = std::min(text.size(), static_cast<std::size_t>(size) - 1);
        std::copy_n(text.data(), length, buffer);
        buffer[length] = 0;
    }
    return buffer;
}

// Like copyToBuffer(), but an empty text leaves the buffer as it is.
inline char* copyUnlessEmpty(std::string_view text, char* buffer, int size) {
    return text.empty() ? buffer : copyToBuffer(text, buffer, size);
}

}  // namespace QMPlexaCP
