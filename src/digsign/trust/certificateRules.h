#pragma once

// The rules that a certificate must meet to be accepted; for the library's own sources.

#include <openssl/x509.h>

namespace PDF_DigSign {

// Whether the owner of the certificate may sign documents with it. When the certificate is for servers,
// programs, OCSP answers or time stamps, it must also be for documents, for mail or for any purpose.
bool maySign(const X509& certificate);

// Whether an authority has the same purpose as a certificate below it: signing documents or making time
// stamps. Without this rule, an authority that is trusted only for servers could also certify signers and
// time-stamping authorities.
bool mayIssueFor(const X509& issuer, const X509& certificate);

// False when the key is so weak that others can sign with it, and when the certificate has a critical
// extension that this library doesn't support.
bool isStrong(const X509& certificate);

// Whether a signature by this algorithm proves nothing, because anybody can make two texts with the same
// digest.
bool isForgeable(const X509_ALGOR& algorithm);

// Whether the issuer's key has signed the certificate. False also when the signature isForgeable().
bool isSignedBy(const X509& certificate, const X509& issuer);

}  // namespace PDF_DigSign
