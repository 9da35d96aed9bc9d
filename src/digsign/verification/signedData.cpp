// Content is digested once, in blocks, by libcrypto's chain of digests. Each signer's signature is then
// compared with the result, for one certificate after the other.

#include "digsign/verification/signedData.h"

#include <openssl/sha.h>

#include <algorithm>
#include <istream>

#include "digsign/certificates/PDFCertImpl.h"
#include "pdfbase/signature/contentFeed.h"
#include "platform/asn1Values.h"
#include "platform/digest.h"

namespace PDF_DigSign {

using quillmark::BioOwner;
using quillmark::bytesOfAsn1;

namespace {

const PKCS7& contentOf(const PKCS7& signedData) {
    return *signedData.d.sign->contents;
}

bool isDetached(const PKCS7& signedData) {
    return contentOf(signedData).d.ptr == nullptr;
}

bool isTimeStamp(const PKCS7& signedData) {
    return OBJ_obj2nid(contentOf(signedData).type) == NID_id_smime_ct_TSTInfo;
}

// Null when the content is detached or something else than bytes.
const ASN1_OCTET_STRING* embeddedContent(const PKCS7& signedData) {
    const PKCS7& content = contentOf(signedData);
    if (isDetached(signedData)) {
        return nullptr;
    }
    if (OBJ_obj2nid(content.type) == NID_pkcs7_data) {
        return content.d.data;
    }
    const bool isOther = isTimeStamp(signedData) && content.d.other->type == V_ASN1_OCTET_STRING;
    return isOther ? content.d.other->value.octet_string : nullptr;
}

// Whether the bytes are the digest of the file's signed part.
bool isDigestOf(std::span<const unsigned char> bytes, const EVP_MD* algorithm, std::istream& file,
                const PDF_Base::CheckedByteRange& range) {
    quillmark::Digest digest(algorithm);
    return PDF_Base::readSignedBytes(file, range,
                                     [&](std::string_view block) { return digest.add(block); }) &&
           !bytes.empty() && std::ranges::equal(bytes, digest.result());
}

const STACK_OF(X509) * certificatesOf(const PKCS7& signedData) {
    return signedData.d.sign->cert;  // may be null: as an empty set
}

// Anybody can make two documents with the same MD5 digest, have one signed and show the other.
bool hasUsableDigest(const PKCS7_SIGNER_INFO& signer) {
    const EVP_MD* const digest = EVP_get_digestbyobj(signer.digest_alg->algorithm);
    return digest && EVP_MD_get_size(digest) >= SHA_DIGEST_LENGTH;
}

void append(X509* certificate, std::vector<PDFCert>& out) {
    X509_up_ref(certificate);
    assign(out.emplace_back(), quillmark::X509Owner(certificate));
}

}  // namespace

std::vector<PKCS7_SIGNER_INFO*> signersOf(const PKCS7* signedData) {
    constexpr std::int64_t mostAttempts = 10'000;
    std::vector<PKCS7_SIGNER_INFO*> signers;
    if (!signedData || !PKCS7_type_is_signed(signedData) || !signedData->d.sign) {
        return signers;
    }
    const STACK_OF(PKCS7_SIGNER_INFO)* const all = signedData->d.sign->signer_info;
    const std::int64_t count = sk_PKCS7_SIGNER_INFO_num(all);
    if (count * std::max(1, sk_X509_num(certificatesOf(*signedData))) <= mostAttempts) {
        for (int index = 0; index < count; ++index) {
            signers.push_back(sk_PKCS7_SIGNER_INFO_value(all, index));
        }
    }
    return signers;
}

BioOwner digestEmbedded(PKCS7& signedData) {
    const ASN1_OCTET_STRING* const content = embeddedContent(signedData);
    BioOwner digests = content ? PDF_Base::startDigests(&signedData) : nullptr;
    const auto bytes = bytesOfAsn1(content);
    if (!digests ||
        !PDF_Base::feedContent(digests.get(), {reinterpret_cast<const char*>(bytes.data()), bytes.size()})) {
        return nullptr;
    }
    return digests;
}

BioOwner digestFile(PKCS7& signedData, std::istream& file, const PDF_Base::CheckedByteRange& range) {
    if (isTimeStamp(signedData)) {
        const quillmark::TimeStampInfoOwner information(PKCS7_to_TS_TST_INFO(&signedData));
        TS_MSG_IMPRINT* const imprint =
            information ? TS_TST_INFO_get_msg_imprint(information.get()) : nullptr;
        const bool fits =
            imprint &&
            isDigestOf(bytesOfAsn1(TS_MSG_IMPRINT_get_msg(imprint)),
                       EVP_get_digestbyobj(TS_MSG_IMPRINT_get_algo(imprint)->algorithm), file, range);
        return fits ? digestEmbedded(signedData) : nullptr;
    }
    if (!isDetached(signedData)) {
        const auto bytes = bytesOfAsn1(embeddedContent(signedData));
        return isDigestOf(bytes, quillmark::digestBySize(bytes.size()), file, range)
                   ? digestEmbedded(signedData)
                   : nullptr;
    }
    BioOwner digests = PDF_Base::startDigests(&signedData);
    const bool complete = digests && PDF_Base::readSignedBytes(file, range, [&](std::string_view block) {
                              return PDF_Base::feedContent(digests.get(), block);
                          });
    return complete ? std::move(digests) : nullptr;
}

X509* signerOf(PKCS7& signedData, PKCS7_SIGNER_INFO& signer, BIO& digests) {
    const auto fits = [&](X509* certificate) {
        return certificate && PKCS7_signatureVerify(&digests, &signedData, &signer, certificate) == 1;
    };
    // Several certificates may have the signer's key. The one that the signer names goes first.
    STACK_OF(X509)* const certificates = signedData.d.sign->cert;
    X509* const named = X509_find_by_issuer_and_serial(certificates, signer.issuer_and_serial->issuer,
                                                       signer.issuer_and_serial->serial);
    if (fits(named)) {
        return named;
    }
    for (int index = 0; index < sk_X509_num(certificates); ++index) {
        if (X509* const certificate = sk_X509_value(certificates, index); fits(certificate)) {
            return certificate;
        }
    }
    return nullptr;
}

SignedDataState checkSigners(PKCS7& signedData, BIO& digests) {
    const auto signers = signersOf(&signedData);
    if (signers.empty()) {
        return SignedDataState::NO_SIGNER;
    }
    const bool valid = std::all_of(signers.begin(), signers.end(), [&](PKCS7_SIGNER_INFO* signer) {
        X509* const certificate = signerOf(signedData, *signer, digests);
        return certificate && hasUsableDigest(*signer) &&
               (!isTimeStamp(signedData) ||
                X509_check_purpose(certificate, X509_PURPOSE_TIMESTAMP_SIGN, 0) == 1);
    });
    return valid ? SignedDataState::VALID : SignedDataState::INVALID;
}

bool appendCertificates(PKCS7& signedData, const std::function<BIO*()>& digests, std::vector<PDFCert>& out) {
    const auto signers = signersOf(&signedData);
    if (signers.empty()) {
        return false;
    }
    STACK_OF(X509)* const certificates = signedData.d.sign->cert;
    const int count = sk_X509_num(certificates);
    BIO* const digested = count > 1 ? digests() : nullptr;
    if (count > 1 && !digested) {
        return false;
    }
    for (PKCS7_SIGNER_INFO* signer : signers) {
        // Without a choice the certificate is told even when the signature is broken.
        X509* const first =
            digested ? signerOf(signedData, *signer, *digested) : sk_X509_value(certificates, 0);
        if (!first) {
            continue;
        }
        append(first, out);
        for (int index = 0; index < count; ++index) {
            if (X509* const certificate = sk_X509_value(certificates, index); certificate != first) {
                append(certificate, out);
            }
        }
    }
    return true;
}

}  // namespace PDF_DigSign
