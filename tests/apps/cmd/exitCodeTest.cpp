#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "console.h"

namespace {

std::string contentOf(const std::string& path) {
    return std::filesystem::exists(path) ? readFile(path) : "gone";
}

}  // namespace

TEST(ExitCodes, TellWhetherTheOperationWasDone) {
    const Console user;
    writeFile(user.file("in.pdf"), user.pdf);
    writeFile(user.file("no.pdf"), "no PDF");
    writeFile(user.file("closed.pdf"), user.pdf);
    chmod(user.file("closed.pdf").c_str(), 0);
    writeFile(user.file("fixed.pdf"), "old");
    chmod(user.file("fixed.pdf").c_str(), 0444);
    std::filesystem::create_directory(user.file("folder"));
    std::filesystem::create_directory(user.file("fixed"));
    chmod(user.file("fixed").c_str(), 0555);
    const std::string set = user.file("set.xml");
    writeFile(set,
              "<wyn-config version='2'><sign-settings selected=''><sign-setting "
              "name='a'/></sign-settings></wyn-config>");

    const std::string in = user.file("in.pdf");
    const std::string out = user.file("out.pdf");
    const struct {
        std::vector<std::string> words;
        int exitCode;
        std::string message;        // a part of what the program prints
        std::string left = "gone";  // what the output file holds afterwards; it held "old" before
    } cases[] = {
        // The command is missing or unknown, or asks for help.
        {{}, 1, "  > WynCmd.exe -command", "old"},
        {{"-sgin", "-in", in, "-out", out}, 1, "Unknown argument = -sgin", "old"},
        {{"-in", in, "-out", out}, 1, "WynCmd Error: Unknown sub command.\nWynCmd : ", "old"},
        {{in}, 1, "  > WynCmd.exe -command", "old"},
        {{"-sinfo", "-out", out}, 0, "  > WynCmd.exe -sinfo -subcommand", "old"},
        {{"-vinfo", "-list", "-out", out}, 0, "  > WynCmd.exe -vinfo -subcommand", "old"},
        {{"-cinfo", "-lsit"}, 1, "Unknown argument = -lsit", "old"},
        {{"foo", "-sinfo", "-list"}, 0, "Unknown argument = -\n", "old"},
        {{"-h"}, 0, "  > WynCmd.exe -command", "old"},
        {{"-help"}, 0, "  > WynCmd.exe -command", "old"},
        {{"--help"}, 0, "  > WynCmd.exe -command", "old"},
        {{"-sign"}, 0, "  > WynCmd.exe -sign -subcommand", "old"},
        {{"-verify", "--help"}, 0, "  > WynCmd.exe -verify -subcommand", "old"},
        {{"-sign", "-verify", "-in", in, "-out", out}, 1, "  > WynCmd.exe -sign -subcommand"},
        {{"-sign", "-addnwe", "F1", "-in", in, "-out", out}, 1, "Unknown argument = -addnwe"},
        {{"-sign", "-help", "-in", in, "-out", out}, 0, "  > WynCmd.exe -sign -subcommand"},
        {{"-sign", "-help", "Sign", "-in", in, "-out", out}, 0, "Basic signature settings options:", ""},
        {{"-sign", "-help", "x", "-in", in, "-out", out}, 0, "  > WynCmd.exe -sign -subcommand"},
        {{"-verify", "-in", in, "-out", out}, 1, "  > WynCmd.exe -verify -subcommand"},
        {{"-verify", "-lal", "-in", in, "-out", out}, 1, "Unknown argument = -lal"},
        {{"-client", "-in", in, "-out", out}, 255, "  > WynCmd.exe -client -subcommand"},
        // Settings.
        {{"-sinfo", "-default", "-set", set},
         0,
         "WynCmd Error(-899) : There are no default settings.\n",
         "old"},
        {{"-sinfo", "-list", "-set", set, "-set", out}, 0, "Only the first value counts = -set\n", "old"},
        {{"-sinfo", "-select"}, 1, "WynCmd Error(-898) : Info name is not specified.\n", "old"},
        {{"-sign", "-si", "none", "-target", "-in", in, "-out", out},
         1,
         "Error(-299) : Cannot find the setting info.\n"
         "Reason : There is no setting with the name that follows -si\n"},
        {{"-sign", "-target", "-set", set, "-in", in, "-out", out},
         1,
         "Reason : The settings have no default. Name one with -si\n"},
        {{"-sinfo", "-list", "-set", user.file("none")},
         1,
         "Error(-99) : Cannot open setting file.\n",
         "old"},
        // Fields.
        {{"-sign", "-field", "-in", in, "-out", out}, 1, "WynCmd Error(-896) : Argument specification of"},
        {{"-sign", "-field", "-sf", "A 1 2", "-in", in, "-out", out},
         1,
         "Reason : -sf takes a name without "},
        {{"-sign", "-addnew", "-sf", "A", "-sf", "B", "-in", in, "-out", out}, 1, "Reason : This command "},
        {{"-sign", "-add", "-in", in, "-out", out}, 1, "WynCmd Error(-895) : Signature field name for"},
        {{"-sign", "-make", "7d", "-in", in, "-out", out}, 1, "WynCmd Error(-895) : "},
        {{"-sign", "-embed", user.file("none"), "-in", in, "-out", out},
         1,
         "Error(-178) : Cannot open signature"},
        // Files.
        {{"-verify", "-all", "-in", user.file("no.pdf"), "-out", out}, 1, "Error(-499) : "},
        {{"-verify", "-signature", "-in", user.file("no.pdf"), "-out", out}, 1, "Error(-499) : "},
        {{"-verify", "-all", "-in", user.file("closed.pdf"), "-out", out},
         1,
         "WynCmd Error(-891) : No access",
         "old"},
        {{"-verify", "-all", "-in", user.file("none"), "-out", out},
         1,
         "WynCmd Error(-890) : Cannot find",
         "old"},
        // An empty line in a list of files must not make the program read the rest of the list.
        {{"-verify", "-all", "-in", "", "-out", out}, 1, "unknown = -in\nReason : Standard input"},
        {{"-verify", "-all", "-out", out, "-in", "-a.pdf"}, 1, "unknown = -in\nReason : Standard input"},
        // The shell has turned "*.pdf" into the names of all files. Together they can be too long for a name.
        // Their control characters, such as U+009B, aren't printed.
        {{"-verify", "-all", "-out", out, "-in", "a\xC2\x9B.pdf", std::string(250, 'b') + ".pdf"},
         1,
         "WynCmd Error(-890) : Cannot find the input file.\nReason : There is no such file: a .pdf bbb",
         "old"},
        {{"-verify", "-all", "-in", user.file("folder"), "-out", out},
         1,
         "WynCmd Error(-889) : Cannot open the input file.\nReason : This is no ordinary file. ",
         "old"},
        {{"-verify", "-all", "-in", in, "-out", user.file("fixed.pdf")},
         1,
         "WynCmd Error(-888) : No access",
         "old"},
        {{"-verify", "-all", "-in", in, "-out", user.file("fixed/a")},
         1,
         "WynCmd Error(-888) : No access",
         "old"},
        {{"-verify", "-all", "-in", in, "-out", user.file("folder")},
         1,
         "WynCmd Error(-887) : Cannot open",
         "old"},
        {{"-verify", "-all", "-in", in, "-out", user.file("none/a")},
         1,
         "WynCmd Error(-887) : Cannot open",
         "old"},
        {{"-verify", "-all", "-in", in, "-out", "/dev/full"}, 1, "WynCmd Error(-887) : Cannot open", "old"},
    };
    for (const auto& test : cases) {
        writeFile(out, "old");
        const ToolResult result = user.run(test.words);
        EXPECT_EQ(result.exitCode, test.exitCode) << testing::PrintToString(test.words);
        EXPECT_THAT(result.errors + result.output, testing::HasSubstr(test.message));
        EXPECT_EQ(contentOf(out), test.left) << testing::PrintToString(test.words);
    }
    EXPECT_EQ(readFile(user.file("fixed.pdf")), "old");
    EXPECT_FALSE(std::filesystem::exists(user.file("fixed/a")));
    chmod(user.file("fixed").c_str(), 0755);
}

// Somebody may end the program while it works. A report on another document must not be left then.
TEST(ExitCodes, ComeAfterTheOldReportIsGone) {
    const Console user;
    const std::string out = user.file("out");
    // Notes whether the old file is there when the program reads its input.
    struct Watcher : std::stringbuf {
        Watcher(const std::string& input, const std::string& path) : std::stringbuf(input), watched(path) {}
        std::streamsize xsgetn(char* bytes, std::streamsize count) override {
            isThere = std::filesystem::exists(watched);
            return std::stringbuf::xsgetn(bytes, count);
        }
        std::string watched;
        std::optional<bool> isThere;
    };
    const std::pair<std::vector<std::string>, bool> cases[] = {
        {{"-verify", "-all"}, false},
        {{"-verify", "-getpdf", "1"}, false},
        {{"-sign", "-target"}, false},
        {{"-sign", "-field", "-sf", "F1"}, true},
    };
    for (auto [words, staysWhileWorking] : cases) {
        writeFile(out, "old");
        words.insert(words.end(), {"-out", out});
        Watcher input(user.pdf, out);
        std::istream stream(&input);
        std::ostringstream output, errors;
        quillmark::cmd::run(words, stream, output, errors);
        EXPECT_EQ(input.isThere, staysWhileWorking) << testing::PrintToString(words);
    }
}

// Nobody may take an older file behind -out for the result of a run that has failed. A script reads it after
// each document, also when one of them has been moved, a line of its list is empty, or somebody has damaged
// the settings. But people make mistakes, too, and then lose as little as possible.
TEST(ExitCodes, TellWhetherAnOlderOutputIsStillThere) {
    const Console user;
    const std::string out = user.file("out"), in = user.file("in.pdf"), set = user.file("set.xml");
    writeFile(in, user.pdf);
    writeFile(user.file("no.pdf"), "no PDF");
    writeFile(set, "<wyn-config version='2>");
    ASSERT_EQ(user.run({"-verify", "-all", "-in", in, "-out", out}).exitCode, 0);
    ASSERT_THAT(contentOf(out), testing::StartsWith("Verify [1] : "));
    const std::string verdicts = contentOf(out) + "older";
    // The document is sound, damaged, missing, a folder, "" or not named, or the settings are damaged.
    const std::vector<std::string> inputs[] = {{"-in", in},
                                               {"-in", user.file("no.pdf")},
                                               {"-in", user.file("none")},
                                               {"-in", user.file("")},
                                               {"-in", ""},
                                               {},
                                               {"-in", in, "-set", set}};
    // What becomes of an old file for each of these inputs. The four letters tell it for any file in a
    // script, for old verdicts in a script, and for the same at a terminal: the old file (s)tays, is (g)one,
    // or a (n)ew one has its place.
    const struct {
        std::vector<std::string> words;
        std::string left;
    } cases[] = {
        {{"-verify", "-all"}, "nnnn gggg sgsg sgsg ggsg ggss sgsg"},
        {{"-verify", "-getpdf"}, "gggg gggg sgsg sgsg ggsg ggss sgsg"},
        {{"-sign", "-target"}, "gggg gggg ssss ssss ggss ggss ssss"},
        {{"-sign", "-field", "-sf", "F1"}, "nnnn gggg ssss ssss ggss ggss ssss"},
        {{"-sign", "-add", "F1"}, "gggg gggg ssss ssss ggss ggss ssss"},
        {{"-client", "-req-parse", user.file("sid")}, "gggg gggg ssss ssss ggss ggss ssss"},
        {{"-client", "-res-cert", user.file("none")}, "gggg gggg ssss ssss ggss gggg ssss"},
        {{"-client", "-res-sign"}, "nnnn nnnn ssss ssss ggss nnnn ssss"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::PrintToString(test.words));
        std::string left;
        for (const std::vector<std::string>& input : inputs) {
            left += left.empty() ? "" : " ";
            for (const bool isTerminal : {false, true}) {
                for (const std::string& old : {std::string("old"), verdicts}) {
                    writeFile(out, old);
                    std::vector<std::string> words = test.words;
                    words.insert(words.end(), input.begin(), input.end());
                    words.insert(words.end(), {"-out", out});
                    std::istringstream typed;
                    std::ostringstream shown, errors;
                    const int code = quillmark::cmd::run(words, typed, shown, errors, {.input = isTerminal});
                    const std::string now = contentOf(out);
                    left += now == "gone" ? 'g' : now == old ? 's' : 'n';
                    EXPECT_EQ(code == 0, left.back() == 'n') << errors.str();
                }
            }
        }
        EXPECT_EQ(left, test.left);
    }
}

TEST(ExitCodes, TellThatTheInputIsAlsoTheOutput) {
    const Console user;
    const std::string file = user.file("a.pdf");
    writeFile(file, user.pdf);
    std::filesystem::create_hard_link(file, user.file("hard.pdf"));
    std::filesystem::create_symlink("a.pdf", user.file("soft.pdf"));
    for (const std::string& output :
         {file, user.folder.path() + "/./a.pdf", user.file("hard.pdf"), user.file("soft.pdf")}) {
        const ToolResult result = user.run({"-sign", "-security", "-in", file, "-out", output});
        EXPECT_EQ(result.exitCode, 1);
        EXPECT_EQ(result.errors,
                  "WynCmd Error(-888) : No access rights to the output file.\n"
                  "Reason : The command reads this file: write to another one.\n");
        EXPECT_EQ(readFile(file), user.pdf);
    }
    // Somebody names the file of his key with -out by mistake. It may be the only copy, so a command that
    // fails must not delete it.
    const std::string key = user.file("my key");
    for (const auto& [option, value] :
         std::vector<std::pair<std::string, std::string>>{{"-p12-file", "wrong " + key},
                                                          {"-cert-file", key},
                                                          {"-cert-file", "4 " + key},
                                                          {"-embed", key}}) {
        writeFile(key, "key");
        EXPECT_EQ(
            user.run({"-sign", "-addnew", "-sf", "F1", option, value, "-in", file, "-out", key}).exitCode, 1);
        EXPECT_EQ(contentOf(key), "key") << option;
    }
    // The input isn't overwritten even when the shell opened it.
    const ToolResult result =
        runTool({"sh", "-c", "exec \"$1\" -sign -out \"$2\" <\"$2\"", "sh", WYNCMD, file});
    EXPECT_EQ(result.exitCode, 1);
    EXPECT_EQ(readFile(file), user.pdf);
}

TEST(ExitCodes, TellThatADocumentHasNoName) {
    const Console user;
    const std::string in = user.file("in.pdf"), out = user.file("out");
    writeFile(in, user.pdf);
    const std::string noInput = "WynCmd Error(-877) : Name the document with -in\n";
    const std::string noOutput =
        "WynCmd Error(-876) : Name the document with -in, and the result with -out\n";
    const quillmark::cmd::Terminals none, input{.input = true}, output{.output = true}, both{true, true};
    const struct {
        std::vector<std::string> words;
        quillmark::cmd::Terminals terminals;
        std::string errors;
    } cases[] = {
        {{"-verify", "-all", "a.pdf"}, input, "Warning : Unknown argument option = -all a.pdf\n" + noInput},
        {{"-verify", "-sigfldlist", "-out", out}, input, noInput},
        {{"-verify", "-certnames"}, input, noInput},
        {{"-verify", "-all", "-in", in}, both, ""},
        {{"-verify", "-getpdf", "-in", in}, output, noOutput},
        {{"-verify", "-getpdf"}, both, noOutput},
        {{"-sign", "-security", "-in", in}, output, noOutput},
        {{"-sign", "-security", "-out", out}, input, noInput},
        {{"-sign", "-security", "-output-flag", "webopt", "-in", in}, none, ""},
        {{"-sign", "-security", "-output-flag", "webopt", "-in", in, "-out", out}, both, ""},
        {{"-sign", "-help", "s"}, both, ""},
        {{"-sign"}, both, ""},
        {{"-client", "-req-parse", user.file("sid"), "-out", out}, input, noInput},
        {{"-client", "-res-sign"}, both, ""},
    };
    for (const auto& test : cases) {
        writeFile(out, "old");
        std::istringstream typed;
        std::ostringstream shown, errors;
        const int code = quillmark::cmd::run(test.words, typed, shown, errors, test.terminals);
        EXPECT_EQ(errors.str(), test.errors) << testing::PrintToString(test.words);
        EXPECT_EQ(code == 0, test.errors.empty()) << testing::PrintToString(test.words);
        EXPECT_TRUE(code == 0 || contentOf(out) == "old") << testing::PrintToString(test.words);
    }
    // A script that names no document runs without a keyboard, mostly with an empty input.
    writeFile(user.file("empty"), "");
    const std::vector<std::string> commands[] = {{"-verify", "-all"},
                                                 {"-verify", "-certnames"},
                                                 {"-sign", "-security", "-output-flag", "webopt"},
                                                 {"-client", "-req-parse", user.file("sid")}};
    for (std::vector<std::string> words : commands) {
        SCOPED_TRACE(testing::PrintToString(words));
        words.insert(words.end(), {"-out", out});
        EXPECT_EQ(user.run(words).errors, noInput + "Reason : Standard input is empty.\n");
        words.insert(words.end(), {"-in", user.file("empty")});
        EXPECT_THAT(user.run(words).errors, testing::Not(testing::HasSubstr("-in")));
    }
    // -res-cert writes a reply, and needs no document. When it fails, it deletes the output, so that nobody
    // takes an old reply for the new one.
    std::istringstream typed;
    std::ostringstream shown, errors;
    EXPECT_NE(
        quillmark::cmd::run(std::vector<std::string>{"-client", "-res-cert", user.file("none"), "-out", out},
                            typed, shown, errors, input),
        0);
    EXPECT_FALSE(std::filesystem::exists(out));
    // The program itself finds out whether it runs in a terminal, such as the one that "script" gives it.
    const ToolResult result = runTool(
        {"script", "--quiet", "--return", "--command", std::string(WYNCMD) + " -verify -all", "/dev/null"});
    EXPECT_EQ(result.exitCode, 1);
    EXPECT_THAT(result.output, testing::HasSubstr("Name the document with -in"));
}

TEST(ExitCodes, TellThatTheOutputIsCutOff) {
    const Console user;
    const struct {
        std::string words;
        int exitCode;
    } cases[] = {{"-sinfo -show", 1}, {"-client -res-sign", 255}, {"-sign -help s", 1}};
    for (const auto& test : cases) {
        const ToolResult result =
            runTool({"sh", "-c", std::string(WYNCMD) + " " + test.words + " >/dev/full"});
        EXPECT_EQ(result.exitCode, test.exitCode);
        EXPECT_EQ(result.errors,
                  "WynCmd Error(-887) : Cannot open output file.\n"
                  "Reason : Not everything could be written to standard output. Is the disk full?\n");
    }
    // The program must not delete a file that the shell opened.
    const std::string log = user.file("log");
    writeFile(log, "old\n");
    const ToolResult result =
        runTool({"sh", "-c", "exec \"$1\" -sign -help -out /dev/stdout >>\"$2\"", "sh", WYNCMD, log});
    EXPECT_EQ(result.exitCode, 0);
    EXPECT_THAT(readFile(log), testing::StartsWith("old\nWynCmd : "));
}
