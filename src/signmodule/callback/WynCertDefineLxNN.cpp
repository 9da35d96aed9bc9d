#include "signmodule/callback/WynCertDefineLxNN.h"

#include "signmodule/callback/callbackInput.h"

namespace PdfDigSigSub {

WynErrCode WynCertDefineLxNN::setX509Data(LxNNStreamIO* certificate) {
    CallbackInput input(certificate);
    std::string bytes;
    return readWhole(input, bytes) ? WynCertDefine::setX509Data(bytes.data(), bytes.size())
                                   : WYN_ERROR_X509_INPUT;
}

WynErrCode WynCertDefineLxNN::setX509Data2(const char* certificate, int length) {
    return WynCertDefine::setX509Data(CallbackInput(certificate, length));
}

}  // namespace PdfDigSigSub
