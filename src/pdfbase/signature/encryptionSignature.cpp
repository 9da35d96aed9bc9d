// startSignature() makes a PKCS#7 object with the signer, the attributes and the certificates. Then the
// signed bytes are digested, and finishSignature() adds the signature value. The functions that add a time
// stamp are in timeStampToken.cpp, and those that verify are in signatureVerification.cpp.

#include "pdfbase/signature/encryptionSignature.h"

#include <fstream>
#include <sstream>

#include "pdfbase/security/writtenFile.h"
#include "pdfbase/signature/contentFeed.h"
#include "platform/cryptoStartup.h"
#include "platform/digest.h"
#include "platform/signedMessage.h"

namespace PDF_Base {

using quillmark::BioOwner;

namespace {

X509* certificateOf(CryptoHandle handle) {
    return reinterpret_cast<X509*>(handle);
}

}  // namespace

PDFEncryptionSignature::PDFEncryptionSignature() {
    quillmark::startCrypto();
}
PDFEncryptionSignature::~PDFEncryptionSignature() = default;

int PDFEncryptionSignature::fail(const char* text) {
    errorText_ = text;
    return 0;
}

const char* PDFEncryptionSignature::getErrorText() const {
    return errorText_.c_str();
}

int PDFEncryptionSignature::setSigner(CryptoHandle certificate, CryptoHandle key) {
    signerCertificate_ = certificate;
    signerKey_ = key;
    return certificate && key &&
           X509_check_private_key(certificateOf(certificate), reinterpret_cast<EVP_PKEY*>(key)) == 1;
}

void PDFEncryptionSignature::makeCertificateList(bool include) {
    if (CertificateList& list = include ? included_ : trusted_; !list) {
        list.emplace();
    }
}

void PDFEncryptionSignature::addCertificate(bool include, CryptoHandle certificate) {
    if (CertificateList& list = include ? included_ : trusted_; list && certificate) {
        list->push_back(certificate);
    }
}

BioOwner PDFEncryptionSignature::startSignature(int digestKind) {
    freeSignature();
    unfinished_ = quillmark::startSignedMessage(certificateOf(signerCertificate_),
                                                reinterpret_cast<EVP_PKEY*>(signerKey_),
                                                quillmark::digestByKind(digestKind));
    PKCS7* const signature = unfinished_.get();
    if (!signature) {
        fail("PKCS7_add_signature return null");
        return nullptr;
    }
    bool complete = PKCS7_set_detached(signature, 1) == 1;
    for (CryptoHandle certificate : included_.value_or(std::vector<CryptoHandle>())) {
        complete = complete && PKCS7_add_certificate(signature, certificateOf(certificate)) == 1;
    }
    BioOwner content(complete ? PKCS7_dataInit(signature, nullptr) : nullptr);
    if (!content) {
        fail("PKCS7_dataInit return null");
    }
    return content;
}

int PDFEncryptionSignature::finishSignature(BIO* content) {
    std::ostringstream der;
    if (PKCS7_dataFinal(unfinished_.get(), content) != 1 ||
        !writeDer<PKCS7>(i2d_PKCS7, der, unfinished_.get())) {
        return fail("PKCS7_dataFinal return 0");
    }
    unfinished_.reset();
    encoding_ = der.str();
    return 1;
}

int PDFEncryptionSignature::signData(const char* data, std::int64_t length, int digestKind) {
    if (!data || length <= 0) {
        return fail("read message file fail");
    }
    return signContent(
        [&](const TakeBlock& take) {
            return take({data, static_cast<std::size_t>(length)});
        },
        digestKind);
}

int PDFEncryptionSignature::signContent(const GiveContent& content, int digestKind) {
    const BioOwner digest = startSignature(digestKind);
    if (!digest) {
        return 0;
    }
    bool isRead = false;
    const bool isSound = giveForDigest(
        quillmark::digestByKind(digestKind), [&](const TakeBlock& take) { return isRead = content(take); },
        [&](std::string_view block) { return feedContent(digest.get(), block); });
    if (!isRead) {
        return fail("BIO write message data error");
    }
    contentDigest_ = isSound ? copyOfDigest(*digest) : nullptr;
    return finishSignature(digest.get());
}

int PDFEncryptionSignature::signFile(const char* path, int digestKind) {
    std::ifstream file(path ? path : "", std::ios::binary);
    if (file.peek() == std::ifstream::traits_type::eof()) {
        return fail("read message file fail");
    }
    const BioOwner content = startSignature(digestKind);
    if (!content) {
        return 0;
    }
    return feedContent(content.get(), file) ? finishSignature(content.get())
                                            : fail("BIO write message data error");
}

int PDFEncryptionSignature::writeSignature(std::ostream& out) {
    return !encoding_.empty() &&
           out.write(encoding_.data(), static_cast<std::streamsize>(encoding_.size())).good();
}

int PDFEncryptionSignature::writeSignatureFile(const char* path) {
    if (!path) {
        return fail("p7file invalid");
    }
    const int result = writeFile(path, [this](std::ostream& out) { return writeSignature(out); });
    return result < 0 ? fail("write p7file error") : result;
}

int PDFEncryptionSignature::readSignature(std::istream& in) {
    freeSignature();
    encoding_ = readDerBytes(in);
    if (!SignedData::read(encoding_)) {
        encoding_.clear();
    }
    return 1;
}

int PDFEncryptionSignature::readSignatureFile(const char* path) {
    if (!path) {
        return fail("p7file invalid");
    }
    std::ifstream file(path, std::ios::binary);
    if (!file) {
        return fail("read p7file error");
    }
    readSignature(file);
    return encoding_.empty() ? fail("read p7file error") : 1;
}

void PDFEncryptionSignature::freeSignature() {
    unfinished_.reset();
    encoding_.clear();
}

}  // namespace PDF_Base
