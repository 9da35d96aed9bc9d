#include <gtest/gtest.h>

#include "apps/cmd/optionValues.h"
#include "console.h"

// The files hold commands, such as "$ WynCmd -sign". Behind each command is the text that it prints.
TEST(Screens, AreWordedAsAlways) {
    const Console user;
    const struct {
        const char* file;
        const char* language;
    } cases[] = {{"screens.en.txt", "C"}, {"screens.ja.txt", "ja_JP.UTF-8"}};
    for (const auto& test : cases) {
        const EnvironmentVariable language("LANG", test.language);
        const std::string expected = readFile(std::string(SCREENS) + test.file);
        std::string found;
        const std::string prompt = "$ WynCmd";
        for (std::size_t start = expected.find(prompt); start != std::string::npos;
             start = expected.find("\n" + prompt, start + 1)) {
            start += expected[start] == '\n' ? 1 : 0;
            const std::string command = expected.substr(start, expected.find('\n', start) - start);
            const ToolResult result = user.run(quillmark::cmd::splitWords(command.substr(prompt.size())));
            EXPECT_EQ(result.errors, "");
            found += command + "\n" + result.output;
        }
        EXPECT_EQ(found, expected);
    }
}
