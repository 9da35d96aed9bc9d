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
    std::string failure = {}, warning = {};  // about the last request
};

// Describes a kind of server: what it needs, what it stamps, and how to connect to it.
struct TimeStampKind {
    DIGSIGN_TIMESTAMP_TYPE type;
    bool needsAddress = false, needsAccount = false;
    bool isForJapanese = false;    // only Japanese users may choose it
    std::size_t digestSize = 0;    // the size of the digest that it stamps; 0: it stamps the bytes themselves
    const char* filter = nullptr;  // /Filter of signatures with such a time stamp; null: the usual one
    std::shared_ptr<const PDF_Base::TimeStamp> (*connect)(const qm_TimeStamp& server);
};

// The description of a type; null for TIMESTAMP_NONE, and for a number that isn't known.
QMPLEXACP_EXPORT const TimeStampKind* timeStampKind(int type);

// The object that requests time stamps from the server. Null when the type of the server isn't known, or its
// address is missing.
std::shared_ptr<const PDF_Base::TimeStamp> connect(const qm_TimeStamp& server);

}  // namespace QMPlexaCP
