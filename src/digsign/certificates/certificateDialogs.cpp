#include "digsign/certificates/certificateDialogs.h"

namespace PDF_DigSign {

namespace {

CertificateDialogs registered;

}  // namespace

void setCertificateDialogs(const CertificateDialogs& dialogs) {
    registered = dialogs;
}

const CertificateDialogs& certificateDialogs() {
    return registered;
}

}  // namespace PDF_DigSign
