#pragma once

#include "signmodule/callback/LxNNStreamIO.h"
#include "signmodule/records/settingValues.h"

namespace PdfDigSigSub {

// A WynCertDefine for callers that can't pass a std::istream to this library: it takes the certificate from a
// callback or from plain bytes.
struct SIGNMODULE_EXPORT WynCertDefineLxNN : WynCertDefine {
    // Returns WYN_ERROR_X509_INPUT when the input can't be read completely, and then changes nothing.
    WynErrCode setX509Data(LxNNStreamIO* certificate);
    WynErrCode setX509Data2(const char* certificate, int length);
};

}  // namespace PdfDigSigSub
