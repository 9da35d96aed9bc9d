#pragma once

#include <memory>
#include <string>

#include "operations/editing/collections.h"

namespace QMPlexaCP {

struct qm_EditItem;

// A list of edits for QmToolkit::editPDF(), which makes them in the order in which they were recorded. So a
// page number refers to the pages as the earlier edits of the list have left them. The index of a bookmark
// stays the same during all edits. The list belongs to no document, and may be applied several times. An
// annotation that was read from a document is found again in another copy of the same file. An annotation
// that has another author, text or place there counts as another one, even when it has the same object
// number.
//
// Pages count from 1. Places and sizes are those of the page as it is shown, turned and cropped. They are in
// points, and places count from the lower left corner.
class QMPLEXACP_EXPORT QmEditItem {
public:
    QmEditItem();
    QmEditItem(const QmEditItem&);
    QmEditItem& operator=(const QmEditItem&);
    ~QmEditItem();

    qm_EditItem* getEditItem() const;  // for the other classes of this library

    // All members that record an edit return true.

    // Scales the page with everything on it.
    bool changePageSize(int page, const QmPDFSize& size);
    bool rotatePage(int page, PAGE_ROTATE_TYPE rotation, VALUE_TYPE type);
    // Inserts a page in front of the page with the number `page`. When `page` is the number of pages + 1, the
    // new page becomes the last one. `size` is the size before turning.
    bool insertBlankPage(int page, const QmPDFSize& size, PAGE_ROTATE_TYPE rotation);
    bool deletePage(int page);  // the only page can't be deleted
    // Writes one line of text, which begins in the upper left corner of the rectangle. The rotation turns the
    // line clockwise: with 90 degrees, the line begins in the upper right corner and runs down. The line
    // isn't wrapped or cut off, so measure it with getStringWidth() before. Characters that the font lacks
    // are taken from other installed fonts. When no font has a character, "?" is written, and
    // QmToolkit::getEditWarning() tells of the edit. The text has the colour that `font` names.
    bool writeShortString(int page, const QmPDFRect& place, const QmPDFColor& unused, const QmPDFFont& font,
                          PAGE_ROTATE_TYPE rotation, const std::u16string& text);
    bool writeShortString(int page, const QmPDFRect& place, const QmPDFColor& unused, const QmPDFFont& font,
                          PAGE_ROTATE_TYPE rotation, const std::string& text);
    bool fillRect(int page, const QmPDFRect& place, const QmPDFColor& fill, const QmPDFColor& edge);

    // These edits do the same as the members of QmToolkit that have these names, but don't change `info`.
    bool addOutline(int index, const QmOutlineInfo& info);
    bool addOutline(const QmOutlineInfo& info);
    bool modifyOutline(const QmOutlineInfo& info);
    bool deleteOutline(int index);
    bool insertOutline(int index, const QmOutlineInfo& info);
    bool appendOutline(int index, const QmOutlineInfo& info);
    bool createAnnot(int page, const QmAnnotInfo& info);
    bool modifyAnnot(int page, const QmAnnotInfo& info);
    bool deleteAnnot(int page, const QmAnnotInfo& info);
    bool deleteAllAnnots(int page);

    // The width of a text in points; 0 when the font isn't available.
    float getStringWidth(const QmPDFFont& font, const std::u16string& text) const;
    float getStringWidth(const QmPDFFont& font, const std::string& text) const;

private:
    const std::unique_ptr<qm_EditItem> record_;
};

}  // namespace QMPlexaCP
