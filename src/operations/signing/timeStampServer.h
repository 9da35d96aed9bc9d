#pragma once

// For the project's own sources.

#include <cstddef>
#include <memory>
#include <string>

#include "operations/export.h"
#include "operations/signing/digsignTypes.h"

namespace PDF_Base {
class TimeStamp;
}

namespace QMPlexaCP {

struct qm_TimeStamp {
    DIGSIGN_TIMESTAMP_TYPE type = TIMESTAMP_NONE;
    std::string url;
    std::string userId;
    std::string password;
    std::string failure = {}, warning = {};  // of the last request
};

// What one kind of server needs, stamps and connects to.
struct TimeStampKind {
    DIGSIGN_TIMESTAMP_TYPE type;
    bool needsAddress = false, needsAccount = false;
    bool isForJapanese = false;    // refused for everybody else
    std::size_t digestSize = 0;    // of what it stamps; 0: the bytes themselves
    const char* filter = nullptr;  // of signatures with such a time stamp; null: that of others
    std::shared_ptr<const PDF_Base::TimeStamp> (*connect)(const qm_TimeStamp& server);
};

// Null for TIMESTAMP_NONE, and for a number that isn't known.
QMPLEXACP_EXPORT const TimeStampKind* timeStampKind(int type);

// Null when the server gives no time stamps: a type that isn't known, or no address.
std::shared_ptr<const PDF_Base::TimeStamp> connect(const qm_TimeStamp& server);

}  // namespace QMPlexaCP
