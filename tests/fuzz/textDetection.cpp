// Finds out the encoding of any bytes.
#include "portability/detection/textDetection.h"

#include <algorithm>
#include <cstdint>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The detector chooses which blocks it reads. The callback copies without checking the range,
    // so detectText() must keep offset plus block size within the given size.
    quillmark::detectText(static_cast<std::int64_t>(size),
                          [&](std::int64_t offset, std::span<std::uint8_t> block) {
                              std::copy_n(data + offset, block.size(), block.data());
                              return true;
                          });
    return 0;
}
