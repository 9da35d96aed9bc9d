#pragma once

#include <cstdint>

namespace PdfDigSigSub {

enum WynHashType : std::int32_t { WYN_HASH_SHA1 = 0, WYN_HASH_SHA512 = 1 };

// The kind of signature that a document is prepared for, when the signature is made elsewhere.
enum WynSignDataType : std::int32_t {
    WYN_DATA_PKCS7 = 0,  // the /SubFilter is /adbe.pkcs7.detached
    WYN_DATA_PKCS7_SHA1 = 1,
    WYN_DATA_CADES = 2,
    WYN_DATA_TIME_STAMP = 3,
};

// How certificates are checked; a set of bits, passed as a plain number.
enum WynVerifyFlags : std::uint32_t {
    WYN_VERIFY_CRL = 0x1,    // ask about revocation, by OCSP and revocation lists
    WYN_VERIFY_CACHE = 0x2,  // keep revocation lists on disk
    WYN_VERIFY_TRUST = 0x4,  // the root must be trusted
    // Judge the signer's certificate as of the time in a trusted time stamp. Without such a time stamp, the
    // certificate must be valid now, and must have been valid on the date of signing.
    WYN_VERIFY_DATE = 0x8,
    WYN_VERIFY_NO_LDAP = 0x10,
    WYN_VERIFY_STORED = 0x10000,  // use the flags in the settings instead
};

// The bits of WynOutputInfo::userAccessFlag and WynEncryptionCert::userAccessPermissions.
enum WynPermissions : std::int32_t {
    WYN_PERMIT_PRINT = 0x4,
    WYN_PERMIT_MODIFY = 0x8,
    WYN_PERMIT_COPY = 0x10,
    WYN_PERMIT_ANNOTATE = 0x20,
    WYN_PERMIT_FILL_IN = 0x100,
    WYN_PERMIT_ACCESSIBILITY = 0x200,
    WYN_PERMIT_ASSEMBLE = 0x400,
    WYN_PERMIT_PRINT_HIGH_QUALITY = 0x800,
    WYN_PERMIT_NOTHING = -3904,
};

}  // namespace PdfDigSigSub
