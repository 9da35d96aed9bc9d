#pragma once

#include "signmodule/browser/WynClientXml.h"
#include "signmodule/callback/LxNNStreamIO.h"

namespace PdfDigSigSub {

// WynClientXml for callbacks and plain bytes. In both forms, requests and replies are UTF-8. The functions
// with a parameter `reply` write the reply there and return it; when writing fails, they return an error
// reply.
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
