/*
 * Builds a signed PKCS#7 message up to the point where its content can be written. Each step runs
 * only if those before it succeeded; after a failure the owner frees the unfinished message and
 * the caller gets null.
 */
#include "platform/signedMessage.h"

#include <openssl/ess.h>

namespace quillmark {

namespace {

bool nameCertificate(PKCS7_SIGNER_INFO& signer, const X509& certificate) {
    const CryptoOwner<ESS_SIGNING_CERT_V2, ESS_SIGNING_CERT_V2_free> named(
        OSSL_ESS_signing_cert_v2_new_init(EVP_sha256(), &certificate, nullptr, 0));
    CryptoOwner<ASN1_STRING, ASN1_STRING_free> value(
        named ? ASN1_item_pack(named.get(), ASN1_ITEM_rptr(ESS_SIGNING_CERT_V2), nullptr) : nullptr);
    // The attribute takes over the string only once it has been added, so release() must come
    // last; until then `value` still frees it.
    return value &&
           PKCS7_add_signed_attribute(&signer, NID_id_smime_aa_signingCertificateV2, V_ASN1_SEQUENCE,
                                      value.get()) == 1 &&
           value.release();
}

}  // namespace

Pkcs7Owner startSignedMessage(X509* certificate, EVP_PKEY* key, const EVP_MD* digest) {
    Pkcs7Owner message(certificate && key && digest ? PKCS7_new() : nullptr);
    // The type must be set first, since a message without a type takes no signer. The signer
    // belongs to `message` and must not be freed here.
    PKCS7_SIGNER_INFO* const signer = message && PKCS7_set_type(message.get(), NID_pkcs7_signed) == 1
                                          ? PKCS7_add_signature(message.get(), certificate, key, digest)
                                          : nullptr;
    const bool isComplete = signer &&
                            PKCS7_add_signed_attribute(signer, NID_pkcs9_contentType, V_ASN1_OBJECT,
                                                       OBJ_nid2obj(NID_pkcs7_data)) == 1 &&
                            nameCertificate(*signer, *certificate) &&
                            PKCS7_add_certificate(message.get(), certificate) == 1 &&
                            PKCS7_content_new(message.get(), NID_pkcs7_data) == 1;
    return isComplete ? std::move(message) : nullptr;
}

}  // namespace quillmark
