#include "digsign/timestamps/PDFStdTimeStamp.h"

#include <openssl/evp.h>

#include <cstdio>
#include <istream>

#include "digsign/timestamps/timeStampExchange.h"
#include "platform/cryptoStartup.h"
#include "platform/fileReplacement.h"
#include "platform/lastAnswer.h"

namespace PDF_DigSign {

using Bytes = std::vector<unsigned char>;

class PDFStdTimeStampImpl {
public:
    PDFStdTimeStampImpl(const std::string& address, const std::string& user, const std::string& secret,
                        int type)
        : url(address), userId(user), password(secret), hashType(type) {}
    virtual ~PDFStdTimeStampImpl() = default;

    const std::string url, userId, password;
    const int hashType;

    struct Answer {
        std::string failure = {};
        Bytes token = {};
    };
    const quillmark::LastAnswer<Answer> last = {};
};

namespace {

std::string base64(const std::string& text) {
    std::string encoded((text.size() + 2) / 3 * 4 + 1, '\0');
    const int length =
        EVP_EncodeBlock(reinterpret_cast<unsigned char*>(encoded.data()),
                        reinterpret_cast<const unsigned char*>(text.data()), static_cast<int>(text.size()));
    encoded.resize(static_cast<std::size_t>(length));
    return encoded;
}

}  // namespace

PDFStdTimeStamp::PDFStdTimeStamp(const std::string& url, const std::string& userId,
                                 const std::string& password, int hashType)
    : TimeStamp(hashType), impl_(std::make_shared<PDFStdTimeStampImpl>(url, userId, password, hashType)) {
    quillmark::startCrypto();
}
// The base class is copied by assignment, because its copy constructor loses the size of the digests.
PDFStdTimeStamp::PDFStdTimeStamp(const PDFStdTimeStamp& other) : TimeStamp(), impl_(other.impl_) {
    TimeStamp::operator=(other);
}
PDFStdTimeStamp& PDFStdTimeStamp::operator=(const PDFStdTimeStamp&) = default;
PDFStdTimeStamp::~PDFStdTimeStamp() = default;

PDFStdTimeStampImpl* PDFStdTimeStamp::getStdTimeStampImpl() const {
    return impl_.get();
}

bool PDFStdTimeStamp::LeImplementts(Bytes& token, const Bytes&, const Bytes& digest,
                                    const Bytes& nonce) const {
    token.clear();
    impl_->last.set({});
    if (impl_->url.empty() || nonce.size() < 8 || digest.size() != digestSize()) {
        return false;
    }
    std::string credentials;
    if (!impl_->userId.empty() && !impl_->password.empty()) {
        credentials = base64(impl_->userId + ":" + impl_->password);
    }
    std::string failure;
    const Bytes received = requestTimeStampToken(
        digest, nonce, impl_->url.c_str(), credentials.empty() ? nullptr : credentials.c_str(), failure);
    if (isTokenFor(received, digest, nonce)) {
        token = received;
        failure.clear();
    } else if (!received.empty()) {
        failure = "The server's time stamp is not a valid one for this signature.";
    }
    impl_->last.set({.failure = std::move(failure), .token = token});
    return !token.empty();
}

std::string PDFStdTimeStamp::failure() const {
    return impl_->last.get()->failure;
}

std::string PDFStdTimeStamp::warning() const {
    const auto answer = impl_->last.get();
    const Bytes& token = answer->token;
    return token.empty()            ? ""
           : !canBeJudged(token)    ? "The time stamp can't be verified here."
           : !isTokenOfNow(token)   ? "The time stamp tells another time than this computer's clock. "
                                      "Where the stamp is wrong, the "
                                      "signature may not be accepted."
           : !isTokenTrusted(token) ? "The authority that made the time stamp isn't trusted here."
                                    : "";
}

std::vector<PDFCert> PDFStdTimeStamp::certificates() const {
    return certificatesIn(impl_->last.get()->token);
}

// Sends no credentials. The digest has 64 bytes for hash type 1 and 20 for hash type 2, the other way round
// than in LeImplementts().
void PDFStdTimeStamp::OnImplementts() const {
    constexpr const char* file = "response.tsr";
    std::remove(file);
    if (impl_->url.empty()) {
        return;
    }
    const std::size_t size = impl_->hashType == 1 ? 64 : impl_->hashType == 2 ? 20 : digestSize();
    PDFStdTimeStampImpl::Answer last = *impl_->last.get();
    const Bytes token =
        requestTimeStampToken(Bytes(size), Bytes(8), impl_->url.c_str(), nullptr, last.failure);
    impl_->last.set(std::move(last));
    if (!token.empty()) {
        quillmark::FileReplacement replacement(file);
        replacement.stream().write(reinterpret_cast<const char*>(token.data()),
                                   static_cast<std::streamsize>(token.size()));
        static_cast<void>(replacement.commit());  // the caller looks whether the file is there
    }
}

}  // namespace PDF_DigSign
