// A program can define its own method for RSA keys only with deprecated functions of libcrypto.
#define OPENSSL_SUPPRESS_DEPRECATED

#include "platform/keystore/storeKey.h"

#include <openssl/core_names.h>
#include <openssl/rsa.h>

#include <algorithm>
#include <memory>

// The application data of each RSA object holds a StoredKey, which names the store and the certificate. To
// sign or decrypt, our method calls this store. libcrypto's default method does everything that needs only
// the public key.

namespace quillmark {

namespace {

struct StoredKey {
    KeyStore store;
    Fingerprint fingerprint;
};

using RsaOwner = CryptoOwner<RSA, RSA_free>;

int recordIndex() {
    static const int index = RSA_get_ex_new_index(0, nullptr, nullptr, nullptr, nullptr);
    return index;
}

StoredKey* recordOf(const RSA* rsa) {
    return static_cast<StoredKey*>(RSA_get_ex_data(rsa, recordIndex()));
}

int finish(RSA* rsa) {
    delete recordOf(rsa);
    RSA_set_ex_data(rsa, recordIndex(), nullptr);
    return RSA_meth_get_finish(RSA_PKCS1_OpenSSL())(rsa);
}

int sign(int digestType, const unsigned char* digest, unsigned length, unsigned char* signature,
         unsigned* signatureLength, const RSA* rsa) {
    const StoredKey* key = recordOf(rsa);
    const auto made = key ? key->store.sign(key->fingerprint, digestType, {digest, length}) : std::nullopt;
    if (!made || made->size() != static_cast<std::size_t>(RSA_size(rsa))) {
        return 0;
    }
    std::copy(made->begin(), made->end(), signature);
    *signatureLength = static_cast<unsigned>(made->size());
    return 1;
}

int privateEncrypt(int, const unsigned char*, unsigned char*, RSA*, int) {
    return -1;
}

int privateDecrypt(int length, const unsigned char* input, unsigned char* output, RSA* rsa, int padding) {
    const StoredKey* key = recordOf(rsa);
    if (!key || length < 0 || padding != RSA_PKCS1_PADDING) {
        return -1;
    }
    auto content = key->store.decrypt(key->fingerprint, {input, static_cast<std::size_t>(length)});
    if (!content) {
        return -1;
    }
    std::copy(content->begin(), content->end(), output);
    OPENSSL_cleanse(content->data(), content->size());
    return static_cast<int>(content->size());
}

const RSA_METHOD* storeMethod() {
    static const RSA_METHOD* method = [] {
        RSA_METHOD* made = RSA_meth_dup(RSA_PKCS1_OpenSSL());
        // The name stays: programs that get such a key can ask libcrypto for it.
        const bool complete = made && RSA_meth_set1_name(made, "CryptAPI RSA method") &&
                              RSA_meth_set_finish(made, finish) && RSA_meth_set_sign(made, sign) &&
                              RSA_meth_set_priv_enc(made, privateEncrypt) &&
                              RSA_meth_set_priv_dec(made, privateDecrypt);
        return complete ? made : nullptr;
    }();
    return method;
}

BignumOwner numberOf(const EVP_PKEY* key, const char* name) {
    BIGNUM* number = nullptr;
    EVP_PKEY_get_bn_param(key, name, &number);
    return BignumOwner(number);
}

}  // namespace

KeyOwner makeStoreKey(const X509& certificate) {
    auto record =
        std::make_unique<StoredKey>(StoredKey{KeyStore(StoreKind::personal), fingerprintOf(certificate)});
    if (!storeMethod() || !record->store.hasKey(record->fingerprint)) {
        return nullptr;
    }
    const EVP_PKEY* publicKey = X509_get0_pubkey(&certificate);
    BignumOwner modulus = numberOf(publicKey, OSSL_PKEY_PARAM_RSA_N);
    BignumOwner exponent = numberOf(publicKey, OSSL_PKEY_PARAM_RSA_E);
    RsaOwner rsa(RSA_new());
    KeyOwner key(EVP_PKEY_new());
    if (!modulus || !exponent || !rsa || !key) {
        return nullptr;
    }
    RSA_set0_key(rsa.get(), modulus.release(), exponent.release(), nullptr);
    // The method has to be set before the key object takes the RSA object: at that moment libcrypto looks
    // whether the method is its own.
    if (!RSA_set_method(rsa.get(), storeMethod()) ||
        !RSA_set_ex_data(rsa.get(), recordIndex(), record.get())) {
        return nullptr;
    }
    record.release();
    if (!EVP_PKEY_assign_RSA(key.get(), rsa.get())) {
        return nullptr;
    }
    rsa.release();
    return key;
}

}  // namespace quillmark
