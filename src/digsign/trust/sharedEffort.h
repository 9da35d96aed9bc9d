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

#include "digsign/http/httpTransports.h"
#include "digsign/trust/revocationLists.h"
#include "platform/cryptoObjects.h"
#include "platform/fileShortage.h"
#include "platform/keystore/ownCertificates.h"
#include "platform/timeAllowance.h"

// For the library's own sources.
namespace PDF_DigSign {

using quillmark::TimeAllowance;

// What all certificates of one verification share: limits for time and data, and the answers of servers. The
// first CertificateEffort on a thread makes this object, and deletes it at its own end.
struct SharedEffort {
    // Sends a request and receives the answer, which stays empty after a failure. The result is
    // le::noConnection when the server can't be reached.
    using Exchange = std::function<int(const quillmark::HttpLimits&, le::Bytes& answer)>;

    // Returns the object of this thread. A CertificateEffort must exist on the thread.
    static SharedEffort& current();

    // Asks a server and returns its answer. The answer is empty when the server gives none or no time is
    // left. A server that can't be reached in time isn't asked again, and neither is an address that gave an
    // empty answer. When a server takes the connection, but doesn't answer, its other addresses have little
    // time: often only one service of a server is down. Each server gets only a part of the common time, so
    // that some is left for the next servers.
    std::string ask(const std::string& address, quillmark::HttpLimits limits, const Exchange& exchange);

    const quillmark::OwnCertificates& ownCertificates();  // as they were at the first call
    const quillmark::FileShortage files;

    // The next two are limits for searching chains of certificates. `computing` doesn't count the first
    // moments of each search, but `chains` does.
    TimeAllowance computing{CLOCK_THREAD_CPUTIME_ID, std::chrono::seconds(2)};
    TimeAllowance chains{CLOCK_THREAD_CPUTIME_ID, std::chrono::seconds(10)};
    TimeAllowance servers{CLOCK_MONOTONIC, serverLimits().revocation};
    // How many bytes of revocation lists may still be read. The last list is read whole, even if it is longer
    // than that.
    std::int64_t listBytes = 2 * static_cast<std::int64_t>(serverLimits().list.bodyBytes);
    std::set<std::string> useless;  // servers and addresses that aren't asked again
    std::set<std::string> slow;     // servers of which an address didn't answer in time

    // The answers that have come in. They are kept, so that each question is asked only once for all
    // signatures.
    struct Answer {
        quillmark::CryptoOwner<OCSP_REQUEST, OCSP_REQUEST_free> request;
        std::string reply;
    };
    std::map<std::string, Answer> answers;  // the key is the responder's address and the question
    // The revocation lists that an address gave, the newest first. The key is the address and the issuer's
    // certificate.
    std::map<std::string, std::vector<RevocationList>> lists, deltaLists;

private:
    std::optional<quillmark::OwnCertificates> own_;
};

}  // namespace PDF_DigSign
