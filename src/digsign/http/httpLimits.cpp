#include "digsign/http/httpLimits.h"

namespace PDF_DigSign {

using std::chrono::seconds;

ServerLimits& serverLimits() {
    static ServerLimits limits{
        .query = {.connect = seconds(10), .idle = seconds(30), .whole = seconds(60), .bodyBytes = 1 << 20},
        .list = {.connect = seconds(10), .idle = seconds(30), .whole = seconds(300), .bodyBytes = 64 << 20},
        .revocation = seconds(120)};
    return limits;
}

}  // namespace PDF_DigSign
