#include "digsign/trust/certificateRules.h"

#include <openssl/core_names.h>
#include <openssl/rsa.h>
#include <openssl/x509v3.h>

#include <algorithm>
#include <array>
#include <span>
#include <string_view>

#include "pdfbase/signature/signedData.h"
#include "platform/asn1Values.h"
#include "platform/cryptoObjects.h"

namespace PDF_DigSign {

namespace {

// Usages that have nothing to do with documents.
constexpr int otherUsages[] = {NID_server_auth, NID_code_sign, NID_OCSP_sign, NID_time_stamp};

bool isAmong(std::span<const std::string_view> numbers, const ASN1_OBJECT* object) {
    std::array<char, 80> text{};
    OBJ_obj2txt(text.data(), text.size(), object, 1);
    return std::ranges::find(numbers, std::string_view(text.data())) != numbers.end();
}

bool isForDocuments(const ASN1_OBJECT* usage) {
    constexpr std::string_view documentSigning[] = {"1.3.6.1.5.5.7.3.36", "1.2.840.113583.1.1.5",
                                                    "1.3.6.1.4.1.311.10.3.12"};
    const int known = OBJ_obj2nid(usage);
    return known == NID_anyExtendedKeyUsage || known == NID_email_protect || isAmong(documentSigning, usage);
}

// Whether the statements in a qualified certificate only inform. Other statements limit how much a contract
// may be worth, or are unknown here.
bool isInformative(const ASN1_OCTET_STRING* qcStatements) {
    constexpr std::string_view informative[] = {
        "1.3.6.1.5.5.7.11.1",  // how the owner's name is to be read
        "1.3.6.1.5.5.7.11.2",
        "0.4.0.1862.1.1",  // the certificate is qualified
        "0.4.0.1862.1.3",  // how long the authority keeps its records
        "0.4.0.1862.1.4",  // the key is in a secure device
        "0.4.0.1862.1.5",  // where the authority's terms can be read
        "0.4.0.1862.1.6",  // whether the certificate is for signatures, seals or web sites
        "0.4.0.1862.1.7",  // the country whose law counts
    };
    constexpr std::size_t mostBytes = 10'000;  // honest statements have a few hundred
    const auto bytes = quillmark::bytesOfAsn1(qcStatements);
    const unsigned char* start = bytes.data();
    // The statements can be read as algorithms, which have the same form: an object identifier and its
    // parameters.
    const quillmark::CryptoOwner<X509_ALGORS,
                                 [](X509_ALGORS* list) { sk_X509_ALGOR_pop_free(list, X509_ALGOR_free); }>
        statements(bytes.size() <= mostBytes
                       ? d2i_X509_ALGORS(nullptr, &start, static_cast<long>(bytes.size()))
                       : nullptr);
    bool areKnown = statements != nullptr;
    for (int index = 0; index < sk_X509_ALGOR_num(statements.get()); ++index) {
        areKnown &= isAmong(informative, sk_X509_ALGOR_value(statements.get(), index)->algorithm);
    }
    return areKnown;
}

bool makesUnknownDemand(const X509& certificate) {
    if (!(X509_get_extension_flags(const_cast<X509*>(&certificate)) & EXFLAG_CRITICAL)) {
        return false;
    }
    for (int place = -1; (place = X509_get_ext_by_critical(&certificate, 1, place)) >= 0;) {
        X509_EXTENSION* const extension = X509_get_ext(&certificate, place);
        if (!X509_supported_extension(extension) &&
            (OBJ_obj2nid(X509_EXTENSION_get_object(extension)) != NID_qcStatements ||
             !isInformative(X509_EXTENSION_get_data(extension)))) {
            return true;
        }
    }
    return false;
}

bool hasWeakKey(const X509& certificate) {
    constexpr int smallestModulus = 1024;
    constexpr BN_ULONG smallestExponent = 3;
    const EVP_PKEY* const key = X509_get0_pubkey(&certificate);
    const int kind = key ? EVP_PKEY_get_base_id(key) : EVP_PKEY_NONE;
    if (kind == EVP_PKEY_DH || kind == EVP_PKEY_DHX) {
        return false;  // nobody signs with such a key, and checking it can take long
    }
    if (kind != EVP_PKEY_RSA && kind != EVP_PKEY_RSA_PSS) {
        constexpr int smallestStrength = 80;  // the strength of the smallest RSA key that is accepted
        const quillmark::CryptoOwner<EVP_PKEY_CTX, EVP_PKEY_CTX_free> context(
            key ? EVP_PKEY_CTX_new_from_pkey(nullptr, const_cast<EVP_PKEY*>(key), nullptr) : nullptr);
        // libcrypto's check comes last, because it takes long when the numbers of the key are large.
        return key &&
               (EVP_PKEY_get_security_bits(key) < smallestStrength ||
                PDF_Base::mayFitForeignSignature(*key) || EVP_PKEY_public_check_quick(context.get()) != 1);
    }
    BIGNUM* number = nullptr;
    EVP_PKEY_get_bn_param(key, OSSL_PKEY_PARAM_RSA_E, &number);
    const quillmark::BignumOwner exponent(number);
    const quillmark::BignumOwner smallest(BN_new());
    return !exponent || !smallest || !BN_set_word(smallest.get(), smallestExponent) ||
           BN_cmp(exponent.get(), smallest.get()) < 0 || EVP_PKEY_get_bits(key) < smallestModulus ||
           PDF_Base::mayFitForeignSignature(*key);
}

struct Purposes {
    bool documents, timeStamps;
};

// The purposes that the certificate's extended key usage allows. A certificate without this extension allows
// both purposes.
Purposes purposesOf(const X509& certificate) {
    int critical = 0;
    const quillmark::CryptoOwner<EXTENDED_KEY_USAGE, EXTENDED_KEY_USAGE_free> usages(
        static_cast<EXTENDED_KEY_USAGE*>(
            X509_get_ext_d2i(&certificate, NID_ext_key_usage, &critical, nullptr)));
    if (!usages) {
        const bool isUnlimited = critical == -1;  // -1: there is no such extension; else it is damaged
        return {isUnlimited, isUnlimited};
    }
    bool isForDocument = false, hasOtherUse = false, stamps = false;
    for (int index = 0; index < sk_ASN1_OBJECT_num(usages.get()); ++index) {
        const ASN1_OBJECT* const usage = sk_ASN1_OBJECT_value(usages.get(), index);
        const int known = OBJ_obj2nid(usage);
        isForDocument |= isForDocuments(usage);
        hasOtherUse |= std::ranges::find(otherUsages, known) != std::end(otherUsages);
        stamps |= known == NID_time_stamp || known == NID_anyExtendedKeyUsage;
    }
    return {isForDocument || !hasOtherUse, stamps};
}

}  // namespace

bool maySign(const X509& certificate) {
    // X509_get_key_usage() gives all bits when the certificate states no usage, and none when it is damaged.
    return (X509_get_key_usage(const_cast<X509*>(&certificate)) &
            (KU_DIGITAL_SIGNATURE | KU_NON_REPUDIATION)) &&
           purposesOf(certificate).documents;
}

bool mayIssueFor(const X509& issuer, const X509& certificate) {
    const Purposes wanted = purposesOf(certificate), allowed = purposesOf(issuer);
    // X509_check_purpose() decides who may make time stamps, here and in SignedData::judgeStamp(). The same
    // certificate may also be for documents.
    const bool stamps =
        X509_check_purpose(const_cast<X509*>(&certificate), X509_PURPOSE_TIMESTAMP_SIGN, 0) == 1;
    return (!stamps || allowed.timeStamps) &&
           (wanted.documents ? allowed.documents : !wanted.timeStamps || allowed.timeStamps);
}

bool isStrong(const X509& certificate) {
    return !makesUnknownDemand(certificate) && !hasWeakKey(certificate);
}

bool isForgeable(const X509_ALGOR& algorithm) {
    const int kind = OBJ_obj2nid(algorithm.algorithm);
    int digest = NID_undef;
    if (kind == NID_rsassaPss) {  // PSS names its digest among the parameters
        const quillmark::CryptoOwner<RSA_PSS_PARAMS, RSA_PSS_PARAMS_free> parameters(
            static_cast<RSA_PSS_PARAMS*>(
                ASN1_TYPE_unpack_sequence(ASN1_ITEM_rptr(RSA_PSS_PARAMS), algorithm.parameter)));
        digest = parameters && parameters->hashAlgorithm ? OBJ_obj2nid(parameters->hashAlgorithm->algorithm)
                                                         : NID_undef;
    } else {
        OBJ_find_sigid_algs(kind, &digest, nullptr);
    }
    return digest == NID_md5 || digest == NID_md4 || digest == NID_md2;
}

bool isSignedBy(const X509& certificate, const X509& issuer) {
    const X509_ALGOR* algorithm = nullptr;
    X509_get0_signature(nullptr, &algorithm, &certificate);
    EVP_PKEY* const key = X509_get0_pubkey(&issuer);
    return !isForgeable(*algorithm) && key && X509_verify(const_cast<X509*>(&certificate), key) == 1;
}

}  // namespace PDF_DigSign
