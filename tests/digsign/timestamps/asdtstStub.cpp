// Stands in for the library of Amano's time-stamp service. The tokens of this stand-in are no real time
// stamps: each is a SEQUENCE that ends with the SHA-512 of the data. The environment variable VENDOR_STUB
// chooses what goes wrong, for example "refused".
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>

#include "digsign/timestamps/vendorRecords.h"
#include "platform/digest.h"

namespace {

// The digest bytes stand 64 bytes after the start of `algorithm` in the records, behind the
// algorithm's name, so this number has to match the layout in vendorRecords.h.
constexpr std::size_t digestPlace = 64;

struct Hash {
    const EVP_MD* algorithm;
    std::string data;
};

bool does(std::string_view fault) {
    const char* chosen = std::getenv("VENDOR_STUB");
    return chosen && chosen == fault;
}

// The bytes are copied in full whatever the fault; a fault changes only the reported length or the
// result. So "tooLong" claims 12001 bytes without writing them, and "warning" still delivers the
// whole token, with the result 1900.
int give(std::string_view bytes, AmanoOutput* output) {
    std::memcpy(output->bytes, bytes.data(), bytes.size());
    output->length = does("empty") ? 0 : does("tooLong") ? 12001 : static_cast<std::int32_t>(bytes.size());
    return does("warning") ? 1900 : does("refused") ? 7 : 1;
}

}  // namespace

// The Hash made here lives until ASDTSTHashFinalEx() deletes it, so a context must be finished
// exactly once and not used afterwards.
int ASDTSTHashInitEx(void** context, int hashKind) {
    *context = new Hash{hashKind == 5 ? EVP_sha512() : nullptr, {}};
    return 1;
}

int ASDTSTHashUpdateEx(void* context, const unsigned char* data, int length) {
    static_cast<Hash*>(context)->data.append(reinterpret_cast<const char*>(data), std::size_t(length));
    return 1;
}

int ASDTSTHashFinalEx(void* context, AmanoDigest* digest) {
    auto* hash = static_cast<Hash*>(context);
    const auto made = quillmark::digestOf(
        hash->algorithm, {reinterpret_cast<const unsigned char*>(hash->data.data()), hash->data.size()});
    std::copy(made.begin(), made.end(), digest->algorithm + digestPlace);
    delete hash;
    return !made.empty();
}

int ASDTSTCreateTimeStampTokenEx(void*, const AmanoService* service, const AmanoRequest* request,
                                 AmanoOutput* token) {
    if (service->address != std::string_view("stamps.example") || request->digest.length != 64 ||
        request->digest.algorithm != std::string_view("2.16.840.1.101.3.4.2.3")) {
        return 0;
    }
    // The header is 30 43 04 41. 0x41 = 65 bytes are the letter A and the digest, and 0x43 = 67
    // adds the inner header, so the whole token has 69 bytes. The literal is split because "\x41A"
    // would be read as a single escape.
    return give(
        "0C\x04\x41"
        "A" +
            std::string(request->digest.algorithm + digestPlace, 64),
        token);
}

// The digest starts at byte 5, behind four bytes of header and the letter A.
int ASDTSTVerifyTimeStampTokenEx(const AmanoToken* token, const AmanoDigest* digest, int, int) {
    return token->length == 69 && digest->length == 64 &&
           std::memcmp(token->bytes + 5, digest->algorithm + digestPlace, 64) == 0;
}

// The caller must set `size` before the call; a record of another size is refused before anything
// is written to it.
int ASDTSTGetTimeStampInfoEx(const AmanoToken* token, AmanoInformation* information) {
    if (information->size != sizeof *information || token->length != 69) {
        return 0;
    }
    std::strcpy(information->algorithm, "2.16.840.1.101.3.4.2.3");
    information->digestLength = 64;
    std::strcpy(information->time, "20110330014111Z");
    return 1;
}

int ASDTSTGetTSACert(const AmanoToken*, AmanoOutput* certificate) {
    return give("certificate", certificate);
}
