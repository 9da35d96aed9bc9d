// Measures how long some operations take, and how much memory they need:
// - A file of 100 MB is attached. For comparison, "qpdf --add-attachment" does the same.
// - 10,000 notes are added to a document of 1,000 pages, and 20,000 notes to another copy of it.
// - 100,000 notes of one page are listed, and then listed and deleted.

#include <fstream>
#include <random>

#include "editing/outline/olAnnotsEdit.h"
#include "measure.h"
#include "support/pdfBuilder.h"
#include "support/temporaryFolder.h"

using namespace PDFOLAnnotsEdit;

namespace {

// Measures each operation through costOf, which runs a lambda in three forked children and keeps
// the run with the least processor time. What a child changes in memory ends with it, so the steps
// share results only through files in the temporary folder. The input files therefore have to be
// written before the measurement that reads them, and full.pdf is made outside of any measurement.
void print(const char* what, const Cost& cost) {
    std::printf("%-45s %7.0f ms %5ld MiB\n", what, cost.milliseconds, cost.megabytes);
}

CPdfOLAnnotsEdit openFile(const std::string& path) {
    PDFSTATE status = STATE_LOAD_ERROR;
    CPdfOLAnnotsEdit editor(path.c_str(), status, nullptr, 0);
    if (status != STATE_LOADED) {
        std::puts("cannot open");
    }
    return editor;
}

void attach(const std::string& pdf, const std::string& file, const std::string& output) {
    CPdfOLAnnotsEdit editor = openFile(pdf);
    AnnotFAttach record;
    record.fileName = "data";
    record.contentStream2 = std::make_shared<std::ifstream>(file, std::ios::binary);
    // Seeking to the end makes tellg return the size in bytes, 100,000,000 for the file from main,
    // without reading the data.
    record.contentStream2->seekg(0, std::ios::end);
    record.contentLength2 = record.contentStream2->tellg();
    if (!editor.createNewAnnot(PdfCommon::ANNOT_FILE_ATTACHMENT, 1).setFAttachData(record) ||
        editor.PDFOLAnnotsOutput(output.c_str()) != 0) {
        std::puts("cannot attach");
    }
}

void addNotes(const std::string& pdf, int notesPerPage, const std::string& output) {
    CPdfOLAnnotsEdit editor = openFile(pdf);
    const int pages = editor.PdfGetPDFPageNum();
    for (int page = 1; page <= pages; ++page) {
        for (int i = 0; i < notesPerPage; ++i) {
            CAnnotsOperation& note = editor.createNewAnnot(PdfCommon::ANNOT_TEXT, page);
            AnnotBaseData base;
            base.rect = {10, 50, 30, 32};
            base.contents = u"A short note.";
            if (!note.setBaseData(base) || !note.setTextData({"Note"})) {
                std::puts("cannot write a note");
            }
        }
    }
    if (editor.PDFOLAnnotsOutput(output.c_str()) != 0) {
        std::puts("cannot save");
    }
}

void listNotes(const std::string& pdf, bool deleteThem) {
    CPdfOLAnnotsEdit editor = openFile(pdf);
    int count = 0;
    // The find functions return references, so the end can't show as a null pointer. It is an
    // object whose getAnnot() gives nothing.
    for (auto* note = &editor.findFirstAnnot(1); note->getAnnot(); note = &editor.findNextAnnot()) {
        AnnotBaseData base;
        count += note->getBaseData(base) ? 1 : 0;
    }
    // The count must match the 100,000 notes that main puts into full.pdf. Deletion starts only
    // after a right count, and nothing is saved here, so each run starts from the full file again.
    if (count != 100'000 || (deleteThem && !editor.deleteAllAnnots(1))) {
        std::puts("notes are missing");
    }
}

}  // namespace

int main() {
    const TemporaryFolder folder;
    const std::string out = folder.file("out.pdf");
    writeFile(folder.file("one.pdf"), PdfBuilder::withPages(1).build());
    writeFile(folder.file("many.pdf"), PdfBuilder::withPages(1000).build());
    std::string data(100'000'000, ' ');
    // The fixed seed gives the same bytes each time the program runs, and random bytes leave
    // compression next to nothing to gain.
    std::mt19937 random(1);
    for (char& byte : data) {
        byte = static_cast<char>(random());
    }
    writeFile(folder.file("data"), data);
    data = {};

    print("attach 100 MB", costOf([&] { attach(folder.file("one.pdf"), folder.file("data"), out); }));
    // execlp replaces the forked child with qpdf, so the processor time is nearly all qpdf's.
    print("  qpdf --add-attachment", costOf([&] {
              execlp("qpdf", "qpdf", folder.file("one.pdf").c_str(), "--add-attachment",
                     folder.file("data").c_str(), "--", out.c_str(), nullptr);
          }));
    print("10,000 notes on 1,000 pages", costOf([&] { addNotes(folder.file("many.pdf"), 10, out); }));
    // Twice the notes on the same number of pages, so a time that far more than doubles shows a
    // cost that grows faster than the notes.
    print("20,000 notes on 1,000 pages", costOf([&] { addNotes(folder.file("many.pdf"), 20, out); }));

    addNotes(folder.file("one.pdf"), 100'000, folder.file("full.pdf"));
    print("list 100,000 notes of one page", costOf([&] { listNotes(folder.file("full.pdf"), false); }));
    print("list and delete them", costOf([&] { listNotes(folder.file("full.pdf"), true); }));
}
