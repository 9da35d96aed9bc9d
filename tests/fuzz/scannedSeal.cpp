// A BMP file as a scanned seal. What comes out must be a whole BMP file again.
#include <cstdint>
#include <cstdlib>
#include <sstream>

#include "signmodule/pipeline/appearanceBmp.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream scan(std::string(data, data + size));
    std::ostringstream output;
    const bool isConverted = PdfDigSigSub::convertAppearanceBmp(scan, output);
    if (isConverted != (output.str().size() > 62)) {
        std::abort();
    }
    return 0;
}
