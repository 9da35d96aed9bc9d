// The part of a signature that concerns time stamps. A requester gets a nonce and the digest of the signature
// value, fetches a token for them, and the token joins the signature as an attribute that is not signed.

#include <fstream>
#include <sstream>

#include "pdfbase/signature/encryptionSignature.h"
#include "platform/asn1Values.h"
#include "platform/digest.h"
#include "platform/fileReplacement.h"
#include "platform/randomBytes.h"

namespace PDF_Base {

using quillmark::IntegerOwner;
using quillmark::Pkcs7Owner;
using quillmark::TimeStampRequestOwner;

int PDFEncryptionSignature::generateNonce(int bits, std::vector<unsigned char>& nonce) {
    constexpr int largest = 20;
    if (bits < 1 || (bits - 1) / 8 + 1 > largest) {
        return 0;
    }
    std::vector<unsigned char> bytes(static_cast<std::size_t>((bits - 1) / 8 + 1));
    if (!quillmark::randomBytes(std::as_writable_bytes(std::span(bytes)))) {
        return 0;
    }
    nonce = std::move(bytes);
    return 1;
}

int PDFEncryptionSignature::createDigest(const unsigned char* data, std::size_t length, const EVP_MD* digest,
                                         std::vector<unsigned char>& result) {
    result = quillmark::digestOf(digest, {data, length});
    return static_cast<int>(result.size());
}

int PDFEncryptionSignature::getSignatureDigest(std::vector<unsigned char>& digest,
                                               std::vector<unsigned char>& signatureValue) {
    if (!signature_) {
        return 0;
    }
    const EVP_MD* algorithm = quillmark::digestBySize(digest.size());
    if (!algorithm) {
        algorithm = EVP_sha1();
        digest.resize(static_cast<std::size_t>(EVP_MD_get_size(algorithm)));
    }
    for (const PKCS7_SIGNER_INFO* signer : signers()) {
        const auto value = quillmark::bytesOfAsn1(signer->enc_digest);
        if (!createDigest(value.data(), value.size(), algorithm, digest)) {
            return 0;
        }
        signatureValue.assign(value.begin(), value.end());
    }
    return 1;
}

// Anything but one whole PKCS#7 object would break the encoding of the signature around it.
int PDFEncryptionSignature::embedToken(std::string_view token) {
    const auto* start = reinterpret_cast<const unsigned char*>(token.data());
    const unsigned char* end = start;
    const Pkcs7Owner parsed(d2i_PKCS7(nullptr, &end, static_cast<long>(token.size())));
    if (!parsed || end != start + token.size() || !PKCS7_type_is_signed(parsed.get())) {
        return 0;
    }
    encoding_.clear();
    const std::vector<PKCS7_SIGNER_INFO*> infos = signers();
    for (PKCS7_SIGNER_INFO* signer : infos) {
        quillmark::CryptoOwner<ASN1_STRING, ASN1_STRING_free> value(ASN1_STRING_type_new(V_ASN1_SEQUENCE));
        if (!value || !ASN1_STRING_set(value.get(), start, static_cast<int>(token.size())) ||
            !PKCS7_add_attribute(signer, NID_id_smime_aa_timeStampToken, V_ASN1_SEQUENCE, value.get())) {
            return 0;
        }
        value.release();
    }
    return !infos.empty();
}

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
    if (embedToken(bytes)) {
        return 1;
    }
    const auto* start = reinterpret_cast<const unsigned char*>(bytes.data());
    const quillmark::TimeStampResponseOwner response(
        d2i_TS_RESP(nullptr, &start, static_cast<long>(bytes.size())));
    std::ostringstream token;
    return response && writeDer<PKCS7>(i2d_PKCS7, token, TS_RESP_get_token(response.get())) &&
           embedToken(token.str());
}

IntegerOwner PDFEncryptionSignature::createNonce(int bits) {
    std::vector<unsigned char> bytes;
    IntegerOwner nonce(generateNonce(bits, bytes) ? ASN1_INTEGER_new() : nullptr);
    std::span<const unsigned char> rest = bytes;
    while (rest.size() > 1 && rest.front() == 0) {
        rest = rest.subspan(1);
    }
    if (!nonce || !ASN1_STRING_set(nonce.get(), rest.data(), static_cast<int>(rest.size()))) {
        fail("could not create nonce");
        return nullptr;
    }
    return nonce;
}

TimeStampRequestOwner PDFEncryptionSignature::createTimeStampQuery(const EVP_MD* digest, const char* policy,
                                                                   bool noNonce, bool certReq) {
    if (!signature_) {
        return nullptr;
    }
    if (!digest) {
        digest = EVP_sha1();
    }
    std::vector<unsigned char> hashed;
    for (const PKCS7_SIGNER_INFO* signer : signers()) {
        const auto value = quillmark::bytesOfAsn1(signer->enc_digest);
        if (!createDigest(value.data(), value.size(), digest, hashed)) {
            fail("could not create digest");
            return nullptr;
        }
    }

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

TimeStampRequestOwner PDFEncryptionSignature::createQueryFromToken(TS_TST_INFO* information) {
    if (!information) {
        fail("Response does not contain the time stamp token\n");
        return nullptr;
    }
    const X509_ALGOR* algorithm = TS_MSG_IMPRINT_get_algo(TS_TST_INFO_get_msg_imprint(information));
    const EVP_MD* digest = EVP_get_digestbyobj(algorithm->algorithm);
    if (!digest) {
        fail("MD algorithm not supported");
        return nullptr;
    }
    return createTimeStampQuery(digest, nullptr, true, false);
}

int PDFEncryptionSignature::writeTimeStampQuery(std::ostream& out) {
    const TimeStampRequestOwner query = createTimeStampQuery(nullptr, nullptr, true, true);
    return query ? writeDer<TS_REQ>(i2d_TS_REQ, out, query.get()) : fail("create query error");
}

int PDFEncryptionSignature::writeTimeStampQueryFile(const char* path) {
    if (!path) {
        return fail("time stamp request invalid");
    }
    quillmark::FileReplacement file(path);
    if (!file.isOpen()) {
        return fail("write time stamp request error");
    }
    return writeTimeStampQuery(file.stream()) && file.commit();
}

}  // namespace PDF_Base
