#pragma once

#include <string>
#include <vector>

#include "digsign/export.h"

// Tokens of PFU and Amano, two commercial time-stamp services. For the library's own sources.
//
// Each service supplies a library that reads its tokens. Every function fails when the service's library is
// missing. Tokens of more than 12,000 bytes can't be read.
namespace PDF_DigSign {

using TokenBytes = std::vector<unsigned char>;

// Whether the service's library is there. The library is loaded at the first call and stays loaded. While it
// is missing, every call looks for it again.
PDFSIGNER_EXPORT bool bindPfuLibrary();
PDFSIGNER_EXPORT bool bindAmanoLibrary();

// Whether the token was made for this data.
PDFSIGNER_EXPORT bool checkPfuToken(const TokenBytes& token, const TokenBytes& data);
PDFSIGNER_EXPORT bool checkAmanoToken(const TokenBytes& token, const TokenBytes& data);

// `text` receives the time. When the PFU library refuses the token, `text` receives the library's message,
// and the function returns false.
PDFSIGNER_EXPORT bool getPfuTokenTime(const TokenBytes& token, std::string& text);
PDFSIGNER_EXPORT bool getAmanoTokenTime(const TokenBytes& token, std::string& text);

// Gets a certificate in DER. Returns 1 on success and -1 on failure. Returns 0 when a PFU token has no
// certificate with this index. An Amano token has only the certificate 0, and every other index is a failure.
PDFSIGNER_EXPORT int getPfuTokenCert(const TokenBytes& token, int index, TokenBytes& cert);
PDFSIGNER_EXPORT int getAmanoTokenCert(const TokenBytes& token, int index, TokenBytes& cert);

}  // namespace PDF_DigSign
