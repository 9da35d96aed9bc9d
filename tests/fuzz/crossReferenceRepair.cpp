// Repairs a file. The bytes of the source must begin the result.

#include "pdfbase/io/crossReferenceRepair.h"

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <sstream>
#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string bytes(reinterpret_cast<const char*>(data), size);
    std::istringstream source(bytes);
    std::stringstream repaired;
    try {
        if (PDF_Base::repairCrossReferences(source, repaired) && !repaired.str().starts_with(bytes)) {
            std::abort();
        }
    } catch (const std::exception&) {
    }
    return 0;
}
