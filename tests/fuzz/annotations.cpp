// Loads a file, reads the records of up to 200 annotations, changes or deletes each of them, and saves.

#include <cstddef>
#include <cstdint>
#include <sstream>
#include <stdexcept>

#include "editing/outline/olAnnotsEdit.h"

using namespace PDFOLAnnotsEdit;

// Reads the records of all kinds from the annotation, whatever its real kind is, so each reader
// also meets annotations that don't fit it. Then the changed base and markup data are written
// back, and the count selects one further step.
static void change(CPdfOLAnnotsEdit& editor, CAnnotsOperation& operation, int page, int count) {
    AnnotBaseData base;
    MarkUpAnnot markUp;
    TextAnnot note;
    StampAnnot stamp;
    LinkAnnot link;
    AnnotFAttach file;
    PDF_Base::InkAnnot ink;
    operation.getBaseData(base);
    operation.getMarkUpData(markUp);
    operation.getTextData(note);
    operation.getStampData(stamp);
    operation.getLinkData(link);
    operation.getFAttachData(file);
    operation.getInkData(ink);
    base.rect.left += 1;
    base.borderWidth += 1;
    markUp.popup = {{1, 2, 3, 4}, true};
    operation.setBaseData(base);
    operation.setMarkUpData(markUp);
    // The count goes through the five steps in turn, so the annotations with the counts 4, 9, 14
    // and so on are deleted. Deleting comes last, and nothing uses the operation after it.
    switch (count % 5) {
        case 0:
            (void)operation.setTextData(note);
            break;
        case 1:
            (void)operation.setStampData(stamp);
            break;
        case 2:
            // The link may have another kind of action. Only a target inside a document has a page
            // to change.
            if (auto* const target = std::get_if<PdfCommon::LinkTarget>(&link.action)) {
                target->destination.page = 1;
            }
            (void)operation.setLinkData(link);
            break;
        case 3:
            file.fileName += "x";
            (void)operation.setFAttachData(file);
            break;
        default:
            (void)editor.deleteAnnot(operation, page);
    }
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    std::istringstream source(std::string(reinterpret_cast<const char*>(data), size));
    PDFSTATE status = STATE_LOAD_ERROR;
    // The editor is created outside the try block. So an exception from its constructor would end
    // the run, while a file that can't be loaded has to be reported in the status.
    CPdfOLAnnotsEdit editor(source, status, nullptr, 0);
    try {
        int count = 0;
        // At most 20 pages are visited. The count isn't reset between them, so the limit of 200
        // holds for the whole file.
        for (int page = 1; page <= std::min(editor.PdfGetPDFPageNum(), 20); ++page) {
            // The search has to go on after change() has deleted the current annotation. It ends
            // with an operation that has no annotation.
            for (auto* operation = &editor.findFirstAnnot(page); operation->getAnnot() && count < 200;
                 operation = &editor.findNextAnnot()) {
                change(editor, *operation, page, count++);
            }
        }
        std::ostringstream output;
        if (status == STATE_LOADED) {
            (void)editor.PDFOLAnnotsOutput(output);
        }
        // This comes after the output, so the saved file still has the remaining annotations.
        editor.deleteAllAnnots(0);
    } catch (const std::exception&) {
    }
    return 0;
}
