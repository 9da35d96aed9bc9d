// The input has four bytes of parameters, and then fax data. The decoded picture must stay the same when it
// is encoded and decoded again.
#include <cstdint>
#include <cstdlib>

#include "pdfbase/codecs/filterEngine.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace PDF_Base;
    constexpr std::size_t descriptionSize = 4;
    constexpr std::size_t limit = 1 << 20;
    if (size < descriptionSize) {
        return 0;
    }
    FilterContTD filter;
    filter.type = FILTER_CCITT;
    filter.columns = data[0] * 256 + data[1];
    filter.rows = data[2];
    filter.k = -(data[3] & 1);
    filter.encodedByteAlign = data[3] >> 1 & 1;
    filter.blackIs1 = data[3] >> 2 & 1;
    FilterOutput decoded(limit);
    decodeFilter({data + descriptionSize, size - descriptionSize}, filter, decoded);
    if (decoded.size() == 0) {
        return 0;
    }
    for (const int k : {0, -1}) {
        filter.k = k;
        filter.rows = 0;
        FilterOutput encoded, again(limit);
        if (encodeFilter(decoded.view(), filter, false, encoded) != 0 ||
            decodeFilter(encoded.view(), filter, again) != 0 ||
            again.take() != FilterOutput(decoded).take()) {
            std::abort();
        }
    }
    return 0;
}
