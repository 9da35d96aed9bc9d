/*
 * Checks how the words of the command line become StartOptions. Each case gives the words and the
 * expected options, and members that a case leaves out have to keep their defaults.
 */
#include <gtest/gtest.h>

#include "apps/setting/startOptions.h"

using quillmark::setting::readStartOptions;
using quillmark::setting::StartOptions;

TEST(SettingStart, ReadsTheCommandLine) {
    struct Case {
        std::vector<std::string> words;
        StartOptions expected;
    };
    // Words before the first switch are joined to the file name, which an owner other than 0
    // removes. Numbers are read leniently: " +4x" gives 4 and "x" gives 0. A last "-bp" without a
    // value undoes the earlier one.
    const Case cases[] = {
        {{}, {}},
        {{"my", "settings.xml", "-bp", "2"}, {.settingsFile = "my settings.xml", .signPosition = 2}},
        {{"a.xml", "-pw", "4000000000"}, {.owner = 4000000000U}},
        {{"a.xml", "-pw", "0"}, {.settingsFile = "a.xml"}},
        {{"a.xml", "-pw", "none"}, {.settingsFile = "a.xml"}},
        {{"a.xml", "-pw"}, {.settingsFile = "a.xml"}},
        {{"-pw", "0", "a.xml"}, {}},
        {{"-page", "-1"}, {}},
        {{"-bp", "1", "-bp", "3"}, {.signPosition = 3}},
        {{"-bp", "1", "-bp"}, {}},
        {{"-secoff", "-page", "2"}, {.page = 2, .isSecurityOff = true}},
        {{"-import", "-pw", "7"}, {.owner = 7, .isImport = true}},
        {{"-SECOFF", "yes", "-LP", " +4x", "-Sp", "x", "-style", "windows"},
         {.certPosition = 4, .outputPosition = 0, .isSecurityOff = true}},
    };
    for (const Case& one : cases) {
        const StartOptions read = readStartOptions(one.words);
        // The members are compared as a tuple, so a new option has to be added here to be checked.
        const auto parts = [](const StartOptions& options) {
            return std::tuple(options.owner, options.settingsFile, options.page, options.signPosition,
                              options.certPosition, options.outputPosition, options.isSecurityOff,
                              options.isImport);
        };
        EXPECT_EQ(parts(read), parts(one.expected)) << testing::PrintToString(one.words);
    }
}
