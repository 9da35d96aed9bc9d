/*
 * Reads any text behind "wynsign:" as a link and aborts when the result exceeds the limits on its
 * sizes, or when the server contains a line break.
 */
#include <cstdlib>

#include "apps/axclient/signingLink.h"

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    const auto link = quillmark::client::readSigningLink(
        "wynsign:" + std::string(reinterpret_cast<const char*>(data), size));
    if (link.server.size() > 4096 || link.sessionId.size() > 4096 || link.digestLength > 256 ||
        link.server.find('\n') != std::string::npos) {
        std::abort();
    }
    return 0;
}
