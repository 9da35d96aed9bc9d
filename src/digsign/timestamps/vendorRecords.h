#pragma once

#include <cstddef>
#include <cstdint>

// The functions of the client libraries of the two commercial time-stamp services, and the C structures that
// they take. The `reserved` parts belong to the libraries, and we fill them with zeros. At the end of a
// structure they are large, because a library may write more than its documentation says. Texts end with a
// zero character.
extern "C" {

// --- PFU, "tslib": functions return 0 on failure, except where noted ---

struct PfuError {
    std::int32_t number;
    char text[4092];
};

struct PfuLogin {
    char reserved[8192];
};

struct PfuToken {
    const unsigned char* bytes;
    std::int32_t length;
    std::int32_t zero;
};

struct PfuReply {
    const unsigned char* reply;
    std::int32_t replyLength;
    const unsigned char* request;
    std::int32_t requestLength;
    std::int32_t zero;
};

struct PfuTokenInformation {
    char reserved1[392];
    std::int32_t imprintLength;
    unsigned char imprint[64];  // digest of what was stamped
    char reserved2[916];
    char serial[300];
    char time[260];
    char receipt[820];
    std::int32_t certificates;  // the number of certificates in the token
    char reserved3[8192];
};

int tslib_datahash(const char* algorithm, const unsigned char* data, int length, unsigned char* digest,
                   PfuError* error);
int tslib_pfu_login(const char* endpoint, const char* user, const char* password, PfuLogin* login,
                    PfuError* error);
int tslib_pfu_logout(PfuError* error);
int tslib_make_tsq(const char* algorithm, const unsigned char* digest, unsigned char* request, int capacity,
                   int* length, PfuError* error);
int tslib_pfu_tsreq(const unsigned char* request, int requestLength, unsigned char* reply, int capacity,
                    int* length, PfuError* error);
int tslib_decode_tsr(const PfuReply* reply, PfuTokenInformation* information, unsigned char* token,
                     int capacity, int* length, PfuError* error);
int tslib_pfu_confirm(const char* receipt, const char* serial, int zero, PfuError* error);
// The next two functions return 1 on success.
int tslib_decode_tst(const PfuToken* token, PfuTokenInformation* information, PfuError* error);
int tslib_get_cert(const unsigned char* token, int tokenLength, int index, unsigned char* certificate,
                   int capacity, int* length, PfuError* error);

// --- Amano, "asdtst": functions return 1 on success ---

struct AmanoToken {
    const unsigned char* bytes;
    std::int32_t length;
};

struct AmanoDigest {
    char algorithm[256];  // numeric OID; the library keeps the digest itself further back in this field
    std::int32_t length;
};

struct AmanoService {
    char address[256];
    std::int32_t zero[2];
};

struct AmanoRequest {
    AmanoDigest digest;
    char policy[128];
    std::int32_t one[2];
};

struct AmanoOutput {
    unsigned char* bytes;
    std::int32_t length;  // before a call the size of the buffer, afterwards the length of the result
};

struct AmanoInformation {
    std::int32_t size;  // the size of this record, set by the caller
    char reserved1[132];
    char algorithm[256];
    std::int32_t digestLength;
    char reserved2[44];
    char time[604];
};

int ASDTSTHashInitEx(void** context, int hashKind);
int ASDTSTHashUpdateEx(void* context, const unsigned char* data, int length);
int ASDTSTHashFinalEx(void* context, AmanoDigest* digest);
// For the next function, the result 1900 means success, too.
int ASDTSTCreateTimeStampTokenEx(void* creationContext, const AmanoService* service,
                                 const AmanoRequest* request, AmanoOutput* token);
int ASDTSTVerifyTimeStampTokenEx(const AmanoToken* token, const AmanoDigest* digest, int zero1, int zero2);
int ASDTSTGetTimeStampInfoEx(const AmanoToken* token, AmanoInformation* information);
int ASDTSTGetTSACert(const AmanoToken* token, AmanoOutput* certificate);

}  // extern "C"

static_assert(offsetof(PfuTokenInformation, serial) == 1376 && offsetof(PfuTokenInformation, time) == 1676 &&
              offsetof(PfuTokenInformation, receipt) == 1936 &&
              offsetof(PfuTokenInformation, certificates) == 2756);
static_assert(sizeof(AmanoDigest) == 260 && sizeof(AmanoService) == 264 && sizeof(AmanoRequest) == 396 &&
              offsetof(AmanoInformation, algorithm) == 136 && offsetof(AmanoInformation, time) == 440 &&
              sizeof(AmanoInformation) == 1044);
