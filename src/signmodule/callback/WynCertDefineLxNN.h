#pragma once

#include "signmodule/callback/LxNNStreamIO.h"
#include "signmodule/records/settingValues.h"

namespace PdfDigSigSub {

// WynCertDefine for callbacks and plain bytes.
struct SIGNMODULE_EXPORT WynCertDefineLxNN : WynCertDefine {
    WynErrCode setX509Data(LxNNStreamIO* certificate);
    WynErrCode setX509Data2(const char* certificate, int length);
};

}  // namespace PdfDigSigSub
