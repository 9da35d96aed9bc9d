#pragma once

// For the project's own sources; not installed.

#include <openssl/cms.h>

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/signature/byteRange.h"
#include "platform/cryptoObjects.h"
#include "platform/timeAllowance.h"

namespace PDF_Base {

// NOT_JUDGED: made in a way that we don't know, or without the signer's certificate. That is neither good nor
// bad.
enum class SignatureVerdict { VALID, INVALID, NOT_JUDGED };

// How a signature holds on to what it signs.
enum class SignedContent {
    DETACHED,    // the content is elsewhere
    DIGEST,      // its digest is inside; a detached signature will do, too
    TIME_STAMP,  // the digest is inside, with the time, and an authority signed both
};

using ContentInfoOwner = quillmark::CryptoOwner<CMS_ContentInfo, CMS_ContentInfo_free>;

// False also for a content that was made to have the same digest as another.
bool giveForDigest(const EVP_MD* algorithm, const GiveContent& content, const TakeBlock& take);

// Whether the key may have been computed from a signature that was there before: with an exponent, a curve or
// a group of his own choice, anybody finds one that fits. Nobody needs such keys.
PDFCORE_EXPORT bool mayFitForeignSignature(const EVP_PKEY& key);

// A CMS SignedData (PKCS#7), as in the /Contents of a signature or in a time stamp: the one place that
// decides whether it is a signature over some bytes. Whether to trust the signer is another question.
class PDFCORE_EXPORT SignedData {
public:
    // Null when the bytes begin with something else. `isPadding` is asked about what follows them from an
    // offset on, unless that is zeros.
    static std::unique_ptr<SignedData> read(std::string_view bytes,
                                            const std::function<bool(std::size_t)>& isPadding = nullptr);

    // Only one signer may have signed, with a digest that nobody can forge and with the certificate that he
    // names and vouches for. Nothing but zeros may follow the value. The first call decides for good.
    SignatureVerdict judge(SignedContent kind, const GiveContent& content);
    // From whoever has just read the whole content of a detached signature by giveForDigest(), and keeps the
    // result until judge() has answered: that doesn't read it again.
    void useDigest(const EVP_MD_CTX& content) { contentDigest_ = &content; }
    // Null for SHA-1, with which the whole content is searched for collisions, and when there is one already.
    const EVP_MD* wantedDigest() const;
    // The same of a time stamp, whatever it was made for.
    SignatureVerdict judgeStamp() { return judge(SignedContent::TIME_STAMP, nullptr); }
    // For all signatures of a document. A key can take thousands of times as long as the usual ones.
    void countTimeOn(std::shared_ptr<quillmark::TimeAllowance> allowance) {
        checking_ = std::move(allowance);
    }

    // The first signer, of whom nothing is sure; null when there is none.
    CMS_SignerInfo* signerInfo() const;
    std::span<const unsigned char> signatureValue() const;
    std::string timeStampToken() const;  // the DER of the token for this value; empty when there is none

    // Whose key has signed the content. Before judge() has found out, and when it cannot, that is the only
    // certificate, or null.
    X509* signer() const;
    const std::vector<quillmark::X509Owner>& certificates() const { return certificates_; }
    std::string encoding() const;         // in DER, without padding
    void addTo(X509_STORE& store) const;  // its certificates and revocation lists
    // What a time stamp says. Null for other content.
    quillmark::TimeStampInfoOwner timeStampInformation() const;

private:
    SignedData(ContentInfoOwner data, bool hasTrailingBytes);

    SignatureVerdict findVerdict(SignedContent kind, const GiveContent& content);
    SignatureVerdict checkSigner(SignedContent kind, CMS_SignerInfo& info, BIO& digests);
    const EVP_MD* digestAlgorithm() const;  // null when we don't know it
    std::span<const unsigned char> embeddedContent() const;
    bool digestContent(SignedContent kind, const GiveContent& content, BIO& digests) const;

    ContentInfoOwner data_;
    std::vector<quillmark::X509Owner> certificates_;
    bool hasTrailingBytes_;
    const EVP_MD_CTX* contentDigest_ = nullptr;
    std::shared_ptr<quillmark::TimeAllowance> checking_;
    std::optional<SignatureVerdict> verdict_;
    X509* signer_ = nullptr;  // one of the certificates
};

enum class TimeStampVerdict { VALID, INVALID, OF_ANOTHER_SIGNATURE, NOT_JUDGED };

// Whether an authority has stamped this signature value.
PDFCORE_EXPORT TimeStampVerdict judgeTimeStamp(SignedData& token,
                                               std::span<const unsigned char> signatureValue);

}  // namespace PDF_Base
