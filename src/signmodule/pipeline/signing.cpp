#include "signmodule/pipeline/signing.h"

// Not there yet: every operation reports its failure.

namespace PdfDigSigSub::signing {

WynErrCode sign(const Job&) {
    return WYN_ERROR_SIGN_OUTPUT;
}

WynErrCode getTarget(const InputPdf&, std::ostream&, WynHashType, int) {
    return WYN_ERROR_TARGET;
}

WynErrCode makeEmbed(const InputPdf&, std::ostream&, std::istream&) {
    return WYN_ERROR_EMBED;
}

WynErrCode addTimeStamp(const InputPdf&, std::ostream&, const WynSignInfo&) {
    return WYN_ERROR_ADD_TIME_STAMP;
}

}  // namespace PdfDigSigSub::signing
