#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>

#include "operations/certificates/certNames.h"
#include "operations/export.h"
#include "operations/values/permissions.h"

namespace PDF_DigSign {
class PDFCertStore;
}

namespace QMPlexaCP {

class QmCertInfos;
class QmCertStrings;
struct qm_CertInfo;

enum CERT_KEY_TYPE : std::int32_t { KEY_RSA_1024 = 0, KEY_RSA_2048 = 1, KEY_RSA_4096 = 2 };
enum CERT_KEY_USAGE_TYPE : std::int32_t { USAGE_SIGN = 0, USAGE_ENCRYPT = 1, USAGE_SIGN_AND_ENCRYPT = 2 };
// Where the last revocation check found its answer.
enum DIGSIGN_CERTVALID_TYPE : std::int32_t { CERTVALID_CRL = 1, CERTVALID_OCSP = 2, CERTVALID_NONE = 3 };
enum CERT_CHAIN_TYPE : std::int32_t { CHAIN_BROKEN = 0, CHAIN_UNTRUSTED = 1, CHAIN_TRUSTED = 2 };

// A certificate, with its private key when that is known, and the permissions of its owner in a document that
// is encrypted for it. Copies share certificate and key; loading another certificate into one copy doesn't
// change the others.
//
// Narrow texts are in the encoding that narrowEncoding() names (see platform/textEncoding.h), paths in UTF-8.
// Without a certificate, the functions that return a text return an empty text; only getVersion() returns
// "v1". The functions that fill a buffer write at most size - 1 bytes and a zero. They don't change the
// buffer when the text is empty.
class QMPLEXACP_EXPORT QmCertInfo {
public:
    QmCertInfo();
    QmCertInfo(const QmCertInfo&);
    QmCertInfo& operator=(const QmCertInfo&);
    ~QmCertInfo();

    void clear();
    qm_CertInfo* getCertInfo() const;  // for the other classes of this library

    bool getHasCetificate() const;
    bool getHasPrivateKey() const;
    // Returns true for a certificate from a file, a store or a signature. Returns false for a certificate
    // that generate() made or checkChain() returned, and when there is no certificate.
    bool getWindowsCert() const;

    // --- load, save, make. These functions return false when they fail. A failed load changes nothing. When
    // there is nothing to save, no file is written. When a file can't be written, the functions return false
    // or throw a QmToolException with the code 1003.

    bool inputP12File(std::istream& input, const char* password);
    bool inputP12File(const char* path, const char* password);
    bool outputP12File(std::ostream& output, const char* password, const char* friendlyName) const;
    bool outputP12File(const char* path, const char* password, const char* friendlyName) const;
    bool inputCertFile(std::istream& input, bool der);  // reads PEM, and with `der` also DER
    bool inputCertFile(const char* path, bool der);
    bool outputCertFile(std::ostream& output, bool der) const;
    bool outputCertFile(const char* path, bool der) const;
    // Makes a new key, and a certificate for it that is signed with this key and valid from now on. The
    // alternative name is as in "email:someone@example.com".
    bool generate(long serial, long validDays, const QmCertNames& subject, const std::string& subjectAltName,
                  CERT_KEY_TYPE keyType, CERT_KEY_USAGE_TYPE keyUsage);
    bool generate(long serial, long validDays, const QmCertNames& subject, const char* subjectAltName,
                  CERT_KEY_TYPE keyType, CERT_KEY_USAGE_TYPE keyUsage);

    // --- validity. `date` is YYYYMMDDHHMMSS, null for the present time. `crlCacheFolder` is the folder where
    // revocation lists are kept, and `directoryServer` names LDAP servers. Both may be null. `fetchFlags` has
    // three bits. Bit 0 turns LDAP off. Bit 1 says that the certificate signed a time stamp, and that `date`
    // is the date of this time stamp. Bit 2 says that the lists in the folder aren't used, and that new lists
    // replace them. When `ocspFlags` isn't 0, OCSP requests have no nonce.

    // isValid() returns whether `date` lies in the validity period of the certificate. With
    // `checkRevocation`, isValid() also asks the revocation lists and OCSP servers that the certificate
    // names. It then returns false when the certificate was revoked, and also when no list or server gives an
    // answer. A certificate that names no list and no server counts as not revoked. `otherCerts` may be null.
    // `issuer` may be null when `checkRevocation` is false, or when the certificate is self-signed.
    bool isValid(bool checkRevocation, const char* date, const char* crlCacheFolder,
                 const char* directoryServer, const QmCertInfo* issuer, const QmCertInfos* otherCerts,
                 int fetchFlags, int ocspFlags) const;
    DIGSIGN_CERTVALID_TYPE getValid() const;
    // Whether the certificate may be used for signing documents. Some certificates are only for other uses,
    // such as web servers.
    bool maySign() const;
    // Appends to `chain` the certificate and all its issuers that are found, even when the result is
    // CHAIN_BROKEN.
    CERT_CHAIN_TYPE checkChain(QmCertInfos& chain, const QmCertInfos& otherCerts, bool checkRevocation,
                               const char* date, const char* crlCacheFolder, const char* directoryServer,
                               int fetchFlags, int ocspFlags) const;

    // --- content

    std::string getVersion() const;       // "v3"
    long getSerialLongNumber() const;     // throws a QmToolException when it has more than 4 bytes
    std::string getSerialNumber() const;  // hexadecimal
    std::string getSignAlgorithm() const;
    std::string getNotBefore(bool = false) const;  // YYYYMMDDHHMMSSZ; the argument has no effect
    std::string getNotAfter(bool = false) const;
    std::string getPublicKeyAlgorithm() const;
    std::string getPublicKey() const;
    std::string getOcspUrl() const;
    std::string getHashAlgorithm() const;  // always empty
    std::string getHash() const;           // SHA-1, hexadecimal; for QmWindowsStore::selectCertByHash()
    char* getVersion(char* buffer, int size) const;
    char* getSerialNumber(char* buffer, int size) const;
    char* getSignAlgorithm(char* buffer, int size) const;
    char* getNotBefore(char* buffer, int size, bool = false) const;
    char* getNotAfter(char* buffer, int size, bool = false) const;
    char* getPublicKeyAlgorithm(char* buffer, int size) const;
    char* getPublicKey(char* buffer, int size) const;
    char* getOcspUrl(char* buffer, int size) const;
    char* getHashAlgorithm(char* buffer, int size) const;
    char* getHash(char* buffer, int size) const;
    QmCertNames getIssuer() const;
    QmCertNames getSubject() const;
    QmCertNames getIssuerAlt() const;
    QmCertNames getSubjectAlt() const;
    CERT_KEY_USAGE_TYPE getKeyUsage() const;
    QmCertStrings getCrlDistPoint() const;

    // Shows the certificate in the dialog that the application provides. Nothing happens when there is no
    // such dialog, or when getWindowsCert() is false.
    void showDialog(void* parentWindow) const;

    // --- permissions as a recipient of an encrypted document; all are granted at first

    bool getCopyPermission() const;
    void setCopyPermission(bool allowed);
    bool getAccessPermission() const;
    void setAccessPermission(bool allowed);
    DOC_PRINT_TYPE getDocPrint() const;
    void setDocPrint(DOC_PRINT_TYPE print);
    DOC_EDIT_TYPE getDocEdit() const;
    void setDocEdit(DOC_EDIT_TYPE edit);

private:
    std::unique_ptr<qm_CertInfo> record_;
};

}  // namespace QMPlexaCP
