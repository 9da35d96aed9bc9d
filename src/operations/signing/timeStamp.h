#pragma once

#include <iosfwd>
#include <memory>
#include <string>

#include "operations/export.h"
#include "operations/signing/digsignTypes.h"

namespace QMPlexaCP {

struct qm_TimeStamp;

// Gets time-stamp tokens for bytes of the caller's choice. Several threads may do so with one object.
class QMPLEXACP_EXPORT QmTimeStamp {
public:
    QmTimeStamp();
    QmTimeStamp(const QmTimeStamp&);
    QmTimeStamp& operator=(const QmTimeStamp&);
    ~QmTimeStamp();

    // Always returns true. Texts are in the encoding that narrowEncoding() names.
    bool setTimeStampServer(DIGSIGN_TIMESTAMP_TYPE type, const std::string& url, const std::string& userId,
                            const std::string& password);
    // Writes a token for these bytes. An RFC 3161 server stamps a digest, so the bytes must be a digest, such
    // as SHA-1 or SHA-512, as the server's type says. The other services stamp the bytes themselves. Returns
    // false when there is no token, or when it can't be written.
    [[nodiscard]] bool getTimeStampToken(const unsigned char* bytes, int length, std::ostream& token) const;

    // The next two are about the last request of the calling thread, if it has made one.
    std::string getFailure() const;  // why the last request gave no token, in English; may be empty
    std::string getWarning() const;  // a warning about the last token, in English; may be empty

    qm_TimeStamp* getTimeStamp() const;  // for the other classes of this library

private:
    std::unique_ptr<qm_TimeStamp> server_;
};

}  // namespace QMPlexaCP
