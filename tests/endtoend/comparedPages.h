#pragma once

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <optional>
#include <string>

#include "platform/textEncoding.h"
#include "support/runTool.h"

// Returns a small picture of a page without its annotations.
inline std::string picture(const std::string& path, int page) {
    const std::string number = std::to_string(page);
    return runTool({"pdftoppm", "-hide-annotations", "-r", "50", "-f", number, "-l", number, path}, {},
                   std::chrono::seconds(30))
        .output;
}

// Whether two pictures are alike. Small differences don't count. One byte in a thousand may be clearly
// different, and `expected` bytes more.
inline bool looksLike(const std::string& first, const std::string& second, std::size_t expected = 0) {
    if (first.size() != second.size() || first.empty()) {
        return false;
    }
    constexpr int visible = 64;
    std::size_t different = 0;
    for (std::size_t at = 0; at < first.size(); ++at) {
        const int distance =
            std::abs(static_cast<unsigned char>(first[at]) - static_cast<unsigned char>(second[at]));
        different += distance > visible ? 1 : 0;
    }
    return different <= first.size() / 1000 + expected;
}

// The main() of a program for scripts/corpus. `problemOf` tells what is wrong with a file. It returns "" when
// all is well, and std::nullopt when the file is left out.
inline int reportProblem(int argumentCount, char** arguments,
                         std::optional<std::string> (*problemOf)(const std::string& path)) {
    quillmark::useUtf8WhenUnset();
    if (argumentCount != 2) {
        return 2;
    }
    std::optional<std::string> problem;
    try {
        problem = problemOf(arguments[1]);
    } catch (const std::exception& error) {
        problem = error.what();
    }
    if (problem) {
        std::printf("qpdf_check\t%s\n", problem->empty() ? "0" : problem->c_str());
    }
    return 0;
}
