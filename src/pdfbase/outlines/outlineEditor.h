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

// Lists and edits the bookmarks of a document. Each has an index that stays with it: the document's own count
// from 1 in the order in which a reader shows them, later ones follow the largest. Indices aren't closed up
// after deletions.
class PDFCORE_EXPORT PDFOutlineEdit {
public:
    PDFOutlineEdit() = default;
    explicit PDFOutlineEdit(PDFDocImpl* document) : document_(document) {}
    void setDocImpl(PDFDocImpl* document) { document_ = document; }

    // What a save keeps: 0 all, 1 those in use, 2 none.
    void setTreatType(int type) { treatType_ = type; }
    int getTreatType() const { return treatType_; }

    // A record with the index 0 gets the one that was assigned.
    int PdfAddOutline(OutlineTD& record);                     // as last child of record.parentIndex
    int PdfInsertOutline(OutlineTD& record, unsigned index);  // before that bookmark
    int PdfAppendOutLine(OutlineTD& record, unsigned index);  // behind it
    int PdfModifyOutline(const OutlineTD& record);            // of the one with record.index
    int PdfDeleteOutline(unsigned index);                     // with all below it; 0 deletes everything
    // Makes it, with all below it, the child number `position` (from 0) of the target; the last one when
    // there are fewer.
    int PdfMoveOutline(unsigned index, unsigned target, unsigned position);
    int PdfCopyOutline(unsigned index, unsigned target, unsigned position);

    // The first child, at the top level with 0. PDFOutlineFindNext then gives its siblings. Enumerations
    // nest: each tells its end once, and the next call goes on with the one around it.
    PdfCommon::TRACK_STATE PDFOutlineFindFirst(unsigned parentIndex, OutlineTD& record);
    PdfCommon::TRACK_STATE PDFOutlineFindNext(OutlineTD& record);

    unsigned getOutlineMaxIndex();  // the one that the next new bookmark gets
    int getOutlinesCount();         // how many a reader sees at first
    PDFOutline* getFirst();         // at the top level; null when there is none
    PDFOutline* getLast();
    PDFIterator outlineTreeBegin();
    PDFIterator outlineTreeEnd();

    // The steps of a save. The first drops what the treat type says, and the targets of bookmarks whose pages
    // are gone; false for an unknown type. The second writes the shape of the tree into the items.
    bool outPutOutline();
    void treatOutlineRalations();

private:
    enum Place { LAST_CHILD, BEFORE, BEHIND };
    int addItem(OutlineTD& record, Place place, unsigned anchorIndex);
    PDFIterator getOutline(unsigned index);
    void placeChild(const PDFIterator& child, const PDFIterator& target, unsigned position);
    void forget(const PDFIterator& subtree);
    void report(PDFTreeNodeTD& node, OutlineTD& record);

    // Where an enumeration stands.
    struct Level {
        PDFSmartPtr<PDFObject> reported;
        PDFSmartPtr<PDFObject> next;  // in case the reported one is deleted meanwhile
    };
    PDFTreeNodeTD* nodeOf(const PDFSmartPtr<PDFObject>& item);

    PDFDocImpl* document_ = nullptr;
    int treatType_ = 0;
    std::vector<Level> levels_;
};

}  // namespace PDF_Base
