#pragma once

// For the project's own sources; not installed. signatureContext.h is what callers see.

#include <cstdint>
#include <functional>
#include <iosfwd>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/security/pkcsio.h"
#include "pdfbase/signature/byteRange.h"
#include "pdfbase/signature/signedData.h"
#include "platform/cryptoHandle.h"
#include "platform/cryptoObjects.h"

namespace PDF_Base {

// A detached signature. It is made over given bytes, or read from a stream. Then it can get a time-stamp
// token, and can be written and verified. A function that fails returns 0 or null, except for
// readSignature(). For most failures, getErrorText() gives the reason.
class PDFCORE_EXPORT PDFEncryptionSignature : public PKCS7_IO {
public:
    PDFEncryptionSignature();
    ~PDFEncryptionSignature() override;

    // Returns 1 when the key belongs to the certificate. Both still belong to the caller, and must exist
    // until the signature is made.
    [[nodiscard]] int setSigner(CryptoHandle certificate, CryptoHandle key);

    // There are two lists of certificates. With `include`, both functions use the list of certificates that
    // the signature carries besides the signer's. Otherwise they use the list of certificates that
    // verification trusts. addCertificate() has no effect before makeCertificateList() has made the list.
    void makeCertificateList(bool include);
    void addCertificate(bool include, CryptoHandle certificate);

    // `digestKind` is a number for quillmark::digestByKind().
    [[nodiscard]] int signData(const char* data, std::int64_t length, int digestKind);
    [[nodiscard]] int signContent(const GiveContent& content, int digestKind);
    // Returns the digest of the content that signContent() has just signed. With this digest, the signature
    // can be judged without reading the content again; see SignedData::useDigest(). Returns null when the
    // signature uses SHA-1, and somebody has made the content so that another content has the same digest.
    quillmark::DigestContextOwner takeContentDigest() { return std::move(contentDigest_); }
    [[nodiscard]] int signFile(const char* path, int digestKind);

    [[nodiscard]] int writeSignature(std::ostream& out);
    [[nodiscard]] int writeSignatureFile(const char* path);
    // Always returns 1. When reading fails, the object holds no signature afterwards.
    int readSignature(std::istream& in);
    [[nodiscard]] int readSignatureFile(const char* path);
    void freeSignature();

    const char* getErrorText() const;

    // The next two functions give what a request for a time stamp needs. getSignatureDigest() gives the
    // signature value and its digest. The size that `digest` has before the call chooses the algorithm: 20,
    // 32, 48 or 64 bytes. Any other size means 20.
    [[nodiscard]] int generateNonce(int bits, std::vector<unsigned char>& nonce);
    [[nodiscard]] int getSignatureDigest(std::vector<unsigned char>& digest,
                                         std::vector<unsigned char>& signatureValue);
    // The whole stream must be one SEQUENCE in DER. Its content isn't checked, because some services have
    // tokens of their own kind.
    [[nodiscard]] int embedTimeStampToken(std::istream& token);
    [[nodiscard]] int embedTimeStampFile(const char* path);  // a token or a whole RFC 3161 response

    // The next functions make RFC 3161 requests for a time stamp of the signature value, or parts of such
    // requests. createTimeStampQuery() uses SHA-1 when `digest` is null.
    [[nodiscard]] int createDigest(const unsigned char* data, std::size_t length, const EVP_MD* digest,
                                   std::vector<unsigned char>& result);
    quillmark::IntegerOwner createNonce(int bits);
    quillmark::TimeStampRequestOwner createTimeStampQuery(const EVP_MD* digest, const char* policy,
                                                          bool noNonce, bool certReq);
    quillmark::TimeStampRequestOwner createQueryFromToken(TS_TST_INFO* information);
    [[nodiscard]] int writeTimeStampQuery(std::ostream& out);
    [[nodiscard]] int writeTimeStampQueryFile(const char* path);

    // The next functions verify the signature or its time stamp, and write a report of the certificate paths.
    // They return whether the signature or time stamp is valid, not whether to trust its signer. So most
    // errors in a path are only reported. But an error above the signer's fifth issuer makes the function
    // fail. When a function fails, the report may be empty.
    [[nodiscard]] int verifyData(const char* data, std::int64_t length, std::ostream& out);
    [[nodiscard]] int verifyData(std::istream& file, const CheckedByteRange& range, std::ostream& out);
    [[nodiscard]] int verifyJudged(const SignedData& signature, SignatureVerdict verdict, std::ostream& out);
    [[nodiscard]] int verifyTimeStamps(std::ostream& out);
    [[nodiscard]] int verifyFile(const char* dataPath, const char* reportPath);
    [[nodiscard]] int verifyTimeStampsFile(const char* reportPath);

private:
    using CertificateList = std::optional<std::vector<CryptoHandle>>;

    int fail(const char* text);
    // Returns the BIO to which the caller must write the bytes to sign. Returns null on failure.
    quillmark::BioOwner startSignature(int digestKind);
    int finishSignature(BIO* content);
    int embedToken(std::string_view token);
    std::vector<unsigned char> signatureValue() const;
    bool reportPath(const SignedData& signature, int purpose, std::string& report) const;
    int reportSigner(const SignedData& signature, SignatureVerdict verdict, std::string& report,
                     std::string& progress);
    int verifyContent(const GiveContent& content, std::ostream& out);
    int verifyTokens(const SignedData& signature, std::string& report);

    CryptoHandle signerCertificate_ = 0;
    CryptoHandle signerKey_ = 0;
    CertificateList included_;
    CertificateList trusted_;
    quillmark::Pkcs7Owner unfinished_;
    std::string encoding_;  // the signature as it was made or read; empty when there is none
    std::string errorText_;
    quillmark::DigestContextOwner contentDigest_;
};

}  // namespace PDF_Base
