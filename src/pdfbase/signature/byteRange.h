#pragma once

#include <cstdint>
#include <functional>
#include <iosfwd>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "pdfbase/export.h"
#include "pdfbase/io/fileRange.h"

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;

// The part of a file that a signature covers: everything from the first byte of the file up to end(), except
// for one hole that holds the signature itself. Code that checks or hands out signed bytes uses this struct,
// so that nothing unsigned can hide between the ranges.
struct CheckedByteRange {
    std::int64_t length1 = 0;  // the first range begins at 0
    std::int64_t offset2 = 0;
    std::int64_t length2 = 0;
    std::string hole;  // the bytes that the hexadecimal digits in the hole stand for

    std::int64_t end() const { return offset2 + length2; }
};

// A function that gives a content to `take`, block by block. It returns false when it couldn't give the whole
// content.
using GiveContent = std::function<bool(const TakeBlock& take)>;

// Gives the signed bytes to `take`: the first range, then the second. Returns false when reading fails, or
// when `take` refuses a block.
[[nodiscard]] PDFCORE_EXPORT bool readSignedBytes(std::istream& file, const CheckedByteRange& range,
                                                  const TakeBlock& take);

// `numbers` holds the numbers of /ByteRange. Returns a value only when all of this holds: there are four
// numbers, the first range begins at 0, the second range ends within the file, and exactly one hexadecimal
// string stands between the ranges. Blanks may follow the string.
PDFCORE_EXPORT std::optional<CheckedByteRange> checkedByteRange(std::istream& file,
                                                                std::span<const std::int64_t> numbers);

// Returns the bytes of a signature dictionary's /Contents as the file has them, without decryption.
// `signature` must have been read without decryption, too. Returns no value when there is no such string.
// Returns an empty text when the string is an object of its own. Such a string can't be a signature, and
// copying it for each of thousands of dictionaries that refer to it would cost too much.
PDFCORE_EXPORT std::optional<std::string> storedContents(PDFDocument& document,
                                                         const PDFDictionary& signature);

// The range of a signature dictionary. `contents` are the bytes of its /Contents. No value when the range
// isn't acceptable, or when the hole holds other bytes.
PDFCORE_EXPORT std::optional<CheckedByteRange> checkedByteRange(PDFDocument& document,
                                                                PDFDictionary& signature,
                                                                std::string_view contents);

// The last signed bytes, at most 1,024.
std::string signedEnd(std::istream& file, const CheckedByteRange& range);

// Whether the signed bytes end as documents do: with "%%EOF", and at most one line end.
PDFCORE_EXPORT bool endsLikeDocument(std::istream& file, const CheckedByteRange& range);

// True when at most one line end follows the second range: nobody has changed the document after signing.
PDFCORE_EXPORT bool coversWholeInput(std::istream& file, const CheckedByteRange& range);

}  // namespace PDF_Base
