#include "signmodule/inspect/verification.h"

// Not there yet: every operation reports its failure.

namespace PdfDigSigSub::verification {

WynVerifyResult signatureVerify(const InputPdf&, int) {
    return WYN_VERIFY_ERROR;
}

WynVerifyResult timestampVerify(const InputPdf&, int) {
    return WYN_VERIFY_ERROR;
}

WynCertResult signatureCertVerify(const InputPdf&, int, const CertificateChecks&) {
    return WYN_CERT_ERROR;
}

WynCertResult timestampCertVerify(const InputPdf&, int, const CertificateChecks&) {
    return WYN_CERT_ERROR;
}

WynVerifyResult allVerify(const InputPdf&, const CertificateChecks&) {
    return WYN_VERIFY_ERROR;
}

}  // namespace PdfDigSigSub::verification
