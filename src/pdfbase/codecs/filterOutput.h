#pragma once

#include <algorithm>
#include <cstdint>
#include <stdexcept>
#include <utility>
#include <vector>

#include "pdfbase/codecs/filterTypes.h"
#include "platform/largePages.h"

namespace PDF_Base {

// The growing output of a codec. An addition that would exceed the limit throws std::length_error before
// memory is taken. The filter engine turns this exception into a result code.
class FilterOutput {
public:
    explicit FilterOutput(std::size_t limit = maximumFilterOutput) : limit_(limit) {}

    std::size_t limit() const { return limit_; }
    std::size_t size() const { return bytes_.size(); }
    std::uint8_t* data() { return bytes_.data(); }
    ByteView view() const { return bytes_; }
    // The largest size that the output has had.
    std::size_t peak() const { return std::max(peak_, size()); }
    std::vector<std::uint8_t> take() {
        peak_ = peak();
        return std::exchange(bytes_, {});
    }
    void clear() {
        peak_ = peak();
        bytes_.clear();
    }

    void append(std::uint8_t byte) {
        requireRoom(1);
        bytes_.push_back(byte);
    }
    void append(ByteView bytes) {
        requireRoom(bytes.size());
        bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
    }
    void append(std::size_t count, std::uint8_t byte) {
        requireRoom(count);
        bytes_.insert(bytes_.end(), count, byte);
    }
    // Reserves memory for `count` more bytes, for codecs that know the size of their output. The system
    // provides this memory only when bytes are written there.
    void reserve(std::size_t count) {
        requireRoom(count);
        bytes_.reserve(bytes_.size() + count);
        quillmark::preferLargePages(bytes_.data() + bytes_.size(), count);
    }
    // Adds `count` zero bytes and returns a pointer to the first of them. The pointer is valid until the next
    // addition.
    std::uint8_t* extend(std::size_t count) {
        append(count, std::uint8_t{0});
        return data() + size() - count;
    }

    // Throws when `count` more bytes would exceed the limit. Codecs that need memory of their own before they
    // write call this function first.
    void requireRoom(std::size_t count) const {
        if (count > limit_ - bytes_.size()) {
            throw std::length_error("filter output exceeds its limit");
        }
    }

private:
    std::vector<std::uint8_t> bytes_;
    std::size_t limit_;
    std::size_t peak_ = 0;
};

}  // namespace PDF_Base
