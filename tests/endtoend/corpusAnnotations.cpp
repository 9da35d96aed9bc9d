// For scripts/corpus: reads every note, stamp, link and attached file of a PDF file and writes it back as it
// was read. This must not change the document. Prints the length of the file, or what went wrong. Before
// that, prints the number of these annotations if all of them could be written.

#include <sstream>

#include "editedFile.h"

using namespace PDFOLAnnotsEdit;

namespace {

bool writeBack(CAnnotsOperation& operation) {
    AnnotBaseData base;
    MarkUpAnnot markUp;
    if (!operation.getBaseData(base) || !operation.setBaseData(base) || !operation.getMarkUpData(markUp) ||
        !operation.setMarkUpData(markUp)) {
        return false;
    }
    TextAnnot note;
    StampAnnot stamp;
    LinkAnnot link;
    AnnotFAttach file;
    switch (operation.getAnnotsType()) {
        case PdfCommon::ANNOT_TEXT:
            return operation.getTextData(note) && operation.setTextData(note);
        case PdfCommon::ANNOT_STAMP:
            return operation.getStampData(stamp) && operation.setStampData(stamp);
        case PdfCommon::ANNOT_LINK:
            return operation.getLinkData(link) && operation.setLinkData(link);
        default:
            return !operation.getFAttachData(file) || operation.setFAttachData(file);
    }
}

// Returns how many objects an update of the document has. The length of the update can't be compared, because
// it differs by chance in an encrypted document.
int countObjects(CPdfOLAnnotsEdit& editor) {
    std::ostringstream output;
    editor.getDocument()->save(output, true);
    const std::string update = output.str();
    int count = 0;
    for (std::size_t at = 0; (at = update.find(" obj", at)) != std::string::npos; ++at) {
        ++count;
    }
    return count;
}

std::string writeAllBack(CPdfOLAnnotsEdit& editor) {
    editor.getDocument()->getPage(1);  // gives each of several equal pages an object of its own
    const int before = countObjects(editor);
    int count = 0;
    for (int page = 1; page <= editor.PdfGetPDFPageNum(); ++page) {
        for (auto* operation = &editor.findFirstAnnot(page); operation->getAnnot();
             operation = &editor.findNextAnnot()) {
            ++count;
            if (!writeBack(*operation)) {
                return "cannot write annotation " + std::to_string(count);
            }
        }
    }
    std::printf("annotations\t%d\n", count);
    const int more = countObjects(editor) - before;
    return more == 0 ? "" : std::to_string(more) + " more objects";
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return editFile(argumentCount, arguments, writeAllBack);
}
