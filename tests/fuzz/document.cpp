// Loads a file, reads its objects and pages, and saves it. Takes pages into a new document. Then edits
// bookmarks and pages, and saves the file again.

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <sstream>
#include <stdexcept>

#include "pdfbase/document/document.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/outlines/outlineEditor.h"
#include "pdfbase/page/page.h"

using namespace PDF_Base;

static void editBookmarks(PDFOutlineEdit& editor) {
    const unsigned count = std::min(editor.getOutlineMaxIndex(), 200U);
    for (unsigned parent = 0; parent < count; ++parent) {
        OutlineTD record;
        for (auto state = editor.PDFOutlineFindFirst(parent, record); state == PdfCommon::TRACK_FOUND;
             state = editor.PDFOutlineFindNext(record)) {
            record.destination.page = 1;
            editor.PdfModifyOutline(record);
        }
    }
    editor.PdfMoveOutline(1, 2, 0);
    editor.PdfCopyOutline(2, 1, 1);
    editor.PdfDeleteOutline(3);
}

static void editPages(PDFDocument& document) {
    document.movePage(1, document.getPageNum());
    document.swapPage(1, 2);
    document.insertBlankPage(2, 100, 100, 0);
    if (PDFPage* const page = document.getPage(1)) {
        page->setPageSize(100, 50);
        page->setPDFRotation(90, true);
        page->savePageContentState();
        page->eraseAnnotation(page->beginAnnotations());
    }
    document.deletePage(2);
    document.deletePage(document.getPageNum());
    document.setCheckAnnotation(true);
}

static void merge(PDFDocument& document) {
    PDFDocument target;
    for (int page = 1; page <= std::min(document.getPageNum(), 100); page += 2) {
        target.addPage(document.getPage(page));
    }
    target.addPage(document.getPage(1));
    PDFIndirect reference(5, 0, &document);
    const auto container = target.addObject(new PDFDictionary);
    target.putObject(container.get(), "/A", &document, &reference);
    for (const bool check : {false, true}) {
        target.setCheckAnnotation(check);
        std::ostringstream merged;
        target.save(merged, false);
    }
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream file(std::string(reinterpret_cast<const char*>(data), size));
    PDFDocument document;
    try {
        if (document.load(file) != LOAD_DONE) {
            return 0;
        }
        const unsigned next = document.addObject(new PDFNull)->getNumber();
        for (unsigned number = 0; number < std::min(next, 2000U); ++number) {
            PDFIndirect reference(number, 0, &document);
            try {
                if (const auto* stream = objectAs<PDFStream>(document.parseIndirectObj(&reference))) {
                    stream->bytes();
                }
            } catch (const std::runtime_error&) {  // a content that cannot be decrypted
            }
        }
        for (int page = 1; page <= std::min(document.getPageNum(), 100); ++page) {
            float width = 0;
            float height = 0;
            document.getPageSize(width, height, page);
        }
        std::ostringstream untouched;
        document.save(untouched, false);
        merge(document);
        editBookmarks(*document.getOutlineEdit());
        std::ostringstream edited;
        document.save(edited, false);
        editPages(document);
        document.save(edited, true);
    } catch (const std::exception&) {
    } catch (B_PlexaErr) {
    }
    return 0;
}
