#pragma once

#include <cstdint>

// How the operations of the signing module ended. The numbers are part of the interface; WynModule's
// getErrorMessage() gives the text of the last one.
namespace PdfDigSigSub {

// Operations that return a count, a version or a number return it in place of 0.
enum WynErrCode : std::int32_t {
    WYN_SUCCESS = 0,
#define WYN_ERROR(name, number, english, japanese) name = number,
#include "signmodule/records/errorCodes.def"
#undef WYN_ERROR
};

// The verdict on a signature's value or on a time stamp.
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
