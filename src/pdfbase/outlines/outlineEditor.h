#pragma once

#include <vector>

#include "pdfbase/object/tree.h"
#include "pdfcommon/outlineRecords.h"

namespace PDF_Base {

class PDFDocImpl;
class PDFOutline;

// What the editing operations return.
enum OutlineResult : int {
    OUTLINE_DONE = 0,
    OUTLINE_INDEX_IN_USE = 1,
    OUTLINE_NOT_FOUND = 101,  // no document, no such bookmark, or a bookmark is to be moved below itself
};

// Lists and edits the bookmarks of a document. Each bookmark has an index that never changes. The bookmarks
// of the file are counted from 1, in the order in which a viewer shows them when all are open. The index of a
// deleted bookmark may be given to a new one.
class PDFCORE_EXPORT PDFOutlineEdit {
public:
    PDFOutlineEdit() = default;
    explicit PDFOutlineEdit(PDFDocImpl* document) : document_(document) {}
    void setDocImpl(PDFDocImpl* document) { document_ = document; }

    // Which bookmarks a save keeps: 0 all, 1 all except those whose page is missing, 2 none.
    void setTreatType(int type) { treatType_ = type; }
    int getTreatType() const { return treatType_; }

    // The next three make a new bookmark. When `record.index` is 0, the new bookmark gets the index that
    // getOutlineMaxIndex() returns, and this index is stored in the record. Otherwise it gets `record.index`,
    // which must be free.
    int PdfAddOutline(OutlineTD& record);                     // as last child of record.parentIndex
    int PdfInsertOutline(OutlineTD& record, unsigned index);  // before the bookmark `index`
    int PdfAppendOutLine(OutlineTD& record, unsigned index);  // behind the bookmark `index`
    int PdfModifyOutline(const OutlineTD& record);            // the bookmark with record.index
    int PdfDeleteOutline(unsigned index);                     // with all below it; 0 deletes everything
    // Move or copy a bookmark, with all below it, to a place below the bookmark `target`. This place is
    // before the child number `position`, counted from 0, or behind the last child when there is no such
    // child.
    int PdfMoveOutline(unsigned index, unsigned target, unsigned position);
    int PdfCopyOutline(unsigned index, unsigned target, unsigned position);

    // Gives the first child of the parent. For the index 0, gives the first bookmark of the top level.
    // PDFOutlineFindNext() then gives its siblings. Enumerations may be nested: once an inner one has
    // reported its end, the next call goes on with the outer one.
    PdfCommon::TRACK_STATE PDFOutlineFindFirst(unsigned parentIndex, OutlineTD& record);
    PdfCommon::TRACK_STATE PDFOutlineFindNext(OutlineTD& record);

    unsigned getOutlineMaxIndex();  // the index that the next new bookmark gets
    int getOutlinesCount();         // how many bookmarks a viewer shows when it has opened the document
    PDFOutline* getFirst();         // at the top level; null when there is none
    PDFOutline* getLast();
    PDFIterator outlineTreeBegin();
    PDFIterator outlineTreeEnd();

    // A save calls outPutOutline() first, and then treatOutlineRalations() if the bookmarks were edited.
    // outPutOutline() deletes the bookmarks that setTreatType() says not to keep. A kept bookmark loses its
    // target when the target's page was deleted. outPutOutline() returns false without a document, or when
    // the type isn't 0, 1 or 2. treatOutlineRalations() writes the links between the bookmarks into their
    // dictionaries.
    bool outPutOutline();
    void treatOutlineRalations();

private:
    enum Place { LAST_CHILD, BEFORE, BEHIND };
    int addItem(OutlineTD& record, Place place, unsigned anchorIndex);
    PDFIterator getOutline(unsigned index);
    void placeChild(const PDFIterator& child, const PDFIterator& target, unsigned position);
    void forget(const PDFIterator& subtree);
    void report(PDFTreeNodeTD& node, OutlineTD& record);

    // The state of one enumeration.
    struct Level {
        PDFSmartPtr<PDFObject> reported;
        PDFSmartPtr<PDFObject> next;  // where to go on if the reported bookmark was deleted
    };
    PDFTreeNodeTD* nodeOf(const PDFSmartPtr<PDFObject>& item);

    PDFDocImpl* document_ = nullptr;
    int treatType_ = 0;
    std::vector<Level> levels_;
};

}  // namespace PDF_Base
