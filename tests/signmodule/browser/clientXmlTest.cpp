#include "signmodule/browser/WynClientXml.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "support/environmentVariable.h"
#include "support/runTool.h"

using namespace PdfDigSigSub;

namespace {

WynWString wide(const std::string& utf8) {
    WynWString result;
    result.setUTF8(utf8.data(), utf8.size());
    return result;
}

std::string utf8(const WynWString& text) {
    std::ostringstream result;
    text.getUTF8(result);
    return result.str();
}

// The value that another program finds in the reply.
std::string valueOf(const WynWString& reply, const std::string& path) {
    const ToolResult result = runTool({"xmllint", "--xpath", "string(" + path + ")", "-"}, utf8(reply));
    EXPECT_EQ(result.exitCode, 0) << utf8(reply);
    return result.output.substr(0, result.output.find_last_not_of('\n') + 1);
}

}  // namespace

TEST(ClientXml, ReadsRequests) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    std::string nested;
    for (int depth = 0; depth < 100000; ++depth) {
        nested += "<a>";
    }
    std::string attributes, namespaces;
    for (int index = 0; index < 2000; ++index) {
        attributes += " a" + std::to_string(index) + " = ''";
        namespaces += "<a xmlns:a='a'/>";
    }
    const std::string cert = "<QmWynClientRequest type='WYNC_CERT_SEND' ";
    const struct {
        std::string request;
        int result;
        std::string payload, session, time;  // before the call, session and time are "old"
    } cases[] = {
        {"<?xml version='1.0' encoding='utf-8'?>" + cert +
             "time='20110330104437Z' sid='s1'><cert>3082ff</cert></QmWynClientRequest>",
         0, "\x30\x82\xFF", "s1", "20110330104437Z"},
        {"<QmWynClientRequest type='WYNC_DATA_SEND' sid='s1'><x><data>\n 0A1 \n</data></x><data>0B</data>"
         "</QmWynClientRequest>",
         1, "\n", "s1", "old"},
        {"<QmWynClientRequest type='WYNC_MESG_SEND' sid='s1' mesg='a山'/>", 2, "a\x8E\x52", "s1", "old"},
        {"<QmWynClientRequest type='WYNC_MESG_SEND' sid='s1' mesg=''/>", 2, "", "s1", "old"},
        {"<QmWynClientRequest type='WYNC_MESG_SEND' sid='s1'/>", -697, "", "s1", "old"},
        {cert + "time='t' sid='s1'><cert>A</cert></QmWynClientRequest>", -698, "", "s1", "t"},
        {cert + "sid='s1'/>", -698, "", "s1", "old"},
        {cert + "sid=''><cert>00</cert></QmWynClientRequest>", -698, "", "", "old"},
        {cert + "><cert>00</cert></QmWynClientRequest>", -698, "", "old", "old"},
        {"<QmWynClientRequest type='wync_cert_send' sid='s1'/>", -699, "", "old", "old"},
        {"<QmWynClientRequest sid='s1'/>", -699, "", "old", "old"},
        {"<QmWynClientReply type='WYNC_CERT_SEND' sid='s1'/>", -699, "", "old", "old"},
        {cert + "sid='s1'><cert>00</cert>", -699, "", "old", "old"},
        {"<!DOCTYPE QmWynClientRequest>" + cert + "sid='s1'><cert>00</cert></QmWynClientRequest>", -699, "",
         "old", "old"},
        {"<!DOCTYPE r [<!ENTITY e SYSTEM 'file:///etc/passwd'>]>" + cert +
             "sid='s1'><cert>&e;</cert></QmWynClientRequest>",
         -699, "", "old", "old"},
        {cert + "sid='s1'>" + nested, -699, "", "old", "old"},
        {cert + "sid='s1'" + attributes + "><cert>00</cert></QmWynClientRequest>", -699, "", "old", "old"},
        {cert + "sid='s1'>" + namespaces + "<cert>00</cert></QmWynClientRequest>", -699, "", "old", "old"},
        {cert + "sid='s1'><cert>00</cert>" + std::string(1'000'000, ' ') + "</QmWynClientRequest>", -699, "",
         "old", "old"},
        {"", -699, "", "old", "old"},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.request.substr(0, 200));
        WynClientXml client;
        WynWString session(u"old");
        WynWString time(u"old");
        std::ostringstream payload;
        EXPECT_EQ(client.parseRequest(wide(expected.request), session, time, payload), expected.result);
        EXPECT_EQ(payload.str(), expected.payload);
        EXPECT_EQ(utf8(session), expected.session);
        EXPECT_EQ(utf8(time), expected.time);
        EXPECT_EQ(utf8(client.getSessionId()), expected.session == "old" ? "" : expected.session);
        EXPECT_EQ(utf8(client.getDateTime()), expected.time == "old" ? "" : expected.time);
    }
}

// The same WynClientXml serves all visitors of a page, one after the other.
TEST(ClientXml, ForgetsTheRequestBefore) {
    WynClientXml client;
    for (const char* const time : {"20260307090501", ""}) {
        const std::string attribute = *time ? std::string(" time='") + time + "'" : "";
        WynWString session, timeOfRequest;
        std::ostringstream payload;
        EXPECT_EQ(client.parseRequest(wide("<QmWynClientRequest type='WYNC_DATA_SEND' sid='s'" + attribute +
                                           "><data>00</data></QmWynClientRequest>"),
                                      session, timeOfRequest, payload),
                  1);
        EXPECT_EQ(utf8(client.getDateTime()), time);
    }
}

TEST(ClientXml, NoticesALostPayload) {
    WynClientXml client;
    WynWString session;
    WynWString time;
    for (const std::ios::iostate exceptions : {std::ios::goodbit, std::ios::badbit}) {
        std::ofstream full("/dev/full");
        full.exceptions(exceptions);
        EXPECT_EQ(client.parseRequest(wide("<QmWynClientRequest type='WYNC_DATA_SEND' sid='s'><data>00</data>"
                                           "</QmWynClientRequest>"),
                                      session, time, full),
                  -696);
    }
}

TEST(ClientXml, WritesReplies) {
    const EnvironmentVariable language("LC_ALL", "en_US.UTF-8");
    const WynClientXml client;
    std::istringstream target("\x01\xAB");
    target.seekg(1);
    const WynWString certificate = client.createCertResponse(target);
    EXPECT_EQ(valueOf(certificate, "/QmWynClientReply/hash"), "01AB");
    EXPECT_EQ(valueOf(certificate, "/QmWynClientReply/@result"), "OK");
    const std::string time = valueOf(certificate, "/QmWynClientReply/@time");
    EXPECT_EQ(time.size(), 15u);
    EXPECT_EQ(utf8(certificate),
              "<QmWynClientReply time=\"" + time + "\" result=\"OK\"><hash>01AB</hash></QmWynClientReply>");

    EXPECT_EQ(valueOf(client.createSignResponse(u"http://x/?a=1&b=\"2\""), "/*/@redirect"),
              "http://x/?a=1&b=\"2\"");
    EXPECT_EQ(valueOf(client.createSignResponse(u""), "count(/*/@*)"), "3");
    EXPECT_EQ(valueOf(client.createSignResponse(nullptr), "count(/*/@*)"), "2");

    EXPECT_EQ(utf8(client.createErrorResponse(WYN_ERROR_SESSION_ID)),
              "<QmWynClientReply result=\"Error: Invalid session ID.\" />");
    EXPECT_EQ(valueOf(client.createErrorResponse(WYN_SUCCESS), "/*/@result"), "Error: Unknown error.");
    EXPECT_EQ(valueOf(client.createErrorResponse(WynWString(u"a \"b\" <c/> & 山\x01.")), "/*/@result"),
              "Error: a \"b\" <c/> & 山\uFFFD.");

    std::istream unusable(nullptr);
    EXPECT_EQ(valueOf(client.createCertResponse(unusable), "/*/@result"),
              "Error: Create sign response unknown error.");
}
