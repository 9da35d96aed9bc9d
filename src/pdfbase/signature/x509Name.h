#pragma once

#include <unicode/unistr.h>

#include "pdfbase/export.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {

// The subject of a certificate as text. getsubject() returns the whole subject, as in
// "C=JP,O=Example,CN=Someone". getsigner() returns the first common name in the subject, or an empty text
// when there is no common name.
class PDFCORE_EXPORT X509_Name {
public:
    static const char m_signer[];  // the type of the entry that getsigner() returns

    X509_Name(const CryptoHandle& certificate);
    X509_Name(const X509_Name&);
    X509_Name& operator=(const X509_Name&);
    virtual ~X509_Name();

    const icu::UnicodeString& getsigner() const;
    const icu::UnicodeString& getsubject() const;

private:
    icu::UnicodeString subject_;
    icu::UnicodeString signer_;
    CryptoHandle certificate_;
};

// The names of the certificate's owner and of its issuer as signatures show them: see the functions of the
// same name in platform/asn1Values.h.
PDFCORE_EXPORT icu::UnicodeString ownerName(CryptoHandle certificate);
PDFCORE_EXPORT icu::UnicodeString issuerName(CryptoHandle certificate);

}  // namespace PDF_Base
