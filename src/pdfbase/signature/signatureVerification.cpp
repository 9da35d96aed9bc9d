// A signature is checked by digesting the signed bytes, walking the path of each signer's certificate and
// checking the signature value. Its time-stamp tokens are signatures of their own and take the same way.
// While libcrypto walks a path, it calls verifyCallback() for every certificate, which writes the report.

#include <algorithm>
#include <fstream>
#include <iostream>

#include "pdfbase/signature/byteRange.h"
#include "pdfbase/signature/contentFeed.h"
#include "pdfbase/signature/encryptionSignature.h"
#include "pdfbase/signature/nameText.h"
#include "pdfbase/signature/signedAttributes.h"
#include "platform/asn1Values.h"
#include "platform/digest.h"
#include "platform/fileReplacement.h"
#include "platform/textEncoding.h"

namespace PDF_Base {

using quillmark::BioOwner;
using quillmark::Pkcs7Owner;
using quillmark::X509StoreOwner;

namespace {

constexpr int acceptedDepths = 6;

// The store's entry that leads the callback to the report of its own verification.
int reportIndex() {
    static const int index = X509_STORE_get_ex_new_index(0, nullptr, nullptr, nullptr, nullptr);
    return index;
}

// In the interfaces' narrow encoding, at most 255 bytes and no character cut in two.
std::string narrowName(const X509_NAME* name) {
    constexpr std::size_t longest = 255;
    std::u16string text = textOfName(name).substr(0, longest);
    const std::string encoding = quillmark::narrowEncoding();
    std::string narrow = quillmark::encodeText(text, encoding).value_or("");
    while (narrow.size() > longest) {
        text.pop_back();
        if (!text.empty() && (text.back() & 0xFC00) == 0xD800) {
            text.pop_back();
        }
        narrow = quillmark::encodeText(text, encoding).value_or("");
    }
    return narrow;
}

std::string printedTime(const ASN1_TIME* time) {
    const BioOwner memory(BIO_new(BIO_s_mem()));
    ASN1_TIME_print(memory.get(), time);
    char* text = nullptr;
    const long size = BIO_get_mem_data(memory.get(), &text);
    return std::string(text, static_cast<std::size_t>(size));
}

int verifyCallback(int ok, X509_STORE_CTX* context) {
    auto& report =
        *static_cast<std::string*>(X509_STORE_get_ex_data(X509_STORE_CTX_get0_store(context), reportIndex()));
    const X509* certificate = X509_STORE_CTX_get_current_cert(context);  // may be null
    const int depth = X509_STORE_CTX_get_error_depth(context);
    report += "depth=" + std::to_string(depth) + ' ' +
              (certificate ? narrowName(X509_get_subject_name(certificate)) : "") + '\n';
    if (!ok) {
        const int error = X509_STORE_CTX_get_error(context);
        report +=
            "verify error:num=" + std::to_string(error) + ':' + X509_verify_cert_error_string(error) + '\n';
        ok = depth < acceptedDepths;
        X509_STORE_CTX_set_error(context, ok ? X509_V_OK : X509_V_ERR_CERT_CHAIN_TOO_LONG);
    }
    if (certificate) {
        switch (X509_STORE_CTX_get_error(context)) {
            case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT:
                report += "issuer= " + narrowName(X509_get_issuer_name(certificate)) + '\n';
                break;
            case X509_V_ERR_CERT_NOT_YET_VALID:
            case X509_V_ERR_ERROR_IN_CERT_NOT_BEFORE_FIELD:
                report += "notBefore=" + printedTime(X509_get0_notBefore(certificate)) + '\n';
                break;
            case X509_V_ERR_CERT_HAS_EXPIRED:
            case X509_V_ERR_ERROR_IN_CERT_NOT_AFTER_FIELD:
                report += "notAfter=" + printedTime(X509_get0_notAfter(certificate)) + '\n';
                break;
            default:
                break;
        }
    }
    report += "verify return:" + std::to_string(ok) + '\n';
    return ok;
}

// The token in the signer's unsigned attributes; null when there is none that can be read.
Pkcs7Owner tokenOf(const PKCS7_SIGNER_INFO* signer) {
    const ASN1_TYPE* value = PKCS7_get_attribute(signer, NID_id_smime_aa_timeStampToken);
    if (!value || value->type != V_ASN1_SEQUENCE) {
        return nullptr;
    }
    const unsigned char* start = ASN1_STRING_get0_data(value->value.sequence);
    return Pkcs7Owner(d2i_PKCS7(nullptr, &start, ASN1_STRING_length(value->value.sequence)));
}

// Whether the token was made for this signature value.
bool stampsValueOf(const PKCS7_SIGNER_INFO* signer, TS_TST_INFO* information) {
    TS_MSG_IMPRINT* imprint = TS_TST_INFO_get_msg_imprint(information);
    const auto stamped = quillmark::bytesOfAsn1(TS_MSG_IMPRINT_get_msg(imprint));
    const std::vector<unsigned char> digest =
        quillmark::digestOf(EVP_get_digestbyobj(TS_MSG_IMPRINT_get_algo(imprint)->algorithm),
                            quillmark::bytesOfAsn1(signer->enc_digest));
    return !digest.empty() && std::equal(digest.begin(), digest.end(), stamped.begin(), stamped.end());
}

}  // namespace

X509StoreOwner PDFEncryptionSignature::makeTrustStore(const PKCS7& source, bool trustedFirst,
                                                      std::string& report) const {
    X509StoreOwner store(X509_STORE_new());
    if (!store || !X509_STORE_set_ex_data(store.get(), reportIndex(), &report)) {
        return nullptr;
    }
    X509_STORE_set_verify_cb(store.get(), verifyCallback);
    const auto addTrusted = [&] {
        for (CryptoHandle certificate : trusted_.value_or(std::vector<CryptoHandle>())) {
            X509_STORE_add_cert(store.get(), reinterpret_cast<X509*>(certificate));
        }
    };
    if (trustedFirst) {
        addTrusted();
    }
    for (int index = 0; index < sk_X509_num(source.d.sign->cert); ++index) {
        X509_STORE_add_cert(store.get(), sk_X509_value(source.d.sign->cert, index));
    }
    for (int index = 0; index < sk_X509_CRL_num(source.d.sign->crl); ++index) {
        X509_STORE_add_crl(store.get(), sk_X509_CRL_value(source.d.sign->crl, index));
    }
    if (!trustedFirst) {
        addTrusted();
    }
    return store;
}

// Null when the signature has no signers or names an unknown digest.
BioOwner PDFEncryptionSignature::startVerification() {
    if (signers().empty() || !PKCS7_type_is_signed(signature_.get())) {
        fail("there are no signatures on this data\n");
        return nullptr;
    }
    BioOwner content = startDigests(signature_.get());
    if (!content) {
        fail("signer info fail\n");
    }
    return content;
}

// `content` has digested the signed bytes. `progress` gets the lines that belong to no signer; it may be the
// report itself.
int PDFEncryptionSignature::verifySigners(BIO* content, std::string& report, std::string& progress) {
    const X509StoreOwner store = makeTrustStore(*signature_, false, report);
    for (PKCS7_SIGNER_INFO* signer : signers()) {
        const quillmark::X509StoreContextOwner context(X509_STORE_CTX_new());
        if (!store || !context ||
            PKCS7_dataVerify(store.get(), context.get(), content, signature_.get(), signer) != 1) {
            return fail("signer info fail\n");
        }
        progress += "signer info\n";
        if (const ASN1_UTCTIME* time = signingTimeOf(*signer)) {
            report += "Signed time:" + printedTime(time) + '\n';
        }
        if (const auto pair = signedStringPairOf(*signer)) {
            report += "String 1 is " + pair->first + "\nString 2 is " + pair->second + '\n';
        }
    }
    progress += "done\n";
    return 1;
}

// `feed` writes the signed bytes.
int PDFEncryptionSignature::verifyContent(const std::function<bool(BIO*)>& feed, std::ostream& out) {
    const BioOwner content = startVerification();
    if (!content) {
        return 0;
    }
    if (!feed(content.get())) {
        return fail("BIO write message data error");
    }
    std::string report;
    if (!verifySigners(content.get(), report, report)) {
        return 0;
    }
    out << report;
    return 1;
}

int PDFEncryptionSignature::verifyData(const char* data, std::int64_t length, std::ostream& out) {
    if (!signature_) {
        return fail("no signature to verify\n");
    }
    if (!data || length <= 0) {
        return fail("read message file fail");
    }
    const std::string_view bytes(data, static_cast<std::size_t>(length));
    return verifyContent([&](BIO* content) { return feedContent(content, bytes); }, out);
}

int PDFEncryptionSignature::verifyData(std::istream& file, const CheckedByteRange& range, std::ostream& out) {
    if (!signature_) {
        return fail("no signature to verify\n");
    }
    return verifyContent(
        [&](BIO* content) {
            return readSignedBytes(file, range,
                                   [&](std::string_view block) { return feedContent(content, block); });
        },
        out);
}

int PDFEncryptionSignature::verifyFile(const char* dataPath, const char* reportPath) {
    if (!signature_) {
        return fail("no signature to verify\n");
    }
    std::ifstream data(dataPath ? dataPath : "", std::ios::binary);
    if (data.peek() == std::ifstream::traits_type::eof()) {
        return fail("read message file fail");
    }
    quillmark::FileReplacement file(reportPath ? reportPath : "");
    if (!file.isOpen()) {
        return fail("open text file fail");
    }
    const BioOwner content = startVerification();
    if (!content) {
        return 0;
    }
    if (!feedContent(content.get(), data)) {
        return fail("BIO write message data error");
    }
    std::string report, progress;
    const int result = verifySigners(content.get(), report, progress);
    std::cout << progress;
    file.stream() << report;
    return file.commit() && result;
}

// A missing or unreadable token leaves the report empty.
int PDFEncryptionSignature::verifyTokens(std::string& report) {
    for (const PKCS7_SIGNER_INFO* signer : signers()) {
        const Pkcs7Owner token = tokenOf(signer);
        if (!token) {
            report.clear();
            return fail("signature don't embed timestamp\n");
        }
        const quillmark::TimeStampInfoOwner information(PKCS7_to_TS_TST_INFO(token.get()));
        if (!information || !createQueryFromToken(information.get())) {
            report.clear();
            return fail("signature embed wrong timestamp\n");
        }
        const quillmark::TimeStampVerifierOwner verifier(TS_VERIFY_CTX_new());
        X509StoreOwner store = makeTrustStore(*token, true, report);
        bool valid = verifier && store;
        if (valid) {
            TS_VERIFY_CTX_set_flags(verifier.get(), TS_VFY_SIGNATURE);
            TS_VERIFY_CTX_set_store(verifier.get(), store.release());
            valid = TS_RESP_verify_token(verifier.get(), token.get()) == 1;
        }
        if (!valid || !stampsValueOf(signer, information.get())) {
            return fail("signature embed timestamp,Verification: FAILED\n");
        }
    }
    return 1;
}

int PDFEncryptionSignature::verifyTimeStamps(std::ostream& out) {
    if (!signature_) {
        return fail("no signature to verify\n");
    }
    std::string report;
    const int result = verifyTokens(report);
    out << report;
    return result;
}

int PDFEncryptionSignature::verifyTimeStampsFile(const char* reportPath) {
    if (!signature_) {
        return fail("no signature to verify\n");
    }
    quillmark::FileReplacement file(reportPath ? reportPath : "");
    if (!file.isOpen()) {
        return fail("open text file fail");
    }
    const int result = verifyTimeStamps(file.stream());
    return file.commit() && result;
}

}  // namespace PDF_Base
