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

// NOT_JUDGED: the signature may be valid or not. For example, it was made in an unknown way, it lacks the
// signer's certificate, or judging it would take too long.
enum class SignatureVerdict { VALID, INVALID, NOT_JUDGED };

// How a signature refers to the content that it signs.
enum class SignedContent {
    DETACHED,    // the content is elsewhere
    DIGEST,      // the content's digest is inside; a detached signature is accepted, too
    TIME_STAMP,  // the digest is inside, with the time, and an authority signed both
};

using ContentInfoOwner = quillmark::CryptoOwner<CMS_ContentInfo, CMS_ContentInfo_free>;

// Gives the content to `take`, which digests it. Returns false when the content can't be given completely.
// When `algorithm` is SHA-1, returns false also when somebody has made the content so that it has the same
// digest as another content.
bool giveForDigest(const EVP_MD* algorithm, const GiveContent& content, const TakeBlock& take);

// Whether the key has something unusual that can make it fit a signature of somebody else: a very long
// exponent, a curve that the key itself defines instead of naming a known one, or numbers that the standards
// forbid. Nobody needs such keys.
PDFCORE_EXPORT bool mayFitForeignSignature(const EVP_PKEY& key);

// A CMS SignedData (PKCS#7), as in the /Contents of a signature or in a time stamp. Only this class decides
// whether it is a signature over some bytes. Whether to trust the signer is another question.
class PDFCORE_EXPORT SignedData {
public:
    // Reads the SignedData at the start of the bytes. Returns null when there is none, or when decoding it
    // costs too much. When other bytes than zeros follow the SignedData, `isPadding` gets the offset at which
    // the SignedData ends, and tells whether all bytes from there on are padding.
    static std::unique_ptr<SignedData> read(std::string_view bytes,
                                            const std::function<bool(std::size_t)>& isPadding = nullptr);

    // Decides whether the content was signed. A valid signature has exactly one signer and a digest that
    // nobody can forge. If the signer names his certificate, the signature fits the key of this certificate.
    // Only padding may follow the SignedData. Later calls return the verdict of the first call.
    SignatureVerdict judge(SignedContent kind, const GiveContent& content);
    // Takes the digest of a detached signature's content, so that judge() doesn't digest the content again. A
    // SHA-1 digest may be given only when giveForDigest() has returned true for the content. The digest must
    // exist until judge() has returned.
    void useDigest(const EVP_MD_CTX& content) { contentDigest_ = &content; }
    // Returns the algorithm with which a caller can digest the content for useDigest(). Returns null when
    // useDigest() was called already, or when the algorithm is unknown. Returns null also for SHA-1: judge()
    // then reads the whole content itself, to search it for collisions.
    const EVP_MD* wantedDigest() const;
    // Judges a time stamp without comparing it with the data that it was made for.
    SignatureVerdict judgeStamp() { return judge(SignedContent::TIME_STAMP, nullptr); }
    // Takes the time for checking keys from an allowance that all signatures of a document share. A strange
    // key can take thousands of times as long as the usual ones.
    void countTimeOn(std::shared_ptr<quillmark::TimeAllowance> allowance) {
        checking_ = std::move(allowance);
    }

    // The first signer; null when there is none. Nothing that he says is proven yet.
    CMS_SignerInfo* signerInfo() const;
    std::span<const unsigned char> signatureValue() const;
    // The time stamp of the signature value, in DER. Empty when there is none.
    std::string timeStampToken() const;

    // Returns the certificate whose key has signed the content, once judge() has found it. Otherwise, returns
    // the only certificate in the signature, or null when the signature has no certificate or several.
    X509* signer() const;
    const std::vector<quillmark::X509Owner>& certificates() const { return certificates_; }
    std::string encoding() const;         // in DER, without padding
    void addTo(X509_STORE& store) const;  // adds the signature's certificates and revocation lists
    // The statements of a time stamp. Null for other content.
    quillmark::TimeStampInfoOwner timeStampInformation() const;

private:
    SignedData(ContentInfoOwner data, bool hasTrailingBytes);

    SignatureVerdict findVerdict(SignedContent kind, const GiveContent& content);
    SignatureVerdict checkSigner(SignedContent kind, CMS_SignerInfo& info, BIO& digests);
    const EVP_MD* digestAlgorithm() const;  // null when it is unknown
    // Empty for a detached signature. Some signing services give a detached signature a content without
    // bytes.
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
