// Merges PDF files two at a time: corpus_merge A B ... takes the files in pairs. qpdf must find no faults in
// the result, and each page must show what it shows in its source. The two sources are then saved, and must
// still show the same. The program prints a line for each pair that fails. It leaves out a pair when one of
// the two files is encrypted or can't be opened, or when qpdf finds faults in one of them.

#include <cstdio>
#include <string>
#include <vector>

#include "pdfbase/document/document.h"
#include "pdfbase/page/page.h"
#include "platform/textEncoding.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace {

struct View {
    int check;
    std::string text;
    std::string pixels;
};

View viewOf(const std::string& path) {
    constexpr std::chrono::seconds limit(60);
    return {runTool({"qpdf", "--check", path}, {}, limit).exitCode,
            runTool({"pdftotext", path, "-"}, {}, limit).output,
            runTool({"pdftoppm", "-r", "40", path}, {}, limit).output};
}

std::string problemOf(const std::string (&sources)[2]) {
    const View before[2] = {viewOf(sources[0]), viewOf(sources[1])};
    if (before[0].check != 0 || before[1].check != 0) {
        return "skipped";
    }
    const TemporaryFolder folder;
    PDF_Base::PDFDocument documents[2];
    PDF_Base::PDFDocument merged;
    for (int i = 0; i < 2; ++i) {
        documents[i].acceptLaterVersions();
        if (documents[i].load(sources[i].c_str()) != PDF_Base::LOAD_DONE || documents[i].isEncrypted()) {
            return "skipped";
        }
        for (int page = 1; page <= documents[i].getPageNum(); ++page) {
            if (!merged.addPage(documents[i].getPage(page))) {
                return "page refused";
            }
        }
    }
    merged.save(folder.file("merged").c_str(), false);
    const View after = viewOf(folder.file("merged"));
    std::string problem = after.check != 0 ? "check " + std::to_string(after.check) + " " : "";
    problem += after.text != before[0].text + before[1].text ? "text " : "";
    problem += after.pixels != before[0].pixels + before[1].pixels ? "pixels " : "";
    for (int i = 0; i < 2; ++i) {
        documents[i].save(folder.file("source").c_str(), false);
        const View source = viewOf(folder.file("source"));
        const bool isSame =
            source.check == 0 && source.text == before[i].text && source.pixels == before[i].pixels;
        problem += isSame ? "" : "source ";
    }
    return problem;
}

}  // namespace

int main(int argumentCount, char** arguments) {
    quillmark::useUtf8WhenUnset();
    int failures = 0;
    int merged = 0;
    for (int i = 1; i + 1 < argumentCount; i += 2) {
        std::string problem;
        try {
            problem = problemOf({arguments[i], arguments[i + 1]});
        } catch (const std::exception& error) {
            problem = error.what();
        }
        if (problem == "skipped") {
            continue;
        }
        ++merged;
        if (!problem.empty()) {
            ++failures;
            std::printf("%s %s: %s\n", arguments[i], arguments[i + 1], problem.c_str());
        }
    }
    std::printf("%d pairs merged, %d wrong\n", merged, failures);
    return failures == 0 ? 0 : 1;
}
