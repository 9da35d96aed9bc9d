#include <gtest/gtest.h>

#include <filesystem>

#include "console.h"

namespace {

std::string valueOf(const std::string& reply, const std::string& path) {
    const ToolResult result = runTool({"xmllint", "--xpath", "string(" + path + ")", "-"}, reply);
    EXPECT_EQ(result.exitCode, 0) << reply;
    return result.output.substr(0, result.output.find_last_not_of('\n') + 1);
}

}  // namespace

TEST(ClientCommand, ExchangesMessagesWithABrowser) {
    const Console user;
    const std::string session = user.file("session");
    const std::string time = user.file("time");
    const struct {
        std::string request;
        int exitCode;
        std::string payload, session, time;
    } requests[] = {
        {"<QmWynClientRequest type='WYNC_CERT_SEND' time='20110330104437Z' sid='番号1'><cert>3082FF00</cert>"
         "</QmWynClientRequest>",
         0, std::string("0\x82\xFF\0", 4), "番号1", "20110330104437Z"},
        {"<QmWynClientRequest type='WYNC_DATA_SEND' sid='s2'><data>0A</data></QmWynClientRequest>", 1, "\n",
         "s2", "none"},
        {"<QmWynClientRequest type='WYNC_MESG_SEND' sid='s3' mesg='取消'/>", 2, "取消", "s3", "none"},
    };
    for (const auto& test : requests) {
        writeFile(user.file("request.xml"), test.request);
        writeFile(time, "none");
        const ToolResult result = user.run({"-client", "-req-parse", session, "-time-file", time, "-in",
                                            user.file("request.xml"), "-out", user.file("payload")});
        EXPECT_EQ(result.exitCode, test.exitCode) << result.errors;
        EXPECT_EQ(readFile(user.file("payload")), test.payload);
        EXPECT_EQ(readFile(session), test.session);
        EXPECT_EQ(readFile(time), test.time);
        const ToolResult piped = user.run({"-client", "-req-parse", session}, test.request);
        EXPECT_EQ(piped.exitCode, test.exitCode);
        EXPECT_EQ(piped.output, test.payload);
    }

    writeFile(user.file("hash"), "\x01\xAB");
    const struct {
        std::vector<std::string> words;
        std::string path, value;
    } replies[] = {
        {{"-res-cert", user.file("hash")}, "/QmWynClientReply[@result='OK']/hash", "01AB"},
        {{"-res-sign", "http://a.example/?a=1&b=2"},
         "/*[@result='OK']/@redirect",
         "http://a.example/?a=1&b=2"},
        {{"-res-sign"}, "count(/*[@result='OK']/@redirect)", "0"},
        {{"-res-errnum", "-699"}, "/*/@result", "Error: Invalid client request type."},
        {{"-res-errnum", "0xFFFFFD45"}, "/*/@result", "Error: Invalid client request type."},
        {{"-res-errnum", "FFFFFD45"}, "/*/@result", "Error: Invalid client request type."},
        {{"-res-errnum", "5"}, "/*/@result", "Error: Invalid argument."},
        {{"-res-errnum", "none"}, "/*/@result", "Error: Invalid argument."},
        {{"-res-errmsg", "中止 <1>"}, "/*/@result", "Error: 中止 <1>"},
    };
    for (const auto& test : replies) {
        std::vector<std::string> words = test.words;
        words.emplace_back("-client");
        const ToolResult result = user.run(words);
        EXPECT_EQ(result.exitCode, 0) << result.errors;
        EXPECT_EQ(valueOf(result.output, test.path), test.value);
    }
}

TEST(ClientCommand, FailsWith255AndSaysWhy) {
    const Console user;
    const std::string request =
        "<QmWynClientRequest type='WYNC_DATA_SEND' time='t' sid='s'><data>0A</data></QmWynClientRequest>";
    const std::string missing = user.file("missing/file");
    const struct {
        std::vector<std::string> words;
        std::string input, errors;
    } cases[] = {
        {{"-req-parse", missing}, request, "Error(-696) : Cannot open output data file.\n"},
        {{"-req-parse"}, request, "Error(-696) : Cannot open output data file.\n"},
        {{"-req-parse", user.file("sid"), "-time-file", missing},
         request,
         "Error(-696) : Cannot open output data file.\n"},
        {{"-req-parse", user.file("sid")}, "<a/>", "Error(-699) : Invalid client request type.\n"},
        {{"-res-cert", missing},
         "",
         "Error(-695) : Cannot open input XML file.\n"
         "Reason : -res-cert needs the file that -target has written.\n"},
        {{"-res-sign", "-in", missing},
         "",
         "WynCmd Error(-890) : Cannot find the input file.\nReason : There is no such file: " + missing +
             "\n"},
        {{"-res-sign", "-set", missing},
         "",
         "Error(-99) : Cannot open setting file.\nReason : The file does not exist: " + missing + "\n"},
        {{"-res-sign", "-set", "\xFF"},
         "",
         "Error(-99) : Cannot open setting file.\nReason : The file does not exist: \xFF\n"},
        {{"-res-sign", "\xFF"},
         "",
         "WynCmd Error(-885) : The value of an option is missing or unknown = -res-sign\n"
         "Reason : The text isn't valid in the encoding that PLX_MBCS_ENCODING or LANG chooses: UTF-8\n"},
        {{"-res-sing"}, "", "Warning : Unknown argument = -res-sing\n"},
    };
    for (const auto& test : cases) {
        std::vector<std::string> words = test.words;
        words.insert(words.end(), {"-client"});
        const ToolResult result = user.run(words, test.input);
        EXPECT_EQ(result.exitCode, 255);
        EXPECT_EQ(result.errors, test.errors);
    }
}

TEST(ClientCommand, LeavesTheInputAloneUnlessItNeedsIt) {
    const Console user;
    for (const std::vector<std::string>& words :
         {std::vector<std::string>{"-client", "-res-sign"}, {"-client", "-req-parse", "/missing/file"}}) {
        std::istringstream input("data");
        std::ostringstream output;
        std::ostringstream errors;
        quillmark::cmd::run(words, input, output, errors);
        EXPECT_EQ(input.tellg(), 0);
    }
}
