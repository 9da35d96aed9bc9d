#pragma once

#include <gtest/gtest.h>

#include <sstream>
#include <string>
#include <vector>

#include "pdfbase/document/document.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

// A document with the source that it reads from.
struct OpenDocument {
    explicit OpenDocument(const std::string& bytes, const std::string& password = {}) : source(bytes) {
        const auto* text = reinterpret_cast<const unsigned char*>(password.data());
        result = document.load(source, text, static_cast<unsigned>(password.size()));
    }

    PDF_Base::PDFDictionary* dictionary(unsigned number) {
        PDF_Base::PDFIndirect reference(number, 0, &document);
        return PDF_Base::objectAs<PDF_Base::PDFDictionary>(document.parseIndirectObj(&reference));
    }

    std::istringstream source;
    PDF_Base::PDFDocument document;
    int result;
};

inline std::string saved(PDF_Base::PDFDocument& document, bool incremental) {
    std::ostringstream output;
    document.save(output, incremental);
    return output.str();
}

inline std::string qpdf(const std::string& bytes, const std::vector<std::string>& arguments) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), bytes);
    std::vector<std::string> command = {"qpdf"};
    command.insert(command.end(), arguments.begin(), arguments.end());
    for (std::string& argument : command) {
        if (argument == "IN" || argument == "OUT") {
            argument = folder.file(argument == "IN" ? "in.pdf" : "out.pdf");
        }
    }
    const ToolResult result = runTool(command);
    EXPECT_EQ(result.exitCode, 0) << result.output << result.errors;
    return command.back().ends_with("out.pdf") ? readFile(folder.file("out.pdf")) : result.output;
}

// The numbers of the objects that stand behind `start`, in the order of the file. When `start` is the length
// of the source, these are the new and the changed objects that an update has written.
inline std::vector<int> objectsBehind(const std::string& bytes, std::size_t start) {
    std::vector<int> numbers;
    for (std::size_t at = bytes.find(" 0 obj", start); at != std::string::npos;
         at = bytes.find(" 0 obj", at + 1)) {
        numbers.push_back(std::stoi(bytes.substr(bytes.rfind('\n', at) + 1)));
    }
    return numbers;
}
