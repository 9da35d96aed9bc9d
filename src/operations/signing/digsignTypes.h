#pragma once

#include <cstdint>

namespace QMPlexaCP {

// The kinds of servers that give time stamps. With TIMESTAMP_NONE, and with any unknown value, there is no
// time stamp.
enum DIGSIGN_TIMESTAMP_TYPE : std::int32_t {
    TIMESTAMP_NONE = 0,
    TIMESTAMP_RFC3161_SHA1 = 1,
    TIMESTAMP_RFC3161_SHA512 = 2,
    TIMESTAMP_PFU = 10,
    TIMESTAMP_AMANO = 11,
};

// The changes that a certified document still permits. There are two scales: reading a signature gives 1 to
// 3, but for a new signature the permission is set as 0 to 2. Callers rely on it. So never give
// setPermission() a number that was read from a signature.
enum DIGSIGN_PERMS_TYPE : std::int32_t {
    PERMS_REQUEST_NO_CHANGES = 0,
    PERMS_REQUEST_FILL_IN = 1,
    PERMS_REQUEST_ANNOTATE = 2,
    PERMS_READ_NO_CHANGES = 1,
    PERMS_READ_FILL_IN = 2,
    PERMS_READ_ANNOTATE = 3,
};

enum DIGSIGN_CERTADD_TYPE : std::int32_t { CERTADD_SIGNER = 0, CERTADD_CHAIN = 1 };

enum DIGSIGN_GRAP_TYPE : std::int32_t { GRAP_NONE = 1, GRAP_NAME = 2, GRAP_IMAGE = 3, GRAP_PDF_PAGE = 4 };

enum DIGSIGN_TIMESTAMP_VERIFY : std::int32_t {
    TIMESTAMP_VALID = 0,
    TIMESTAMP_INVALID = 1,
    TIMESTAMP_OF_ANOTHER_SIGNATURE = 2,
    TIMESTAMP_NOT_VERIFIED = 3,
};

}  // namespace QMPlexaCP
