#pragma once

// For the library's own sources.

#include <cstdint>
#include <iosfwd>
#include <map>
#include <utility>

#include "pdfbase/signature/byteRange.h"
#include "platform/cryptoObjects.h"

namespace PDF_Base {

// Keeps, for each signature of a file, the digest of all bytes in front of the signature. A later signature
// covers these bytes, too. So its digest continues the kept digest that covers the most bytes, and these
// bytes aren't read again.
class DigestedStarts {
public:
    // Returns the digest of all signed bytes. EVP_DigestFinal_ex() has still to be called on it. Null when
    // the file can't be read, or when libcrypto fails.
    quillmark::DigestContextOwner digest(std::istream& file, const CheckedByteRange& range,
                                         const EVP_MD& algorithm);

private:
    using Starts = std::map<std::pair<int, std::int64_t>, quillmark::DigestContextOwner>;

    Starts::const_iterator find(const CheckedByteRange& range, const EVP_MD& algorithm) const;

    Starts starts_;  // by algorithm and length
};

}  // namespace PDF_Base
