#pragma once

#include <cstdint>

#include "portability/cconv.h"
#include "portability/charsetRegistry.h"

// The parts that the codecs share. A decoder is called with the status CCONV_READY or CCONV_SOURCE_CUT and
// with cleared character fields. It takes one character at `sourceUsed` and leaves CCONV_DECODED. When there
// is no character, it leaves CCONV_DONE, CCONV_SOURCE_CUT or CCONV_SOURCE_INVALID. An encoder is called with
// CCONV_DECODED, or with CCONV_DEST_FULL when a code is still waiting, and leaves CCONV_READY,
// CCONV_DEST_FULL or CCONV_UNMAPPABLE. To close its output, it is called with CCONV_TERMINATING, and leaves
// CCONV_DONE.

struct CconvRule {
    const char* name;
    void (*run)(CconvContext& context);
};

namespace quillmark {

// Reads bytes one by one. next() returns -1 at the end.
class ByteReader {
public:
    ByteReader(const void* data, std::int32_t position, std::int32_t end)
        : data_(static_cast<const unsigned char*>(data)), position_(position), end_(end) {}
    explicit ByteReader(const CconvContext& context)
        : ByteReader(context.source, context.sourceUsed, context.sourceLength) {}

    int next() { return position_ < end_ ? data_[position_++] : -1; }
    std::int32_t position() const { return position_; }
    std::int32_t left() const { return position_ < end_ ? end_ - position_ : 0; }

private:
    const unsigned char* data_;
    std::int32_t position_;
    std::int32_t end_;
};

// Reads `count` bytes as one number. All these bytes must exist.
std::uint32_t readNumber(const void* bytes, int count, bool bigEndian);

inline std::uint32_t userDefinedCodePoint(const CodeSet& set, std::uint32_t code) {
    return 0xE60000 + (code - set.userStart);
}

// Copies the name of a language, and cuts it when it is too long. Null counts as an empty name.
void copyLanguage(char (&to)[260], const char* from);

// Ends a decoder that has found no character. The next call starts at `position`.
inline void endDecoding(CconvContext& context, int status, std::int32_t position) {
    context.status = status;
    context.sourceUsed = position;
}

// Ends a decoder that has found a character. When `codePoint` is 0, it is derived from the code as soon as it
// is needed.
void deliver(CconvContext& context, std::int32_t position, const CodeSet& set, std::uint32_t rawCode,
             std::uint32_t mappedCode, std::uint32_t codePoint);

// Decodes the next code with the first code set of the source charset that has this code.
using CodeTransform = std::uint32_t (*)(std::uint32_t code);
void decodeCodeSets(CconvContext& context, CodeTransform transform);

// Chooses `destCode` for the character. Returns false when there is nothing to write; the status then tells
// why.
bool selectDestCode(CconvContext& context);

// Writes one code unit completely, or writes nothing and leaves CCONV_DEST_FULL or CCONV_UNMAPPABLE.
using UnitWriter = bool (*)(CconvContext& context, std::uint32_t code, int width);
bool writeCodeUnit(CconvContext& context, std::uint32_t code, int width);

// Writes the chosen code, which can be a line end or several codes: all of it, or nothing.
bool putDestCode(CconvContext& context, UnitWriter writer = writeCodeUnit);

// Makes room for `count` more bytes. Returns their place, or null with the status CCONV_DEST_FULL.
unsigned char* reserveDest(CconvContext& context, int count);

}  // namespace quillmark
