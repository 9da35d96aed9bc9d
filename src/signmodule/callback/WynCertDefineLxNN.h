#pragma once

#include "signmodule/callback/LxNNStreamIO.h"
#include "signmodule/records/settingValues.h"

namespace PdfDigSigSub {

// WynCertDefine for callbacks and plain bytes.
struct SIGNMODULE_EXPORT WynCertDefineLxNN : WynCertDefine {
    // Returns WYN_ERROR_X509_INPUT when the input breaks off, and then leaves the definition as it was.
    WynErrCode setX509Data(LxNNStreamIO* certificate);
    WynErrCode setX509Data2(const char* certificate, int length);
};

}  // namespace PdfDigSigSub
