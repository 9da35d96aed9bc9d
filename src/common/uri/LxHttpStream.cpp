#include "common/uri/LxHttpStream.h"

#include <algorithm>
#include <string>

#include "platform/httpClient.h"

namespace TrelCommon {

namespace {

constexpr std::size_t readSize = 8192;
constexpr std::size_t putbackSize = 16;
constexpr std::int64_t largestBody = std::int64_t{2} << 30;

const char16_t* describe(const quillmark::HttpFailure& failure) {
    switch (failure.kind) {
        case quillmark::HttpFailure::Kind::unavailable:
            return u"Cannot access the Internet";
        case quillmark::HttpFailure::Kind::noHttp:
            return u"Cannot get HTTP status";
        default:
            return u"";
    }
}

}  // namespace

LxHttpStreamBuf::LxHttpStreamBuf(const icu::UnicodeString& url) {
    quillmark::HttpRequest request;
    url.toUTF8String(request.address);
    request.limits.bodyBytes = largestBody;
    download_ = std::make_unique<quillmark::HttpDownload>(request);
    const int status = download_->head().status;
    if (status >= 200 && status <= 299) {
        contentType_ = icu::UnicodeString::fromUTF8(std::string(download_->head().contentType()));
        buffer_.resize(putbackSize + readSize);
    } else if (status != 0) {
        errorText_ = icu::UnicodeString::fromUTF8("HTTP status is " + std::to_string(status));
    } else if (download_->failure()) {
        errorText_ = describe(*download_->failure());
    }
}

LxHttpStreamBuf::~LxHttpStreamBuf() = default;

LxHttpStreamBuf::int_type LxHttpStreamBuf::underflow() {
    if (gptr() != egptr()) {
        return traits_type::to_int_type(*gptr());
    }
    if (!is_open()) {
        return traits_type::eof();
    }
    const std::size_t kept = std::min(putbackSize, static_cast<std::size_t>(gptr() - eback()));
    std::copy_n(gptr() - kept, kept, buffer_.data());
    char* const next = buffer_.data() + kept;
    const std::size_t length = download_->read({next, readSize});
    setg(buffer_.data(), next, next + length);
    if (length > 0) {
        return traits_type::to_int_type(*next);
    }
    if (const auto& failure = download_->failure()) {
        throw std::ios_base::failure("The transfer broke off: " + failure->text);
    }
    return traits_type::eof();
}

}  // namespace TrelCommon
