#pragma once

#include <iosfwd>

#include "signmodule/export.h"
#include "signmodule/records/wideString.h"

namespace PdfDigSigSub {

// The server's side of signing in a browser: reads the messages that the client posts and builds the replies.
// The client first sends the user's certificate, and gets the bytes to sign (see WynModule::getTarget()). The
// client then sends the signature, and gets the page to show next.
//
// A request is an element <QmWynClientRequest time= type= sid=>. It has the certificate in a child <cert>,
// the signature in a child <data>, or a message in the attribute `mesg`. A reply is an element
// <QmWynClientReply time= result=>. It has the bytes to sign in a child <hash>, or the address of the next
// page in the attribute `redirect`. After an error, it has only the attribute `result`. Bytes are written as
// upper-case hexadecimal digits, and times as YYYYMMDDHHMMSSZ.
class SIGNMODULE_EXPORT WynClientXml {
public:
    WynClientXml() = default;
    WynClientXml(const WynClientXml&) = default;
    void operator=(const WynClientXml& other);
    void operator=(const WynClientXml* other);

    // Writes the certificate, signature or message of the request to `payload`. Returns 0 for a certificate,
    // 1 for a signature, and 2 for a message. A message is written in the encoding that
    // quillmark::narrowEncoding() names. Returns a WynErrCode, which is negative, on failure. A request
    // without a time leaves `dateTime` as it was.
    int parseRequest(const WynWString& request, WynWString& sessionId, WynWString& dateTime,
                     std::ostream& payload);
    // The session and time of the last request that named a session, even if its payload was wrong.
    WynWString getSessionId() const { return sessionId_; }
    WynWString getDateTime() const { return dateTime_; }  // empty when the request had none

    // createCertResponse() and createSignResponse() return an error reply when they can't make their reply.
    WynWString createCertResponse(std::istream& target) const;
    WynWString createSignResponse(const char16_t* redirect) const;  // null: no page to show next
    WynWString createErrorResponse(WynErrCode code) const;
    WynWString createErrorResponse(const WynWString& message) const;

private:
    WynWString sessionId_;
    WynWString dateTime_;
};

}  // namespace PdfDigSigSub
