#pragma once

// For the library's own sources.

#include <memory>
#include <string>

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

    bool isRfc3161() const { return type == TIMESTAMP_RFC3161_SHA1 || type == TIMESTAMP_RFC3161_SHA512; }
};

// Null when the server gives no time stamps: a type that isn't known, or no address.
std::shared_ptr<const PDF_Base::TimeStamp> connect(const qm_TimeStamp& server);

}  // namespace QMPlexaCP
