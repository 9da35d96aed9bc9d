/*
 * Checks the command-line client by what its caller sees: the printed text, the exit code and the
 * files it leaves. The first two tests call runClientCommand() in this process, with a
 * ScriptedUser in place of the windows; the tests under PROGRAMS start the built programs.
 * Commands for the first group go through run(), where "@name" stands for a file in the folder of
 * the test's stores. The output file is mostly "out", so a test can tell from that one name
 * whether a command wrote something.
 */
#include <filesystem>
#include <fstream>
#include <sstream>

#include "apps/axclient/clientCommand.h"
#include "scriptedUser.h"
#include "support/runTool.h"

using namespace quillmark::client;

namespace {

// gtest makes a new fixture object for each test, so the stores and the encoding are set up anew
// each time.
struct ClientCommand : testing::Test {
    std::string file(const std::string& name) const { return stores.folder.file(name); }

    // Splits the line at blanks, so a single word can't contain one. The planned choices must be
    // used up at the end: a choice left over means that the client asked less often than expected,
    // while a question too many is reported by ScriptedUser itself.
    ToolResult run(const std::string& line, std::deque<int> choices = {}) const {
        std::istringstream split(line);
        std::vector<std::string> words;
        for (std::string word; split >> word;) {
            words.push_back(word.starts_with('@') ? file(word.substr(1)) : word);
        }
        ScriptedUser user(std::move(choices));
        std::ostringstream output;
        const int code = runClientCommand(words, output, user);
        EXPECT_TRUE(user.choices.empty()) << line;
        return {code, output.str(), ""};
    }

    SigningStores stores;
    // The expected outputs below are UTF-8 literals, so the client has to print in the same
    // encoding.
    EnvironmentVariable encoding{"PLX_MBCS_ENCODING", "UTF-8"};
};

}  // namespace

// Each row is one command that ends early, with its whole output. The rows about arguments also
// fix the order of the checks: when several arguments are lacking, the first message names the one
// that is tested first.
TEST_F(ClientCommand, EachErrorHasItsText) {
    stores.putWithKey(TestPki::signer());
    writeFile(file("certificate"), TestPki::signer().certificateDer());
    // Only signer() went into the store with a key, so this certificate can be read from its file
    // but can't sign.
    writeFile(file("keyless"), TestPki::secondSigner().certificateDer());
    writeFile(file("long"), std::string(8193, 'x'));
    writeFile(file("target"), "12345");
    // As a character reference, the line feed survives the XML parser's handling of attributes.
    // The expected output has a blank in its place, so the message stays on one line.
    writeFile(file("error"), "<QmWynClientReply result='Error: 山&#10;x'/>");
    writeFile(file("other"), "<other/>");
    const std::string signingFailure = "署名データ生成エラー。\n";
    const std::string replyFailure = "証明書応答XML解析エラー。\n";
    const std::string writingFailure = "出力ファイルの書き込みエラー。\n";
    const std::string cancelled = "キャンセルされました。\n";
    // Most rows expect exit code 1 and no question to the user, hence the defaults. In a row with
    // the choice 0, the user takes the first certificate, so the command gets as far as writing
    // its file.
    const struct {
        std::string line, output;
        int code = 1;
        std::deque<int> choices{};
    } cases[] = {
        {"-cert XML", "証明書処理の不明引数エラー。\n"},
        {"-cert xml", "引数 -xmlfile <outfile> を指定して下さい。\n"},
        {"-cert xml -xmlfile @out", "引数 -sid <sessionid> を指定して下さい。\n"},
        {"-cert xml -xmlfile @out -sid -s", "引数 -sid <sessionid> を指定して下さい。\n"},
        {"-cert rep", "引数 -repfile <repfile> を指定して下さい。\n"},
        {"-cert rep -repfile @error", "引数 -target <filepath> を指定して下さい。\n"},
        {"-cert rep -repfile @error -target @out", "Error: 山 x\n" + replyFailure},
        {"-cert rep -repfile @other -target @out", replyFailure},
        {"-cert rep -repfile @missing -target @out", replyFailure},
        {"-cert",
         "証明書ファイルの指定がありません。\n引数 -certfile <outfile> を指定して下さい。\n",
         1,
         {0}},
        {"-cert -certfile @out", cancelled, 0, {ClientUi::cancelled}},
        {"-cert -certfile @out", cancelled, 0, {ClientUi::forgotten}},
        {"-cert -certfile @out", "証明書取得エラー。\n", 1, {ClientUi::noWindow}},
        {"-cert -certfile @no/folder", writingFailure, 1, {0}},
        {"-cert -certfile /dev/full", writingFailure, 1, {0}},
        {"-cert -certfile @MY/new", writingFailure, 1, {0}},  // the output must not go to the key store MY
        {"-sign other", "署名データ処理の不明引数エラー。\n"},
        {"-sign", "引数 -pkcs7 <outfile> を指定して下さい。\n"},
        {"-sign -pkcs7 @out", "引数 -target <infile> を指定して下さい。\n"},
        {"-sign xml -sid s", "引数 -xmlfile <outfile> を指定して下さい。\n"},
        {"-sign xml -xmlfile @out", "引数 -sid <sessionid> を指定して下さい。\n"},
        {"-sign rep", "引数 -repfile <repfile> を指定して下さい。\n"},
        {"-sign rep -repfile @error", "引数 -redirect <filepath> を指定して下さい。\n"},
        {"-sign rep -repfile @error -redirect @out", "Error: 山 x\n" + replyFailure},
        {"-sign -pkcs7 @out -target @target", cancelled, 0, {ClientUi::cancelled}},
        {"-sign -pkcs7 @out -target @target", cancelled, 0, {ClientUi::forgotten}},
        {"-sign -pkcs7 @out -target @target", "証明書取得エラー。\n", 1, {ClientUi::noWindow}},
        {"-sign -pkcs7 @out -target @missing", signingFailure},
        {"-sign -pkcs7 @out -target @target -certfile @keyless", signingFailure},
        {"-sign -pkcs7 @out -target @target -certfile @long", signingFailure},
        {"-sign -pkcs7 @out -target @target -certfile none", "証明書ファイルのオープンエラー。 none\n"},
        {"-sign -pkcs7 @out -target @target -certfile /dev/zero", signingFailure},
        {"-sign -pkcs7 @out -target @target -certfile @target", signingFailure},
        {"-sign -pkcs7 /dev/full -target @target -certfile @certificate", writingFailure},
    };
    for (const auto& expected : cases) {
        const ToolResult result = run(expected.line, expected.choices);
        EXPECT_EQ(result.output, expected.output) << expected.line;
        EXPECT_EQ(result.exitCode, expected.code) << expected.line;
        // All rows share one folder, so a file "out" left by one row would make the following rows
        // fail too. The first failure is the one to look at.
        EXPECT_FALSE(std::filesystem::exists(file("out"))) << expected.line;
    }
    // No arguments, a command without its dash and an unknown command all lead to the usage text.
    // Only its start is compared.
    for (const char* line : {"", "cert sign", "-other"}) {
        const ToolResult result = run(line);
        EXPECT_TRUE(result.output.starts_with("WynClientCmd : Ver0.10\n\n  > WynClientCmd.exe -command"))
            << line;
        EXPECT_EQ(result.exitCode, 1);
    }
}

// Runs the commands that succeed, in an order that matters: the certificate written by the first
// one is the signer of the later ones.
TEST_F(ClientCommand, EachStepWritesItsFile) {
    stores.putWithKey(TestPki::signer());
    writeFile(file("target"), "12345");
    writeFile(file("reply"), "<QmWynClientReply result='OK'><hash>616263</hash></QmWynClientReply>");
    writeFile(file("next"), "<QmWynClientReply result='OK' redirect='http://x/'/>");
    // Runs a command that must succeed and returns what it wrote. Each call reuses "out", so a
    // result needed later has to be copied before the next call.
    const auto made = [&](const std::string& line, std::deque<int> choices = {}) {
        const ToolResult result = run(line, std::move(choices));
        EXPECT_EQ(result.output, "Done!\n") << line;
        EXPECT_EQ(result.exitCode, 0) << line;
        return readFile(file("out"));
    };
    // The first word decides what is done; the "-sign" at the end doesn't turn this into a signing
    // command.
    EXPECT_EQ(made("-cert -certfile @out -sign", {0}), TestPki::signer().certificateDer());
    std::filesystem::copy(file("out"), file("certificate"));
    // run() passes the session id as two words, and the request has them joined by a blank. "3082"
    // is how the DER of a certificate of this size begins in hexadecimal: a sequence with two
    // bytes of length.
    EXPECT_NE(made("-cert xml -orgdlg -xmlfile @out -sid 山 x", {0}).find("sid=\"山 x\"><cert>3082"),
              std::string::npos);
    // The hash 616263 is hexadecimal for the bytes "abc".
    EXPECT_EQ(made("-cert rep -repfile @reply -target @out"), "abc");
    EXPECT_EQ(made("-sign rep -repfile @next -redirect @out"), "http://x/");
    // An OK reply without a redirect is no error: the file is written, but empty.
    EXPECT_EQ(made("-sign rep -repfile @reply -redirect @out"), "");
    // The blank at the start keeps these words apart from the command that they are appended to.
    const std::string signing = " -target @target -certfile @certificate";
    EXPECT_NE(made("-sign xml -sid s -xmlfile @out" + signing).find("<data>3082"), std::string::npos);
    // Without "-type attach" the signature is detached, so the signed text must not appear in it.
    EXPECT_EQ(made("-sign -pkcs7 @out" + signing).find("12345"), std::string::npos);
    EXPECT_NE(made("-sign -pkcs7 @out -type attach" + signing).find("12345"), std::string::npos);
    // Without -certfile the user is asked, hence the choice.
    EXPECT_NE(made("-sign -pkcs7 @out -type attach -target @target", {0}).find("12345"), std::string::npos);
    // The output names one of the command's own input files, first the target and then the
    // certificate. The command must fail before it opens the output, or the input would be lost.
    for (const std::string read : {"target", "certificate"}) {
        const std::string before = readFile(file(read));
        EXPECT_EQ(run("-sign -pkcs7 @" + read + signing, {}).exitCode, 1);
        EXPECT_EQ(readFile(file(read)), before);
    }
}

#ifdef PROGRAMS
TEST_F(ClientCommand, WithoutADisplayThereIsNoCertificate) {
    stores.putWithKey(TestPki::signer());
    // With either variable set, Qt could open windows without an X display, and the programs would
    // wait for a user.
    const EnvironmentVariable wayland("WAYLAND_DISPLAY", std::nullopt);
    const EnvironmentVariable plugin("QT_QPA_PLATFORM", std::nullopt);
    // First no display is named at all, then one that is expected not to exist.
    for (const std::optional<std::string>& name :
         {std::optional<std::string>(), std::optional<std::string>(":987")}) {
        const EnvironmentVariable display("DISPLAY", name);
        const ToolResult result = runTool({PROGRAMS "WynClientCmd", "-cert", "-certfile", file("out")});
        EXPECT_EQ(result.output, "証明書取得エラー。\n");
        EXPECT_EQ(result.exitCode, 1);
        const ToolResult settings = runTool({PROGRAMS "WynSetting"});
        // Only the end is compared, because Qt may print lines of its own before it.
        EXPECT_TRUE(settings.errors.ends_with("WynSetting needs a display.\n")) << settings.errors;
        EXPECT_EQ(settings.exitCode, 1);
    }
}

// The desktop entries of other programs stay as they are. A desktop can start WynAxClient even from a folder
// whose name has a blank and a "$".
TEST_F(ClientCommand, RegistersAndLeavesNothing) {
    // Both folders lie inside the test's folder, so registering doesn't touch the desktop settings
    // of whoever runs the test.
    const EnvironmentVariable data("XDG_DATA_HOME", file("data"));
    const EnvironmentVariable config("XDG_CONFIG_HOME", file("config"));
    // Registering has to work where no window can open.
    const EnvironmentVariable display("DISPLAY", ":987");
    const std::string applications = file("data/applications");
    std::filesystem::create_directories(applications);
    writeFile(applications + "/other.desktop",
              "[Desktop Entry]\nType=Application\nName=Other\nExec=true\nMimeType=text/x-other;\n");
    // This tool writes a cache file into the same folder. It runs before the first snapshot, so
    // that the cache is part of both snapshots and has to return to its earlier content as well.
    runTool({"update-desktop-database", applications});
    // The names are part of the snapshot, so an added or missing file shows even when it is empty.
    const auto content = [&] {
        std::string all;
        for (const auto& entry : std::filesystem::directory_iterator(applications)) {
            all += entry.path().filename().string() + "\n" + readFile(entry.path());
        }
        return all;
    };
    const std::string before = content();

    std::filesystem::create_directories(file("my $programs"));
    const std::string program = file("my $programs/WynAxClient");
    std::filesystem::copy(PROGRAMS "WynAxClient", program);
    // The copy lies in another folder than the built program, so the loader is told where the
    // libraries are.
    const EnvironmentVariable libraries("LD_LIBRARY_PATH", PROGRAMS "../lib");
    // The second round finds the entry of the first one and must succeed all the same.
    for (int time = 0; time < 2; ++time) {
        const ToolResult result = runTool({program, "-register"});
        EXPECT_EQ(result.exitCode, 0) << result.errors;
    }
    const ToolResult valid = runTool({"desktop-file-validate", applications + "/WynAxClient.desktop"});
    EXPECT_EQ(valid.output, "");
    // The file has two backslashes before the "$". Desktop entries are unescaped twice: as a
    // string value, "\\" becomes "\", and then "\$" inside the quotes becomes "$".
    EXPECT_NE(readFile(applications + "/WynAxClient.desktop").find("/my \\\\$programs/WynAxClient\" %u\n"),
              std::string::npos);
    EXPECT_EQ(runTool({"xdg-mime", "query", "default", "x-scheme-handler/wynsign"}).output,
              "WynAxClient.desktop\n");
    EXPECT_EQ(runTool({program, "-unregister"}).exitCode, 0);
    EXPECT_EQ(content(), before);
    // Nothing is registered any more, and that counts as success.
    EXPECT_EQ(runTool({program, "-unregister"}).exitCode, 0);

    // /dev/null isn't a folder, so nothing can be created below it, whatever rights the user has.
    const EnvironmentVariable full("XDG_DATA_HOME", "/dev/null");
    const ToolResult refused = runTool({program, "-register"});
    EXPECT_EQ(refused.exitCode, 1);
    EXPECT_NE(refused.errors, "");
}
#endif
