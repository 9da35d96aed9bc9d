/*
 * Builds single attributes for a signer, reads them back from a finished signature, and encodes
 * the whole signed set again. The making functions prepare the bytes of a value and hand them to
 * makeAttribute(); addSignedAttribute() then puts the result into a PKCS#7 signer. Reading starts
 * from a CMS signer instead: valueOf() finds the value, and elementsOf() opens it when it is a
 * sequence. Values that are missing or of another type come back as null, so that lookups can be
 * chained. What valueOf() and signingTimeOf() return still belongs to the signer and must not
 * outlive it.
 */
#include "pdfbase/signature/signedAttributes.h"

#include <openssl/sha.h>

#include <algorithm>
#include <array>
#include <ctime>
#include <span>

#include "platform/asn1Values.h"

namespace PDF_Base {

using quillmark::AttributeOwner;
using quillmark::copyOfAsn1;
using quillmark::CryptoOwner;
using quillmark::SequenceOwner;

namespace {

using ObjectOwner = CryptoOwner<ASN1_OBJECT, ASN1_OBJECT_free>;

// These two types aren't registered in libcrypto, because that would change libcrypto for the whole process.
ObjectOwner stringType() {
    return ObjectOwner(OBJ_txt2obj("1.2.3.4.5", 1));
}
ObjectOwner stringPairType() {
    return ObjectOwner(OBJ_txt2obj("1.9.9999", 1));
}

// libcrypto copies the type and the bytes, so callers may pass temporary objects. For a time or an
// octet string, `value` is the content alone. For a sequence it is the whole encoding with tag and
// length, because that is how libcrypto stores sequences; elementsOf() relies on the same form.
AttributeOwner makeAttribute(const ASN1_OBJECT* type, int valueType, const std::string& value) {
    return AttributeOwner(
        X509_ATTRIBUTE_create_by_OBJ(nullptr, type, valueType, value.data(), static_cast<int>(value.size())));
}

const ASN1_TYPE* valueOf(const CMS_SignerInfo& signer, const ASN1_OBJECT* type) {
    // Only the first attribute of this type counts, and only its first value. The position is
    // negative both when the type is missing and when there are no signed attributes.
    const int position = CMS_signed_get_attr_by_OBJ(&signer, type, -1);
    return position < 0 ? nullptr : X509_ATTRIBUTE_get0_type(CMS_signed_get_attr(&signer, position), 0);
}

// The elements of a sequence; null for any other value.
SequenceOwner elementsOf(const ASN1_TYPE* value) {
    if (!value || value->type != V_ASN1_SEQUENCE) {
        return nullptr;
    }
    const unsigned char* start = ASN1_STRING_get0_data(value->value.sequence);
    return SequenceOwner(d2i_ASN1_SEQUENCE_ANY(nullptr, &start, ASN1_STRING_length(value->value.sequence)));
}

// Whether `value` names this certificate as the signer's own. `value` begins with a list of certificates, and
// the first one is the signer's own. Each certificate is named by its digest. The algorithm may stand in
// front of the digest. Otherwise it is `usualDigest`.
bool namesCertificate(const ASN1_TYPE* value, const EVP_MD* usualDigest, const X509& certificate) {
    // Each step takes the first element of the one before. A null stack gives a null element, so a
    // value of the wrong shape passes through as null and is refused at the end.
    const SequenceOwner attribute = elementsOf(value);
    const SequenceOwner list = elementsOf(sk_ASN1_TYPE_value(attribute.get(), 0));
    const SequenceOwner own = elementsOf(sk_ASN1_TYPE_value(list.get(), 0));
    const SequenceOwner algorithm = elementsOf(sk_ASN1_TYPE_value(own.get(), 0));
    const ASN1_TYPE* const type = sk_ASN1_TYPE_value(algorithm.get(), 0);
    const EVP_MD* const digest = !type                         ? usualDigest
                                 : type->type == V_ASN1_OBJECT ? EVP_get_digestbyobj(type->value.object)
                                                               : nullptr;
    // With an algorithm in front, the digest is element 1. Without one, element 0 is the digest
    // itself, an octet string, so `algorithm` and `type` are null and index 0 is right.
    const ASN1_TYPE* const stated = sk_ASN1_TYPE_value(own.get(), type ? 1 : 0);
    std::array<unsigned char, EVP_MAX_MD_SIZE> found;
    unsigned size = 0;
    // The limit is 20 bytes, so a certificate named by its MD5 digest, which has 16, is refused.
    return digest && EVP_MD_get_size(digest) >= SHA_DIGEST_LENGTH && stated &&
           stated->type == V_ASN1_OCTET_STRING &&
           X509_digest(&certificate, digest, found.data(), &size) == 1 &&
           std::ranges::equal(quillmark::bytesOfAsn1(stated->value.octet_string),
                              std::span(found).first(size));
}

}  // namespace

AttributeOwner makeSigningTime() {
    // UTCTime has only two digits for the year and covers 1950 to 2049. For a time outside these
    // years libcrypto makes no value, and the result is null.
    const CryptoOwner<ASN1_UTCTIME, ASN1_UTCTIME_free> now(ASN1_UTCTIME_set(nullptr, std::time(nullptr)));
    return now ? makeAttribute(OBJ_nid2obj(NID_pkcs9_signingTime), V_ASN1_UTCTIME, copyOfAsn1(now.get()))
               : nullptr;
}

AttributeOwner makeSignedString(const std::string& text) {
    return makeAttribute(stringType().get(), V_ASN1_OCTET_STRING, text);
}

AttributeOwner makeSignedStringPair(const std::string& first, const std::string& second) {
    const SequenceOwner pair(sk_ASN1_TYPE_new_null());
    for (const std::string* text : {&first, &second}) {
        CryptoOwner<ASN1_TYPE, ASN1_TYPE_free> element(ASN1_TYPE_new());
        if (!ASN1_TYPE_set_octetstring(element.get(),
                                       reinterpret_cast<unsigned char*>(const_cast<char*>(text->data())),
                                       static_cast<int>(text->size())) ||
            !sk_ASN1_TYPE_push(pair.get(), element.get())) {
            return nullptr;
        }
        // The stack owns the element after the push, so the owner must let go of it, or it would
        // be freed twice.
        element.release();
    }
    unsigned char* encoding = nullptr;
    // Because `encoding` is null, libcrypto allocates the buffer. It must be freed here once its
    // bytes are copied.
    const int length = i2d_ASN1_SEQUENCE_ANY(pair.get(), &encoding);
    if (length <= 0) {
        return nullptr;
    }
    const std::string value(reinterpret_cast<char*>(encoding), static_cast<std::size_t>(length));
    OPENSSL_free(encoding);
    return makeAttribute(stringPairType().get(), V_ASN1_SEQUENCE, value);
}

bool addSignedAttribute(PKCS7_SIGNER_INFO& signer, AttributeOwner attribute) {
    // libcrypto adds a copy, and `attribute` frees the original. A null attribute gives false, so
    // the result of a making function can be passed on untested.
    return attribute && X509at_add1_attr(&signer.auth_attr, attribute.get());
}

const ASN1_TIME* signingTimeOf(const CMS_SignerInfo& signer) {
    const ASN1_TYPE* value = valueOf(signer, OBJ_nid2obj(NID_pkcs9_signingTime));
    return value && (value->type == V_ASN1_UTCTIME || value->type == V_ASN1_GENERALIZEDTIME)
               ? value->value.utctime
               : nullptr;
}

bool vouchesFor(const CMS_SignerInfo& signer, const X509& certificate, bool mustSay) {
    const std::pair<int, const EVP_MD*> kinds[] = {{NID_id_smime_aa_signingCertificate, EVP_sha1()},
                                                   {NID_id_smime_aa_signingCertificateV2, EVP_sha256()}};
    bool isNamed = !mustSay;
    for (const auto& [kind, usualDigest] : kinds) {
        // Presence is tested separately because valueOf() also returns null for an attribute
        // without a value. Such an attribute must fail, while a missing one is skipped. When both
        // kinds are present, both must name the certificate.
        if (CMS_signed_get_attr_by_NID(&signer, kind, -1) < 0) {
            continue;
        }
        if (!namesCertificate(valueOf(signer, OBJ_nid2obj(kind)), usualDigest, certificate)) {
            return false;
        }
        isNamed = true;
    }
    return isNamed;
}

std::string encodedAttributes(const CMS_SignerInfo& signer) {
    std::string content;
    // The count is -1 when there are no signed attributes. Then the result is an empty set, the
    // two bytes 31 00, and not "".
    for (int index = 0; index < CMS_signed_get_attr_count(&signer); ++index) {
        X509_ATTRIBUTE* const attribute = CMS_signed_get_attr(&signer, index);
        // The first call only measures. A negative result becomes 0, because as a size it would be
        // huge.
        std::string der(static_cast<std::size_t>(std::max(i2d_X509_ATTRIBUTE(attribute, nullptr), 0)), '\0');
        auto* end = reinterpret_cast<unsigned char*>(der.data());
        if (der.empty() || i2d_X509_ATTRIBUTE(attribute, &end) <= 0) {
            return {};
        }
        content += der;
    }
    const int length = static_cast<int>(content.size());
    // A signature stores its attributes under another tag, but the signer signs them as a SET, so
    // this header is made anew. The size of the whole object less the content leaves the header:
    // for 200 bytes, 203 - 200 = 3, the bytes 31 81 C8.
    std::string header(static_cast<std::size_t>(ASN1_object_size(1, length, V_ASN1_SET) - length), '\0');
    auto* end = reinterpret_cast<unsigned char*>(header.data());
    ASN1_put_object(&end, 1, length, V_ASN1_SET, V_ASN1_UNIVERSAL);
    return header + content;
}

bool holdDocument(const CMS_SignerInfo& signer) {
    const std::string attributes = encodedAttributes(signer);
    return attributes.empty() || attributes.find("%PDF-") != std::string::npos;
}

std::optional<std::string> signedStringOf(const CMS_SignerInfo& signer) {
    const ASN1_TYPE* value = valueOf(signer, stringType().get());
    return value && value->type == V_ASN1_OCTET_STRING ? std::optional(copyOfAsn1(value->value.octet_string))
                                                       : std::nullopt;
}

std::optional<std::pair<std::string, std::string>> signedStringPairOf(const CMS_SignerInfo& signer) {
    const SequenceOwner pair = elementsOf(valueOf(signer, stringPairType().get()));
    if (!pair || sk_ASN1_TYPE_num(pair.get()) != 2) {
        return std::nullopt;
    }
    // The count was exactly 2, so neither pointer is null.
    const ASN1_TYPE* first = sk_ASN1_TYPE_value(pair.get(), 0);
    const ASN1_TYPE* second = sk_ASN1_TYPE_value(pair.get(), 1);
    if (first->type != V_ASN1_OCTET_STRING || second->type != V_ASN1_OCTET_STRING) {
        return std::nullopt;
    }
    return std::pair(copyOfAsn1(first->value.octet_string), copyOfAsn1(second->value.octet_string));
}

}  // namespace PDF_Base
