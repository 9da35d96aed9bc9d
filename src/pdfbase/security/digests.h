#pragma once

#include <array>
#include <initializer_list>
#include <string_view>

#include "pdfbase/export.h"

namespace PDF_Base {

// The digest of all pieces together, as if they were one text.
PDFCORE_EXPORT std::array<char, 16> md5(std::initializer_list<std::string_view> pieces);
PDFCORE_EXPORT std::array<char, 20> sha1(std::initializer_list<std::string_view> pieces);

// The same digests for callers of the library. digest() copies at most `outLength` bytes of the digest to
// `out`. The length of data for MD5 has 16 bits, so the digest of 65,536 bytes is that of none. Callers rely
// on it.
class PDFCORE_EXPORT MD5Digest {
public:
    void digest(const char* data, unsigned short length, char* out, int outLength) const;
};

class PDFCORE_EXPORT SHA1Digest {
public:
    void digest(const char* data, int length, char* out, int outLength) const;
};

}  // namespace PDF_Base
