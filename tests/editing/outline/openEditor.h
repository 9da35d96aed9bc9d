/*
 * Gives tests an editor for a PDF that is held in a string, a way to save the result to another
 * string, and base data with just a place filled in.
 */
#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string>

#include "editing/outline/olAnnotsEdit.h"
#include "pdfbase/annotations/annotation.h"

namespace PDFOLAnnotsEdit {

// An editor with the source that it reads from.
struct OpenEditor {
    explicit OpenEditor(const std::string& file, const std::string& password = "")
        : source(file),
          editor(source, status, reinterpret_cast<const unsigned char*>(password.c_str()),
                 static_cast<unsigned>(password.size())) {}

    std::string write() {
        std::ostringstream output;
        EXPECT_EQ(editor.PDFOLAnnotsOutput(output), 0);
        return output.str();
    }

    // `source` and `status` must stay above `editor`, because members are initialised in the order
    // of declaration and the editor is built from both.
    std::istringstream source;
    PDFSTATE status = STATE_LOAD_ERROR;
    CPdfOLAnnotsEdit editor;
};

inline AnnotBaseData placedAt(const PdfCommon::RectangleAnnot& rectangle) {
    AnnotBaseData base;
    base.rect = rectangle;
    return base;
}

}  // namespace PDFOLAnnotsEdit
