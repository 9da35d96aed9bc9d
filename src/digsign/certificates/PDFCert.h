#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "common/base/LxPtr.h"
#include "digsign/export.h"
#include "platform/cryptoHandle.h"

namespace PDF_DigSign {

class PDFCertImpl;
class PDFCertWinImpl;

// An X.509 certificate, with its private key when that is known. The certificate may come from a file, a
// store or a signature, or generate() may have made it. Copies share their content: a certificate that is
// loaded into one copy appears in all of them. To keep the old certificate when a load fails, load into a new
// object first. After success, assign the new object to the old one.
//
// Without a certificate every question is answered by false, 0 or an empty text. All texts are in the
// encoding that narrowEncoding() names (see platform/textEncoding.h). An object and its copies must not be
// used by several threads at once.
class PDFSIGNER_EXPORT PDFCert {
public:
    PDFCert();
    PDFCert(const PDFCert&);
    PDFCert& operator=(const PDFCert&);
    virtual ~PDFCert();

    // Handles of the certificate and of its key. They are valid as long as this object exists and its content
    // doesn't change.
    CryptoHandle getX509() const;
    CryptoHandle getPKey() const;
    CryptoHandle getdupX509() const;  // a copy, which the caller frees with X509_free

    // Returns false for a certificate that generate() made, and for those that getChain() returns. Returns
    // true for all others, such as those from a file, a store or a signature. Callers rely on it.
    bool isWindowsCert();

    // A failed load leaves the object empty. But the object stays as it was when the input is empty or can't
    // be read, and when there is no password.
    [[nodiscard]] bool loadX509(std::istream& in, bool der);  // true: DER or PEM, false: only PEM
    [[nodiscard]] bool loadPkcs12(std::istream& in, const char* password);

    // These functions return true only when everything has been written. They write nothing when the encoding
    // fails.
    [[nodiscard]] bool saveX509(std::ostream& out, bool der) const;
    [[nodiscard]] bool savePkcs12(std::ostream& out, const char* password, const char* friendlyName) const;

    // Makes a new key, and a certificate that is signed with this key and valid from now on. After a failure,
    // the object may be empty. `nameOids` are the types of the name's entries as numeric OIDs; entries of
    // unknown types are left out. `subjectAltName` is as in a configuration of the openssl program, for
    // example "email:someone@example.com", or empty. The key has 2048 bits when `keyType` is 1, 4096 bits
    // when it is 2, and otherwise 1024 bits. The certificate permits nonRepudiation and digitalSignature.
    // When `keyUsage` is 1, it permits nonRepudiation and dataEncipherment instead. When `keyUsage` is 2, it
    // permits all three.
    bool generate(long serial, long validityDays, std::vector<std::string>& nameOids,
                  std::vector<std::string>& nameValues, const std::string& subjectAltName, int keyType,
                  int keyUsage);
    // The same for a name in UTF-16, which may have letters that the narrow encoding lacks.
    bool generate(long serial, long validityDays, const std::vector<std::string>& nameOids,
                  const std::vector<std::u16string>& nameValues, const std::string& subjectAltName,
                  int keyType, int keyUsage);

    // Whether the date lies in the validity period. `date` is YYYYMMDDHHMMSS, in UTC or with a zone such as
    // "+0900" behind it. Null, a text without a date, and a date before 1970 mean now.
    bool isValid(const char* date);

    // Returns true when the certificate is not revoked, and also when it names no server that could tell.
    // Returns false when the certificate is revoked or unknown to its issuer, and also when no server gave a
    // useful answer: see getValid().
    //
    // The certificate is judged as of `date`, which is written as for isValid().
    //
    // All pointers may be null. Without `issuer`, the certificate counts as its own issuer.
    // `directoryServers` are the beginnings of LDAP addresses, such as "ldap://ldap.example.com/", separated
    // by commas. With `ocspNoNonce` 1, OCSP requests have no nonce.
    //
    // An issuer may have one key for signing certificates, and another key for signing revocation lists. A
    // list by this other key counts only when one authority has certified both keys. `chain` must then hold
    // the certificate of this authority, and the user's stores must hold a certificate for the other key.
    //
    // `fetchFlags` has three bits. Bit 0 forbids LDAP. Bit 1 says that this certificate signed a time stamp
    // and that `date` is the date of this time stamp: the certificate is judged as of now, but a revocation
    // after `date` doesn't count when the key wasn't harmed. Bit 2 says that the lists in the cache are not
    // used, but replaced by newer ones.
    bool checkCRL(const char* date, const char* cacheFolder, const char* directoryServers, PDFCert* issuer,
                  std::vector<PDFCert>* chain, int fetchFlags, int ocspNoNonce);

    // Tells where the last check of the revocation found its answer: 1 in a CRL, 2 in an OCSP answer, 3
    // nowhere. checkCRL() makes this check. getChain() can make it for the certificates that it returns. The
    // result is 0 when there was no check, and for a certificate that names no server.
    int getValid();

    std::vector<const char*> getCrlUrl();  // the caller frees each with free()
    std::string getOcspUrl();

    // Whether the certificate was given out for signing documents, and not only for servers, programs or the
    // like.
    bool maySign() const;

    // Finds the issuers in the stores, among `extraCerts`, and in the PKCS#12 file that this certificate is
    // from. `chain` receives this certificate first, and then the issuers that were found. Returns 0 when the
    // chain is incomplete, or when one of its certificates isn't valid at `date`. A trusted root that was
    // renewed after `date` counts as valid. Returns 1 when the chain is complete, and 2 when it also ends at
    // a trusted root. With `checkRevocation`, the result is also 0 when a certificate is revoked or when this
    // can't be found out. No server is asked about a certificate below an untrusted root. When the
    // certificate of an authority was revoked without harm to its key, another certificate for this key may
    // take its place.
    int getChain(std::vector<PDFCert>& chain, std::vector<PDFCert>& extraCerts, bool checkRevocation,
                 const char* date, const char* cacheFolder, const char* directoryServers, int fetchFlags,
                 int ocspNoNonce) const;

    int getVersion() const;  // as stored: 2 for version 3
    // The serial number as a signed number of 32 bits. Throws a std::exception when it has more than 4 bytes.
    long getSerial() const;
    std::string getSerialHex();  // upper case, as all hexadecimal texts here
    std::string getNotBefore();  // YYYYMMDDHHMMSSZ
    std::string getNotAfter();
    std::string getSignAlgorithm();  // for example "sha256WithRSAEncryption"
    std::string getPublicKeyAlgorithm();
    std::string getPublicKey();
    int getKeyType() const;               // always 0
    int getKeyUsage() const;              // 0x80 digitalSignature, 0x40 nonRepudiation, ...
    bool getHashHex(std::string&) const;  // the SHA-1 fingerprint, by which stores find a certificate

    // `names[i]` tells what `values[i]` is: a numeric OID, such as "2.5.4.3" for the common name, or "email"
    // for an e-mail address among the alternative names. Of the alternative names, only e-mail addresses
    // and directory names are listed.
    bool getSubject(std::vector<std::string>& names, std::vector<std::string>& values) const;
    bool getIssuer(std::vector<std::string>& names, std::vector<std::string>& values) const;
    bool getSubjectAlt(std::vector<std::string>& names, std::vector<std::string>& values) const;
    bool getIssuerAlt(std::vector<std::string>& names, std::vector<std::string>& values) const;

    // Gives the names of an OID: "CN" and "commonName" for "2.5.4.3", "UNDEF" and "undefined" for an unknown
    // one.
    void getOidName(const std::string& oid, std::string& shortName, std::string& longName) const;

    // Shows the certificate in the dialog of the application (see certificateDialogs.h). Nothing happens when
    // there is no such dialog, or when isWindowsCert() is false.
    void display(void* parentWindow) const;

private:
    friend class PDFCertImpl;
    friend class PDFCertWinImpl;

    // Both pointers are never null.
    TrelCommon::LxPtr<PDFCertImpl> certificate_;
    TrelCommon::LxPtr<PDFCertWinImpl> context_;
};

}  // namespace PDF_DigSign
