#pragma once

// Owners of libcrypto's objects, for the project's own sources; not installed.

#include <openssl/bio.h>
#include <openssl/bn.h>
#include <openssl/evp.h>
#include <openssl/pkcs12.h>
#include <openssl/pkcs7.h>
#include <openssl/ts.h>
#include <openssl/x509.h>
#include <openssl/x509v3.h>

#include "platform/owner.h"

namespace quillmark {

template <typename T, auto release>
using CryptoOwner = Owner<T, release>;

inline void releaseElements(ASN1_SEQUENCE_ANY* elements) {
    sk_ASN1_TYPE_pop_free(elements, ASN1_TYPE_free);
}

inline void releaseCertificates(STACK_OF(X509) * certificates) {
    sk_X509_pop_free(certificates, X509_free);
}

using AttributeOwner = CryptoOwner<X509_ATTRIBUTE, X509_ATTRIBUTE_free>;
using BioOwner = CryptoOwner<BIO, BIO_free_all>;
using BignumOwner = CryptoOwner<BIGNUM, BN_free>;
using CipherContextOwner = CryptoOwner<EVP_CIPHER_CTX, EVP_CIPHER_CTX_free>;
using DigestContextOwner = CryptoOwner<EVP_MD_CTX, EVP_MD_CTX_free>;
using ExtensionOwner = CryptoOwner<X509_EXTENSION, X509_EXTENSION_free>;
using IntegerOwner = CryptoOwner<ASN1_INTEGER, ASN1_INTEGER_free>;
using KeyOwner = CryptoOwner<EVP_PKEY, EVP_PKEY_free>;
using ObjectIdOwner = CryptoOwner<ASN1_OBJECT, ASN1_OBJECT_free>;
using Pkcs12Owner = CryptoOwner<PKCS12, PKCS12_free>;
using Pkcs7Owner = CryptoOwner<PKCS7, PKCS7_free>;
using SequenceOwner = CryptoOwner<ASN1_SEQUENCE_ANY, releaseElements>;  // also owns the elements
using TimeStampInfoOwner = CryptoOwner<TS_TST_INFO, TS_TST_INFO_free>;
using TimeStampRequestOwner = CryptoOwner<TS_REQ, TS_REQ_free>;
using TimeStampResponseOwner = CryptoOwner<TS_RESP, TS_RESP_free>;
using TimeStampVerifierOwner = CryptoOwner<TS_VERIFY_CTX, TS_VERIFY_CTX_free>;
using X509Owner = CryptoOwner<X509, X509_free>;
using X509CrlOwner = CryptoOwner<X509_CRL, X509_CRL_free>;
using X509NameOwner = CryptoOwner<X509_NAME, X509_NAME_free>;
using X509StackOwner = CryptoOwner<STACK_OF(X509), releaseCertificates>;  // also owns the certificates
using X509StoreOwner = CryptoOwner<X509_STORE, X509_STORE_free>;
using X509StoreContextOwner = CryptoOwner<X509_STORE_CTX, X509_STORE_CTX_free>;

// Makes one more owner of the same certificate.
inline X509Owner shared(X509* certificate) {
    X509_up_ref(certificate);
    return X509Owner(certificate);
}

}  // namespace quillmark
