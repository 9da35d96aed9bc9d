#include "operations/certificates/certLists.h"

#include "digsign/stores/PDFCertStore.h"
#include "operations/certificates/certRecords.h"

namespace QMPlexaCP {

QmCertInfos::QmCertInfos() = default;
QmCertInfos::QmCertInfos(const QmCertInfos&) = default;
QmCertInfos& QmCertInfos::operator=(const QmCertInfos&) = default;
QmCertInfos::~QmCertInfos() = default;

void QmCertInfos::clear() {
    certificates_.clear();
}
void QmCertInfos::add(const QmCertInfo& certificate) {
    certificates_.push_back(certificate);
}
bool QmCertInfos::empty() const {
    return certificates_.empty();
}
int QmCertInfos::size() const {
    return static_cast<int>(certificates_.size());
}
const QmCertInfo& QmCertInfos::operator[](int index) const {
    return certificates_[static_cast<std::size_t>(index)];
}

QmCertStrings::QmCertStrings() = default;
QmCertStrings::QmCertStrings(const QmCertStrings&) = default;
QmCertStrings& QmCertStrings::operator=(const QmCertStrings&) = default;
QmCertStrings::~QmCertStrings() = default;

void QmCertStrings::clear() {
    texts_.clear();
}
void QmCertStrings::add(const std::string& text) {
    texts_.push_back(text);
}
bool QmCertStrings::empty() const {
    return texts_.empty();
}
int QmCertStrings::size() const {
    return static_cast<int>(texts_.size());
}
const std::string& QmCertStrings::operator[](int index) const {
    return texts_[static_cast<std::size_t>(index)];
}

QmCertStore::QmCertStore() : store_(std::make_unique<PDF_DigSign::PDFCertStore>()) {}
QmCertStore::~QmCertStore() = default;

QmCertInfo certInfoOf(const PDF_DigSign::PDFCert& certificate) {
    QmCertInfo info;
    info.getCertInfo()->certificate = certificate;
    return info;
}

void appendAll(QmCertInfos& target, const std::vector<PDF_DigSign::PDFCert>& certificates) {
    for (const PDF_DigSign::PDFCert& certificate : certificates) {
        target.add(certInfoOf(certificate));
    }
}

}  // namespace QMPlexaCP
