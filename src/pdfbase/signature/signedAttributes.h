#pragma once

// Signed attributes that a signature may have besides the attributes that PKCS#7 asks for. The signatures
// that this project makes have only two of them: the digest of the signer's certificate, and the time.
// Callers of this library can add the others: a string, and a pair of strings.

#include <openssl/cms.h>

#include <optional>
#include <string>
#include <utility>

#include "pdfbase/export.h"
#include "platform/cryptoObjects.h"

namespace PDF_Base {

// Each of these functions makes a new attribute. Returns null when libcrypto fails.
PDFCORE_EXPORT quillmark::AttributeOwner makeSigningTime();                          // now, as UTCTime
PDFCORE_EXPORT quillmark::AttributeOwner makeSignedString(const std::string& text);  // OID 1.2.3.4.5
PDFCORE_EXPORT quillmark::AttributeOwner makeSignedStringPair(const std::string& first,
                                                              const std::string& second);  // OID 1.9.9999

// Adds an attribute to a signature that isn't finished yet.
[[nodiscard]] PDFCORE_EXPORT bool addSignedAttribute(PKCS7_SIGNER_INFO& signer,
                                                     quillmark::AttributeOwner attribute);

// Each of these functions returns the value of one attribute. No value, or null, when the signer has no such
// attribute, or when its value is of another type.
PDFCORE_EXPORT const ASN1_TIME* signingTimeOf(const CMS_SignerInfo& signer);
PDFCORE_EXPORT std::optional<std::string> signedStringOf(const CMS_SignerInfo& signer);
PDFCORE_EXPORT std::optional<std::pair<std::string, std::string>> signedStringPairOf(
    const CMS_SignerInfo& signer);

// Whether the signer names this certificate as his own. This matters, because another certificate with the
// same key may tell something else about him. When the signer names no certificate, the result is true unless
// `mustSay` is set.
bool vouchesFor(const CMS_SignerInfo& signer, const X509& certificate, bool mustSay);

// Returns the signed attributes in the encoding that the signer has signed. Returns "" when libcrypto fails.
std::string encodedAttributes(const CMS_SignerInfo& signer);

// Whether the attributes may contain a PDF document: true when "%PDF-" stands anywhere in them, and when they
// can't be read.
bool holdDocument(const CMS_SignerInfo& signer);

}  // namespace PDF_Base
