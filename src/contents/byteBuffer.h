#pragma once

#include <cstddef>
#include <iosfwd>
#include <string>
#include <string_view>

#include "contents/export.h"

namespace PDF_Base {

// Collects the bytes of a content stream. A number is written as a blank and plain digits, without an
// exponent or trailing decimal zeros, in every locale. append(const char*) also writes a blank in front of
// its text, but the other functions for texts don't. An `unsigned char` counts as a number.
class PDFCONTENT_EXPORT ByteBuffer {
public:
    static int HIGH_PRECISION;  // the number of decimals when append() gets no precision; 5 at first
    static constexpr char SPACE = ' ';
    static constexpr char ZERO = 0;

    virtual ~ByteBuffer();

    ByteBuffer& append(const char* data, int offset, int length);
    ByteBuffer& append(const char* text);
    ByteBuffer& append(std::string_view text);
    ByteBuffer& append(char byte);
    ByteBuffer& append_i(char byte) { return append(byte); }
    ByteBuffer& append(const ByteBuffer& other);
    ByteBuffer& append(int number) { return append(static_cast<double>(number)); }
    ByteBuffer& append(float number) { return append(static_cast<double>(number)); }
    ByteBuffer& append(double number) { return append(number, HIGH_PRECISION); }
    // Writes at most `precision` decimals. A precision below 0 counts as 0, and one above 30 as 30. Numbers
    // between -0.00001 and 0.00001 are always written as 0. For infinity and NaN, throws "Not a finite
    // number" and writes nothing.
    ByteBuffer& append(double number, int precision);
    ByteBuffer& appendHex(char) { return *this; }  // no effect
    void write(int byte) { append(static_cast<char>(byte)); }
    void write(const char* data, int offset, int length) { append(data, offset, length); }

    std::size_t size() const { return content_.size(); }
    // Returns a copy of the content, which has size() bytes. The copy is valid until the next call of this
    // function or the end of this object.
    const char* getBuffer() const;
    const std::string& toString() const { return content_; }
    const std::string& toByteArray() const { return content_; }
    void writeTo(std::ostream& output) const;
    void reset() { content_.clear(); }

private:
    std::string content_;
    mutable std::string copy_;
};

// Throws "Not a finite number" for infinity and NaN, which no content stream can hold.
void requireFinite(double number);

}  // namespace PDF_Base
