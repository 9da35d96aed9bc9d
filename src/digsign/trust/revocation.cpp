#include "digsign/certificates/PDFCert.h"

namespace PDF_DigSign {

// No source of revocations is asked yet, so nothing is known not to be revoked.
bool PDFCert::checkCRL(const char*, const char*, const char*, PDFCert*, std::vector<PDFCert>*, int, int) {
    return false;
}

std::vector<const char*> PDFCert::getCrlUrl() {
    return {};
}

std::string PDFCert::getOcspUrl() {
    return {};
}

}  // namespace PDF_DigSign
