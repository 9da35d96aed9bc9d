/*
 * Builds test files with bookmarks, loads and saves them, and reads the saved bookmarks back with
 * a program other than the one under test. A flat list with depths becomes linked objects,
 * LoadedFile opens the bytes, and saved turns the document into bytes again for outlineOf. The
 * order of its members matters: the stream is made before the document and destroyed after it.
 */
#include "outlineFile.h"

#include <gtest/gtest.h>

#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace {

std::string reference(std::size_t bookmark) {
    return std::to_string(bookmark + 101) + " 0 R";
}

}  // namespace

PdfBuilder withBookmarks(const std::vector<Bookmark>& bookmarks) {
    PdfBuilder builder = PdfBuilder::withPages(3);
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Outlines 100 0 R>>";

    struct Links {
        std::string own;
        int children = 0;
    };
    std::vector<Links> links(bookmarks.size() + 1);  // the last one is the root
    std::vector<std::size_t> open = {bookmarks.size()};
    std::vector<std::size_t> last(bookmarks.size() + 1, bookmarks.size());
    for (std::size_t i = 0; i < bookmarks.size(); ++i) {
        // Holds the path from the root to the current bookmark, cut to the ancestors. For A2 in
        // (A, A1, A2), the path root, A, A1 shrinks to root, A. A depth may exceed the one before
        // it by at most 1; otherwise the path is filled with zeros, which name the first bookmark.
        open.resize(static_cast<std::size_t>(bookmarks[i].depth) + 1);
        const std::size_t parent = open.back();
        if (links[parent].children++ == 0) {
            links[parent].own += "/First " + reference(i);
        } else {
            links[last[parent]].own += "/Next " + reference(i);
            links[i].own += "/Prev " + reference(last[parent]);
        }
        last[parent] = i;
        links[i].own += "/Parent " + (parent == bookmarks.size() ? "100 0 R" : reference(parent));
        open.push_back(i);
    }
    for (std::size_t i = 0; i <= bookmarks.size(); ++i) {
        const bool isRoot = i == bookmarks.size();
        std::string object = isRoot ? "/Type/Outlines" : "/Title" + bookmarks[i].title + bookmarks[i].target;
        if (links[i].children > 0) {
            object += "/Last " + reference(last[i]) + "/Count " +
                      std::to_string(isRoot ? links[i].children : -links[i].children);
        }
        builder.objects[isRoot ? 100 : static_cast<int>(i) + 101] = "<<" + object + links[i].own + ">>";
    }
    return builder;
}

LoadedFile::LoadedFile(const std::string& bytes) : source(bytes) {
    EXPECT_EQ(document.load(source), PDF_Base::LOAD_DONE);
}

std::string saved(PDF_Base::PDFDocument& document, bool incremental) {
    std::ostringstream output;
    document.save(output, incremental);
    return output.str();
}

std::string outlineOf(const std::string& file) {
    const TemporaryFolder folder;
    writeFile(folder.file("a.pdf"), file);
    // Faults are joined to the listing, so that they make a comparison fail.
    const ToolResult list = runTool({"python3", LIST_OUTLINE, folder.file("a.pdf")});
    return list.output + list.errors;
}
