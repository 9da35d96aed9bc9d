// SignedData decides about a signature and about its time stamp, which is a signature of its own. Then
// libcrypto checks the path from the signer's certificate to the highest issuer. For every certificate in the
// path it calls verifyCallback(), which writes the report.

#include <fstream>
#include <iostream>
#include <sstream>

#include "pdfbase/signature/byteRange.h"
#include "pdfbase/signature/encryptionSignature.h"
#include "pdfbase/signature/nameText.h"
#include "pdfbase/signature/signedAttributes.h"
#include "platform/fileReplacement.h"
#include "platform/textEncoding.h"

namespace PDF_Base {

using quillmark::BioOwner;

namespace {

constexpr int acceptedDepths = 6;

// The number under which a certificate store keeps the address of the report. verifyCallback() finds the
// report there.
int reportIndex() {
    // libcrypto hands out a new number at each call, for the whole process. The static variable
    // asks only once, so reportPath() and verifyCallback() use the same number.
    static const int index = X509_STORE_get_ex_new_index(0, nullptr, nullptr, nullptr, nullptr);
    return index;
}

// The name in the encoding that narrowEncoding() returns. It has at most 255 bytes, and no character is cut
// in two.
std::string narrowName(const X509_NAME* name) {
    constexpr std::size_t longest = 255;
    std::u16string text = textOfName(name).substr(0, longest);
    const std::string encoding = quillmark::narrowEncoding();
    std::string narrow = quillmark::encodeText(text, encoding).value_or("");
    // Two hundred letters of two bytes each make 400 bytes, so the loop drops 73 of them and stops
    // at 127 letters, or 254 bytes. It shortens the text and not the bytes, because a cut between
    // bytes could split a character.
    while (narrow.size() > longest) {
        text.pop_back();
        // The unit just dropped may have been the second half of a surrogate pair. The first half,
        // 0xD800 to 0xDBFF, is no character alone, so it goes too.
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
    // `text` points into memory that the BIO owns, so the bytes are copied before the BIO is
    // freed.
    const long size = BIO_get_mem_data(memory.get(), &text);
    return std::string(text, static_cast<std::size_t>(size));
}

// libcrypto fixes the parameters of this function, so the address of the report travels with the
// store. reportPath() has to put it there before the check starts, because the pointer is used
// here without a test. The return value tells libcrypto whether to go on.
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
        // Depth 0 is the signer's certificate. An error at depth 5 is written to the report and
        // then cleared, and the check goes on. At depth 6 the result is 0, which ends the check.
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

}  // namespace

// The signature has to be judged first, because that is how signer() learns which certificate fits
// the signature value. Otherwise it knows one only if the signature contains exactly one. The
// lines of verifyCallback() are appended to `report` even when the path is refused.
bool PDFEncryptionSignature::reportPath(const SignedData& signature, int purpose, std::string& report) const {
    // The context refers to the store, so it is declared second and destroyed first.
    const quillmark::X509StoreOwner store(X509_STORE_new());
    const quillmark::X509StoreContextOwner context(X509_STORE_CTX_new());
    if (!store || !context || !X509_STORE_set_ex_data(store.get(), reportIndex(), &report)) {
        return false;
    }
    X509_STORE_set_verify_cb(store.get(), verifyCallback);
    signature.addTo(*store);
    for (CryptoHandle certificate : trusted_.value_or(std::vector<CryptoHandle>())) {
        X509_STORE_add_cert(store.get(), reinterpret_cast<X509*>(certificate));
    }
    // Initializing resets the context, so the purpose is set afterwards. X509_verify_cert() may
    // return a negative number for an error, which would count as true without the comparison with
    // 1.
    return X509_STORE_CTX_init(context.get(), store.get(), signature.signer(), nullptr) == 1 &&
           X509_STORE_CTX_set_purpose(context.get(), purpose) == 1 && X509_verify_cert(context.get()) == 1;
}

// `progress` gets the lines "signer info" and "done". It may be the same string as `report`.
int PDFEncryptionSignature::reportSigner(const SignedData& signature, SignatureVerdict verdict,
                                         std::string& report, std::string& progress) {
    const CMS_SignerInfo* const signer = signature.signerInfo();
    if (!signer) {
        return fail("there are no signatures on this data\n");
    }
    // Unless the verdict is VALID, the path isn't checked and adds no lines. When the path is
    // refused, its lines are in the report already: verifyJudged() drops them, but verifyFile()
    // writes them.
    if (verdict != SignatureVerdict::VALID || !reportPath(signature, X509_PURPOSE_SMIME_SIGN, report)) {
        return fail("signer info fail\n");
    }
    progress += "signer info\n";
    if (const ASN1_TIME* time = signingTimeOf(*signer)) {
        report += "Signed time:" + printedTime(time) + '\n';
    }
    if (const auto pair = signedStringPairOf(*signer)) {
        report += "String 1 is " + pair->first + "\nString 2 is " + pair->second + '\n';
    }
    progress += "done\n";
    return 1;
}

int PDFEncryptionSignature::verifyJudged(const SignedData& signature, SignatureVerdict verdict,
                                         std::ostream& out) {
    std::string report;
    if (!reportSigner(signature, verdict, report, report)) {
        return 0;
    }
    out << report;
    return 1;
}

// `content` may be called twice: once to digest everything, and again for the first block when
// there are no signed attributes. So it must start from the first byte at each call. DETACHED
// refuses a signature that contains content of its own.
int PDFEncryptionSignature::verifyContent(const GiveContent& content, std::ostream& out) {
    const auto signature = SignedData::read(encoding_);
    return signature ? verifyJudged(*signature, signature->judge(SignedContent::DETACHED, content), out)
                     : fail("no signature to verify\n");
}

int PDFEncryptionSignature::verifyData(const char* data, std::int64_t length, std::ostream& out) {
    if (encoding_.empty()) {
        return fail("no signature to verify\n");
    }
    // A negative length must stop here, because the cast below would turn -1 into the largest
    // std::size_t.
    if (!data || length <= 0) {
        return fail("read message file fail");
    }
    return verifyContent(
        [&](const TakeBlock& take) {
            return take({data, static_cast<std::size_t>(length)});
        },
        out);
}

int PDFEncryptionSignature::verifyData(std::istream& file, const CheckedByteRange& range, std::ostream& out) {
    return verifyContent([&](const TakeBlock& take) { return readSignedBytes(file, range, take); }, out);
}

int PDFEncryptionSignature::verifyFile(const char* dataPath, const char* reportPath) {
    const auto signature = SignedData::read(encoding_);
    if (!signature) {
        return fail("no signature to verify\n");
    }
    std::ifstream data(dataPath ? dataPath : "", std::ios::binary);
    // peek() meets the end at once when the file is empty, and also when it couldn't be opened, as
    // with a null path.
    if (data.peek() == std::ifstream::traits_type::eof()) {
        return fail("read message file fail");
    }
    quillmark::FileReplacement file(reportPath ? reportPath : "");
    if (!file.isOpen()) {
        return fail("open text file fail");
    }
    const SignatureVerdict verdict = signature->judge(SignedContent::DETACHED, [&](const TakeBlock& take) {
        return readRange(data, 0, lengthOf(data), take);
    });
    std::string report, progress;
    const int result = reportSigner(*signature, verdict, report, progress);
    std::cout << progress;
    file.stream() << report;
    // commit() comes first because && would skip it after a result of 0, just when the report may
    // tell why the path was refused.
    return file.commit() && result;
}

// The report stays empty when there is no valid time stamp. When only the path of its certificates is
// refused, the report tells why.
int PDFEncryptionSignature::verifyTokens(const SignedData& signature, std::string& report) {
    // The token is an unsigned attribute, because it is made over the finished signature value.
    // Without one the string is empty, and read() returns null.
    const std::string bytes = signature.timeStampToken();
    const auto token = SignedData::read(bytes);
    if (!token) {
        return fail("signature don't embed timestamp\n");
    }
    if (!token->timeStampInformation()) {
        return fail("signature embed wrong timestamp\n");
    }
    // Judging comes first, since it finds the signer whose path is then checked. Of the outer
    // signature only the value is used, as the bytes that the token must cover. Whether this value
    // fits the document isn't checked here.
    return judgeTimeStamp(*token, signature.signatureValue()) == TimeStampVerdict::VALID &&
                   reportPath(*token, X509_PURPOSE_TIMESTAMP_SIGN, report)
               ? 1
               : fail("signature embed timestamp,Verification: FAILED\n");
}

int PDFEncryptionSignature::verifyTimeStamps(std::ostream& out) {
    const auto signature = SignedData::read(encoding_);
    if (!signature) {
        return fail("no signature to verify\n");
    }
    std::string report;
    const int result = verifyTokens(*signature, report);
    out << report;
    return result;
}

int PDFEncryptionSignature::verifyTimeStampsFile(const char* reportPath) {
    if (encoding_.empty()) {
        // An empty encoding ends the call before the report file is opened. One that can't be
        // decoded is noticed only in verifyTimeStamps(), and then an empty report is committed.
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
