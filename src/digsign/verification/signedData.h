#pragma once

// A PKCS#7 SignedData and its signers; only for this library's sources.

#include <functional>
#include <iosfwd>
#include <vector>

#include "digsign/certificates/PDFCert.h"
#include "pdfbase/signature/byteRange.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

// Empty for null and for what is no SignedData. Also when it has so many signers and certificates that trying
// them all would take for ever.
std::vector<PKCS7_SIGNER_INFO*> signersOf(const PKCS7* signedData);

// The digests that the signers of `signedData` signed, ready for signerOf(). Null when the content is missing
// or doesn't belong to the file.
quillmark::BioOwner digestEmbedded(PKCS7& signedData);
quillmark::BioOwner digestFile(PKCS7& signedData, std::istream& file,
                               const PDF_Base::CheckedByteRange& range);

// The certificate, of those that the SignedData carries, with which the signer signed these digests. Null
// when there is none: then this is no signature over them. Nothing is said about trust.
X509* signerOf(PKCS7& signedData, PKCS7_SIGNER_INFO& signer, BIO& digests);

enum class SignedDataState { VALID, INVALID, NO_SIGNER };
// Whether every signer signed the digests. A time stamp's certificates must be for that purpose.
SignedDataState checkSigners(PKCS7& signedData, BIO& digests);

// Appends for each signer its certificate, then the others of the set. `digests` is called once, and only
// when there is a choice; it may give null. False when there are no signers or the digests are needed and
// missing.
bool appendCertificates(PKCS7& signedData, const std::function<BIO*()>& digests, std::vector<PDFCert>& out);

}  // namespace PDF_DigSign
