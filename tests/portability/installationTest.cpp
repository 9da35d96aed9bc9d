// Where a process finds its charset tables. Each case starts a new process. The processes use a copy of the
// libraries, so that the test can put tables beside them.

#include <gtest/gtest.h>

#include <filesystem>

#include "conversion.h"
#include "support/runTool.h"

TEST(Installation, FindsTheTableFolder) {
    TemporaryFolder installed;
    for (const auto& file : std::filesystem::directory_iterator(LIBRARY_FOLDER)) {
        if (file.is_regular_file() || file.is_symlink()) {
            std::filesystem::copy(file, installed.path());
        }
    }
    CharsetFolder beside, made, first, second, chosen;
    for (auto& [folder, name] : {std::pair(&beside, "beside"),
                                 {&made, "made"},
                                 {&first, "first"},
                                 {&second, "second"},
                                 {&chosen, "chosen"}}) {
        folder->addCharset(name, "SAME", {{"one", 1, ""}});
        folder->addCharset("utf-8", "UTF-8", {{"all", 4, ""}});
    }
    const auto folderOf = [](const CharsetFolder& folder) {
        return std::filesystem::path(folder.file("x")).parent_path().string();
    };
    const std::string kanji = " \xE6\xBC\xA2\n";
    const auto run = [&](const std::string& variable, const std::string& argument = {}) {
        std::vector<std::string> command = {"env",
                                            "LD_LIBRARY_PATH=" + installed.path(),
                                            "PLX_MBCS_ENCODING=UTF-8",
                                            "PLX2_KVL_TBLPATH=" + variable,
                                            "PLX_KVL_TBLPATH=" + folderOf(second),
                                            LIST_CHARSETS};
        if (!argument.empty()) {
            command.push_back(argument);
        }
        return runTool(command).output;
    };
    EXPECT_EQ(run(folderOf(first)), "0 first utf-8" + kanji);
    EXPECT_EQ(run(folderOf(first) + ";/nowhere"), "0 second utf-8" + kanji);
    EXPECT_EQ(run("/nowhere"), "0 second utf-8" + kanji);

    std::filesystem::create_directory(installed.file("QuillMark"));
    std::filesystem::copy(folderOf(made), installed.file("QuillMark/charsets"));
    EXPECT_EQ(run(folderOf(first)), "0 made utf-8" + kanji);
    std::filesystem::copy(folderOf(beside), installed.file("base2"));
    EXPECT_EQ(run(folderOf(first)), "0 beside utf-8" + kanji);
    EXPECT_EQ(run(folderOf(first), folderOf(chosen)), "0 chosen utf-8" + kanji);

    // Without any tables, cconvInitConvert() knows no charset, and returns 1. Narrow texts in UTF-8 are still
    // converted, because they need no tables.
    std::filesystem::remove_all(installed.file("base2"));
    std::filesystem::remove_all(installed.file("QuillMark"));
    std::filesystem::remove_all(folderOf(second));
    EXPECT_EQ(run("/nowhere"), "1" + kanji);
}
