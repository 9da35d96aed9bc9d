// Measures the time and memory that edits need:
// - merging ten files with 100 pages each, also with qpdf
// - deleting every second page of 2,000 and turning the others, also with qpdf
// - adding, listing and writing 10,000 bookmarks, then 20,000
// - adding 20,000 notes and deleting them one by one, then 40,000

#include <sstream>

#include "measure.h"
#include "operations/editing/editItem.h"
#include "operations/settings/fileInfo.h"
#include "operations/toolkit.h"
#include "support/pdfBuilder.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

namespace {

// Measures edits by QmToolkit in forked children, and lets qpdf do the same merge and the same
// page edit for comparison. The inputs are written once, before the first measurement, and the
// edits write only to out.pdf, so each run starts from the same files. Bookmarks and notes are
// measured with a count and with its double: linear work takes about twice as long, quadratic work
// four times.
void print(const char* what, const Cost& cost) {
    std::printf("%-45s %7.0f ms %5ld MiB\n", what, cost.milliseconds, cost.megabytes);
}

void runQpdf(std::vector<std::string> arguments) {
    // Has to come before the loop below, because inserting moves the strings whose addresses are
    // kept in words.
    arguments.insert(arguments.begin(), "qpdf");
    std::vector<char*> words;
    for (std::string& argument : arguments) {
        words.push_back(argument.data());
    }
    words.push_back(nullptr);
    // On success execvp never returns, as qpdf takes the place of the process. So this function
    // may only be called in a child made by costOf.
    execvp("qpdf", words.data());
}

void addBookmarks(const std::string& path, int count, const std::string& output) {
    QmToolkit toolkit;
    toolkit.inputOutline(path, "");
    QmOutlineInfo info;
    info.setTitle("A bookmark");
    info.setViewStyle(VIEW_FIT);
    info.setCurrentPage(1);
    for (int i = 0; i < count; ++i) {
        // Makes groups of 100, one bookmark at the top and 99 below it: i = 0 and i = 100 give
        // parent 0, i = 1 gives parent 1, and i = 150 gives 150 - 50 + 1 = 101. This relies on
        // indexes that count from 1 in the order of adding.
        info.setParentIndex(i % 100 == 0 ? 0 : i - i % 100 + 1);
        toolkit.addOutline(info);
    }
    int listed = 0;
    for (bool isFound = toolkit.enumOutline(0, info); isFound; isFound = toolkit.nextOutline(info)) {
        const int index = info.getCurrentIndex();
        QmOutlineInfo below;
        // Two levels of loops are enough, because no bookmark is put deeper. This loop leaves
        // isFound false, and the outer loop's step sets it anew before testing it.
        for (isFound = toolkit.enumOutline(index, below); isFound; isFound = toolkit.nextOutline(below)) {
            ++listed;
        }
        ++listed;
    }
    if (listed != count) {
        std::printf("%d bookmarks are missing\n", count - listed);
    }
    toolkit.outputOutline(output, {});
}

void deleteNotes(const std::string& path, int count) {
    QmToolkit toolkit;
    toolkit.inputOutline(path, "");
    QmAnnotInfo note;
    note.setAnnotType(ANNOT_TYPE_TEXT);
    note.setCommRect(10, 50, 30, 32);
    for (int i = 0; i < count; ++i) {
        toolkit.createAnnot(1, note);
    }
    int deleted = 0;
    // Each step goes on from a note that was just deleted, so the total is right only if deleting
    // doesn't make nextAnnot skip a note.
    for (bool isFound = toolkit.enumAnnot(1, note); isFound; isFound = toolkit.nextAnnot(note)) {
        deleted += toolkit.deleteAnnot(1, note) ? 1 : 0;
    }
    if (deleted != count) {
        std::puts("notes are left");
    }
}

}  // namespace

int main() {
    const TemporaryFolder folder;
    const std::string out = folder.file("out.pdf"), large = folder.file("large.pdf");
    writeFile(large, PdfBuilder::withPages(2000).build());
    std::vector<std::string> inputs;
    for (int i = 0; i < 10; ++i) {
        inputs.push_back(folder.file(std::to_string(i) + ".pdf"));
        PdfBuilder pdf = PdfBuilder::withPages(100);
        pdf.trailer += "/ID[<" + std::to_string(10 + i) + "><00>]";
        writeFile(inputs.back(), pdf.build());
    }

    print("merge 10 files with 100 pages each", costOf([&] {
              QmToolkit toolkit;
              for (const std::string& input : inputs) {
                  toolkit.appendMergeFile(input, "", "");
              }
              toolkit.mergeFile(out, {});
          }));
    print("  qpdf --empty --pages", costOf([&] {
              std::vector<std::string> words = {"--empty", "--pages"};
              words.insert(words.end(), inputs.begin(), inputs.end());
              words.insert(words.end(), {"--", out});
              runQpdf(words);
          }));
    print("delete 1,000 of 2,000 pages, turn the others", costOf([&] {
              QmEditItem edits;
              for (int page = 1; page <= 1000; ++page) {
                  edits.deletePage(page);
                  // Page numbers follow the earlier edits: once page 1 is deleted, the old page 2
                  // is page 1 and is turned, and the next round deletes the old page 3 as page 2.
                  // So the even pages stay, as in the qpdf run.
                  edits.rotatePage(page, PAGE_ROTATE_QUARTER, VALUE_RELATIVE);
              }
              QmToolkit().editPDF(large, "", out, edits, {});
          }));
    print("  qpdf --pages --rotate", costOf([&] {
              runQpdf({large, "--pages", ".", "1-z:even", "--", "--rotate=+90", out});
          }));
    for (const int count : {10'000, 20'000}) {
        print((std::to_string(count) + " bookmarks").c_str(),
              costOf([&] { addBookmarks(inputs.front(), count, out); }));
    }
    for (const int count : {20'000, 40'000}) {
        print((std::to_string(count) + " notes made and deleted one by one").c_str(),
              costOf([&] { deleteNotes(inputs.front(), count); }));
    }
}
