#include "digsign/trust/certificateEffort.h"

#include <algorithm>

#include "digsign/trust/sharedEffort.h"

namespace PDF_DigSign {

using std::chrono::milliseconds;

namespace {

// A plain pointer, since static objects may verify in their destructors. By then, the main thread has
// destroyed its thread_local objects.
thread_local SharedEffort* ofThread = nullptr;

}  // namespace

CertificateEffort::CertificateEffort() : isOutermost_(!ofThread) {
    if (isOutermost_) {
        ofThread = new SharedEffort;
    }
}

CertificateEffort::CertificateEffort(milliseconds ofServers) : CertificateEffort() {
    if (isOutermost_) {
        ofThread->servers = TimeAllowance(CLOCK_MONOTONIC, ofServers);
    }
}

CertificateEffort::~CertificateEffort() {
    if (isOutermost_) {
        delete ofThread;
        ofThread = nullptr;
    }
}

bool CertificateEffort::lacksCertificates() const {
    return ofThread->files.hasHappened();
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
    std::string server = quillmark::serverOf(address);
    if (server.empty()) {
        server = address;
    }
    if (most <= milliseconds::zero() || useless.contains(address) || useless.contains(server)) {
        return {};
    }
    if (slow.contains(server)) {
        limits = withLittlePatience(limits);
    }
    for (milliseconds* limit : {&limits.connect, &limits.idle, &limits.whole}) {
        *limit = std::min(*limit, most);
    }
    const auto start = std::chrono::steady_clock::now();
    le::Bytes answer;
    const int result = exchange(limits, answer);
    if (answer.empty()) {
        // Rounded up, because curl may end the wait for a connection a part of a millisecond early.
        const auto taken = std::chrono::ceil<milliseconds>(std::chrono::steady_clock::now() - start);
        const bool tookLong = taken >= std::min(most, serverLimits().list.connect);
        useless.insert(tookLong && result == le::noConnection ? server : address);
        if (tookLong) {
            slow.insert(server);
        }
    }
    return {answer.begin(), answer.end()};
}

}  // namespace PDF_DigSign
