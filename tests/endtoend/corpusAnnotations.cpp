// For scripts/corpus: reads every note, stamp, link and attached file of a PDF file and writes it back as it
// was read. That changes nothing, so an update has the bytes of the source. Prints its length.

#include <cstdio>
#include <filesystem>
#include <sstream>

#include "editing/outline/olAnnotsEdit.h"
#include "platform/textEncoding.h"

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

// In an update of the document. (Its length differs by chance when it is encrypted.)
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

}  // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 2) {
        return 2;
    }
    quillmark::useUtf8WhenUnset();
    PDFSTATE status = STATE_LOAD_ERROR;
    CPdfOLAnnotsEdit editor(arguments[1], status, nullptr, 0);
    if (status != STATE_LOADED) {
        return 0;  // the page counts tell which files must load
    }
    const int before = countObjects(editor);
    int count = 0;
    for (int page = 1; page <= editor.PdfGetPDFPageNum(); ++page) {
        for (auto* operation = &editor.findFirstAnnot(page); operation->getAnnot();
             operation = &editor.findNextAnnot()) {
            ++count;
            if (!writeBack(*operation)) {
                std::printf("bytes\tcannot write annotation %d\n", count);
                return 0;
            }
        }
    }
    const int more = countObjects(editor) - before;
    std::printf("bytes\t%s\nannotations\t%d\n",
                more == 0 ? std::to_string(std::filesystem::file_size(arguments[1])).c_str()
                          : (std::to_string(more) + " more objects").c_str(),
                count);
}
