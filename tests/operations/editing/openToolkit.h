/*
 * Opens a PDF held in memory and returns what the toolkit writes as a string, so that tests need
 * no files.
 */
#pragma once

#include <sstream>
#include <string>

#include "operations/editing/annotInfo.h"
#include "operations/editing/outlineInfo.h"
#include "operations/signing/signedFile.h"

// A toolkit that holds a document open.
struct OpenToolkit {
    explicit OpenToolkit(const std::string& file, const std::string& password = "") : source(file) {
        toolkit.inputOutline(source, password);
    }

    std::string write(const QMPlexaCP::QmFileInfo& settings = {}) {
        std::ostringstream output;
        toolkit.outputOutline(output, settings);
        return output.str();
    }

    // Declared before the toolkit and therefore destroyed after it. Tests may also open it again.
    std::istringstream source;
    QMPlexaCP::QmToolkit toolkit;
};
