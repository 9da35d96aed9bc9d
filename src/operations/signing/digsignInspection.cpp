// The members of QmDigsignInfo that examine a signature, and the font and date that a new QmDigsignInfo has.

#include <ostream>

#include "operations/certificates/certRecords.h"
#include "operations/signing/digsignRecord.h"
#include "operations/textBuffer.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using PDF_DigSign::PDFCert;
using PDF_DigSign::PDFDigSignVerify;

namespace {

using CertificateGetter = bool (PDFDigSignVerify::*)(std::vector<PDFCert>&) const;

std::vector<PDFCert> certificatesOf(const PDFDigSignVerify& verifier, CertificateGetter get) {
    std::vector<PDFCert> certificates;
    if (!(verifier.*get)(certificates)) {
        certificates.clear();
    }
    return certificates;
}

bool appendCertificates(const PDFDigSignVerify& verifier, CertificateGetter get, QmCertInfos& target) {
    const std::vector<PDFCert> certificates = certificatesOf(verifier, get);
    appendAll(target, certificates);
    return !certificates.empty();
}

bool writeFirst(const PDFDigSignVerify& verifier, CertificateGetter get, std::ostream& output) {
    const std::vector<PDFCert> certificates = certificatesOf(verifier, get);
    return !certificates.empty() && certificates.front().saveX509(output, true);
}

char* copyOrNull(const std::string& text, char* buffer, int size) {
    copyToBuffer(text, buffer, size);
    return text.empty() ? nullptr : buffer;
}

}  // namespace

QmPDFFont defaultSignatureFont() {
    QmPDFFont font;
    font.setFontName(quillmark::utf16ToNarrow(u"ＭＳ 明朝"));
    font.setFontSize(0);
    return font;
}

QmDateInfo unsetDate() {
    QmDateInfo date;
    date.setYear(-1);
    date.setMonth(-1);
    date.setDay(-1);
    date.setHour(-1);
    date.setMin(-1);
    date.setSec(-1);
    date.setOffset(-1);
    return date;
}

bool QmDigsignInfo::getHasSigDict() const {
    return record_->verifier.getHasSigned();
}
bool QmDigsignInfo::verifyDigsign() const {
    return record_->verifier.verify();
}
bool QmDigsignInfo::canBeJudged() const {
    return record_->verifier.canBeJudged();
}
bool QmDigsignInfo::isDocumentTimeStamp() const {
    return record_->verifier.isDocumentTimeStamp();
}
const void* QmDigsignInfo::signatureIdentity() const {
    const PDF_Base::PDFAcroform* const signature = record_->verifier.getSigDict();
    return signature ? signature->getAcroformDic().get() : nullptr;
}
bool QmDigsignInfo::coversWholeInput() const {
    return record_->verifier.coversWholeInput();
}
bool QmDigsignInfo::getContents(std::ostream& output) const {
    return record_->verifier.getContents(output);
}
bool QmDigsignInfo::getSignedPdf(std::ostream& output) const {
    return record_->verifier.getSignedVerPdf(output);
}
std::string QmDigsignInfo::getSignedDate() const {
    return record_->verifier.getSignedDate();
}
char* QmDigsignInfo::getSignedDate(char* buffer, int size) const {
    return copyOrNull(getSignedDate(), buffer, size);
}
bool QmDigsignInfo::getSignedCertInfos(QmCertInfos& certificates) const {
    return appendCertificates(record_->verifier, &PDFDigSignVerify::getCerts, certificates);
}
bool QmDigsignInfo::getSignCert(std::ostream& output) const {
    return writeFirst(record_->verifier, &PDFDigSignVerify::getCerts, output);
}

bool QmDigsignInfo::getHasTimeStamp() const {
    return record_->verifier.getHasTimeStamp();
}
DIGSIGN_TIMESTAMP_VERIFY QmDigsignInfo::verifyTimeStamp() {
    return static_cast<DIGSIGN_TIMESTAMP_VERIFY>(record_->verifier.verifyTimeStamp());
}
bool QmDigsignInfo::getTimeStamp(std::ostream& output) const {
    return record_->verifier.getTimeStampToken(output);
}
std::string QmDigsignInfo::getTimeStampDate() const {
    return record_->verifier.getTimeStampDate();
}
char* QmDigsignInfo::getTimeStampDate(char* buffer, int size) const {
    return copyOrNull(getTimeStampDate(), buffer, size);
}
std::string QmDigsignInfo::getTimeStampType() const {
    return record_->verifier.getTimeStampType();
}
char* QmDigsignInfo::getTimeStampType(char* buffer, int size) const {
    return copyOrNull(getTimeStampType(), buffer, size);
}
bool QmDigsignInfo::getTimeStampCertInfos(QmCertInfos& certificates) const {
    return appendCertificates(record_->verifier, &PDFDigSignVerify::getTimeStampCerts, certificates);
}
bool QmDigsignInfo::getTimeStampCert(std::ostream& output) const {
    return writeFirst(record_->verifier, &PDFDigSignVerify::getTimeStampCerts, output);
}

}  // namespace QMPlexaCP
