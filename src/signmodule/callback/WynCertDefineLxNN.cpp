#include "signmodule/callback/WynCertDefineLxNN.h"

#include "signmodule/callback/callbackInput.h"

namespace PdfDigSigSub {

WynErrCode WynCertDefineLxNN::setX509Data(LxNNStreamIO* certificate) {
    return WynCertDefine::setX509Data(CallbackInput(certificate));
}

WynErrCode WynCertDefineLxNN::setX509Data2(const char* certificate, int length) {
    return WynCertDefine::setX509Data(CallbackInput(certificate, length));
}

}  // namespace PdfDigSigSub
