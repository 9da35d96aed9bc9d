#include "digsign/http/httpLimits.h"

#include <algorithm>

namespace PDF_DigSign {

using std::chrono::seconds;

ServerLimits& serverLimits() {
    static ServerLimits limits{
        .query = {.connect = seconds(10), .idle = seconds(30), .whole = seconds(60), .bodyBytes = 1 << 20},
        .list = {.connect = seconds(10), .idle = seconds(30), .whole = seconds(300), .bodyBytes = 64 << 20},
        .revocation = seconds(120),
        .verifying = {
            .connect = seconds(10), .idle = seconds(300), .whole = seconds(300), .bodyBytes = 1 << 20}};
    return limits;
}

quillmark::HttpLimits withLittlePatience(quillmark::HttpLimits limits) {
    constexpr std::chrono::milliseconds patience(3000);
    limits.connect = std::min(limits.connect, patience);
    limits.idle = std::min(limits.idle, patience);
    return limits;
}

}  // namespace PDF_DigSign
