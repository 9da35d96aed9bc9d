/*
 * Writes a linearized copy of a PDF directly through the document classes, and lets qpdf judge
 * whether a file is sound and linearized.
 */
#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "linearizer/linearization.h"
#include "pdfbase/document/document.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

inline std::string optimized(const std::string& file, PDF_Linearizer::LinearizationOptions options = {}) {
    std::istringstream in(file);
    PDF_Base::PDFDocument document;
    EXPECT_EQ(document.load(in), PDF_Base::LOAD_DONE);
    PDF_Linearizer::Linearization arrangement(std::move(options));
    std::ostringstream out;
    document.save(out, arrangement);
    return out.str();
}

// What qpdf says; empty when the file is optimised and nothing is wrong with it.
inline std::string complaintsAbout(const std::string& file, const std::string& password = "") {
    const ToolResult result = checkedByQpdf(file, password);
    // Exit code 0 alone is not enough, since a sound file that is not linearized also passes
    // qpdf's check.
    const bool isGood = result.exitCode == 0 && result.output.find("File is linearized") != std::string::npos;
    return isGood ? "" : result.output + result.errors;
}
