/*
 * Puts the toolkit's ways of writing a document behind one function type, so that a test can send
 * the same input, password and settings through each of them in a loop. The table holds the calls,
 * and written() runs one of them in memory. Each entry makes its own toolkit, so nothing is left
 * over from the run before. Two flags tell a test where an operation's result may differ from the
 * others.
 */
#pragma once

#include <sstream>
#include <string>

#include "operations/editing/editItem.h"
#include "operations/settings/fileInfo.h"
#include "operations/toolkit.h"
#include "operations/watermarks/waterMarkInfo.h"
#include "support/pdfBuilder.h"

// Operations of the toolkit that write a document, one for each way of writing. Each of them changes as
// little as possible. Signing is tested elsewhere.

struct Operation {
    // Shown in the messages of failed tests, to tell which operation was running.
    const char* name;
    // Gives the toolkit's warning.
    std::string (*run)(std::istream& input, const char* password, std::ostream& output,
                       const QMPlexaCP::QmFileInfo& settings);
    // The entries fill the flags by position: "false, true" sets only the second, a single "true"
    // only the first. Changing the order of the two fields changes what the table says.
    bool isNewDocument = false;  // the source's information and view settings are left out
    bool onlyProtects = false;   // settings for the information and the view have no effect
};

// The order matters to a test that takes the first result as the measure for the later ones. An
// entry without flags has to stay in front, since a flagged one lacks part of the settings.
inline const Operation operations[] = {
    {"changeInformation",
     [](std::istream& input, const char* password, std::ostream& output,
        const QMPlexaCP::QmFileInfo& settings) {
         QMPlexaCP::QmToolkit toolkit;
         toolkit.changeInformation(input, password, output, settings);
         return toolkit.getWarning();
     }},
    {"outputOutline",
     [](std::istream& input, const char* password, std::ostream& output,
        const QMPlexaCP::QmFileInfo& settings) {
         QMPlexaCP::QmToolkit toolkit;
         toolkit.inputOutline(input, password);
         toolkit.outputOutline(output, settings);
         return toolkit.getWarning();
     }},
    {"editPDF",
     [](std::istream& input, const char* password, std::ostream& output,
        const QMPlexaCP::QmFileInfo& settings) {
         QMPlexaCP::QmToolkit toolkit;
         toolkit.editPDF(input, password, output, QMPlexaCP::QmEditItem(), settings);
         return toolkit.getWarning();
     }},
    {"addPDFWaterMark",  // the mark is an empty page
     [](std::istream& input, const char* password, std::ostream& output,
        const QMPlexaCP::QmFileInfo& settings) {
         // Object 4 holds the contents of the only page. With an empty stream there the mark
         // leaves no trace on the pages.
         PdfBuilder empty = PdfBuilder::withPages(1);
         empty.objects[4] = streamObject("", "");
         std::istringstream mark(empty.build());
         QMPlexaCP::QmToolkit toolkit;
         toolkit.addPDFWaterMark(input, password, mark, "", output, QMPlexaCP::QmWaterMarkInfo(), settings);
         return toolkit.getWarning();
     }},
    {"outputDigsign",
     [](std::istream& input, const char* password, std::ostream& output,
        const QMPlexaCP::QmFileInfo& settings) {
         QMPlexaCP::QmToolkit toolkit;
         toolkit.inputDigsign(input, password);
         toolkit.outputDigsign(output, settings, nullptr);
         return toolkit.getWarning();
     },
     false, true},
    {"mergeFile",
     [](std::istream& input, const char* password, std::ostream& output,
        const QMPlexaCP::QmFileInfo& settings) {
         QMPlexaCP::QmToolkit toolkit;
         toolkit.appendMergeFile(input, password, "");
         toolkit.mergeFile(output, settings);
         return toolkit.getWarning();
     },
     true},
};

// Gives the written document and drops the warning; a test that wants the warning calls run
// itself. Exceptions go through to the caller.
inline std::string written(const Operation& operation, const std::string& file, const char* password,
                           const QMPlexaCP::QmFileInfo& settings) {
    std::istringstream input(file);
    std::ostringstream output;
    operation.run(input, password, output, settings);
    return output.str();
}
