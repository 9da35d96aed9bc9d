// For scripts/corpus: saves a PDF file in several ways, for example whole, as an update with a new title, and
// arranged for the web. Other programs must find the same text and pictures in each result as in the source.
// When they do, prints the exit code of "qpdf --check" for the source. Otherwise prints which results differ,
// and how.

#include <cstdio>
#include <optional>
#include <string>
#include <vector>

#include "linearizer/linearization.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "platform/textEncoding.h"
#include "support/germanLocale.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace {

struct View {
    int check = 0;
    ToolResult text;
    ToolResult pixels;
};

// What other programs find in a file. For a few files, pdftotext never ends. The text and the pixels of these
// files aren't compared.
View viewOf(const std::string& path, bool isReadable = true) {
    constexpr std::chrono::seconds limit(30);
    View view{.check = runTool({"qpdf", "--check", path}, {}, limit).exitCode, .text = {}, .pixels = {}};
    if (isReadable) {
        view.text = runTool({"pdftotext", path, "-"}, {}, limit);
    }
    if (view.text.exitCode != -1) {
        view.pixels = runTool({"pdftoppm", "-r", "50", path}, {}, limit);
    }
    return view;
}

// Returns what differs from the source: "text", "pixels", or the exit code of qpdf when it finds faults only
// in the saved file. Returns an empty text when nothing differs.
std::string difference(const View& source, const std::string& path) {
    const View saved = viewOf(path, source.text.exitCode != -1);
    if (source.check == 0 && saved.check != 0) {
        return std::to_string(saved.check);
    }
    return saved.text.output != source.text.output       ? "text"
           : saved.pixels.output != source.pixels.output ? "pixels"
                                                         : "";
}

enum Kind { WHOLE, UPDATE, DECODED, DELETED, UNPROTECTED, WEB, WEB_PACKED };

// Decodes all streams, as happens when somebody looks at their contents. The writer must give them a filter
// again.
void decodeStreams(PDF_Base::PDFDocument& document) {
    const unsigned next = document.addObject(new PDF_Base::PDFNull)->getNumber();
    for (unsigned number = 1; number < next; ++number) {
        PDF_Base::PDFIndirect reference(number, 0, &document);
        auto* const stream = PDF_Base::objectAs<PDF_Base::PDFStream>(document.parseIndirectObj(&reference));
        if (stream && stream->getParam()->getValueOf("/Filter")) {
            PDF_Base::PDFFilter filter;
            filter.read(stream->getParam());
            filter.filterStream(*stream);
        }
    }
}

void save(const std::string& from, const std::string& to, Kind kind) {
    const auto use = kind == UPDATE ? PDF_Base::OpenedFor::UPDATING : PDF_Base::OpenedFor::REWRITING;
    const PDF_Base::OpenedDocument opened(from.c_str(), {}, use);
    if (!opened.isOpen()) {
        throw std::runtime_error("load " + std::to_string(opened.result()));
    }
    PDF_Base::PDFDocument& document = opened.document();
    if (kind == UPDATE) {
        const auto information = std::make_unique<PDF_Base::InfoDic>();
        document.getinfoDic(*information);
        std::u16string(u"A new title").copy(information->title, 12);
        document.setinfoDic(*information);
    }
    if (kind == DECODED) {
        decodeStreams(document);
    }
    // The other pages must not lose anything when the new blank page is deleted again.
    if (kind == DELETED && document.insertBlankPage(0, 100, 100, 0)) {
        document.deletePage(document.getPageNum());
    }
    if (kind == UNPROTECTED) {
        document.getEncrypt()->setNoneEncrypt();
    }
    if (kind == WEB || kind == WEB_PACKED) {
        PDF_Linearizer::Linearization arrangement({.packsObjects = kind == WEB_PACKED});
        document.save(to.c_str(), arrangement);
        PDF_Base::PDFDocument saved;
        saved.acceptLaterVersions();
        if (saved.load(to.c_str()) != PDF_Base::LOAD_DONE || !saved.isLinearized()) {
            throw std::runtime_error("not optimised");
        }
        return;
    }
    document.save(to.c_str(), kind == UPDATE);
}

}  // namespace

int main(int argumentCount, char** arguments) {
    quillmark::useUtf8WhenUnset();
    std::optional<GermanLocale> german;
    if (argumentCount == 3 && arguments[1] == std::string("--german")) {
        german.emplace();
    } else if (argumentCount != 2) {
        return 2;
    }
    const std::string source = arguments[argumentCount - 1];
    PDF_Base::PDFDocument document;
    document.acceptLaterVersions();
    if (document.load(source.c_str()) != PDF_Base::LOAD_DONE) {
        return 0;  // another test checks which files load
    }
    const TemporaryFolder folder;
    const View expected = viewOf(source);
    std::string found;
    struct Step {
        const char* name;
        std::string from;
        Kind kind;
    };
    std::vector<Step> steps = {{"whole", source, WHOLE},
                               {"decoded", source, DECODED},
                               {"again", folder.file("whole"), WHOLE},
                               {"update", source, UPDATE},
                               {"deleted", source, DELETED},
                               {"web", source, WEB},
                               {"web, packed", source, WEB_PACKED}};
    if (document.isEncrypted()) {
        steps.push_back({"unprotected", source, UNPROTECTED});
    }
    for (const Step& step : steps) {
        std::string problem;
        try {
            save(step.from, folder.file(step.name), step.kind);
            problem = difference(expected, folder.file(step.name));
            if (step.kind == UPDATE && !readFile(folder.file(step.name)).starts_with(readFile(source))) {
                problem = "not the source's bytes";
            }
        } catch (const std::exception& error) {
            problem = error.what();
        }
        if (!problem.empty()) {
            found += std::string(found.empty() ? "" : ", ") + step.name + ": " + problem;
        }
    }
    std::printf("qpdf_check\t%s\n", found.empty() ? std::to_string(expected.check).c_str() : found.c_str());
}
