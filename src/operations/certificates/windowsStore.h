#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>

#include "operations/certificates/certLists.h"

namespace PDF_DigSign {
class PDFCertWinStore;
}

namespace QMPlexaCP {

enum CERT_STORE_TYPE : std::int32_t { STORE_PERSONAL = 0, STORE_ADDRESS_BOOK = 1, STORE_ROOTS = 2 };

// The user's certificate stores. A certificate of the personal store can sign when the store also has its
// private key. When nothing is found, the result is an empty certificate or list. Null texts count as empty.
class QMPLEXACP_EXPORT QmWindowsStore {
public:
    QmWindowsStore();
    QmWindowsStore(const QmWindowsStore&) = delete;
    QmWindowsStore& operator=(const QmWindowsStore&) = delete;
    ~QmWindowsStore();

    // The certificates whose subject contains the name; all certificates for an empty name.
    QmCertInfos selectCertByName(const char* name, CERT_STORE_TYPE store) const;
    QmCertInfos selectCertByName(const std::string& name, CERT_STORE_TYPE store) const;
    // The certificate that has this QmCertInfo::getHash().
    QmCertInfo selectCertByHash(const char* hash, CERT_STORE_TYPE store) const;
    QmCertInfo selectCertByHash(const std::string& hash, CERT_STORE_TYPE store) const;
    // Lets the user choose a certificate, in the dialog that the application provides. `flags` tells which
    // columns to hide: see PDF_DigSign::CertificateDialogs.
    QmCertInfo selectDialog(const char* title, const char* prompt, int flags, void* parentWindow,
                            CERT_STORE_TYPE store) const;
    QmCertInfo selectDialog(const std::string& title, const std::string& prompt, int flags,
                            void* parentWindow, CERT_STORE_TYPE store) const;

    // importP12File() adds all certificates of a PKCS#12 file, with their RSA keys, to the personal store. It
    // returns the certificate of the key that signs, or the last certificate when the file has no key. When
    // the key that signs isn't an RSA key, importP12File() adds nothing and returns an empty certificate.
    // deleteCert() deletes a certificate from the personal store.
    QmCertInfo importP12File(std::istream& input, const char* password) const;
    QmCertInfo importP12File(const char* path, const char* password) const;
    bool deleteCert(QmCertInfo& certificate);

    // Appends the certificate and its issuers to `chain`. When an issuer can't be found, appends nothing and
    // returns CHAIN_BROKEN.
    CERT_CHAIN_TYPE getChain(const QmCertInfo& certificate, QmCertInfos& chain);

private:
    std::unique_ptr<PDF_DigSign::PDFCertWinStore> store_;
};

}  // namespace QMPlexaCP
