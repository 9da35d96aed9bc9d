// The first byte of the input tells how many filters there are: one, two or three. Six bytes choose each
// filter and its parameters. The rest of the input is decoded and encoded with these filters.
#include "pdfbase/codecs/filterChain.h"

#include <cstdint>
#include <cstdlib>
#include <limits>
#include <vector>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace PDF_Base;
    constexpr std::size_t descriptionSize = 6;
    ByteView input(data, size);
    if (input.empty()) {
        return 0;
    }
    const unsigned count = input[0] % 3 + 1;
    input = input.subspan(1);
    if (input.size() < count * descriptionSize) {
        return 0;
    }

    // The largest byte stands for the largest number.
    const auto number = [](std::uint8_t byte) {
        return byte == 255 ? std::numeric_limits<std::int32_t>::max() : std::int32_t{byte};
    };
    PDFFilter chain;
    // Fax coding (FILTER_CCITT) loses the unused bits at the end of each row of a picture. So the result
    // isn't compared with the input when the chain has this filter.
    bool hasPicture = false;
    for (unsigned i = 0; i < count; ++i) {
        FilterContTD filter;
        filter.type = input[0] % 7;
        hasPicture = hasPicture || filter.type == FILTER_CCITT;
        filter.predictor = input[1];
        filter.columns = number(input[2]);
        filter.colors = number(input[3]);
        filter.bitsPerComponent = number(input[4]);
        filter.earlyChange = input[5] & 1;
        filter.lzwVariant = input[5] >> 1 & 1;
        filter.k = -(input[5] >> 6 & 1);
        filter.blackIs1 = input[5] >> 7 & 1;
        filter.gifMinimumCodeSize = input[5] >> 2 & 15;
        chain.addFilter(i, filter);
        input = input.subspan(descriptionSize);
    }
    std::vector<std::uint8_t> decoded;
    chain.decode(input, decoded, 1 << 20);
    const auto encoded = chain.encode(input);
    if (encoded && !hasPicture &&
        (chain.decode(*encoded, decoded) != 0 ||
         decoded != std::vector<std::uint8_t>(input.begin(), input.end())) &&
        !input.empty()) {
        std::abort();
    }
    return 0;
}
