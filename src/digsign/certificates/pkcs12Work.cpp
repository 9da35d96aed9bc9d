/*
 * Weighs how much work a PKCS#12 container asks for before anyone opens it, and takes the private
 * keys out of one. A single budget runs through the whole container: first the rounds of its
 * checksum, then part by part the rounds of each encryption and the cost of decoding each
 * certificate. Encrypted parts have to be decrypted on the way, because their bags may ask for
 * more work, so the weighing needs the password too. Taking out the keys draws on no budget, so a
 * caller that wants a limit has to ask for the weighing first.
 */
#include "digsign/certificates/pkcs12Work.h"

#include <openssl/x509.h>

#include <cstdint>
#include <initializer_list>

#include "digsign/certificates/pkcs12Container.h"
#include "platform/asn1Values.h"
#include "platform/cryptoObjects.h"
#include "platform/decodingCost.h"

namespace PDF_DigSign {

namespace {

using BagsOwner = quillmark::CryptoOwner<STACK_OF(PKCS12_SAFEBAG), [](STACK_OF(PKCS12_SAFEBAG) * bags) {
    sk_PKCS12_SAFEBAG_pop_free(bags, PKCS12_SAFEBAG_free);
}>;
using PartsOwner = quillmark::CryptoOwner<STACK_OF(PKCS7), [](STACK_OF(PKCS7) * parts) {
    sk_PKCS7_pop_free(parts, PKCS7_free);
}>;

// Every overload draws on the same count. A false result must end the walk at once, because
// factors that can't be used return false without lowering the count.
class WorkBudget {
public:
    explicit WorkBudget(const std::string& password) : password_(password) {}

    // False once it is spent. The rounds are what the factors make together.
    bool take(std::initializer_list<const ASN1_INTEGER*> factors) {
        std::int64_t rounds = 1;
        for (const ASN1_INTEGER* const factor : factors) {
            std::int64_t value = 0;
            // A factor that is negative or doesn't fit 64 bits is refused, as is a product that
            // overflows. For scrypt, 1048576 * 8 * 1 makes 8388608 rounds, which a full budget
            // covers; twice the first factor makes 16777216, which it doesn't.
            if (ASN1_INTEGER_get_int64(&value, factor) != 1 || value < 0 ||
                __builtin_mul_overflow(rounds, value, &rounds)) {
                return false;
            }
        }
        return take(rounds);
    }

    // What can't be read costs nothing.
    bool take(const X509_ALGOR& cipher) {
        const ASN1_OBJECT* kind = nullptr;
        int type = 0;
        const void* value = nullptr;
        X509_ALGOR_get0(&kind, &type, &value, &cipher);
        const auto* const parameters = static_cast<const ASN1_STRING*>(value);
        // The value is an ASN1_STRING only if the type says so. Absent parameters must not be read
        // through this pointer.
        if (type != V_ASN1_SEQUENCE) {
            return true;
        }
        if (OBJ_obj2nid(kind) == NID_pbes2) {
            const quillmark::CryptoOwner<PBE2PARAM, PBE2PARAM_free> both(
                static_cast<PBE2PARAM*>(ASN1_item_unpack(parameters, ASN1_ITEM_rptr(PBE2PARAM))));
            // PBES2 states no rounds itself: they are in the parameters of its key function.
            return !both || take(*both->keyfunc);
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

    bool take(PKCS7& part) {
        if (PKCS7_type_is_data(&part)) {
            return take(BagsOwner(PKCS12_unpack_p7data(&part)).get());
        }
        // The order matters: the rounds are taken before the decryption that spends them. With a
        // wrong password the unpacking gives null, which counts as no bags.
        return !PKCS7_type_is_encrypted(&part) || !part.d.encrypted || !part.d.encrypted->enc_data ||
               (take(*part.d.encrypted->enc_data->algorithm) &&
                take(BagsOwner(PKCS12_unpack_p7encdata(&part, password_.c_str(), -1)).get()));
    }

private:
    bool take(std::int64_t rounds) {
        // The last round still counts as covered: 300 rounds from 300 leave 0 and succeed, and one
        // more fails.
        left_ -= rounds;
        return left_ >= 0;
    }

    // Certificates in encrypted parts come to light here.
    bool takeCertificate(const PKCS12_SAFEBAG& bag) {
        const ASN1_TYPE* const content = PKCS12_SAFEBAG_get0_bag_obj(&bag);
        return !content || content->type != V_ASN1_OCTET_STRING ||
               take(quillmark::decodingCost(quillmark::copyOfAsn1(content->value.octet_string)));
    }

    bool take(const STACK_OF(PKCS12_SAFEBAG) * bags) {
        // The size of a null stack is -1, so the loop doesn't run. Nested bags come back to this
        // method and share the budget.
        for (int index = 0; index < sk_PKCS12_SAFEBAG_num(bags); ++index) {
            const PKCS12_SAFEBAG* const bag = sk_PKCS12_SAFEBAG_value(bags, index);
            const int kind = PKCS12_SAFEBAG_get_nid(bag);
            const X509_ALGOR* cipher = nullptr;
            if (kind == NID_pkcs8ShroudedKeyBag) {
                X509_SIG_get0(PKCS12_SAFEBAG_get0_pkcs8(bag), &cipher, nullptr);
            }
            if ((cipher && !take(*cipher)) || (kind == NID_certBag && !takeCertificate(*bag)) ||
                (kind == NID_safeContentsBag && !take(PKCS12_SAFEBAG_get0_safes(bag)))) {
                return false;
            }
        }
        return true;
    }

    // Only a reference: the password must outlive the budget.
    const std::string& password_;
    std::int64_t left_ = 10'000'000;  // real ones need some hundred thousand
};

}  // namespace

// True speaks of the work alone. A wrong password or unreadable parts also give true, since
// nothing more can be weighed.
bool opensSoon(const PKCS12& container, const std::string& password) {
    WorkBudget budget(password);
    const ASN1_INTEGER* rounds = nullptr;
    PKCS12_get0_mac(nullptr, nullptr, nullptr, &rounds, &container);
    // Without a checksum there are no rounds to take.
    if (rounds && !budget.take({rounds})) {
        return false;
    }
    const PartsOwner parts(PKCS12_unpack_authsafes(&container));
    for (int index = 0; index < sk_PKCS7_num(parts.get()); ++index) {
        if (!budget.take(*sk_PKCS7_value(parts.get(), index))) {
            return false;
        }
    }
    return true;
}

bool takesTooLongToOpen(std::istream& file, const std::string& password) {
    const quillmark::Pkcs12Owner container = containerIn(readWhole(file));
    // Input that holds no container gives false.
    return container && !opensSoon(*container, password);
}

// Returns the keys in the order of the container. What the password doesn't open is left out, so a
// wrong one may give an empty list.
std::vector<quillmark::KeyOwner> keysIn(const PKCS12& container, const std::string& password) {
    const int length = static_cast<int>(password.size());
    std::vector<quillmark::KeyOwner> keys;
    const PartsOwner parts(PKCS12_unpack_authsafes(&container));
    for (int place = 0; place < sk_PKCS7_num(parts.get()); ++place) {
        PKCS7* const part = sk_PKCS7_value(parts.get(), place);
        const BagsOwner bags(PKCS7_type_is_data(part)
                                 ? PKCS12_unpack_p7data(part)
                                 : PKCS12_unpack_p7encdata(part, password.c_str(), length));
        for (int index = 0; index < sk_PKCS12_SAFEBAG_num(bags.get()); ++index) {
            const PKCS12_SAFEBAG* const bag = sk_PKCS12_SAFEBAG_value(bags.get(), index);
            const quillmark::CryptoOwner<PKCS8_PRIV_KEY_INFO, PKCS8_PRIV_KEY_INFO_free> decrypted(
                PKCS12_SAFEBAG_get_nid(bag) == NID_pkcs8ShroudedKeyBag
                    ? PKCS12_decrypt_skey(bag, password.c_str(), length)
                    : nullptr);
            // A decrypted key belongs to the owner above, a plain one to its bag. Bags of other
            // kinds give null here and are passed over.
            const auto* const content = decrypted ? decrypted.get() : PKCS12_SAFEBAG_get0_p8inf(bag);
            if (quillmark::KeyOwner key(content ? EVP_PKCS82PKEY(content) : nullptr); key) {
                keys.push_back(std::move(key));
            }
        }
    }
    return keys;
}

}  // namespace PDF_DigSign
