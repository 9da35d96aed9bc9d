#pragma once

#include <gtest/gtest.h>

#include <string>

#include "support/runTool.h"
#include "support/temporaryFolder.h"

// What qpdf says about the bytes of a PDF file. The exit code is 0 when it finds nothing wrong.
inline ToolResult checkedByQpdf(const std::string& bytes, const std::string& password = {}) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), bytes);
    return runTool({"qpdf", "--password=" + password, "--check", folder.file("in.pdf")});
}

inline void expectClean(const std::string& bytes, const std::string& password = {}) {
    const ToolResult result = checkedByQpdf(bytes, password);
    EXPECT_EQ(result.exitCode, 0) << result.output << result.errors;
}
