#include "digsign/trust/certificateEffort.h"

#include <algorithm>
#include <memory>

#include "digsign/trust/sharedEffort.h"

namespace PDF_DigSign {

using std::chrono::milliseconds;

namespace {

thread_local std::unique_ptr<SharedEffort> ofThread;

}  // namespace

CertificateEffort::CertificateEffort() : isOutermost_(!ofThread) {
    if (isOutermost_) {
        ofThread = std::make_unique<SharedEffort>();
    }
}

CertificateEffort::CertificateEffort(milliseconds ofServers) : CertificateEffort() {
    if (isOutermost_) {
        ofThread->servers = TimeAllowance(CLOCK_MONOTONIC, ofServers);
    }
}

CertificateEffort::~CertificateEffort() {
    if (isOutermost_) {
        ofThread.reset();
    }
}

SharedEffort& SharedEffort::current() {
    return *ofThread;
}

const quillmark::OwnCertificates& SharedEffort::ownCertificates() {
    return own_ ? *own_ : own_.emplace();
}

std::string SharedEffort::ask(const std::string& address, quillmark::HttpLimits limits,
                              const Exchange& exchange) {
    constexpr int parts = 3;
    const TimeAllowance::Use time(servers);
    const auto most = std::chrono::duration_cast<milliseconds>(time.left()) / parts;
    const std::string server = quillmark::serverOf(address);
    if (most <= milliseconds::zero() || useless.contains(address) || useless.contains(server)) {
        return {};
    }
    for (milliseconds* limit : {&limits.connect, &limits.idle, &limits.whole}) {
        *limit = std::min(*limit, most);
    }
    const auto start = std::chrono::steady_clock::now();
    std::string answer = exchange(limits);
    if (answer.empty()) {
        const bool isSilent =
            std::chrono::steady_clock::now() - start >= std::min(most, serverLimits().list.connect);
        useless.insert(isSilent && !server.empty() ? server : address);
    }
    return answer;
}

}  // namespace PDF_DigSign
