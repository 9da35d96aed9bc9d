#include "digsign/stores/PDFCertStore.h"

#include "platform/cryptoStartup.h"

namespace PDF_DigSign {

class PDFCertStoreImpl {};

PDFCertStore::PDFCertStore() : impl_(std::make_unique<PDFCertStoreImpl>()) {
    quillmark::startCrypto();
}
PDFCertStore::PDFCertStore(const PDFCertStore&) : PDFCertStore() {}
PDFCertStore& PDFCertStore::operator=(const PDFCertStore&) {
    return *this;
}
PDFCertStore::~PDFCertStore() = default;

void PDFCertStore::clear() {}

PDFCertStoreImpl* PDFCertStore::getCertStoreImpl() const {
    return impl_.get();
}

}  // namespace PDF_DigSign
