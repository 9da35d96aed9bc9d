/*
 * Builds a content stream by appending to one string. The functions for int, float and double all
 * end in append(double, int), which checks the number, formats it and trims it. The append()
 * functions return the buffer itself, so calls can be chained.
 */
#include "contents/byteBuffer.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>
#include <ostream>

#include "pdfbase/object/failure.h"

namespace PDF_Base {

int ByteBuffer::HIGH_PRECISION = 5;

ByteBuffer::~ByteBuffer() = default;

void requireFinite(double number) {
    if (!std::isfinite(number)) {
        throw Failure(Failure::DRAWING, "Not a finite number");
    }
}

ByteBuffer& ByteBuffer::append(const char* data, int offset, int length) {
    content_.append(data + offset, static_cast<std::size_t>(length));
    return *this;
}

ByteBuffer& ByteBuffer::append(const char* text) {
    content_ += SPACE;
    content_ += text;
    return *this;
}

ByteBuffer& ByteBuffer::append(std::string_view text) {
    content_ += text;
    return *this;
}

ByteBuffer& ByteBuffer::append(char byte) {
    content_ += byte;
    return *this;
}

ByteBuffer& ByteBuffer::append(const ByteBuffer& other) {
    content_ += other.content_;
    return *this;
}

ByteBuffer& ByteBuffer::append(double number, int precision) {
    requireFinite(number);
    content_ += SPACE;
    if (std::fabs(number) < static_cast<double>(1e-5F)) {
        content_ += '0';
        return *this;
    }
    constexpr int mostDecimals = 30;
    // For a double, this is 308 + 30 + 4 = 342 characters. The longest result needs 341: a sign,
    // 309 digits, a point and 30 decimals. So std::to_chars() can't run out of room.
    constexpr std::size_t longest = std::numeric_limits<double>::max_exponent10 + mostDecimals + 4;
    std::array<char, longest> text;
    const char* end = std::to_chars(text.begin(), text.end(), number, std::chars_format::fixed,
                                    std::clamp(precision, 0, mostDecimals))
                          .ptr;
    // Only a number with decimals may be trimmed, because 100 would otherwise become 1. The loop
    // stops at the point at the latest: 12.50000 becomes 12.5, and 3.00000 becomes 3.
    if (precision > 0) {
        while (end[-1] == '0') {
            --end;
        }
        end -= end[-1] == '.' ? 1 : 0;
    }
    content_.append(static_cast<const char*>(text.data()), end);
    return *this;
}

const char* ByteBuffer::getBuffer() const {
    copy_ = content_;
    return copy_.data();
}

void ByteBuffer::writeTo(std::ostream& output) const {
    output.write(content_.data(), static_cast<std::streamsize>(content_.size()));
}

}  // namespace PDF_Base
