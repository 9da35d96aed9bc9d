#pragma once

#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

#include "digsign/certificates/PDFCert.h"

namespace PDF_DigSign {

class PDFCertWinStoreImpl;

// The user's certificate stores. `storeType` is 1 for the address book, 2 for the trusted roots (also those
// of the system), and any other number for the personal store. A certificate of the personal store can sign
// and decrypt when the store has its key. The key itself never leaves the store.
class PDFSIGNER_EXPORT PDFCertWinStore {
public:
    PDFCertWinStore();
    PDFCertWinStore(const PDFCertWinStore&);
    PDFCertWinStore& operator=(const PDFCertWinStore&);
    virtual ~PDFCertWinStore();

    PDFCertWinStoreImpl* getCertWinStoreImpl() const;

    // Adds all certificates of a PKCS#12 container, with their RSA keys, to the personal store. `cert`
    // receives the certificate of the key that signs. When the container has no key, `cert` receives the last
    // certificate. Returns false, and adds nothing, when the container can't be used, for example because the
    // key that signs isn't an RSA key. Also returns false when the store can't be written. Some certificates
    // may then have been added.
    bool addPfx(std::istream& pfx, const std::u16string& password, PDFCert& cert);
    bool delCert(const PDFCert& cert);  // from the personal store

    // `sha1Hex` is the text of PDFCert::getHashHex(); there may be colons and blanks between its digits.
    bool getByHash(PDFCert& cert, const std::string& sha1Hex, int storeType);
    // Finds the certificates whose subject contains `name`, or all certificates when `name` is empty. Returns
    // their number.
    int getByName(std::vector<PDFCert>& certs, const std::u16string& name, int storeType);
    // Lets the user choose a certificate in a dialog of the application (see certificateDialogs.h). Returns
    // false when the user chooses none, or when the application has no such dialog.
    bool getByDlg(PDFCert& cert, const std::u16string& title, const std::u16string& prompt, int hiddenColumns,
                  void* parentWindow, int storeType);

    // Appends `cert` and its issuers, as far as they are in the stores or in the PKCS#12 file that `cert` is
    // from. Returns 0 when the chain is incomplete, 1 when it is complete, and 2 when it also ends at a
    // trusted root. PDFCert::getChain() also judges dates and revocation.
    int getCertChain(std::vector<PDFCert>& chain, PDFCert& cert);
    int isTrusted(PDFCert& cert, int storeType);  // 1 when the store has exactly this certificate, else 0

    // The next three functions find nothing and have no effect.
    bool addCert(const PDFCert&, PDFCert&);
    bool getByIssuer(PDFCert&, const std::u16string&, const std::string&, int);
    int getAllCerts(std::vector<PDFCert>&, int);

private:
    std::unique_ptr<PDFCertWinStoreImpl> impl_;
};

}  // namespace PDF_DigSign
