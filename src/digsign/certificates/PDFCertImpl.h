#pragma once

// For the library's own sources; not installed.

// The state that the copies of a PDFCert share.

#include <string>

#include "common/base/LxRCObject.h"
#include "digsign/certificates/PDFCert.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

class PDFCertImpl : public TrelCommon::LxRCObject {
public:
    static PDFCertImpl& of(const PDFCert& certificate) { return *certificate.certificate_; }

    static unsigned getStaticTypeID() { return 0x634392F9; }
    unsigned getTypeID() const override { return getStaticTypeID(); }
    icu::UnicodeString getTypeName() const override { return u"PDFCertImpl"; }

    quillmark::X509Owner certificate;
    quillmark::KeyOwner key;
    quillmark::X509StackOwner extraCertificates;  // the other certificates of a PKCS#12 container
    int revocationSource = 0;                     // the result of PDFCert::getValid()
};

// The DER encoding of the certificate. Empty for a certificate that generate() made, and for those that
// getChain() returns.
class PDFCertWinImpl : public TrelCommon::LxRCObject {
public:
    static PDFCertWinImpl& of(const PDFCert& certificate) { return *certificate.context_; }

    static unsigned getStaticTypeID() { return 0xD0886C75; }
    unsigned getTypeID() const override { return getStaticTypeID(); }
    icu::UnicodeString getTypeName() const override { return u"PDFCertWinImpl"; }

    std::string der;
};

// Empties the object and all its copies.
void clear(PDFCert& certificate);

// Replaces the content by the certificate, its DER encoding and `key`, which may be null.
void assign(PDFCert& target, quillmark::X509Owner certificate, quillmark::KeyOwner key = nullptr);

// The certificate in DER; empty for null and when libcrypto fails.
std::string derOf(const X509* certificate);

}  // namespace PDF_DigSign
