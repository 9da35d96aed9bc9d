#pragma once

#include <string>

#include "pdfbase/annotations/linkTarget.h"

namespace PDF_Base {

// One bookmark. The file has a dictionary for each bookmark. The functions of this class read and change that
// dictionary, which getOutlineDic() returns. A PDFOutline is a PDFDictionary itself, but one without entries.
// The place of the bookmark among the others, and whether it is open, are written into the bookmark's
// dictionary when the document is saved.
class PDFCORE_EXPORT PDFOutline : public PDFDictionary {
public:
    // `item` is a reference to the dictionary, or the dictionary itself.
    PDFOutline(PDFDocImpl* document, PDFObject* item);
    ~PDFOutline() override;

    PDFDocImpl* getOwner() const { return owner_; }
    PDFDictionary* getOutlineDic() const { return dictionary_.get(); }  // never null
    // Returns the number of the dictionary's object. If the dictionary has no number, it becomes an object of
    // its own first.
    const IndirectObj& getReference();

    unsigned getOutlineIndex() const { return index_; }
    void setOutlineIndex(unsigned index) { index_ = index; }
    // Whether viewers show the children. A bookmark without children can be open, too: it may get some later.
    bool isOpened() const { return open_; }

    // False when the bookmark has an action or named destination that we can't follow.
    bool read() const;
    std::u16string getTitle() const;
    int returnPageNo() const;  // from 1; 0 when there is none
    bool returnPageDest(CDest& destination) const;
    // Returns the array that names the page and the place on it; null when there is none. Other bookmarks may
    // use the same array.
    PDFSmartPtr<PDFObjectArray> getDestArray() const;
    // Changes the array that getDestArray() returns. Returns false when there is none, or when the new
    // destination has no page.
    bool setDest(const CDest& destination);

    // getOutlineTD() fills everything but the index of the parent and whether there are children.
    // setOutlineTD() writes how the bookmark looks and where it leads.
    void getOutlineTD(OutlineTD& record) const;
    bool setOutlineTD(const OutlineTD& record);
    // setOLCommTD() changes only how the bookmark looks. setOL_DestTD() changes only the destination: the
    // page and the place on it. It does nothing when the bookmark has an action without a destination, such
    // as opening a web page.
    void setOLCommTD(const OLCommTD& common);
    void setOL_DestTD(const DestAnnot& destination);

    // Copies everything from another item of this document, except its index and its place in the tree.
    void copy(const PDFOutline& other);

    // False only when the bookmark leads to a page that the document no longer has.
    bool isUsed() const;
    void setOutlineUnUsed();

    // If the bookmark has a named destination, replaces the name by a copy of the destination. The name stays
    // when the document doesn't have the page, or when the name stands in an action that is an object of its
    // own. The bookmark doesn't count as changed.
    void storeNamedDestination();

private:
    void setTitle(const std::u16string& title);

    PDFDocImpl* owner_;
    IndirectObj reference_;
    PDFSmartPtr<PDFDictionary> dictionary_;
    unsigned index_ = 0;
    bool open_ = false;
};

}  // namespace PDF_Base
