/*
 * Parses the input as a time stamp reply into a buffer of 100 bytes. A negative length is accepted
 * as a refusal. Otherwise it must be 1 to 100, and the token must start with 0x30, the DER tag of
 * a SEQUENCE.
 */
#include <cstdlib>
#include <vector>

#include "digsign/timestamps/timeStampExchange.h"

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, std::size_t size) {
    std::vector<unsigned char> token(100);
    const int length = PDF_DigSign::parseTimeStampReply(data, size, token.data(), token.size());
    if (length == 0 || length > static_cast<int>(token.size()) || (length > 0 && token[0] != 0x30)) {
        std::abort();
    }
    return 0;
}
