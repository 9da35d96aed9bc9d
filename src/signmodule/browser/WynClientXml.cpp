#include "signmodule/browser/WynClientXml.h"

#include <algorithm>
#include <optional>
#include <ostream>

#include "platform/asn1Values.h"
#include "platform/hexText.h"
#include "platform/silentStream.h"
#include "platform/xmlDocument.h"
#include "signmodule/api/wholeStream.h"
#include "signmodule/records/resultMessages.h"
#include "signmodule/records/textConversion.h"

namespace PdfDigSigSub {

namespace {

using quillmark::XmlDocument;
using quillmark::XmlNode;

constexpr const char* requestName = "QmWynClientRequest";
constexpr const char* replyName = "QmWynClientReply";

// Requests with more characters are refused, because strangers can send requests, too. Our clients send at
// most about 100,000 characters.
constexpr std::size_t longestRequest = 1'000'000;

enum RequestType { certificateRequest, dataRequest, messageRequest };
constexpr std::u16string_view requestTypes[] = {u"WYNC_CERT_SEND", u"WYNC_DATA_SEND", u"WYNC_MESG_SEND"};

// Returns the certificate, signature or message that the request sends, or nothing when that part is missing.
// Only a message may be empty.
std::optional<std::string> payloadOf(XmlNode root, int type) {
    if (type == messageRequest) {
        const auto message = root.attribute("mesg");
        return message ? std::optional(narrowOf(message->c_str())) : std::nullopt;
    }
    const auto found = root.descendants(type == certificateRequest ? "cert" : "data");
    const std::u16string digits = found.empty() ? std::u16string() : found.front().text();
    const std::string bytes = quillmark::bytesOfLooseHex(quillmark::withoutBlanksAround(digits));
    return bytes.empty() ? std::nullopt : std::optional(bytes);
}

template <typename Fill>
WynWString reply(Fill&& fill) {
    const XmlDocument document(replyName);
    XmlNode root = document.root();
    root.setAttribute("time", quillmark::generalizedTimeNow());
    root.setAttribute("result", u"OK");
    fill(root);
    return document.toText(XmlDocument::Declaration::without).c_str();
}

constexpr const char16_t* replyFailure = u"Create sign response unknown error.";

}  // namespace

void WynClientXml::operator=(const WynClientXml& other) {
    sessionId_ = other.sessionId_;
    dateTime_ = other.dateTime_;
}

void WynClientXml::operator=(const WynClientXml* other) {
    *this = *other;
}

int WynClientXml::parseRequest(const WynWString& request, WynWString& sessionId, WynWString& dateTime,
                               std::ostream& payload) {
    try {
        const std::u16string_view text = viewOf(request);
        const auto document = text.size() > longestRequest
                                  ? std::nullopt
                                  : XmlDocument::fromText(text, {.dropBlankTexts = true});
        if (!document || document->root().name() != requestName) {
            return WYN_ERROR_REQUEST_TYPE;
        }
        const XmlNode root = document->root();
        const auto type = std::find(std::begin(requestTypes), std::end(requestTypes),
                                    root.attribute("type").value_or(std::u16string()));
        if (type == std::end(requestTypes)) {
            return WYN_ERROR_REQUEST_TYPE;
        }
        const auto session = root.attribute("sid");
        if (!session) {
            return WYN_ERROR_SESSION_ID;
        }
        sessionId = session->c_str();
        if (sessionId.empty()) {
            return WYN_ERROR_SESSION_ID;
        }
        sessionId_ = sessionId;
        const auto time = root.attribute("time");
        dateTime_ = time ? time->c_str() : nullptr;
        if (time) {
            dateTime = dateTime_;
        }
        const int found = static_cast<int>(type - std::begin(requestTypes));
        const auto bytes = payloadOf(root, found);
        if (!bytes) {
            return found == messageRequest ? WYN_ERROR_MESSAGE : WYN_ERROR_SESSION_ID;
        }
        const quillmark::SilentStream silent(payload);
        payload.write(bytes->data(), static_cast<std::streamsize>(bytes->size()));
        return payload.flush() ? found : static_cast<int>(WYN_ERROR_OUTPUT_DATA);
    } catch (...) {
        return WYN_ERROR_REQUEST_TYPE;
    }
}

WynWString WynClientXml::createCertResponse(std::istream& target) const {
    try {
        std::string bytes;
        if (readWhole(target, bytes)) {
            return reply([&](XmlNode root) { root.appendElement("hash").appendText(hexOf(bytes)); });
        }
    } catch (...) {
    }
    return createErrorResponse(WynWString(replyFailure));
}

WynWString WynClientXml::createSignResponse(const char16_t* redirect) const {
    try {
        return reply([&](XmlNode root) {
            if (redirect) {
                root.setAttribute("redirect", redirect);
            }
        });
    } catch (...) {
        return createErrorResponse(WynWString(replyFailure));
    }
}

WynWString WynClientXml::createErrorResponse(WynErrCode code) const {
    return createErrorResponse(WynWString(messageOf(code).c_str()));
}

WynWString WynClientXml::createErrorResponse(const WynWString& message) const {
    const XmlDocument document(replyName);
    document.root().setAttribute(
        "result", u"Error: " + std::u16string(message.empty() ? u"Unknown error." : viewOf(message)));
    std::u16string text = document.toText(XmlDocument::Declaration::without);
    text.insert(text.rfind(u"/>"), 1, u' ');  // clients expect the blank before "/>"
    return text.c_str();
}

}  // namespace PdfDigSigSub
