#pragma once

#include <unicode/unistr.h>

#include "pdfbase/export.h"
#include "platform/cryptoHandle.h"

namespace PDF_Base {

// The subject of a certificate as text: the whole name, as in "C=JP,O=Example,CN=Someone", and its first
// common name. Both are empty when the certificate has none.
class PDFCORE_EXPORT X509_Name {
public:
    static const char m_signer[];  // the entry that names the signer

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

// The common names by which people know the owner of a certificate and its issuer. A name may also have the
// common names of groups. These stand in front, so the last common name counts. Empty when there is none.
PDFCORE_EXPORT icu::UnicodeString ownerName(CryptoHandle certificate);
PDFCORE_EXPORT icu::UnicodeString issuerName(CryptoHandle certificate);

}  // namespace PDF_Base
