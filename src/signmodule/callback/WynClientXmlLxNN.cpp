#include "signmodule/callback/WynClientXmlLxNN.h"

#include "signmodule/callback/callbackInput.h"

namespace PdfDigSigSub {

namespace {

WynWString textOf(CallbackInput input) {
    WynWString text;
    text.setUTF8(input);
    return text;
}

WynWString send(const WynWString& reply, LxNNStreamIO* callback) {
    LxNNStream output(callback);
    reply.getUTF8(output);
    return output.finish() ? reply : WynClientXml().createErrorResponse(WYN_ERROR_OUTPUT_DATA);
}

}  // namespace

int WynClientXmlLxNN::parseRequest(const WynWString& request, LxNNStreamIO* payload) {
    WynWString sessionId;
    WynWString dateTime;
    LxNNStream output(payload);
    const int type = WynClientXml::parseRequest(request, sessionId, dateTime, output);
    return type >= 0 && !output.finish() ? static_cast<int>(WYN_ERROR_OUTPUT_DATA) : type;
}

int WynClientXmlLxNN::parseRequest(LxNNStreamIO* request, LxNNStreamIO* payload) {
    return parseRequest(textOf(CallbackInput(request)), payload);
}

int WynClientXmlLxNN::parseRequest2(const char* request, int length, LxNNStreamIO* payload) {
    return parseRequest(textOf(CallbackInput(request, length)), payload);
}

WynWString WynClientXmlLxNN::createCertResponse(LxNNStreamIO* target) const {
    return WynClientXml::createCertResponse(CallbackInput(target));
}

WynWString WynClientXmlLxNN::createCertResponse(LxNNStreamIO* target, LxNNStreamIO* reply) const {
    return send(createCertResponse(target), reply);
}

WynWString WynClientXmlLxNN::createCertResponse2(const char* target, int length) const {
    return WynClientXml::createCertResponse(CallbackInput(target, length));
}

WynWString WynClientXmlLxNN::createCertResponse2(const char* target, int length, LxNNStreamIO* reply) const {
    return send(createCertResponse2(target, length), reply);
}

WynWString WynClientXmlLxNN::createSignResponse(const char16_t* redirect) const {
    return WynClientXml::createSignResponse(redirect);
}

WynWString WynClientXmlLxNN::createSignResponse(const char16_t* redirect, LxNNStreamIO* reply) const {
    return send(createSignResponse(redirect), reply);
}

WynWString WynClientXmlLxNN::createErrorResponse(WynErrCode code) const {
    return WynClientXml::createErrorResponse(code);
}

WynWString WynClientXmlLxNN::createErrorResponse(WynErrCode code, LxNNStreamIO* reply) const {
    return send(createErrorResponse(code), reply);
}

WynWString WynClientXmlLxNN::createErrorResponse(const WynWString& message) const {
    return WynClientXml::createErrorResponse(message);
}

WynWString WynClientXmlLxNN::createErrorResponse(const WynWString& message, LxNNStreamIO* reply) const {
    return send(createErrorResponse(message), reply);
}

}  // namespace PdfDigSigSub
