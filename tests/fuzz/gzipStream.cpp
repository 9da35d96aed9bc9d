// Reads the data as a gzip stream, even when it isn't one.
#include <cstdint>
#include <sstream>

#include "common/streams/LxGzipStream.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream source(std::string(reinterpret_cast<const char*>(data), size));
    TrelCommon::LxGzipStream in(source);
    in.ignore(1 << 24);
    return 0;
}
