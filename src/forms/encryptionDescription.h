#pragma once

#include <cstdint>

#include "pdfcommon/deniedRights.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {

struct B_RecipientTD {
    CryptoHandle certificate = 0;
    PdfCommon::DeniedRights denied;
};

// The security of a document that was read, or the security that is wanted for the output. Passwords that
// somebody has typed are given as the bytes that passwordBytes() returns.
struct B_EncryptionTD {
    enum Mode : std::int32_t { PASSWORDS = 0, RECIPIENTS = 1 };

    PdfCommon::DeniedRights denied;        // for recipients, an output uses B_RecipientTD::denied instead
    unsigned char ownerPassword[33] = {};  // at most 32 bytes, then zeros
    unsigned char userPassword[33] = {};
    std::int32_t keyLength = 0;  // of the source, in bits; no effect on outputs
    bool flag = true;            // whether the metadata of the source is encrypted; no effect on outputs
    std::int32_t method = 1;     // 1 RC4, 2 AES
    const B_RecipientTD* recipients = nullptr;
    std::int32_t recipientCount = 0;
    std::int32_t mode = PASSWORDS;
};

}  // namespace PDF_Base
