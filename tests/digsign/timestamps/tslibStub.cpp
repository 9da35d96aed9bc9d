// Stands in for the PFU service's library. A token is "PFU" and the SHA-512 of the data. The environment
// variable VENDOR_STUB chooses what goes wrong.
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <string_view>
#include <thread>

#include "digsign/timestamps/vendorRecords.h"
#include "platform/digest.h"

namespace {

bool does(std::string_view fault) {
    const char* chosen = std::getenv("VENDOR_STUB");
    return chosen && chosen == fault;
}

// Only `size` bytes are written, even when "tooLong" reports 1048576. The result is 1 in any case,
// so the caller has to notice a bad length itself.
int give(const void* bytes, std::size_t size, unsigned char* output, int* length) {
    std::memcpy(output, bytes, size);
    *length = does("empty") ? 0 : does("tooLong") ? 1 << 20 : static_cast<int>(size);
    return 1;
}

std::atomic<bool> isLoggedIn = false;  // the library has one session at a time

}  // namespace

int tslib_datahash(const char* algorithm, const unsigned char* data, int length, unsigned char* digest,
                   PfuError*) {
    const auto made = quillmark::digestOf(EVP_get_digestbyname(algorithm), {data, std::size_t(length)});
    std::copy(made.begin(), made.end(), digest);
    return !made.empty();
}

// The session is taken last, after the address, name and password have matched, so a refused login
// doesn't block the next one. During a session exchange() returns true, and a second login fails.
int tslib_pfu_login(const char* endpoint, const char* user, const char* password, PfuLogin*, PfuError*) {
    return endpoint == std::string_view("https://tsa.example/tsa") && user == std::string_view("user") &&
           password == std::string_view("secret") && !isLoggedIn.exchange(true);
}

// The session ends even when "logout" makes the call fail; otherwise no later login could succeed.
int tslib_pfu_logout(PfuError*) {
    return isLoggedIn.exchange(false) && !does("logout");
}

// The request is just the digest, which must have 64 bytes. tslib_pfu_tsreq() returns it unchanged
// as the reply, and tslib_decode_tsr() puts it into the token.
int tslib_make_tsq(const char*, const unsigned char* digest, unsigned char* request, int, int* length,
                   PfuError*) {
    std::memcpy(request, digest, 64);
    *length = 64;
    return 1;
}

int tslib_pfu_tsreq(const unsigned char* request, int requestLength, unsigned char* reply, int, int* length,
                    PfuError*) {
    // The pause keeps the session open longer, so threads that don't wait for each other are
    // likely to meet in tslib_pfu_login().
    std::this_thread::sleep_for(std::chrono::microseconds(100));
    std::memcpy(reply, request, std::size_t(requestLength));
    *length = requestLength;
    return 1;
}

int tslib_decode_tsr(const PfuReply* reply, PfuTokenInformation*, unsigned char* token, int, int* length,
                     PfuError*) {
    // Three letters and 64 bytes of digest make the 67 bytes that tslib_decode_tst() demands.
    unsigned char made[67] = {'P', 'F', 'U'};
    std::memcpy(made + 3, reply->reply, 64);
    return reply->replyLength == 64 && reply->requestLength == 64 ? give(made, sizeof made, token, length)
                                                                  : 0;
}

int tslib_pfu_confirm(const char*, const char*, int, PfuError*) {
    return 0;
}

int tslib_decode_tst(const PfuToken* token, PfuTokenInformation* information, PfuError* error) {
    if (token->length != 67 || std::memcmp(token->bytes, "PFU", 3) != 0) {
        // vendorTest.cpp expects this number and text together as "no token (12)".
        error->number = 12;
        std::strcpy(error->text, "no token");
        return 0;
    }
    // With "imprint32" the digest itself is still right and complete; only its stated length is
    // wrong.
    information->imprintLength = does("imprint32") ? 32 : 64;
    std::memcpy(information->imprint, token->bytes + 3, 64);
    std::strcpy(information->time, "20110330014111Z");
    information->certificates = 2;
    return 1;
}

int tslib_get_cert(const unsigned char*, int, int index, unsigned char* certificate, int, int* length,
                   PfuError*) {
    // Both words have five letters, so one size serves for either.
    return give(index == 0 ? "first" : "other", 5, certificate, length);
}
