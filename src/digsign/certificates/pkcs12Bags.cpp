#include "digsign/certificates/pkcs12Bags.h"

#include <openssl/x509.h>

#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <utility>

#include "platform/decodingCost.h"

namespace PDF_DigSign {

namespace {

using BagsOwner = quillmark::CryptoOwner<STACK_OF(PKCS12_SAFEBAG), [](STACK_OF(PKCS12_SAFEBAG) * bags) {
    sk_PKCS12_SAFEBAG_pop_free(bags, PKCS12_SAFEBAG_free);
}>;
using PartsOwner = quillmark::CryptoOwner<STACK_OF(PKCS7), [](STACK_OF(PKCS7) * parts) {
    sk_PKCS7_pop_free(parts, PKCS7_free);
}>;
using KeyInformationOwner = quillmark::CryptoOwner<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free>;

class WorkBudget {
public:
    bool isSpent() const { return left_ < 0; }

    // Returns false once the budget is spent.
    bool take(std::int64_t rounds) {
        left_ -= rounds;
        return !isSpent();
    }

    // The number of rounds is the product of the factors.
    bool take(std::initializer_list<const ASN1_INTEGER*> factors) {
        std::int64_t rounds = 1;
        for (const ASN1_INTEGER* const factor : factors) {
            std::int64_t value = 0;
            if (ASN1_INTEGER_get_int64(&value, factor) != 1 || value < 0 ||
                __builtin_mul_overflow(rounds, value, &rounds)) {
                left_ = -1;
                return false;
            }
        }
        return take(rounds);
    }

    // Takes the rounds that the cipher states. Parameters that libcrypto can't use cost nothing.
    bool take(const X509_ALGOR& cipher) {
        const ASN1_OBJECT* kind = nullptr;
        int type = 0;
        const void* value = nullptr;
        X509_ALGOR_get0(&kind, &type, &value, &cipher);
        const auto* const parameters = static_cast<const ASN1_STRING*>(value);
        if (type != V_ASN1_SEQUENCE) {
            return true;
        }
        if (OBJ_obj2nid(kind) == NID_pbes2) {
            const quillmark::CryptoOwner<PBE2PARAM, PBE2PARAM_free> both(
                static_cast<PBE2PARAM*>(ASN1_item_unpack(parameters, ASN1_ITEM_rptr(PBE2PARAM))));
            // PBES2 names the function that makes the key. libcrypto refuses another PBES2 as this function,
            // so that one costs nothing. It isn't read, because a file could have thousands of them in each
            // other.
            return !both || OBJ_obj2nid(both->keyfunc->algorithm) == NID_pbes2 || take(*both->keyfunc);
        }
        if (OBJ_obj2nid(kind) == NID_id_pbkdf2) {
            const quillmark::CryptoOwner<PBKDF2PARAM, PBKDF2PARAM_free> key(
                static_cast<PBKDF2PARAM*>(ASN1_item_unpack(parameters, ASN1_ITEM_rptr(PBKDF2PARAM))));
            return !key || take({key->iter});
        }
        if (OBJ_obj2nid(kind) == NID_id_scrypt) {
            const quillmark::CryptoOwner<SCRYPT_PARAMS, SCRYPT_PARAMS_free> key(
                static_cast<SCRYPT_PARAMS*>(ASN1_item_unpack(parameters, ASN1_ITEM_rptr(SCRYPT_PARAMS))));
            return !key || take({key->costParameter, key->blockSize, key->parallelizationParameter});
        }
        const quillmark::CryptoOwner<PBEPARAM, PBEPARAM_free> old(
            static_cast<PBEPARAM*>(ASN1_item_unpack(parameters, ASN1_ITEM_rptr(PBEPARAM))));
        return !old || take({old->iter});
    }

private:
    std::int64_t left_ = 10'000'000;  // real containers need some hundred thousand rounds
};

// Reads a container. The work of every step is taken from the budget before the step is done. The functions
// return false when the password doesn't fit, the container is damaged or the budget is spent.
class BagReader {
public:
    BagReader(Pkcs12Bags& found, const char* password) : found_(found), password_(password) {}

    bool isTooCostly() const { return budget_.isSpent(); }

    bool read(PKCS12& container) {
        if (!fitsPassword(container)) {
            return false;
        }
        const PartsOwner parts(PKCS12_unpack_authsafes(&container));
        for (int index = 0; index < sk_PKCS7_num(parts.get()); ++index) {
            if (!read(*sk_PKCS7_value(parts.get(), index))) {
                return false;
            }
        }
        return parts && !(hasLockedKey_ && found_.keys.empty());
    }

private:
    bool fitsPassword(PKCS12& container) {
        const ASN1_INTEGER* rounds = nullptr;
        PKCS12_get0_mac(nullptr, nullptr, nullptr, &rounds, &container);
        if (rounds && !budget_.take({rounds})) {
            return false;
        }
        const auto isRight = [&] { return PKCS12_verify_mac(&container, password_, -1) == 1; };
        const bool hasSum = PKCS12_mac_present(&container) == 1;
        if (*password_ == '\0' && !(hasSum && isRight())) {
            password_ = nullptr;  // no password isn't the same as an empty one
        }
        return !hasSum || isRight();
    }

    bool read(PKCS7& part) {
        if (PKCS7_type_is_data(&part)) {
            return read(BagsOwner(PKCS12_unpack_p7data(&part)).get());
        }
        if (!PKCS7_type_is_encrypted(&part)) {
            return true;  // other parts, such as those encrypted for a public key, are skipped
        }
        return part.d.encrypted && part.d.encrypted->enc_data &&
               budget_.take(*part.d.encrypted->enc_data->algorithm) &&
               read(BagsOwner(PKCS12_unpack_p7encdata(&part, password_, -1)).get());
    }

    bool read(const STACK_OF(PKCS12_SAFEBAG) * bags) {
        for (int index = 0; index < sk_PKCS12_SAFEBAG_num(bags); ++index) {
            if (!read(*sk_PKCS12_SAFEBAG_value(bags, index))) {
                return false;
            }
        }
        return bags;
    }

    bool read(const PKCS12_SAFEBAG& bag) {
        switch (PKCS12_SAFEBAG_get_nid(&bag)) {
            case NID_keyBag:
                return readKey(PKCS12_SAFEBAG_get0_p8inf(&bag));
            case NID_pkcs8ShroudedKeyBag: {
                const X509_ALGOR* cipher = nullptr;
                X509_SIG_get0(PKCS12_SAFEBAG_get0_pkcs8(&bag), &cipher, nullptr);
                return budget_.take(*cipher) &&
                       readKey(KeyInformationOwner(PKCS12_decrypt_skey(&bag, password_, -1)).get());
            }
            case NID_certBag:
                return PKCS12_SAFEBAG_get_bag_nid(&bag) != NID_x509Certificate || readCertificate(bag);
            case NID_safeContentsBag:
                return read(PKCS12_SAFEBAG_get0_safes(&bag));
            default:
                return true;
        }
    }

    // Each key may have a password of its own: a key that this password doesn't open is left out.
    bool readKey(const PKCS8_PRIV_KEY_INFO* information) {
        // Each key costs at least this much, because it is compared with all certificates. Nobody has
        // hundreds of keys.
        constexpr std::int64_t least = 100'000;
        if (!budget_.take(least + (information ? quillmark::decodingCost(*information) : 0))) {
            return false;
        }
        quillmark::KeyOwner key(information ? EVP_PKCS82PKEY(information) : nullptr);
        hasLockedKey_ |= !key;
        if (key) {
            found_.keys.push_back(std::move(key));
        }
        return true;
    }

    bool readCertificate(const PKCS12_SAFEBAG& bag) {
        unsigned char* encoded = nullptr;
        const int size = std::max(i2d_PKCS12_SAFEBAG(&bag, &encoded), 0);
        const std::int64_t cost =
            quillmark::decodingCost({reinterpret_cast<const char*>(encoded), static_cast<std::size_t>(size)});
        OPENSSL_free(encoded);
        if (!budget_.take(cost)) {
            return false;
        }
        quillmark::X509Owner certificate(PKCS12_SAFEBAG_get1_cert(&bag));
        if (!certificate) {
            return false;
        }
        const quillmark::CryptoOwner<char, [](char* text) { OPENSSL_free(text); }> name(
            PKCS12_get_friendlyname(const_cast<PKCS12_SAFEBAG*>(&bag)));
        if (name) {  // the name goes with the certificate into other containers
            X509_alias_set1(certificate.get(), reinterpret_cast<unsigned char*>(name.get()), -1);
        }
        found_.certificates.push_back(std::move(certificate));
        return true;
    }

    Pkcs12Bags& found_;
    const char* password_;
    WorkBudget budget_;
    bool hasLockedKey_ = false;
};

}  // namespace

Pkcs12Bags::Pkcs12Bags(PKCS12& container, const char* password) {
    BagReader reader(*this, password);
    state = reader.read(container) ? State::open : reader.isTooCostly() ? State::costly : State::locked;
}

}  // namespace PDF_DigSign
