#include "signmodule/inspect/inspection.h"

// Not there yet: every operation reports its failure.

namespace PdfDigSigSub::inspection {

WynErrCode clearDigSig(const InputPdf&, std::ostream&, int) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getDocVersionPdf(const InputPdf&, std::ostream&, int) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getSignData(const InputPdf&, std::ostream&, int) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getSignCert(const InputPdf&, std::ostream&, int) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getTimeStampToken(const InputPdf&, std::ostream&, int) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getTimeStampCert(const InputPdf&, std::ostream&, int) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getFieldNames(const InputPdf&, std::vector<std::u16string>&) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getDocVersion(const InputPdf&) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getDocVersion(const InputPdf&, int) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getFieldNum(const InputPdf&, int) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getMdpPermission(const InputPdf&, int) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode signatureCertNames(const InputPdf&, int, WynCertNames&) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode signatureCertAltNames(const InputPdf&, int, WynCertAltNames&) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode timestampCertNames(const InputPdf&, int, WynCertNames&) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode timestampCertAltNames(const InputPdf&, int, WynCertAltNames&) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getCertImageNames(std::istream&, WynCertNames&, WynCertAltNames&) {
    return WYN_ERROR_INSPECT_INPUT;
}

WynErrCode getDigSigProfile(const InputPdf&, int, WynWString*) {
    return WYN_ERROR_INSPECT_INPUT;
}

}  // namespace PdfDigSigSub::inspection
