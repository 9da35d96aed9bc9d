#include "digsign/timestamps/PDFPfuTimeStamp.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <mutex>

#include "digsign/timestamps/vendorBinding.h"
#include "digsign/timestamps/vendorRecords.h"
#include "digsign/timestamps/vendorTokens.h"

// One stamp is one session with the service: digest, login, request, reply, logout. The library has no handle
// for a session, so a process can have only one at a time, and other threads wait for its end. Every length
// that the library reports is checked against the size of the buffer.

namespace PDF_DigSign {

class PDFPfuTimeStampImpl {
public:
    PDFPfuTimeStampImpl(const std::string& user, const std::string& secret)
        : userId(user), password(secret) {}
    virtual ~PDFPfuTimeStampImpl() = default;

    std::string userId, password;
};

namespace {

struct {
    std::mutex mutex, session;
    bool isBound = false;
    decltype(tslib_datahash)* hash;
    decltype(tslib_pfu_login)* login;
    decltype(tslib_pfu_logout)* logout;
    decltype(tslib_make_tsq)* makeRequest;
    decltype(tslib_pfu_tsreq)* send;
    decltype(tslib_decode_tsr)* decodeReply;
    decltype(tslib_pfu_confirm)* confirm;
    decltype(tslib_decode_tst)* decodeToken;
    decltype(tslib_get_cert)* certificate;
} library;

bool fits(int length, std::size_t capacity) {
    return length > 0 && static_cast<std::size_t>(length) <= capacity;
}

TokenBytes requestToken(const unsigned char* digest) {
    const auto error = std::make_unique<PfuError>();
    const auto information = std::make_unique<PfuTokenInformation>();
    unsigned char request[1000] = {}, reply[5000] = {}, token[5000] = {};
    int requestLength = 0, replyLength = 0, tokenLength = 0;
    if (!library.makeRequest("SHA-512", digest, request, sizeof request, &requestLength, error.get()) ||
        !fits(requestLength, sizeof request) ||
        !library.send(request, requestLength, reply, sizeof reply, &replyLength, error.get()) ||
        !fits(replyLength, sizeof reply)) {
        return {};
    }
    const PfuReply record{reply, replyLength, request, requestLength, 0};
    if (!library.decodeReply(&record, information.get(), token, sizeof token, &tokenLength, error.get())) {
        return {};
    }
    library.confirm(information->receipt, information->serial, 0, error.get());
    return fits(tokenLength, sizeof token) ? TokenBytes(token, token + tokenLength) : TokenBytes();
}

// Call canBeRead() first: it loads the library that this function needs.
bool decode(const TokenBytes& token, PfuTokenInformation& information, PfuError& error) {
    const PfuToken record{token.data(), static_cast<std::int32_t>(token.size()), 0};
    return library.decodeToken(&record, &information, &error) == 1;
}

bool canBeRead(const TokenBytes& token) {
    return !token.empty() && token.size() <= largestVendorToken && bindPfuLibrary();
}

}  // namespace

bool bindPfuLibrary() {
    const std::lock_guard lock(library.mutex);
    if (!library.isBound) {
        void* loaded = quillmark::openRuntimeLibrary("tslib");
        library.isBound = findEntry(loaded, "tslib_datahash", library.hash) &&
                          findEntry(loaded, "tslib_pfu_login", library.login) &&
                          findEntry(loaded, "tslib_pfu_logout", library.logout) &&
                          findEntry(loaded, "tslib_make_tsq", library.makeRequest) &&
                          findEntry(loaded, "tslib_pfu_tsreq", library.send) &&
                          findEntry(loaded, "tslib_decode_tsr", library.decodeReply) &&
                          findEntry(loaded, "tslib_pfu_confirm", library.confirm) &&
                          findEntry(loaded, "tslib_decode_tst", library.decodeToken) &&
                          findEntry(loaded, "tslib_get_cert", library.certificate);
    }
    return library.isBound;
}

PDFPfuTimeStamp::PDFPfuTimeStamp(const std::string& userId, const std::string& password)
    : TimeStamp(true), impl_(std::make_shared<PDFPfuTimeStampImpl>(userId, password)) {}
PDFPfuTimeStamp::PDFPfuTimeStamp(const PDFPfuTimeStamp&) = default;
PDFPfuTimeStamp& PDFPfuTimeStamp::operator=(const PDFPfuTimeStamp&) = default;
PDFPfuTimeStamp::~PDFPfuTimeStamp() = default;

PDFPfuTimeStampImpl* PDFPfuTimeStamp::getPfuTimeStampImpl() const {
    return impl_.get();
}

void PDFPfuTimeStamp::OnImplementts() const {}

std::string PDFPfuTimeStamp::failure() const {
    return bindPfuLibrary() ? "" : "The service's own library, libtslib.so, is not installed.";
}

bool PDFPfuTimeStamp::LeImplementts(TokenBytes& token, const TokenBytes& data, const TokenBytes&,
                                    const TokenBytes&) const {
    token.clear();
    const char* endpoint = std::getenv("QUILLMARK_PFU_ENDPOINT");
    if (!endpoint || !*endpoint || data.empty() || data.size() > INT32_MAX || impl_->userId.empty() ||
        impl_->password.empty() || !bindPfuLibrary()) {
        return false;
    }
    const auto error = std::make_unique<PfuError>();
    const auto login = std::make_unique<PfuLogin>();
    unsigned char digest[64] = {};
    const std::lock_guard lock(library.session);
    if (!library.hash("SHA-512", data.data(), static_cast<int>(data.size()), digest, error.get()) ||
        !library.login(endpoint, impl_->userId.c_str(), impl_->password.c_str(), login.get(), error.get())) {
        return false;
    }
    TokenBytes received = requestToken(digest);
    if (library.logout(error.get())) {  // a session that did not end properly gives no token
        token = std::move(received);
    }
    return !token.empty();
}

bool checkPfuToken(const TokenBytes& token, const TokenBytes& data) {
    const auto error = std::make_unique<PfuError>();
    const auto information = std::make_unique<PfuTokenInformation>();
    if (!canBeRead(token) || data.size() > INT32_MAX || !decode(token, *information, *error)) {
        return false;
    }
    const int length = information->imprintLength;
    const char* algorithm = length == 64 ? "SHA-512" : length == 20 ? "SHA-1" : nullptr;
    unsigned char digest[64] = {};
    return algorithm &&
           library.hash(algorithm, data.data(), static_cast<int>(data.size()), digest, error.get()) &&
           std::equal(digest, digest + length, information->imprint);
}

bool getPfuTokenTime(const TokenBytes& token, std::string& text) {
    if (!canBeRead(token)) {
        return false;
    }
    const auto error = std::make_unique<PfuError>();
    const auto information = std::make_unique<PfuTokenInformation>();
    const bool isDecoded = decode(token, *information, *error);
    text = isDecoded ? textOf(information->time)
                     : textOf(error->text) + " (" + std::to_string(error->number) + ")";
    return isDecoded;
}

int getPfuTokenCert(const TokenBytes& token, int index, TokenBytes& cert) {
    cert.clear();
    const auto error = std::make_unique<PfuError>();
    const auto information = std::make_unique<PfuTokenInformation>();
    if (index < 0 || !canBeRead(token) || !decode(token, *information, *error)) {
        return -1;
    }
    if (index >= information->certificates) {
        return 0;
    }
    const int capacity = static_cast<int>(token.size());
    int length = 0;
    cert.resize(token.size());
    const bool isGiven = library.certificate(token.data(), capacity, index, cert.data(), capacity, &length,
                                             error.get()) == 1 &&
                         fits(length, cert.size());
    cert.resize(isGiven ? static_cast<std::size_t>(length) : 0);
    return isGiven ? 1 : -1;
}

}  // namespace PDF_DigSign
