#pragma once

#include <string>

#include "pdfbase/annotations/linkTarget.h"

namespace PDF_Base {

// One bookmark. It reads and changes the dictionary of an outline item, which is an ordinary object of the
// document and holds all data; the entries that this class inherits stay empty. The bookmark's place is the
// one in the document's outline tree, and is written into the dictionary when the document is saved.
class PDFCORE_EXPORT PDFOutline : public PDFDictionary {
public:
    // `item` is a reference to the dictionary, or the dictionary itself.
    PDFOutline(PDFDocImpl* document, PDFObject* item);
    ~PDFOutline() override;

    PDFDocImpl* getOwner() const { return owner_; }
    PDFDictionary* getOutlineDic() const { return dictionary_.get(); }  // never null
    // An item that was held directly becomes an object of its own.
    const IndirectObj& getReference();

    unsigned getOutlineIndex() const { return index_; }
    void setOutlineIndex(unsigned index) { index_ = index; }
    // Whether the children are shown, or will be when there are some.
    bool isOpened() const { return open_; }

    // False when the bookmark has an action or named destination that we can't follow.
    bool read() const;
    std::u16string getTitle() const;
    int returnPageNo() const;  // from 1; 0 when there is none
    bool returnPageDest(CDest& destination) const;
    // The explicit destination, perhaps shared with others; null when there is none.
    PDFSmartPtr<PDFObjectArray> getDestArray() const;
    // Changes the array that getDestArray() gives. False when there is none, or when the new destination has
    // no page.
    bool setDest(const CDest& destination);

    // Read and write everything but the index of the parent and whether there are children.
    void getOutlineTD(OutlineTD& record) const;
    bool setOutlineTD(const OutlineTD& record);
    // The two halves of setOutlineTD(): how the bookmark looks, and where it leads on a page. setOL_DestTD()
    // changes nothing when the bookmark has an action that leads elsewhere.
    void setOLCommTD(const OLCommTD& common);
    void setOL_DestTD(const DestAnnot& destination);

    // Copies everything but the place from another item of this document.
    void copy(const PDFOutline& other);

    // False only when the bookmark leads to a page that the document no longer has.
    bool isUsed() const;
    void setOutlineUnUsed();

    // Replaces the name of a destination by a copy of the destination. The item doesn't count as changed.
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
