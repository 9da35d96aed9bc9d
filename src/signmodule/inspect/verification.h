#pragma once

#include "signmodule/inspect/documentInput.h"
#include "signmodule/records/resultCodes.h"

// WynModuleImpl's operations of the same names call these functions. The functions throw only std::bad_alloc.
namespace PdfDigSigSub::verification {

WynVerifyResult signatureVerify(const InputPdf& pdf, int version);
WynVerifyResult timestampVerify(const InputPdf& pdf, int version);
WynCertResult signatureCertVerify(const InputPdf& pdf, int version, const CertificateChecks& checks);
WynCertResult timestampCertVerify(const InputPdf& pdf, int version, const CertificateChecks& checks);
WynVerifyResult allVerify(const InputPdf& pdf, const CertificateChecks& checks);

}  // namespace PdfDigSigSub::verification
