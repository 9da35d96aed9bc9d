#pragma once

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>
#include <utility>

namespace TrelCommon {

// Collects bytes for the output. A document is written in very small pieces, for which std::string is slow:
// here they are copied into room that already exists.
class OutputBytes {
public:
    // Adds `count` bytes and returns their place. The caller has to fill them before the next call.
    char* extend(std::size_t count) {
        if (room_.size() - size_ < count) {
            grow(count);
        }
        return room_.data() + std::exchange(size_, size_ + count);
    }
    void operator+=(char byte) { *extend(1) = byte; }
    void operator+=(std::string_view bytes) { std::memcpy(extend(bytes.size()), bytes.data(), bytes.size()); }

    std::string_view view() const { return {room_.data(), size_}; }
    std::size_t size() const { return size_; }
    void clear() { size_ = 0; }

private:
    [[gnu::noinline]] void grow(std::size_t count) {
        room_.resize(std::max(2 * room_.size(), size_ + count));
    }

    std::string room_;
    std::size_t size_ = 0;
};

}  // namespace TrelCommon
