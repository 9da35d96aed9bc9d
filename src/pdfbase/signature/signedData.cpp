// The content is digested once, in blocks. Then the signature value is checked against the digest, with the
// key of each certificate that may be the signer's.

#include "pdfbase/signature/signedData.h"

#include <openssl/core_names.h>
#include <openssl/sha.h>

#include <algorithm>
#include <array>

#include "pdfbase/signature/contentFeed.h"
#include "pdfbase/signature/signedAttributes.h"
#include "platform/asn1Values.h"
#include "platform/cryptoErrors.h"
#include "platform/cryptoMemory.h"
#include "platform/cryptoStartup.h"
#include "platform/decodingCost.h"
#include "platform/digest.h"
#include "platform/hexText.h"
#include "platform/sha1Collisions.h"

namespace PDF_Base {

using quillmark::BioOwner;
using quillmark::bytesOfAsn1;
using quillmark::X509Owner;

namespace {

int contentType(const CMS_ContentInfo& data) {
    return OBJ_obj2nid(CMS_get0_eContentType(const_cast<CMS_ContentInfo*>(&data)));
}

// A filter that digests what is written to it.
BioOwner startDigest(const EVP_MD* algorithm) {
    BioOwner digest(BIO_new(BIO_f_md()));
    BioOwner sink(BIO_new(BIO_s_null()));
    if (!digest || !sink || BIO_set_md(digest.get(), algorithm) != 1) {
        return nullptr;
    }
    BIO_push(digest.get(), sink.release());
    return digest;
}

// Whether the bytes are the digest of the content. Returns false also when somebody could have made another
// content with the same digest.
bool isDigestOf(std::span<const unsigned char> bytes, const EVP_MD* algorithm, const GiveContent& content) {
    quillmark::Digest digest(algorithm);
    return !bytes.empty() && algorithm && EVP_MD_get_size(algorithm) >= SHA_DIGEST_LENGTH &&
           giveForDigest(algorithm, content, [&](std::string_view block) { return digest.add(block); }) &&
           std::ranges::equal(bytes, digest.result());
}

bool isImprintOf(TS_TST_INFO* information, const GiveContent& content) {
    TS_MSG_IMPRINT* const imprint = information ? TS_TST_INFO_get_msg_imprint(information) : nullptr;
    return imprint && isDigestOf(bytesOfAsn1(TS_MSG_IMPRINT_get_msg(imprint)),
                                 EVP_get_digestbyobj(TS_MSG_IMPRINT_get_algo(imprint)->algorithm), content);
}

bool hasAttributes(const CMS_SignerInfo& info) {
    return CMS_signed_get_attr_count(&info) >= 0;
}

// Ed25519 signs the attributes themselves, not their digest. libcrypto's CMS functions can't verify that.
bool isEdwardsKey(const EVP_PKEY& key) {
    return EVP_PKEY_get_base_id(&key) == EVP_PKEY_ED25519;
}

bool isKnownKey(const CMS_SignerInfo& info, const X509& certificate) {
    const EVP_PKEY* const key = X509_get0_pubkey(&certificate);
    const int kind = key ? EVP_PKEY_get_base_id(key) : EVP_PKEY_NONE;
    return kind == EVP_PKEY_RSA || kind == EVP_PKEY_RSA_PSS || kind == EVP_PKEY_EC || kind == EVP_PKEY_DSA ||
           (key && isEdwardsKey(*key) && hasAttributes(info));
}

bool hasSignedAttributes(CMS_SignerInfo& info, EVP_PKEY& key) {
    if (!isEdwardsKey(key)) {
        return CMS_SignerInfo_verify(&info) == 1;
    }
    const std::string attributes = encodedAttributes(info);
    const auto value = bytesOfAsn1(CMS_SignerInfo_get0_signature(&info));
    const quillmark::DigestContextOwner context(EVP_MD_CTX_new());
    return context && EVP_DigestVerifyInit(context.get(), nullptr, nullptr, nullptr, &key) == 1 &&
           EVP_DigestVerify(context.get(), value.data(), value.size(),
                            reinterpret_cast<const unsigned char*>(attributes.data()),
                            attributes.size()) == 1;
}

bool hasSigned(CMS_SignerInfo& info, X509& certificate, BIO& digests) {
    CMS_SignerInfo_set1_signer_cert(&info, &certificate);
    return (!hasAttributes(info) || hasSignedAttributes(info, *X509_get0_pubkey(&certificate))) &&
           CMS_SignerInfo_verify_content(&info, &digests) == 1;
}

quillmark::BignumOwner numberOf(const EVP_PKEY& key, const char* name) {
    BIGNUM* number = nullptr;
    EVP_PKEY_get_bn_param(&key, name, &number);
    return quillmark::BignumOwner(number);
}

// Whether the key is a point of small order, with which one signature value fits many texts. `starts` are the
// first bytes of these points.
bool hasSmallOrder(const EVP_PKEY& key) {
    constexpr std::string_view starts[] = {"0000000000000000", "0100000000000000", "26e8958fc2b227b0",
                                           "c7176a703d4dd84f", "ecffffffffffffff", "edffffffffffffff",
                                           "eeffffffffffffff"};
    std::array<unsigned char, 32> point{};
    std::size_t size = point.size();
    return EVP_PKEY_get_raw_public_key(&key, point.data(), &size) != 1 ||
           std::ranges::count(starts,
                              quillmark::hexText(std::span(point).first(8), quillmark::HexCase::lower)) > 0;
}

using BignumContextOwner = quillmark::CryptoOwner<BN_CTX, BN_CTX_free>;

// Whether the generator of a DSA key has a prime order. With any other generator, one signature value can fit
// many texts. Returns false also when the key's numbers are longer than the limits: libcrypto verifies
// nothing with such numbers, and computing with them could take hours.
bool hasPrimeOrder(const EVP_PKEY& key) {
    constexpr int longestPrime = 10000, longestOrder = 256;  // bits
    const auto prime = numberOf(key, OSSL_PKEY_PARAM_FFC_P), order = numberOf(key, OSSL_PKEY_PARAM_FFC_Q),
               generator = numberOf(key, OSSL_PKEY_PARAM_FFC_G);
    const quillmark::BignumOwner power(BN_new());
    const BignumContextOwner room(BN_CTX_new());
    return prime && order && generator && power && room && BN_num_bits(prime.get()) <= longestPrime &&
           BN_num_bits(order.get()) <= longestOrder && BN_cmp(generator.get(), prime.get()) < 0 &&
           !BN_is_one(generator.get()) &&
           BN_mod_exp(power.get(), generator.get(), order.get(), prime.get(), room.get()) &&
           BN_is_one(power.get()) && BN_check_prime(order.get(), room.get(), nullptr) == 1;
}

// Whether the generator of a DSA key was computed from the number 2, as the usual programs do it. Somebody
// who chooses another generator can make the key fit a signature that was there before. Returns false also
// when the key's modulus isn't a prime number, or is too long to be checked. Returns true for keys that
// aren't DSA keys.
bool hasUsualNumbers(const EVP_PKEY& key) {
    constexpr int longestPrime = 4096;  // bits; to prove that a longer one is prime takes up to a minute
    if (EVP_PKEY_get_base_id(&key) != EVP_PKEY_DSA) {
        return true;
    }
    const auto prime = numberOf(key, OSSL_PKEY_PARAM_FFC_P), order = numberOf(key, OSSL_PKEY_PARAM_FFC_Q),
               generator = numberOf(key, OSSL_PKEY_PARAM_FFC_G);
    const quillmark::BignumOwner two(BN_new()), power(BN_new()), usual(BN_new());
    const BignumContextOwner room(BN_CTX_new());
    return prime && order && generator && two && power && usual && room &&
           BN_num_bits(prime.get()) <= longestPrime && BN_set_word(two.get(), 2) &&
           BN_div(power.get(), nullptr, prime.get(), order.get(), room.get()) &&
           BN_mod_exp(usual.get(), two.get(), power.get(), prime.get(), room.get()) &&
           BN_cmp(usual.get(), generator.get()) == 0 && BN_check_prime(prime.get(), room.get(), nullptr) == 1;
}

// Whether the signature value is too short for this key. Such a value was probably made with a smaller key,
// and somebody has then computed this larger key from the value.
bool isTooShort(const CMS_SignerInfo& info, const EVP_PKEY& key) {
    constexpr std::ptrdiff_t mostZeros = 8;  // bytes; nobody ever gets so many by chance
    const auto value = bytesOfAsn1(CMS_SignerInfo_get0_signature(const_cast<CMS_SignerInfo*>(&info)));
    const auto start = std::ranges::find_if(value, [](unsigned char byte) { return byte != 0; });
    const int kind = EVP_PKEY_get_base_id(&key);
    return (kind == EVP_PKEY_RSA || kind == EVP_PKEY_RSA_PSS) &&
           value.end() - start + mostZeros < EVP_PKEY_get_size(&key);
}

// Whether the signed bytes were probably meant as the digest of a document. Digests that are signed like this
// are made with SHA-1 or SHA-512, so they have 20 or 64 bytes. Bytes of another length could be a random
// number that a server sent for a login. A text doesn't count as a digest, either: anybody can find a
// document whose digest reads like a text, and ask somebody to sign this text.
bool isLikelyDigest(std::span<const unsigned char> bytes) {
    constexpr unsigned char firstLetter = ' ', lastLetter = '~';
    return (bytes.size() == SHA_DIGEST_LENGTH || bytes.size() == SHA512_DIGEST_LENGTH) &&
           !std::ranges::all_of(bytes,
                                [](unsigned char byte) { return byte >= firstLetter && byte <= lastLetter; });
}

// Whether the signer states that the content is of this type. True also when there are no signed attributes,
// because only signed attributes state a type.
bool statesType(const CMS_SignerInfo& info, int type) {
    if (!hasAttributes(info)) {
        return true;
    }
    const int position = CMS_signed_get_attr_by_NID(&info, NID_pkcs9_contentType, -1);
    const ASN1_TYPE* const value =
        position < 0 ? nullptr : X509_ATTRIBUTE_get0_type(CMS_signed_get_attr(&info, position), 0);
    return value && value->type == V_ASN1_OBJECT && OBJ_obj2nid(value->value.object) == type;
}

// Whether the signed bytes may have been meant as something else. A signer signs the attributes, or the
// content when there are no attributes. So somebody could show a signed document as the attributes of a
// signature, or signed attributes as a document.
bool isTakenForOther(const CMS_SignerInfo& info, bool isDetached, const GiveContent& content) {
    constexpr char startOfAttributes = 0x31;
    if (hasAttributes(info)) {
        return holdDocument(info);
    }
    bool isTaken = false;
    if (isDetached) {
        static_cast<void>(content([&](std::string_view block) {
            isTaken = block.starts_with(startOfAttributes);
            return false;
        }));
    }
    return isTaken;
}

}  // namespace

bool mayFitForeignSignature(const EVP_PKEY& key) {
    const quillmark::CryptoErrorScope errors;  // not every kind of key has these numbers
    constexpr int longestExponent = 64;        // bits
    const quillmark::BignumOwner exponent = numberOf(key, OSSL_PKEY_PARAM_RSA_E);
    int isOwnCurve = 0;
    EVP_PKEY_get_int_param(&key, OSSL_PKEY_PARAM_EC_DECODED_FROM_EXPLICIT_PARAMS, &isOwnCurve);
    return isOwnCurve || (exponent && BN_num_bits(exponent.get()) > longestExponent) ||
           (EVP_PKEY_get_base_id(&key) == EVP_PKEY_DSA && !hasPrimeOrder(key)) ||
           (isEdwardsKey(key) && hasSmallOrder(key));
}

bool giveForDigest(const EVP_MD* algorithm, const GiveContent& content, const TakeBlock& take) {
    if (EVP_MD_is_a(algorithm, SN_sha1) != 1) {
        return content(take);
    }
    quillmark::Sha1Collisions collisions;
    return content([&](std::string_view block) {
               collisions.add(block);
               return take(block);
           }) &&
           !collisions.found();
}

std::unique_ptr<SignedData> SignedData::read(std::string_view bytes,
                                             const std::function<bool(std::size_t)>& isPadding) {
    const quillmark::CryptoErrorScope errors;
    quillmark::startCrypto();
    const auto* const start = reinterpret_cast<const unsigned char*>(bytes.data());
    const unsigned char* end = start;
    const quillmark::CryptoMemory memoryLeft;
    ContentInfoOwner data(quillmark::mayDecode(bytes)
                              ? d2i_CMS_ContentInfo(nullptr, &end, static_cast<long>(bytes.size()))
                              : nullptr);
    if (!data) {
        memoryLeft.throwIfShort();
    }
    if (!data || OBJ_obj2nid(CMS_get0_type(data.get())) != NID_pkcs7_signed) {
        return nullptr;
    }
    const auto size = static_cast<std::size_t>(end - start);
    const bool hasTrailingBytes =
        bytes.find_first_not_of('\0', size) != std::string_view::npos && !(isPadding && isPadding(size));
    return std::unique_ptr<SignedData>(new SignedData(std::move(data), hasTrailingBytes));
}

SignedData::SignedData(ContentInfoOwner data, bool hasTrailingBytes)
    : data_(std::move(data)), hasTrailingBytes_(hasTrailingBytes) {
    const quillmark::X509StackOwner all(CMS_get1_certs(data_.get()));
    for (int index = 0; index < sk_X509_num(all.get()); ++index) {
        certificates_.push_back(quillmark::shared(sk_X509_value(all.get(), index)));
    }
}

CMS_SignerInfo* SignedData::signerInfo() const {
    return sk_CMS_SignerInfo_value(CMS_get0_SignerInfos(data_.get()), 0);
}

const EVP_MD* SignedData::digestAlgorithm() const {
    X509_ALGOR* algorithm = nullptr;
    if (CMS_SignerInfo* const info = signerInfo()) {
        CMS_SignerInfo_get0_algs(info, nullptr, nullptr, &algorithm, nullptr);
    }
    return algorithm ? EVP_get_digestbyobj(algorithm->algorithm) : nullptr;
}

const EVP_MD* SignedData::wantedDigest() const {
    const EVP_MD* const algorithm = contentDigest_ ? nullptr : digestAlgorithm();
    return algorithm && EVP_MD_is_a(algorithm, SN_sha1) != 1 ? algorithm : nullptr;
}

std::span<const unsigned char> SignedData::signatureValue() const {
    CMS_SignerInfo* const info = signerInfo();
    return bytesOfAsn1(info ? CMS_SignerInfo_get0_signature(info) : nullptr);
}

std::string SignedData::timeStampToken() const {
    CMS_SignerInfo* const info = signerInfo();
    const int position = info ? CMS_unsigned_get_attr_by_NID(info, NID_id_smime_aa_timeStampToken, -1) : -1;
    const ASN1_TYPE* const value =
        position < 0 ? nullptr : X509_ATTRIBUTE_get0_type(CMS_unsigned_get_attr(info, position), 0);
    return value && value->type == V_ASN1_SEQUENCE ? quillmark::copyOfAsn1(value->value.sequence) : "";
}

std::string SignedData::encoding() const {
    std::string der(static_cast<std::size_t>(std::max(i2d_CMS_ContentInfo(data_.get(), nullptr), 0)), '\0');
    auto* end = reinterpret_cast<unsigned char*>(der.data());
    return der.empty() || i2d_CMS_ContentInfo(data_.get(), &end) <= 0 ? std::string() : der;
}

void SignedData::addTo(X509_STORE& store) const {
    for (const X509Owner& certificate : certificates_) {
        X509_STORE_add_cert(&store, certificate.get());
    }
    const quillmark::CryptoOwner<
        STACK_OF(X509_CRL), [](STACK_OF(X509_CRL) * lists) { sk_X509_CRL_pop_free(lists, X509_CRL_free); }>
        lists(CMS_get1_crls(data_.get()));
    for (int index = 0; index < sk_X509_CRL_num(lists.get()); ++index) {
        X509_STORE_add_crl(&store, sk_X509_CRL_value(lists.get(), index));
    }
}

X509* SignedData::signer() const {
    return signer_ ? signer_ : certificates_.size() == 1 ? certificates_.front().get() : nullptr;
}

std::span<const unsigned char> SignedData::embeddedContent() const {
    ASN1_OCTET_STRING** const content = CMS_get0_content(data_.get());
    return bytesOfAsn1(content ? *content : nullptr);
}

quillmark::TimeStampInfoOwner SignedData::timeStampInformation() const {
    const quillmark::CryptoErrorScope errors;
    const auto content = embeddedContent();
    const unsigned char* start = content.data();
    return quillmark::TimeStampInfoOwner(
        contentType(*data_) == NID_id_smime_ct_TSTInfo && !content.empty()
            ? d2i_TS_TST_INFO(nullptr, &start, static_cast<long>(content.size()))
            : nullptr);
}

// Digests the content. Returns false when the content can't be read, when its digest can't be trusted, or
// when the data inside the signature doesn't belong to the content.
bool SignedData::digestContent(SignedContent kind, const GiveContent& content, BIO& digests) const {
    const auto embedded = embeddedContent();
    if (embedded.empty()) {
        EVP_MD_CTX* const digest = digestIn(digests);
        const EVP_MD* const algorithm = EVP_MD_CTX_get0_md(digest);
        if (contentDigest_ && kind != SignedContent::TIME_STAMP &&
            EVP_MD_CTX_get_type(contentDigest_) == EVP_MD_get_type(algorithm)) {
            return EVP_MD_CTX_copy_ex(digest, contentDigest_) == 1;
        }
        return kind != SignedContent::TIME_STAMP &&
               giveForDigest(algorithm, content,
                             [&](std::string_view block) { return feedContent(&digests, block); });
    }
    const bool fits = kind == SignedContent::TIME_STAMP
                          ? !content || isImprintOf(timeStampInformation().get(), content)
                      : kind == SignedContent::DIGEST
                          ? isLikelyDigest(embedded) &&
                                isDigestOf(embedded, quillmark::digestBySize(embedded.size()), content)
                          : false;
    return fits && feedContent(&digests, {reinterpret_cast<const char*>(embedded.data()), embedded.size()});
}

SignatureVerdict SignedData::checkSigner(SignedContent kind, CMS_SignerInfo& info, BIO& digests) {
    constexpr int mostAttempts = 10;  // each attempt takes time
    int attempts = 0;
    bool isKnown = false;
    std::optional<quillmark::TimeAllowance::Use> time;
    if (checking_) {
        time.emplace(*checking_);
    }
    for (const X509Owner& certificate : certificates_) {
        if (time && time->isOver()) {
            return SignatureVerdict::NOT_JUDGED;
        }
        if (CMS_SignerInfo_cert_cmp(&info, certificate.get()) == 0 && ++attempts <= mostAttempts) {
            isKnown |= isKnownKey(info, *certificate);
            const EVP_PKEY* const key = X509_get0_pubkey(certificate.get());
            // With some of the keys that are refused here, checking a signature would also take a hundred
            // times as long.
            if (key && !mayFitForeignSignature(*key) && !isTooShort(info, *key) &&
                hasSigned(info, *certificate, digests)) {
                signer_ = certificate.get();
                if (vouchesFor(info, *certificate, kind == SignedContent::TIME_STAMP)) {
                    return vouchesFor(info, *certificate, true) || hasUsualNumbers(*key)
                               ? SignatureVerdict::VALID
                               : SignatureVerdict::NOT_JUDGED;
                }
            }
        }
    }
    return isKnown ? SignatureVerdict::INVALID : SignatureVerdict::NOT_JUDGED;
}

SignatureVerdict SignedData::findVerdict(SignedContent kind, const GiveContent& content) {
    const quillmark::CryptoErrorScope errors;
    CMS_SignerInfo* const info = signerInfo();
    const int wantedType = kind == SignedContent::TIME_STAMP ? NID_id_smime_ct_TSTInfo : NID_pkcs7_data;
    if (!info || hasTrailingBytes_ || contentType(*data_) != wantedType) {
        return SignatureVerdict::INVALID;
    }
    const EVP_MD* const digest = digestAlgorithm();
    const BioOwner digests = digest ? startDigest(digest) : nullptr;
    if (!digests) {
        return SignatureVerdict::NOT_JUDGED;
    }
    if (!digestContent(kind, content, *digests)) {
        return SignatureVerdict::INVALID;
    }
    const SignatureVerdict verdict = checkSigner(kind, *info, *digests);
    if (verdict != SignatureVerdict::VALID) {
        return verdict;
    }
    // Anybody can make two documents with the same MD5 digest, have one signed and show the other. A second
    // signer would prove nothing, but his time stamp could be taken for that of the first signer.
    const bool isSound = EVP_MD_get_size(digest) >= SHA_DIGEST_LENGTH &&
                         sk_CMS_SignerInfo_num(CMS_get0_SignerInfos(data_.get())) == 1 &&
                         statesType(*info, wantedType) &&
                         !isTakenForOther(*info, embeddedContent().empty(), content) &&
                         (kind != SignedContent::TIME_STAMP ||
                          X509_check_purpose(signer_, X509_PURPOSE_TIMESTAMP_SIGN, 0) == 1);
    return isSound ? SignatureVerdict::VALID : SignatureVerdict::INVALID;
}

SignatureVerdict SignedData::judge(SignedContent kind, const GiveContent& content) {
    if (!verdict_) {
        verdict_ = findVerdict(kind, content);
    }
    return *verdict_;
}

TimeStampVerdict judgeTimeStamp(SignedData& token, std::span<const unsigned char> signatureValue) {
    const quillmark::TimeStampInfoOwner information = token.timeStampInformation();
    if (!information || !token.signerInfo()) {
        return TimeStampVerdict::NOT_JUDGED;
    }
    const GiveContent value = [&](const TakeBlock& take) {
        return take({reinterpret_cast<const char*>(signatureValue.data()), signatureValue.size()});
    };
    if (!isImprintOf(information.get(), value)) {
        return TimeStampVerdict::OF_ANOTHER_SIGNATURE;
    }
    switch (token.judgeStamp()) {
        case SignatureVerdict::VALID:
            return TimeStampVerdict::VALID;
        case SignatureVerdict::INVALID:
            return TimeStampVerdict::INVALID;
        default:
            return TimeStampVerdict::NOT_JUDGED;
    }
}

}  // namespace PDF_Base
