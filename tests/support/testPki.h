#pragma once

#include <string>
#include <vector>

#include "platform/cryptoHandle.h"
#include "platform/cryptoObjects.h"

// A certificate with its private key, and their handles as the libraries' interfaces take them.
struct TestIdentity {
    quillmark::X509Owner certificate;
    quillmark::KeyOwner key;

    CryptoHandle certificateHandle() const { return reinterpret_cast<CryptoHandle>(certificate.get()); }
    CryptoHandle keyHandle() const { return reinterpret_cast<CryptoHandle>(key.get()); }
    std::string certificateDer() const;
    std::string certificatePem() const;
    std::string keyDer() const;  // PKCS#8, not encrypted
    std::string keyPem() const;
};

struct TestNameEntry {
    std::string type;   // as in "CN" or "2.5.4.3"
    std::string value;  // UTF-8, or raw bytes when `stringType` is a V_ASN1_... type
    int stringType = MBSTRING_UTF8;
};

struct TestExtension {
    std::string name, value;  // as in a configuration of the openssl program
};

// The certificate that issueCertificate() shall make. The defaults give a certificate that is valid now.
struct TestCertificate {
    std::vector<TestNameEntry> subject = {};
    const TestIdentity* issuer = nullptr;  // none: signed by itself
    std::vector<TestExtension> extensions = {};
    std::string serial = {};     // hexadecimal; empty: a new one
    std::string notBefore = {};  // YYYYMMDDHHMMSSZ; empty: yesterday
    std::string notAfter = {};   // the same; empty: in ten years
    const char* digest = "SHA256";
    int keyBits = 2048;
    const char* curve = nullptr;      // as in "P-256"; none: an RSA key
    const char* storedKey = nullptr;  // the name of a key that the build made; none: a new key
};

// Throws when libcrypto refuses the request.
TestIdentity issueCertificate(const TestCertificate& request);

// Certificates for all tests. Each is made when a test first asks for it, with a key that the build made
// once. The root signs the certificate of the intermediate authority, which signs all others. Only these two
// may sign certificates and CRLs.
struct TestPki {
    static const TestIdentity& root();
    static const TestIdentity& intermediate();
    static const TestIdentity& signer();
    static const TestIdentity& secondSigner();
    static const TestIdentity& timeStamper();  // critical extended key usage timeStamping
    static const TestIdentity& ocspSigner();
    static const TestIdentity& expired();       // since 2021
    static const TestIdentity& longSerial();    // serial number 01 02 03 04 05
    static const TestIdentity& japaneseName();  // 山田太郎 as UTF8String
    static const TestIdentity& bmpName();       // 山田太郎 as BMPString
};

// A CRL in DER, valid from yesterday until `days` from now (negative: it is outdated).
std::string makeCrl(const TestIdentity& issuer, const std::vector<const TestIdentity*>& revoked,
                    int days = 30);

struct TestRevocation {
    const TestIdentity* identity;
    std::string date;                      // YYMMDDHHMMSSZ; taken as it is, also when it is no date
    long reason = -1;                      // CRL_REASON_...; -1: none stated
    const TestIdentity* issuer = nullptr;  // the issuer that the entry names, if any
};

// The CRL that the makeCrl() below shall make. It can have more details than a CRL that the makeCrl() above
// makes.
struct TestCrl {
    const TestIdentity* issuer;
    std::vector<TestRevocation> revoked = {};
    int days = 30;  // 0: the list names no end
    std::vector<TestExtension> extensions = {};
};
std::string makeCrl(const TestCrl& request);

// An RFC 3161 token (a ContentInfo in DER) for a digest of 20, 32, 48 or 64 bytes. The time is in seconds
// since 1970, 0 for now.
std::string makeTimeStampToken(const std::string& digest,
                               const TestIdentity& authority = TestPki::timeStamper(), long time = 0);

enum class Pkcs12Cipher { current, rc2With40Bits };

// A PKCS#12 container in DER with key, certificate and the certificates of `chain`.
std::string makePkcs12(const TestIdentity& identity, const std::string& passwordInUtf8,
                       const std::vector<const TestIdentity*>& chain = {},
                       Pkcs12Cipher cipher = Pkcs12Cipher::current);

// The container with one more key.
std::string withKey(const std::string& container, const char* password, const std::string& keyDer);
