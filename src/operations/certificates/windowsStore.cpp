#include "operations/certificates/windowsStore.h"

#include "common/streams/LxFileStream.h"
#include "digsign/stores/PDFCertWinStore.h"
#include "operations/certificates/certRecords.h"
#include "portability/narrowText.h"

namespace QMPlexaCP {

using PDF_DigSign::PDFCert;
using quillmark::narrowToUtf16;

namespace {

const char* orEmpty(const char* text) {
    return text ? text : "";
}

// Returns the certificate that `find` gives, or an empty one.
template <typename Find>
QmCertInfo found(Find&& find) {
    PDFCert certificate;
    return find(certificate) ? certInfoOf(certificate) : QmCertInfo();
}

}  // namespace

QmWindowsStore::QmWindowsStore() : store_(std::make_unique<PDF_DigSign::PDFCertWinStore>()) {}
QmWindowsStore::~QmWindowsStore() = default;

QmCertInfos QmWindowsStore::selectCertByName(const char* name, CERT_STORE_TYPE store) const {
    return selectCertByName(std::string(orEmpty(name)), store);
}
QmCertInfos QmWindowsStore::selectCertByName(const std::string& name, CERT_STORE_TYPE store) const {
    std::vector<PDFCert> certificates;
    QmCertInfos infos;
    if (store_->getByName(certificates, narrowToUtf16(name), store) > 0) {
        appendAll(infos, certificates);
    }
    return infos;
}

QmCertInfo QmWindowsStore::selectCertByHash(const char* hash, CERT_STORE_TYPE store) const {
    return selectCertByHash(std::string(orEmpty(hash)), store);
}
QmCertInfo QmWindowsStore::selectCertByHash(const std::string& hash, CERT_STORE_TYPE store) const {
    return found([&](PDFCert& certificate) { return store_->getByHash(certificate, hash, store); });
}

QmCertInfo QmWindowsStore::selectDialog(const char* title, const char* prompt, int flags, void* parentWindow,
                                        CERT_STORE_TYPE store) const {
    return selectDialog(std::string(orEmpty(title)), std::string(orEmpty(prompt)), flags, parentWindow,
                        store);
}
QmCertInfo QmWindowsStore::selectDialog(const std::string& title, const std::string& prompt, int flags,
                                        void* parentWindow, CERT_STORE_TYPE store) const {
    return found([&](PDFCert& certificate) {
        return store_->getByDlg(certificate, narrowToUtf16(title), narrowToUtf16(prompt), flags, parentWindow,
                                store);
    });
}

QmCertInfo QmWindowsStore::importP12File(std::istream& input, const char* password) const {
    return found([&](PDFCert& certificate) {
        return store_->addPfx(input, narrowToUtf16(orEmpty(password)), certificate);
    });
}
QmCertInfo QmWindowsStore::importP12File(const char* path, const char* password) const {
    TrelCommon::LxIFileStream input(orEmpty(path));
    return input.is_open() ? importP12File(input, password) : QmCertInfo();
}

bool QmWindowsStore::deleteCert(QmCertInfo& certificate) {
    return store_->delCert(certificate.getCertInfo()->certificate);
}

CERT_CHAIN_TYPE QmWindowsStore::getChain(const QmCertInfo& certificate, QmCertInfos& chain) {
    std::vector<PDFCert> members;
    const int verdict = store_->getCertChain(members, certificate.getCertInfo()->certificate);
    if (verdict == CHAIN_BROKEN || members.empty()) {
        return CHAIN_BROKEN;
    }
    appendAll(chain, members);
    return static_cast<CERT_CHAIN_TYPE>(verdict);
}

}  // namespace QMPlexaCP
