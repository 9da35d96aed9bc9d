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
    OUTLINE_NOT_FOUND = 101,  // no document, or no such bookmark
};

// Lists and edits the bookmarks of a document. Each bookmark has an index that never changes: bookmarks of
// the file count from 1 in the order in which a reader shows them, and a new one gets the number after the
// largest. Deletions leave gaps.
class PDFCORE_EXPORT PDFOutlineEdit {
public:
    PDFOutlineEdit() = default;
    explicit PDFOutlineEdit(PDFDocImpl* document) : document_(document) {}
    void setDocImpl(PDFDocImpl* document) { document_ = document; }

    // Which bookmarks a save keeps: 0 all, 1 all except those whose page was deleted, 2 none.
    void setTreatType(int type) { treatType_ = type; }
    int getTreatType() const { return treatType_; }

    // A record with the index 0 gets the index that its new bookmark has.
    int PdfAddOutline(OutlineTD& record);                     // as last child of record.parentIndex
    int PdfInsertOutline(OutlineTD& record, unsigned index);  // before that bookmark
    int PdfAppendOutLine(OutlineTD& record, unsigned index);  // behind that bookmark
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
    int getOutlinesCount();         // how many bookmarks a reader shows at first
    PDFOutline* getFirst();         // at the top level; null when there is none
    PDFOutline* getLast();
    PDFIterator outlineTreeBegin();
    PDFIterator outlineTreeEnd();

    // The two steps of a save. outPutOutline() drops the bookmarks that the treat type doesn't keep, and the
    // targets of bookmarks whose pages were deleted. It returns false for an unknown type.
    // treatOutlineRalations() writes the links between the bookmarks into their dictionaries.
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
