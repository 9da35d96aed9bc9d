#pragma once

#include "signmodule/browser/WynClientXml.h"
#include "signmodule/callback/LxNNStreamIO.h"

namespace PdfDigSigSub {

// A WynClientXml that works with plain bytes, and with streams that the caller implements (LxNNStreamIO).
// Requests that come in one of these forms are UTF-8. The functions with a parameter `reply` write their
// reply there, in UTF-8, and also return it. When writing fails, they return an error reply instead.
class SIGNMODULE_EXPORT WynClientXmlLxNN : public WynClientXml {
public:
    // The session id and time are kept: see getSessionId() and getDateTime().
    int parseRequest(const WynWString& request, LxNNStreamIO* payload);
    int parseRequest(LxNNStreamIO* request, LxNNStreamIO* payload);
    int parseRequest2(const char* request, int length, LxNNStreamIO* payload);

    WynWString createCertResponse(LxNNStreamIO* target) const;
    WynWString createCertResponse(LxNNStreamIO* target, LxNNStreamIO* reply) const;
    WynWString createCertResponse2(const char* target, int length) const;
    WynWString createCertResponse2(const char* target, int length, LxNNStreamIO* reply) const;
    WynWString createSignResponse(const char16_t* redirect) const;
    WynWString createSignResponse(const char16_t* redirect, LxNNStreamIO* reply) const;
    WynWString createErrorResponse(WynErrCode code) const;
    WynWString createErrorResponse(WynErrCode code, LxNNStreamIO* reply) const;
    WynWString createErrorResponse(const WynWString& message) const;
    WynWString createErrorResponse(const WynWString& message, LxNNStreamIO* reply) const;
};

}  // namespace PdfDigSigSub
