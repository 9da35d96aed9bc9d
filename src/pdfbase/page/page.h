#pragma once

#include <cstdint>
#include <list>
#include <set>
#include <string_view>
#include <utility>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfbase/page/filterIterator.h"

namespace PDF_Base {

class OwnVersions;
class PDFDocImpl;

// The four numbers of a page box in the order of the file. `left` may be greater than `right`, and `bottom`
// greater than `top`.
struct RectTD {
    float left = 0;
    float bottom = 0;
    float right = 0;
    float top = 0;
};

// One page of a document. Its data is in the dictionary that getPageDic() returns. A PDFPage is itself a
// PDFDictionary, too, but that dictionary stays empty. When the page inherits a value from the page tree, a
// getter may copy this value into the page's dictionary. The copy doesn't count as a change.
class PDFCORE_EXPORT PDFPage : public PDFDictionary {
public:
    enum PAGE_BOX_NAME : std::int32_t {
        MEDIA_BOX = 0,  // pages inherit this box and the crop box
        CROP_BOX = 1,
        BLEED_BOX = 2,
        TRIM_BOX = 3,
        ART_BOX = 4,
    };

    PDFPage() = default;
    // Makes a blank page in A4 as a new object of the document. The page is in no page list yet.
    explicit PDFPage(PDFDocument* document);
    // `pageObject` is a reference to the page's dictionary or the dictionary itself.
    PDFPage(PDFDocument* document, PDFObject* pageObject, int sourcePage, int destinationPage);
    ~PDFPage() override;

    // The document that the page's objects come from. For a page that was added to another document, this is
    // the document that it was added from.
    PDFDocument* getOwner() const { return owner_; }
    // The document whose page this is. It gets the objects that the page needs for its changes.
    PDFDocument* getDocument() const { return document_; }
    // An added page has the dictionary of the original, until it gets its own.
    bool hasOwnDictionary() const { return !original_ || ownDictionary_; }
    // The document that the page was added to by PDFDocument::addPage(); null for other pages.
    PDFDocument* getAddOwner() const { return addOwner_; }
    void setAddOwner(PDFDocument* document) { addOwner_ = document; }
    // The document that the page was added from. When pages were added earlier from another document with
    // the same file, it is that document. Null for a page that wasn't added from another document.
    PDFDocImpl* getEqualDoc() const { return equalDoc_; }
    void setEqualDoc(PDFDocImpl* document) { equalDoc_ = document; }
    int getSourceFilePageNo() const { return sourceFilePageNo_; }
    int getDestFilePageNo() const { return destFilePageNo_; }
    void setDestFilePageNo(int number) { destFilePageNo_ = number; }
    PDFObject* getPageIndObj() const { return pageObject_.get(); }
    // Returns a reference to the page. A page that is no object of its own yet becomes one first. Returns
    // null when this isn't possible, because the page tree is damaged.
    PDFIndirect* needReference();

    PDFDictionary* getPageDic();  // null when the page object is no dictionary
    PDFObject* getObject(const PDFName& key, bool resolve);
    void putObject(const PDFName& key, PDFObject* value);

    // Returns null when there is none. An inherited box is copied into the page's dictionary.
    PDFObject* readBox(PAGE_BOX_NAME box);
    // Returns false when the box isn't an array of four numbers. `rectangle` may then hold some of its
    // numbers. The page stays as it is, so that an update doesn't write a box that an earlier signature
    // doesn't know there.
    bool getBox(PAGE_BOX_NAME box, PDFRect& rectangle);
    bool checkRectangle(PDFObject* box);

    // Gives the size of the page as its reader sees it, turned by the page's rotation. Always returns true: a
    // page without any usable box is 0 x 0.
    bool getPageSize(float& width, float& height);
    // Gives the corners of the crop box, or of the media box when there is no usable crop box. The rotation
    // of the page doesn't change them. Returns false when neither box is usable.
    bool getPageRect(float& left, float& bottom, float& right, float& top);
    bool getPageRect(RectTD& rectangle);

    void getPageInfo();  // copies inherited boxes and resources into the page's dictionary

    // Whether the page has a media box, a crop box and resources. Only the first call looks for them.
    bool isGood();
    bool initPage();
    // Replaces a missing or damaged crop box by a copy of the media box, if the media box is usable. Replaces
    // a missing media box by a copy of the crop box, if the crop box is usable. Returns false when the page
    // has no crop box and no usable media box.
    bool repairPage();

    PDFNumeric* getRotation();  // null when there is none
    PDFDictionary* getResource();

    PDFDictionary* getParent(PDFDictionary* node);  // the node above in the page tree
    PDFDictionary* getOwnerParent();
    void changeParent(PDFObject* parent);
    // Returns the position of the page among the kids of the node above, counted from 1. Returns the number
    // of kids when the page isn't among them, and the position from setPagesIndex() when there is no list of
    // kids.
    int getPagesIndex();
    void setPagesIndex(const int& index) { pagesIndex_ = index; }
    // The reference to the page in its document; null for a page that is no object of its own. For a page
    // that was added to another document, this is the reference in that document, and null until that
    // document was saved.
    PDFSmartPtr<PDFIndirect> getNewObjNo();

    // Stores the inherited boxes, resources and rotation in the page itself, so that the page looks the same
    // below another parent.
    void keepInherited();

    // --- annotations (pageAnnotations.cpp)

    PDFObject* getAnnots();
    // The value of /Annots, and whether the page's dictionary holds it directly.
    std::pair<PDFObject*, bool> getMacroAnnots();
    void addAnnots(PDFObject* annotations);
    void removeAnnots();
    // Puts the annotation behind the others in /Annots, and returns this array. Notes, stamps, links and
    // attached files are added with insertAnnotation() instead.
    PDFSmartPtr<PDFObjectArray> appendAnnots(PDFIndirect* annotation);

    // The next functions use a list of the page's notes, stamps, links and attached files. initAnnotation()
    // fills the list, so call it first. When it returns false, the list is empty.
    bool initAnnotation();
    FilterIterator beginAnnotations();
    FilterIterator endAnnotation();
    // Adds an annotation that was made with `new`; the page owns it from then on.
    std::pair<FilterIterator, bool> insertAnnotation(PDFAnnotation& annotation);
    // Erase one annotation of the list, or all of them, together with their popups. Annotations that aren't
    // listed stay.
    bool eraseAnnotation(FilterIterator position);
    bool eraseAnnotation();
    FilterIterator findNextAnnotation(FilterIterator position);

    // --- contents (pageContents.cpp)

    PDFObject* getContents();  // a stream or an array of references to streams; null when there is none
    bool addPDFContent(PDFIndirect* stream);    // puts the stream behind the other contents; always true
    void putContentFirst(PDFIndirect* stream);  // the other contents paint over it
    // Saves the graphics state before the contents and restores it behind them. So the present contents don't
    // change the looks of contents that are added later. Returns false when there are no contents. Throws a
    // Failure when the contents are too large or too damaged.
    bool savePageContentState();

    // --- rotation and size (pageResizing.cpp)

    // Turns the page to this angle, or by this angle when `relative` is true.
    void setPDFRotation(const int& value, bool relative);
    // Gives the page this size, as its reader sees it. Scales everything on the page, and all destinations
    // that lead to the page. False means that nothing changed.
    bool setPageSize(const float& width, const float& height);
    // Parts of setPageSize(). They scale the page's annotations, the destination of one link to this page,
    // and the destinations of all bookmarks to this page.
    bool changeAllAnnotationSize(float horizontal, float vertical);
    bool changeDestPageLink(PDFAnnotation* link, float horizontal, float vertical);
    bool changeDestPageOutlines(float horizontal, float vertical);

private:
    // Functions of the base class that would use the entries of this object, which has none. Use
    // getPageDic(), getObject() and putObject() instead.
    using PDFDictionary::clear;
    using PDFDictionary::entries;
    using PDFDictionary::getMacroParsedValueOf;
    using PDFDictionary::getObjValue;
    using PDFDictionary::getParsedValueOf;
    using PDFDictionary::getValueOf;
    using PDFDictionary::merge;
    using PDFDictionary::mergeDifferent;
    using PDFDictionary::put;
    using PDFDictionary::remove;
    using PDFDictionary::setContent;
    using PDFDictionary::setValue;
    using PDFDictionary::size;
    using PDFDictionary::store;

    friend class LetterPages;
    friend class OwnVersions;
    friend class PDFDocImpl;
    // Returns this page as `document` has it, which takes it from another document.
    PDFSmartPtr<PDFPage> takenBy(PDFDocument* document);
    void setOwnDictionary(const PDFSmartPtr<PDFDictionary>& dictionary);

    // Returns the entry of the page, or of the nearest node above that has the entry as a T; null when there
    // is none. With `remember`, the page gets a copy of an inherited value.
    template <class T>
    T* inherited(const PDFName& key, bool remember);
    PDFObject* boxOf(PAGE_BOX_NAME box, bool remember);
    // The contents as an array that no other page has; null when there are none.
    PDFObjectArray* ownContentArray();
    PDFSmartPtr<PDFIndirect> newContent(std::string_view text);
    class DestinationScaling;
    void scaleDestinations(float horizontal, float vertical);
    void scalePatterns(float horizontal, float vertical);
    FilterIterator::Position findListed(const FilterIterator& position);
    friend PDFCORE_EXPORT bool eraseAnnotations(PDFPage& page,
                                                const std::set<const PDFDictionary*>& unwanted);
    void eraseListed(PDFObjectArray& array, const std::list<PDFAnnotation*>& erased);

    PDFDocument* owner_ = nullptr;
    PDFDocument* document_ = nullptr;
    PDFDocument* addOwner_ = nullptr;
    PDFDocImpl* equalDoc_ = nullptr;
    PDFSmartPtr<PDFPage> original_;  // null for a page that wasn't added from another document
    PDFSmartPtr<PDFObject> pageObject_;
    PDFDictionary* pageDictionary_ = nullptr;  // `ownDictionary_`, or one that the document keeps alive
    PDFSmartPtr<PDFDictionary> ownDictionary_;
    bool hasOwnResources_ = false;
    bool hasOwnAnnotations_ = false;
    int sourceFilePageNo_ = 0;
    int destFilePageNo_ = 0;
    int pagesIndex_ = 0;
    bool good_ = true;
    bool initialised_ = false;
    enum { NOT_BUILT = 0, BUILT = 1, WITHOUT_ARRAY = 2 } annotationState_ = NOT_BUILT;
    std::list<PDFAnnotation*> annotations_;  // owned
    bool isNamedTwice_ = false;              // /Annots names some annotation twice
};

}  // namespace PDF_Base
