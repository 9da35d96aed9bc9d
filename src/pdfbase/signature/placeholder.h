#pragma once

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string_view>

#include "pdfbase/object/originObject.h"

namespace PDF_Base {

// The room for a signature in a written document. It begins one byte behind the key /Contents.
struct SignatureRoom {
    std::size_t hole = 20000;                   // for "<", the signature in digits, ">"
    std::size_t rangeField = 40;                // for /ByteRange
    static constexpr std::size_t reserve = 40;  // the part of the hole that no signature uses

    std::size_t size() const { return hole + rangeField; }
    // The size of the longest signature that fits into the hole, in bytes.
    std::size_t longestSignature() const { return hole < reserve ? 0 : (hole - reserve) / 2; }

    // Returns how many zeros to put between the brackets, so that a signature of this size fits.
    static std::size_t zerosFor(std::size_t bytes) {
        return std::max(SignatureRoom().hole, 2 * bytes + reserve) - 2;
    }

    // Measures the room at the beginning of `text`. No value when `text` ends too early to tell how large the
    // room is. When `text` doesn't begin with a row of zeros in angle brackets, the room has the usual size.
    PDFCORE_EXPORT static std::optional<SignatureRoom> in(std::string_view text);
};

// The value of /Contents until the document is signed: "<", zeros, ">" for the signature and blanks for
// /ByteRange. The zeros that the signature doesn't replace stay behind it as padding.
PDFCORE_EXPORT PDFSmartPtr<PDFOriginObj> makePlaceholder(std::size_t zeros = SignatureRoom().hole - 2);

}  // namespace PDF_Base
