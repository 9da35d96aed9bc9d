#include <cstdlib>

#include "digsign/http/httpText.h"

// The same input is read as an address, and then as a reply.
extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);
    std::string host, path, port;
    if (le::splitUrl(text, host, path, port) >= 0 &&
        (host + path + port).find_first_of("\r\n ") != std::string::npos) {
        std::abort();
    }
    const auto head = le::parseReplyHead(text);
    if (head && (head->bodyStart > size || head->contentLength < 0)) {
        std::abort();
    }
    return 0;
}
