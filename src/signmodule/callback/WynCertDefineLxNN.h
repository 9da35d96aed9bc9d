#pragma once

#include "signmodule/callback/LxNNStreamIO.h"
#include "signmodule/records/settingValues.h"

namespace PdfDigSigSub {

// WynCertDefine for callbacks and plain bytes.
struct SIGNMODULE_EXPORT WynCertDefineLxNN : WynCertDefine {
    // WYN_ERROR_X509_INPUT when the input breaks off; the definition is then as before.
    WynErrCode setX509Data(LxNNStreamIO* certificate);
    WynErrCode setX509Data2(const char* certificate, int length);
};

}  // namespace PdfDigSigSub
