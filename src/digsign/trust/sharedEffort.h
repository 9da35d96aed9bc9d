#pragma once

#include <openssl/ocsp.h>

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "digsign/http/httpLimits.h"
#include "digsign/trust/revocationLists.h"
#include "platform/cryptoObjects.h"
#include "platform/keystore/ownCertificates.h"
#include "platform/timeAllowance.h"

// What a CertificateEffort counts; for the library's own sources.
namespace PDF_DigSign {

using quillmark::TimeAllowance;

struct SharedEffort {
    using Exchange = std::function<std::string(const quillmark::HttpLimits&)>;

    // That of this thread. There must be a CertificateEffort.
    static SharedEffort& current();

    // The answer of a server; empty when there is none or no time for it. One that kept us waiting in vain
    // isn't asked again, and no address that has given nothing. Nobody gets so much of the common time that
    // the next ones have none.
    std::string ask(const std::string& address, quillmark::HttpLimits limits, const Exchange& exchange);

    const quillmark::OwnCertificates& ownCertificates();  // as they were when somebody asked first

    TimeAllowance computing{CLOCK_THREAD_CPUTIME_ID, std::chrono::seconds(2)};
    TimeAllowance chains{CLOCK_THREAD_CPUTIME_ID, std::chrono::seconds(10)};  // also what is free
    TimeAllowance servers{CLOCK_MONOTONIC, serverLimits().revocation};
    // How much of revocation lists may still be read; a list that begins within it is read whole.
    std::int64_t listBytes = 2 * static_cast<std::int64_t>(serverLimits().list.bodyBytes);
    std::set<std::string> useless;  // servers and addresses

    // What has come in, so that it is fetched and read once for all signatures.
    struct Answer {
        quillmark::CryptoOwner<OCSP_REQUEST, OCSP_REQUEST_free> request;
        std::string reply;
    };
    std::map<std::string, Answer> answers;  // by the responder's address and the question
    // By their address and the issuer, the newest first.
    std::map<std::string, std::vector<RevocationList>> lists, deltaLists;

private:
    std::optional<quillmark::OwnCertificates> own_;
};

}  // namespace PDF_DigSign
