#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <string>
#include <vector>

#include "support/runTool.h"
#include "support/temporaryFolder.h"

// The text that each page shows, without line ends; "" for a blank page.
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

// Draws the part of a page that lies in its crop box. The result is a PPM picture.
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

// The colour of a point in a PPM picture, such as "ff0000". `x` and `y` are counted from the upper left
// corner.
inline std::string colorAt(const std::string& picture, int x, int y) {
    int width = 0, height = 0;
    if (std::sscanf(picture.c_str(), "P6 %d %d", &width, &height) != 2 || x >= width || y >= height) {
        return "outside";
    }
    const std::size_t start = picture.size() - std::size_t{3} * static_cast<std::size_t>(width * height);
    char text[8];
    const auto* const dot =
        reinterpret_cast<const unsigned char*>(&picture[start + 3 * static_cast<std::size_t>(y * width + x)]);
    std::snprintf(text, sizeof text, "%02x%02x%02x", dot[0], dot[1], dot[2]);
    return text;
}
