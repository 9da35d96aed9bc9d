#pragma once

#include <string>

#include "pdfbase/annotations/linkTarget.h"

namespace PDF_Base {

// One bookmark. It reads and changes the dictionary of an outline item, which is an ordinary object of the
// document and holds all data; the entries that this class inherits stay empty. The outline tree of the
// document tells where the bookmark stands. A save writes this place into the dictionary.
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
    // The two halves of setOutlineTD(): how the bookmark looks, and to which place on a page it leads.
    // setOL_DestTD() changes nothing when the bookmark starts a program or opens a web address.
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
