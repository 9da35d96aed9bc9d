/*
 * Runs one time-stamp request for a signature: the signature object supplies a random nonce and
 * the digest of its value, a derived class turns them into a token, and the token goes back into
 * the signature as a stream. Each step needs the result of the one before, and a step that fails
 * ends the run with a Failure.
 */
#include "pdfbase/signature/timeStamp.h"

#include <sstream>

#include "pdfbase/object/failure.h"
#include "pdfbase/signature/encryptionSignature.h"

namespace PDF_Base {

TimeStamp::TimeStamp() = default;
TimeStamp::TimeStamp(int hashType) : digestSize_(hashType == 2 ? 64 : 20), enabled_(true) {}
TimeStamp::TimeStamp(bool enabled) : enabled_(enabled) {}
TimeStamp::TimeStamp(const TimeStamp& other) : enabled_(other.enabled_) {}
TimeStamp& TimeStamp::operator=(const TimeStamp& other) = default;
TimeStamp::~TimeStamp() = default;

void TimeStamp::operator()(PDFEncryptionSignature& signature) const {
    if (!enabled_) {
        return;
    }
    std::vector<unsigned char> nonce;
    if (!signature.generateNonce(64, nonce)) {
        throw Failure(Failure::TIME_STAMP, "nonce generate error.");
    }
    // The size of `digest` is the request for an algorithm: getSignatureDigest() picks the
    // algorithm by it.
    std::vector<unsigned char> digest(digestSize_), data, token;
    if (!signature.getSignatureDigest(digest, data)) {
        throw Failure(Failure::TIME_STAMP, "digest generate error.");
    }
    if (!LeImplementts(token, data, digest, nonce)) {
        throw Failure(Failure::TIME_STAMP, "timestamp generate error.");
    }
    if (!token.empty()) {
        std::istringstream in(std::string(token.begin(), token.end()));
        if (!signature.embedTimeStampToken(in)) {
            throw Failure(Failure::TIME_STAMP, "timestamp generate error.");
        }
    }
}

}  // namespace PDF_Base
