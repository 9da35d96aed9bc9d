#pragma once

#include <cstdint>

#include "portability/cconv.h"
#include "portability/charsetRegistry.h"

// The parts that the codecs share. The function `run` of a CconvRule is a decoder or an encoder.
//
// A decoder is called with the status CCONV_READY or CCONV_SOURCE_CUT, and with 0 in the fields for the new
// character, such as `codePoint`. It takes one character at `sourceUsed` and sets the status to
// CCONV_DECODED. When there is no character, the status becomes CCONV_DONE, CCONV_SOURCE_CUT or
// CCONV_SOURCE_INVALID.
//
// An encoder is called with CCONV_DECODED, or with CCONV_DEST_FULL when a code is still waiting. It sets the
// status to CCONV_READY, CCONV_DEST_FULL or CCONV_UNMAPPABLE, or to CCONV_UNKNOWN_CHARSET when a table of the
// charset is faulty. At the end of the text, an encoder is called with CCONV_TERMINATING, and sets the status
// to CCONV_DONE or CCONV_DEST_FULL.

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

// Sets the result of a decoder. The next call starts at `position`.
inline void endDecoding(CconvContext& context, int status, std::int32_t position) {
    context.status = status;
    context.sourceUsed = position;
}

// Sets the result of a decoder that has found a character. `codePoint` may be 0: selectDestCode() then looks
// it up by `mappedCode`, if it needs the code point.
void deliver(CconvContext& context, std::int32_t position, const CodeSet& set, std::uint32_t rawCode,
             std::uint32_t mappedCode, std::uint32_t codePoint);

// A function that changes a code before it is looked up in a code set.
using CodeTransform = std::uint32_t (*)(std::uint32_t code);
// Decodes the next code with the first code set of the source charset that has this code. `transform` may be
// null.
void decodeCodeSets(CconvContext& context, CodeTransform transform);

// Chooses `destCode` for the character. Returns false when there is nothing to write; the status then tells
// why.
bool selectDestCode(CconvContext& context);

// Writes one code and returns true. When this is impossible, writes nothing, sets the status to
// CCONV_DEST_FULL or CCONV_UNMAPPABLE, and returns false.
using UnitWriter = bool (*)(CconvContext& context, std::uint32_t code, int width);
bool writeCodeUnit(CconvContext& context, std::uint32_t code, int width);

// Writes `destCode`, which can hold several codes. When line ends are replaced, a CR is written as the line
// end that the caller wants. Returns false and writes nothing when not everything can be written.
bool putDestCode(CconvContext& context, UnitWriter writer = writeCodeUnit);

// Takes the next `count` bytes of the destination. Returns their place. When fewer bytes are left, returns
// null and sets the status to CCONV_DEST_FULL.
unsigned char* reserveDest(CconvContext& context, int count);

}  // namespace quillmark
