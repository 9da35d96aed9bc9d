#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/runTool.h"
#include "support/temporaryFolder.h"

// What each page shows; "" for a blank one.
inline std::vector<std::string> shownBy(const std::string& bytes) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), bytes);
    const ToolResult result = runTool({"pdftotext", folder.file("in.pdf"), "-"});
    EXPECT_EQ(result.exitCode, 0) << result.errors;
    std::vector<std::string> names(1);
    for (const char c : result.output) {
        if (c == '\f') {
            names.emplace_back();
        } else if (c != '\n') {
            names.back() += c;
        }
    }
    names.pop_back();
    return names;
}

// As an image of its crop box.
inline std::string picture(const std::string& bytes, int page) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), bytes);
    const std::string number = std::to_string(page);
    const ToolResult result =
        runTool({"pdftoppm", "-cropbox", "-r", "72", "-f", number, "-l", number, folder.file("in.pdf")});
    EXPECT_EQ(result.exitCode, 0) << result.errors;
    EXPECT_FALSE(result.output.empty());
    return result.output;
}
