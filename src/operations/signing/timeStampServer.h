#pragma once

// For the project's own sources.

#include <cstddef>
#include <memory>
#include <string>

#include "operations/export.h"
#include "operations/signing/digsignTypes.h"
#include "platform/lastAnswer.h"

namespace PDF_Base {
class TimeStamp;
}

namespace QMPlexaCP {

struct qm_TimeStamp {
    DIGSIGN_TIMESTAMP_TYPE type = TIMESTAMP_NONE;
    std::string url;
    std::string userId;
    std::string password;

    struct Answer {
        std::string failure = {}, warning = {};
    };
    quillmark::LastAnswer<Answer> last = {};
};

// Describes a kind of server: what it needs, what it stamps, and how to connect to it.
struct TimeStampKind {
    DIGSIGN_TIMESTAMP_TYPE type;
    bool needsAddress = false, needsAccount = false;
    bool isForJapanese = false;  // only Japanese users may choose it
    // The size of the digest that gets a time stamp, such as 20 for SHA-1. 0 means that the service's own
    // library gets the bytes themselves, and makes the digest.
    std::size_t digestSize = 0;
    const char* filter = nullptr;  // /Filter of signatures with such a time stamp; null: the usual filter
    std::shared_ptr<const PDF_Base::TimeStamp> (*connect)(const qm_TimeStamp& server);
};

// The description of a type; null for TIMESTAMP_NONE, and for a number that isn't known.
QMPLEXACP_EXPORT const TimeStampKind* timeStampKind(int type);

// Returns the object that requests time stamps from the server. Returns null for TIMESTAMP_NONE, for an
// unknown type, and for an RFC 3161 server without an address.
std::shared_ptr<const PDF_Base::TimeStamp> connect(const qm_TimeStamp& server);

}  // namespace QMPlexaCP
