#include "digsign/timestamps/PDFAmanoTimeStamp.h"

#include <algorithm>
#include <mutex>

#include "digsign/timestamps/vendorBinding.h"
#include "digsign/timestamps/vendorRecords.h"
#include "digsign/timestamps/vendorTokens.h"

// The library digests the data, then asks the service for a token over this digest.

namespace PDF_DigSign {

class PDFAmanoTimeStampImpl {
public:
    PDFAmanoTimeStampImpl(const std::string& service, const std::string& user, const std::string& secret)
        : address(service), userId(user), password(secret) {}
    virtual ~PDFAmanoTimeStampImpl() = default;

    std::string address, userId, password;
};

namespace {

struct {
    std::mutex mutex;
    bool isBound = false;
    decltype(ASDTSTHashInitEx)* startHash;
    decltype(ASDTSTHashUpdateEx)* updateHash;
    decltype(ASDTSTHashFinalEx)* finishHash;
    decltype(ASDTSTCreateTimeStampTokenEx)* createToken;
    decltype(ASDTSTVerifyTimeStampTokenEx)* verifyToken;
    decltype(ASDTSTGetTimeStampInfoEx)* information;
    decltype(ASDTSTGetTSACert)* certificate;
} library;

struct HashKind {
    const char* algorithm;
    int kind;
};
constexpr HashKind sha512 = {"2.16.840.1.101.3.4.2.3", 5};
constexpr HashKind hashKinds[] = {
    {"1.3.14.3.2.26", 1}, {"2.16.840.1.101.3.4.2.1", 3}, {"2.16.840.1.101.3.4.2.2", 4}, sha512};

bool hash(const TokenBytes& data, int kind, AmanoDigest& digest) {
    void* context = nullptr;
    return data.size() <= INT32_MAX && library.startHash(&context, kind) == 1 &&
           library.updateHash(context, data.data(), static_cast<int>(data.size())) == 1 &&
           library.finishHash(context, &digest) == 1;
}

template <std::size_t size>
void setText(char (&field)[size], const std::string& text) {  // the text must be shorter than the field
    std::copy_n(text.c_str(), text.size() + 1, field);
}

bool canBeRead(const TokenBytes& token) {
    return !token.empty() && token.size() <= largestVendorToken && bindAmanoLibrary();
}

AmanoToken recordOf(const TokenBytes& token) {
    return {token.data(), static_cast<std::int32_t>(token.size())};
}

bool readInformation(const TokenBytes& token, AmanoInformation& information) {
    information = {};
    information.size = sizeof information;
    const AmanoToken record = recordOf(token);
    return canBeRead(token) && library.information(&record, &information) == 1;
}

// Lets the library fill a buffer and returns the bytes. Returns no bytes when `isGood` refuses the result of
// `call`, or when the length is impossible.
template <typename Call, typename Test>
TokenBytes filledBy(Call call, Test isGood) {
    TokenBytes bytes(largestVendorToken);
    AmanoOutput output{bytes.data(), static_cast<std::int32_t>(bytes.size())};
    const bool isFilled =
        isGood(call(&output)) && output.length > 0 && static_cast<std::size_t>(output.length) <= bytes.size();
    bytes.resize(isFilled ? static_cast<std::size_t>(output.length) : 0);
    return bytes;
}

}  // namespace

bool bindAmanoLibrary() {
    const std::lock_guard lock(library.mutex);
    if (!library.isBound) {
        void* loaded = quillmark::openRuntimeLibrary("asdtst");
        library.isBound = findEntry(loaded, "ASDTSTHashInitEx", library.startHash) &&
                          findEntry(loaded, "ASDTSTHashUpdateEx", library.updateHash) &&
                          findEntry(loaded, "ASDTSTHashFinalEx", library.finishHash) &&
                          findEntry(loaded, "ASDTSTCreateTimeStampTokenEx", library.createToken) &&
                          findEntry(loaded, "ASDTSTVerifyTimeStampTokenEx", library.verifyToken) &&
                          findEntry(loaded, "ASDTSTGetTimeStampInfoEx", library.information) &&
                          findEntry(loaded, "ASDTSTGetTSACert", library.certificate);
    }
    return library.isBound;
}

PDFAmanoTimeStamp::PDFAmanoTimeStamp(const std::string& address, const std::string& userId,
                                     const std::string& password)
    : TimeStamp(true), impl_(std::make_shared<PDFAmanoTimeStampImpl>(address, userId, password)) {}
PDFAmanoTimeStamp::PDFAmanoTimeStamp(const PDFAmanoTimeStamp&) = default;
PDFAmanoTimeStamp& PDFAmanoTimeStamp::operator=(const PDFAmanoTimeStamp&) = default;
PDFAmanoTimeStamp::~PDFAmanoTimeStamp() = default;

PDFAmanoTimeStampImpl* PDFAmanoTimeStamp::getAmanoTimeStampImpl() const {
    return impl_.get();
}

void PDFAmanoTimeStamp::OnImplementts() const {}

std::string PDFAmanoTimeStamp::failure() const {
    return bindAmanoLibrary() ? "" : "The service's own library, libasdtst.so, is not installed.";
}

bool PDFAmanoTimeStamp::LeImplementts(TokenBytes& token, const TokenBytes& data, const TokenBytes&,
                                      const TokenBytes&) const {
    token.clear();
    AmanoService service{};
    AmanoRequest request{};
    if (data.empty() || impl_->address.empty() || impl_->address.size() >= sizeof service.address ||
        !bindAmanoLibrary() || !hash(data, sha512.kind, request.digest)) {
        return false;
    }
    setText(request.digest.algorithm, sha512.algorithm);
    request.digest.length = 64;
    setText(service.address, impl_->address);
    request.one[0] = request.one[1] = 1;
    token = filledBy(
        [&](AmanoOutput* output) { return library.createToken(nullptr, &service, &request, output); },
        [](int result) { return result == 1 || result == 1900; });
    return !token.empty();
}

bool checkAmanoToken(const TokenBytes& token, const TokenBytes& data) {
    AmanoInformation information;
    if (data.empty() || !readInformation(token, information)) {
        return false;
    }
    const std::string algorithm = textOf(information.algorithm);
    const auto* known = std::find_if(std::begin(hashKinds), std::end(hashKinds),
                                     [&](const HashKind& kind) { return kind.algorithm == algorithm; });
    AmanoDigest digest{};
    if (known == std::end(hashKinds) || !hash(data, known->kind, digest)) {
        return false;
    }
    setText(digest.algorithm, algorithm);
    digest.length = information.digestLength;
    const AmanoToken record = recordOf(token);
    return library.verifyToken(&record, &digest, 0, 0) == 1;
}

bool getAmanoTokenTime(const TokenBytes& token, std::string& text) {
    AmanoInformation information;
    if (!readInformation(token, information)) {
        return false;
    }
    text = textOf(information.time);
    return true;
}

int getAmanoTokenCert(const TokenBytes& token, int index, TokenBytes& cert) {
    cert.clear();
    if (index != 0 || !canBeRead(token)) {
        return -1;
    }
    const AmanoToken record = recordOf(token);
    cert = filledBy([&](AmanoOutput* output) { return library.certificate(&record, output); },
                    [](int result) { return result == 1; });
    return cert.empty() ? -1 : 1;
}

}  // namespace PDF_DigSign
