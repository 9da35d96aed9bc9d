// The first byte of the input tells how many edits follow. Each edit has four bytes. The rest is the document
// to edit.

#include <cstddef>
#include <cstdint>
#include <sstream>

#include "operations/editing/editItem.h"
#include "operations/errors.h"
#include "operations/settings/fileInfo.h"
#include "operations/toolkit.h"

using namespace QMPlexaCP;

namespace {

// The arguments for the edits of bookmarks and annotations. Before the first edit, they describe the first
// bookmark of the document and the first annotation on page 1, if these exist.
struct Descriptions {
    QmAnnotInfo annotation;
    QmOutlineInfo outline;
};

void record(QmEditItem& edits, const std::uint8_t* bytes, Descriptions& known) {
    const int page = bytes[1] % 8;
    const int number = bytes[2];
    const auto size = static_cast<float>(bytes[3]) * 10;
    const auto rotation = static_cast<PAGE_ROTATE_TYPE>(number);
    QmPDFRect place;
    place.setRect(size, 10, 300, static_cast<float>(number));
    switch (bytes[0] % 15) {
        case 0:
            edits.changePageSize(page, {size, size / 2});
            break;
        case 1:
            edits.rotatePage(page, rotation, VALUE_RELATIVE);
            break;
        case 2:
            edits.insertBlankPage(page, {size, 100}, rotation);
            break;
        case 3:
            edits.deletePage(page);
            break;
        case 4:
            edits.writeShortString(page, place, {}, {}, rotation, u"Text");
            break;
        case 5:
            edits.fillRect(page, place, {1, 0, 0}, {0, 0, size});
            break;
        case 6:
            known.outline.setParentIndex(page);
            known.outline.setCurrentPage(number % 8);
            known.outline.setViewStyle(static_cast<OUTLINE_VIEW_TYPE>(bytes[3] % 9));
            edits.addOutline(known.outline);
            break;
        case 7:
            edits.modifyOutline(known.outline);
            break;
        case 8:
            edits.deleteOutline(number % 16);
            break;
        case 9:
            edits.insertOutline(number % 16, known.outline);
            break;
        case 10:
            edits.appendOutline(number % 16, known.outline);
            break;
        case 11:
            known.annotation.setAnnotType(static_cast<ANNOT_TYPE>(number % 5));
            known.annotation.setCommRect(size, 50, 100, 10);
            edits.createAnnot(page, known.annotation);
            break;
        case 12:
            edits.modifyAnnot(page, known.annotation);
            break;
        case 13:
            edits.deleteAnnot(page, known.annotation);
            break;
        default:
            edits.deleteAllAnnots(page);
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr std::size_t editSize = 4;
    const std::size_t count = size > 0 ? data[0] % 8 : 0;
    if (size < 1 + count * editSize) {
        return 0;
    }
    const std::size_t start = 1 + count * editSize;
    std::istringstream source(std::string(reinterpret_cast<const char*>(data) + start, size - start));
    std::ostringstream output;
    QmToolkit toolkit;
    try {
        Descriptions known;
        toolkit.inputOutline(source, "");
        toolkit.enumOutline(0, known.outline);
        toolkit.enumAnnot(1, known.annotation);
        QmEditItem edits;
        for (std::size_t i = 0; i < count; ++i) {
            record(edits, data + 1 + i * editSize, known);
        }
        toolkit.closeOutline();
        toolkit.editPDF(source, "", output, edits, {});
    } catch (const QmToolException&) {
    }
    return 0;
}
