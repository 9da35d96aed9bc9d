// The members of PDFEncryptionSignature for time stamps. The caller gets a nonce and the digest of the
// signature value from them, and asks a time-stamp server for a token. Then the token is added to the
// signature as an unsigned attribute.

#include <algorithm>
#include <fstream>

#include "pdfbase/security/writtenFile.h"
#include "pdfbase/signature/encryptionSignature.h"
#include "platform/asn1Values.h"
#include "platform/digest.h"
#include "platform/randomBytes.h"

namespace PDF_Base {

using quillmark::IntegerOwner;
using quillmark::SequenceOwner;
using quillmark::TimeStampRequestOwner;

namespace {

// Tag bytes in DER: 0x30 is a SEQUENCE, and 0xA1 is the constructed tag [1] that CMS gives to the
// unsigned attributes of a signer. The cast is there because 0xA1 doesn't fit into a signed char.
constexpr char sequence = 0x30, unsignedAttributes = static_cast<char>(0xA1);

// True when `der` is exactly one SEQUENCE of definite length with nothing behind it.
// ASN1_get_object() moves `content` behind the header, so header and content together must make up
// the whole size: for 30 03 02 01 05 that is 2 + 3 = 5.
bool isSequence(std::string_view der) {
    const auto* const start = reinterpret_cast<const unsigned char*>(der.data());
    const unsigned char* content = start;
    long size = 0;
    int tag = 0, kind = 0;
    constexpr int definite = V_ASN1_CONSTRUCTED;
    // Only a definite length gives the constructed bit alone: an indefinite length adds 1, and an
    // error sets 0x80. Empty input is such an error, so front() isn't reached for it.
    return ASN1_get_object(&content, &size, &tag, &kind, static_cast<long>(der.size())) == definite &&
           der.front() == sequence && content - start + size == static_cast<long>(der.size());
}

// Returns the elements inside an element, whatever its tag. Null when the element is damaged.
SequenceOwner elementsIn(std::string element) {
    if (element.empty()) {
        return nullptr;
    }
    // The parser accepts nothing but the tag of a SEQUENCE, so elements tagged as a SET, [0] or
    // [1] are disguised as one. This changes a copy: the caller still has the real tag and needs
    // it for elementOf().
    element.front() = sequence;
    const auto* start = reinterpret_cast<const unsigned char*>(element.data());
    return SequenceOwner(d2i_ASN1_SEQUENCE_ANY(nullptr, &start, static_cast<long>(element.size())));
}

// Returns the encoding of a SEQUENCE, of a SET, or of an element whose type libcrypto doesn't know. libcrypto
// keeps this encoding unchanged. Returns "" for any other element.
std::string encodingOf(const ASN1_TYPE* element) {
    const bool isEncoded = element && (element->type == V_ASN1_SEQUENCE || element->type == V_ASN1_SET ||
                                       element->type == V_ASN1_OTHER);
    return isEncoded ? quillmark::copyOfAsn1(element->value.asn1_string) : std::string();
}

// Adds bytes that are already encoded as the last element. As V_ASN1_OTHER they are written out
// unchanged, without another tag or length around them. On failure the list stays as it was.
bool append(const SequenceOwner& elements, std::string_view encoding) {
    quillmark::CryptoOwner<ASN1_TYPE, ASN1_TYPE_free> element(ASN1_TYPE_new());
    ASN1_STRING* const bytes = ASN1_STRING_type_new(V_ASN1_OTHER);
    if (!element || !bytes) {
        return false;
    }
    // From here on the element owns `bytes`, and freeing the element frees both.
    ASN1_TYPE_set(element.get(), V_ASN1_OTHER, bytes);
    const bool isDone = ASN1_STRING_set(bytes, encoding.data(), static_cast<int>(encoding.size())) &&
                        sk_ASN1_TYPE_push(elements.get(), element.get()) > 0;
    // After a successful push the list holds the element, so the owner has to let go of it, or it
    // would be freed twice. After a failure the owner still frees it.
    return isDone && element.release();
}

// Returns the encoding of an element that has this tag and contains `elements`. Returns "" on failure.
std::string elementOf(char tag, const SequenceOwner& elements) {
    unsigned char* encoded = nullptr;
    // Because `encoded` is null, libcrypto allocates the buffer, which is freed below after the
    // copy. A negative length means failure and becomes 0, which gives "".
    const int length = elements ? i2d_ASN1_SEQUENCE_ANY(elements.get(), &encoded) : 0;
    std::string element(reinterpret_cast<char*>(encoded), static_cast<std::size_t>(std::max(length, 0)));
    OPENSSL_free(encoded);
    if (!element.empty()) {
        // The list is written as a SEQUENCE even when it is a SET, since libcrypto would sort the
        // elements of a SET. Changing the tag afterwards keeps their order, and the length still
        // fits because both tags take one byte.
        element.front() = tag;
    }
    return element;
}

// Returns the encoding of an attribute whose only value is the token, or "" on failure. The token
// is taken over as a complete SEQUENCE without a check of its form, so isSequence() must have
// accepted it before.
std::string tokenAttribute(std::string_view token) {
    const quillmark::AttributeOwner attribute(
        X509_ATTRIBUTE_create_by_NID(nullptr, NID_id_smime_aa_timeStampToken, V_ASN1_SEQUENCE, token.data(),
                                     static_cast<int>(token.size())));
    unsigned char* encoded = nullptr;
    const int length = attribute ? i2d_X509_ATTRIBUTE(attribute.get(), &encoded) : 0;
    const std::string encoding(reinterpret_cast<char*>(encoded),
                               static_cast<std::size_t>(std::max(length, 0)));
    OPENSSL_free(encoded);
    return encoding;
}

// An attribute is a SEQUENCE that begins with its type. Null or damaged elements need no check of
// their own: elementsIn() returns null for them, and the first element of a null list is null.
bool isTokenAttribute(const ASN1_TYPE* element) {
    const SequenceOwner parts = elementsIn(encodingOf(element));
    const ASN1_TYPE* const type = sk_ASN1_TYPE_value(parts.get(), 0);
    return type && type->type == V_ASN1_OBJECT &&
           OBJ_obj2nid(type->value.object) == NID_id_smime_aa_timeStampToken;
}

// Returns the signature with this time-stamp attribute, which replaces an older one. Returns "" when
// `element` is no signature. Unsigned attributes are the last part of a signer, and the signers are the last
// part of the signature. So the function calls itself for the last part, until it reaches the attributes.
// When there are several signers, it takes the first.
std::string withAttribute(const std::string& element, const std::string& attribute, int depth = 0) {
    // Depths count from the outside: 0 is the ContentInfo, 1 its [0] wrapper, 2 the SignedData, 3
    // the set of signers, 4 one signer and 5 its unsigned attributes.
    constexpr int signers = 3, signer = 4, attributes = 5;
    const SequenceOwner parts = elementsIn(element);
    const int count = sk_ASN1_TYPE_num(parts.get());
    if (depth == attributes) {
        // Runs backwards, because a deletion moves the later elements down and a forward loop
        // would skip one.
        for (int index = count - 1; index >= 0; --index) {
            if (isTokenAttribute(sk_ASN1_TYPE_value(parts.get(), index))) {
                // Deleting only takes the element off the list and returns it, so it must be freed
                // here.
                ASN1_TYPE_free(sk_ASN1_TYPE_delete(parts.get(), index));
            }
        }
        return append(parts, attribute) ? elementOf(element.front(), parts) : std::string();
    }
    // In an empty or unreadable element the index is negative. Then `part` is null, `old` is
    // empty, and "" travels up through all levels.
    ASN1_TYPE* const part = sk_ASN1_TYPE_value(parts.get(), depth == signers ? 0 : count - 1);
    const std::string old = encodingOf(part);
    // A signer without unsigned attributes ends with its signature value, an OCTET STRING, for
    // which encodingOf() returns "". The attributes are then created as a new last element that
    // holds just this one.
    if (depth == signer && !old.starts_with(unsignedAttributes)) {
        const SequenceOwner only(sk_ASN1_TYPE_new_null());
        const bool isAdded =
            part && append(only, attribute) && append(parts, elementOf(unsignedAttributes, only));
        return isAdded ? elementOf(element.front(), parts) : std::string();
    }
    const std::string changed = old.empty() ? old : withAttribute(old, attribute, depth + 1);
    // The changed part replaces the old bytes within its parent, and the parent is encoded again
    // with its own tag. This happens at each level on the way up, so every enclosing length grows
    // with the token.
    return !changed.empty() &&
                   ASN1_STRING_set(part->value.asn1_string, changed.data(), static_cast<int>(changed.size()))
               ? elementOf(element.front(), parts)
               : std::string();
}

}  // namespace

// Read from the encoding on each call, so it always fits the current encoding_. Empty when the
// encoding can't be read.
std::vector<unsigned char> PDFEncryptionSignature::signatureValue() const {
    const auto signature = SignedData::read(encoding_);
    const auto value = signature ? signature->signatureValue() : std::span<const unsigned char>();
    return {value.begin(), value.end()};
}

int PDFEncryptionSignature::generateNonce(int bits, std::vector<unsigned char>& nonce) {
    constexpr int largest = 20;
    // Rounds up to whole bytes: 64 bits give 8 bytes, 65 give 9. The limit of 20 bytes allows up
    // to 160 bits. Subtracting first avoids the overflow that bits + 7 could have.
    if (bits < 1 || (bits - 1) / 8 + 1 > largest) {
        return 0;
    }
    std::vector<unsigned char> bytes(static_cast<std::size_t>((bits - 1) / 8 + 1));
    if (!quillmark::randomBytes(std::as_writable_bytes(std::span(bytes)))) {
        return 0;
    }
    // Set only on success, so a caller's vector keeps its contents when this function returns 0.
    nonce = std::move(bytes);
    return 1;
}

// Returns the size of the digest in bytes, which is 0 when there is none.
int PDFEncryptionSignature::createDigest(const unsigned char* data, std::size_t length, const EVP_MD* digest,
                                         std::vector<unsigned char>& result) {
    result = quillmark::digestOf(digest, {data, length});
    return static_cast<int>(result.size());
}

// On entry, only the size of `digest` counts. A size that belongs to no known digest leads to
// SHA-1, so callers may get back a vector of another size than they passed. Returns 0 while there
// is no signature.
int PDFEncryptionSignature::getSignatureDigest(std::vector<unsigned char>& digest,
                                               std::vector<unsigned char>& signatureValue) {
    if (encoding_.empty()) {
        return 0;
    }
    const EVP_MD* algorithm = quillmark::digestBySize(digest.size());
    if (!algorithm) {
        algorithm = EVP_sha1();
        digest.resize(static_cast<std::size_t>(EVP_MD_get_size(algorithm)));
    }
    signatureValue = this->signatureValue();
    digest = quillmark::digestOf(algorithm, signatureValue);
    return !digest.empty();
}

// Puts the token into the signature, where it replaces an older token. All other bytes of the signature stay
// the same, except for the lengths of the elements that contain the token.
int PDFEncryptionSignature::embedToken(std::string_view token) {
    // The order matters: tokenAttribute() relies on the check by isSequence(). The result is built
    // apart from encoding_, which therefore stays untouched when any step fails.
    std::string stamped = isSequence(token) ? withAttribute(encoding_, tokenAttribute(token)) : std::string();
    if (stamped.empty()) {
        return 0;
    }
    encoding_ = std::move(stamped);
    return 1;
}

// Expects the bare token up to the end of the stream. Only embedTimeStampFile() unwraps a server's
// whole response.
int PDFEncryptionSignature::embedTimeStampToken(std::istream& token) {
    std::string bytes;
    return readAll(token, bytes) && embedToken(bytes);
}

int PDFEncryptionSignature::embedTimeStampFile(const char* path) {
    std::ifstream file(path ? path : "", std::ios::binary);
    std::string bytes;
    if (!file || !readAll(file, bytes)) {
        return fail("read time stamp rsp or time stamp token file fail");
    }
    // A response begins with its status, a token with its type.
    const SequenceOwner parts = elementsIn(bytes);
    const ASN1_TYPE* const first = sk_ASN1_TYPE_value(parts.get(), 0);
    const bool isResponse = first && first->type == V_ASN1_SEQUENCE;
    // The token is the second element of a response. A response without one gives "", which
    // embedToken() rejects.
    return embedToken(isResponse ? encodingOf(sk_ASN1_TYPE_value(parts.get(), 1)) : bytes);
}

IntegerOwner PDFEncryptionSignature::createNonce(int bits) {
    std::vector<unsigned char> bytes;
    IntegerOwner nonce(generateNonce(bits, bytes) ? ASN1_INTEGER_new() : nullptr);
    std::span<const unsigned char> rest = bytes;
    // Integers in DER have no superfluous leading zeros, so 00 00 5A becomes 5A. The last byte
    // stays even if it is 0, because an integer needs at least one. When the first bit is set,
    // libcrypto adds the 00 that keeps the number positive.
    while (rest.size() > 1 && rest.front() == 0) {
        rest = rest.subspan(1);
    }
    if (!nonce || !ASN1_STRING_set(nonce.get(), rest.data(), static_cast<int>(rest.size()))) {
        fail("could not create nonce");
        return nullptr;
    }
    return nonce;
}

// Builds a request for the current signature value. A null digest means SHA-1, and a null policy
// leaves the choice to the server. The setters of libcrypto copy what they get, so the local
// owners still free their own objects.
TimeStampRequestOwner PDFEncryptionSignature::createTimeStampQuery(const EVP_MD* digest, const char* policy,
                                                                   bool noNonce, bool certReq) {
    if (encoding_.empty()) {
        return nullptr;
    }
    if (!digest) {
        digest = EVP_sha1();
    }
    std::vector<unsigned char> hashed = quillmark::digestOf(digest, signatureValue());

    using quillmark::CryptoOwner;
    TimeStampRequestOwner query(TS_REQ_new());
    const CryptoOwner<TS_MSG_IMPRINT, TS_MSG_IMPRINT_free> imprint(TS_MSG_IMPRINT_new());
    const CryptoOwner<X509_ALGOR, X509_ALGOR_free> algorithm(X509_ALGOR_new());
    const CryptoOwner<ASN1_OBJECT, ASN1_OBJECT_free> policyId(policy ? OBJ_txt2obj(policy, 0) : nullptr);
    const IntegerOwner nonce = noNonce ? nullptr : createNonce(64);
    const auto setAlgorithm = [&] {
        return X509_ALGOR_set0(algorithm.get(), OBJ_nid2obj(EVP_MD_get_type(digest)), V_ASN1_NULL, nullptr) &&
               TS_MSG_IMPRINT_set_algo(imprint.get(), algorithm.get());
    };
    // The conditions run from top to bottom and stop at the first problem. So each object is
    // tested before a later step uses it: setAlgorithm() runs only when both `imprint` and
    // `algorithm` exist.
    const char* problem =
        !query                                ? "could not create query"
        : !TS_REQ_set_version(query.get(), 1) ? "could not set query version"
        : !imprint                            ? "could not create message print"
        : !algorithm                          ? "could not create algorithm"
        : !setAlgorithm()                     ? "could not set algorithm"
        : hashed.empty()                      ? "could not create digest"
        : !TS_MSG_IMPRINT_set_msg(imprint.get(), hashed.data(), static_cast<int>(hashed.size()))
            ? "could not set message"
        : !TS_REQ_set_msg_imprint(query.get(), imprint.get())          ? "could not set message print"
        : policy && !policyId                                          ? "could not create policy"
        : policy && !TS_REQ_set_policy_id(query.get(), policyId.get()) ? "could not set policy_id"
        : !noNonce && !nonce                                           ? "could not create nonce"
        : nonce && !TS_REQ_set_nonce(query.get(), nonce.get())         ? "could not set nonuce"
        : !TS_REQ_set_cert_req(query.get(), certReq)                   ? "could not setting certificate"
                                                                       : nullptr;
    if (problem) {
        fail(problem);
        return nullptr;
    }
    return query;
}

// Takes nothing but the digest algorithm from the token. The digest itself is computed anew from
// this signature, so the query describes what a token for this signature has to contain.
TimeStampRequestOwner PDFEncryptionSignature::createQueryFromToken(TS_TST_INFO* information) {
    if (!information) {
        fail("Response does not contain the time stamp token\n");
        return nullptr;
    }
    // These getters return pointers into `information`, which keeps owning them.
    const X509_ALGOR* algorithm = TS_MSG_IMPRINT_get_algo(TS_TST_INFO_get_msg_imprint(information));
    const EVP_MD* digest = EVP_get_digestbyobj(algorithm->algorithm);
    if (!digest) {
        fail("MD algorithm not supported");
        return nullptr;
    }
    return createTimeStampQuery(digest, nullptr, true, false);
}

int PDFEncryptionSignature::writeTimeStampQuery(std::ostream& out) {
    // SHA-1, no policy, no nonce, and a request for the server's certificate.
    const TimeStampRequestOwner query = createTimeStampQuery(nullptr, nullptr, true, true);
    return query ? writeDer<TS_REQ>(i2d_TS_REQ, out, query.get()) : fail("create query error");
}

int PDFEncryptionSignature::writeTimeStampQueryFile(const char* path) {
    if (!path) {
        return fail("time stamp request invalid");
    }
    const int result = writeFile(path, [this](std::ostream& out) { return writeTimeStampQuery(out); });
    // Only a negative result gets this message. Any other, even 0, is handed on unchanged.
    return result < 0 ? fail("write time stamp request error") : result;
}

}  // namespace PDF_Base
