// Reads the data as the BMP file of a scanned seal. When the conversion succeeds, the output must be longer
// than the 62 bytes of a BMP file's headers. When it fails, the output must not be longer.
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
