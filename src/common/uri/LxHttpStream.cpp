#include "common/uri/LxHttpStream.h"

#include <string>

#include "platform/httpClient.h"

namespace TrelCommon {

namespace {

constexpr std::size_t readSize = 8192;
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

LxHttpStreamBuf::LxHttpStreamBuf(const icu::UnicodeString& url) : LxHttpStreamBuf(url, {}) {}

LxHttpStreamBuf::LxHttpStreamBuf(const icu::UnicodeString& url, const icu::UnicodeString& folder) {
    quillmark::HttpRequest request;
    url.toUTF8String(request.address);
    folder.toUTF8String(request.folder);
    request.limits.bodyBytes = largestBody;
    download_ = std::make_unique<quillmark::HttpDownload>(request);
    const int status = download_->head().status;
    if (status >= 200 && status <= 299) {
        contentType_ = icu::UnicodeString::fromUTF8(std::string(download_->head().contentType()));
        redirectedTo_ = icu::UnicodeString::fromUTF8(download_->head().address);
        piece_.resize(readSize);
    } else if (status != 0) {
        errorText_ = icu::UnicodeString::fromUTF8("HTTP status is " + std::to_string(status));
    } else if (download_->failure()) {
        errorText_ = describe(*download_->failure());
        hasLeftFolder_ =
            !folder.isEmpty() && download_->failure()->kind == quillmark::HttpFailure::Kind::address;
    }
}

LxHttpStreamBuf::~LxHttpStreamBuf() = default;

std::span<const std::uint8_t> LxHttpStreamBuf::nextPiece() {
    if (!is_open()) {
        return {};
    }
    const std::size_t length = download_->read(piece_);
    if (length == 0 && download_->failure()) {
        throw std::ios_base::failure("The transfer broke off: " + download_->failure()->text);
    }
    return {reinterpret_cast<const std::uint8_t*>(piece_.data()), length};
}

}  // namespace TrelCommon
