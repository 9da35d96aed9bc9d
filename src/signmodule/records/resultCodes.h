#pragma once

#include <cstdint>

// The results of the signing module's operations. Their numbers are part of the interface;
// WynModule::getErrorMessage() says in words why the last operation failed.
namespace PdfDigSigSub {

// The result of an operation. An operation that finds out a number, such as a count, returns that number in
// place of WYN_SUCCESS.
enum WynErrCode : std::int32_t {
    WYN_SUCCESS = 0,
#define WYN_ERROR(name, number, english, japanese) name = number,
#include "signmodule/records/errorCodes.def"
#undef WYN_ERROR
};

// The verdict on a signature or a time stamp, or on all signatures of a document.
enum WynVerifyResult : std::int32_t {
    WYN_VERIFY_NONE = 0,
    WYN_VERIFY_ERROR = 1,
    WYN_VERIFY_INVALID = 2,
    WYN_VERIFY_TIME_STAMP_HASH = 3,
    WYN_VERIFY_VALID = 4,
    WYN_VERIFY_MODIFIED = 5,
};

// The verdict on a certificate and its chain.
enum WynCertResult : std::int32_t {
    WYN_CERT_NONE = 0,
    WYN_CERT_ERROR = 1,
    WYN_CERT_REVOKED_CRL = 2,
    WYN_CERT_DATE = 3,
    WYN_CERT_NO_CHAIN = 4,
    WYN_CERT_UNTRUSTED = 5,
    WYN_CERT_VALID = 6,
    WYN_CERT_REVOKED_OCSP = 7,
    WYN_CERT_NO_SIGNING_TIME = 8,
    WYN_CERT_NO_CERTIFICATE = 9,
    WYN_CERT_REVOCATION_UNKNOWN = 10,
};

}  // namespace PdfDigSigSub
