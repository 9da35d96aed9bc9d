/*
 * Requests time-stamp tokens from the server whose settings the object holds, and keeps the texts
 * of the answer. setTimeStampServer() has to come first, because without a known type connect()
 * gives no requester. getTimeStampToken() then makes a new requester for each call and stores its
 * failure and warning in `last`, where getFailure() and getWarning() read them.
 */
#include "operations/signing/timeStamp.h"

#include <ostream>
#include <span>
#include <vector>

#include "operations/signing/timeStampServer.h"
#include "pdfbase/signature/timeStamp.h"
#include "platform/randomBytes.h"

namespace QMPlexaCP {

QmTimeStamp::QmTimeStamp() : server_(std::make_unique<qm_TimeStamp>()) {}
QmTimeStamp::QmTimeStamp(const QmTimeStamp& other)
    : server_(std::make_unique<qm_TimeStamp>(*other.server_)) {}
QmTimeStamp& QmTimeStamp::operator=(const QmTimeStamp& other) {
    *server_ = *other.server_;
    return *this;
}
QmTimeStamp::~QmTimeStamp() = default;

qm_TimeStamp* QmTimeStamp::getTimeStamp() const {
    return server_.get();
}

bool QmTimeStamp::setTimeStampServer(DIGSIGN_TIMESTAMP_TYPE type, const std::string& url,
                                     const std::string& userId, const std::string& password) {
    *server_ = {type, url, userId, password};
    return true;
}

std::string QmTimeStamp::getFailure() const {
    return server_->last.get()->failure;
}
std::string QmTimeStamp::getWarning() const {
    return server_->last.get()->warning;
}

bool QmTimeStamp::getTimeStampToken(const unsigned char* bytes, int length, std::ostream& token) const {
    using Bytes = std::vector<unsigned char>;
    const auto requester = connect(*server_);
    Bytes nonce(64), reply;
    if (!requester || !bytes || length < 0 ||
        !quillmark::randomBytes(std::as_writable_bytes(std::span(nonce)))) {
        return false;
    }
    const Bytes given(bytes, bytes + length), none;
    // The kind can't be null here, since connect() returns a requester only for a known type. For
    // TIMESTAMP_RFC3161_SHA1, digestSize is 20, so the bytes go in as the digest and the other
    // argument stays empty.
    const bool isDigest = timeStampKind(server_->type)->digestSize > 0;
    const bool isStamped =
        requester->LeImplementts(reply, isDigest ? none : given, isDigest ? given : none, nonce);
    // Comes before the result is looked at, so the texts are kept also when there is no token.
    server_->last.set({.failure = requester->failure(), .warning = requester->warning()});
    return isStamped &&
           token
               .write(reinterpret_cast<const char*>(reply.data()), static_cast<std::streamsize>(reply.size()))
               .good();
}

}  // namespace QMPlexaCP
