#pragma once

#include <cstdint>
#include <string_view>
#include <utility>

#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfbase/page/filterIterator.h"

namespace PDF_Base {

class PDFDocImpl;

// The numbers of a page box in their order; nobody puts the corners right.
struct RectTD {
    float left = 0;
    float bottom = 0;
    float right = 0;
    float top = 0;
};

// One page of a document: it finds the page's dictionary when needed and answers what the library asks of a
// page. Its own entries stay empty. Getters may copy an inherited value into the page's dictionary, which
// doesn't count as a change.
class PDFCORE_EXPORT PDFPage : public PDFDictionary {
public:
    enum PAGE_BOX_NAME : std::int32_t {
        MEDIA_BOX = 0,  // this one and the crop box are inherited
        CROP_BOX = 1,
        BLEED_BOX = 2,
        TRIM_BOX = 3,
        ART_BOX = 4,
    };

    PDFPage() = default;
    // A blank one in A4, a new object of the document. It is in no page list yet.
    explicit PDFPage(PDFDocument* document);
    // `pageObject` is a reference to the page's dictionary or the dictionary itself.
    PDFPage(PDFDocument* document, PDFObject* pageObject, int sourcePage, int destinationPage);
    ~PDFPage() override;

    PDFDocument* getOwner() const { return owner_; }
    // The document that the page is added to, when that is another one.
    PDFDocument* getAddOwner() const { return addOwner_; }
    void setAddOwner(PDFDocument* document) { addOwner_ = document; }
    // Under which document resources are shared when the page is copied.
    PDFDocImpl* getEqualDoc() const { return equalDoc_; }
    void setEqualDoc(PDFDocImpl* document) { equalDoc_ = document; }
    int getSourceFilePageNo() const { return sourceFilePageNo_; }
    int getDestFilePageNo() const { return destFilePageNo_; }
    void setDestFilePageNo(int number) { destFilePageNo_ = number; }
    PDFObject* getPageIndObj() const { return pageObject_.get(); }
    // What others can name the page by. One that its node holds directly becomes an object for it.
    PDFIndirect* needReference();

    PDFDictionary* getPageDic();  // null when the page object is no dictionary
    PDFObject* getObject(const PDFName& key, bool resolve);
    void putObject(const PDFName& key, PDFObject* value);

    PDFObject* readBox(PAGE_BOX_NAME box);  // null when there is none
    // False for anything but four numbers; those before the fault are in `rectangle` then.
    bool getBox(PAGE_BOX_NAME box, PDFRect& rectangle);
    bool checkRectangle(PDFObject* box);

    // What the reader sees of the page, turned by its rotation. True also without any box: 0 x 0.
    bool getPageSize(float& width, float& height);
    // The crop box, else the media box; not turned.
    bool getPageRect(float& left, float& bottom, float& right, float& top);
    bool getPageRect(RectTD& rectangle);

    void getPageInfo();  // copies all that is inherited into the page's dictionary

    // Whether the page has both boxes and resources; found out once.
    bool isGood();
    bool initPage();
    // Gives the page that lacks one of the boxes a copy of the other. False when it has neither.
    bool repairPage();

    PDFNumeric* getRotation();  // null when there is none
    PDFDictionary* getResource();

    PDFDictionary* getParent(PDFDictionary* node);  // the node above in the page tree
    PDFDictionary* getOwnerParent();
    void changeParent(PDFObject* parent);
    // From 1, among the kids of the node above; the number of kids when the page is not there. Without such a
    // node it is what was set.
    int getPagesIndex();
    void setPagesIndex(const int& index) { pagesIndex_ = index; }
    // What the page is called in the document that it is in, or was added to; null until that one was saved.
    PDFSmartPtr<PDFIndirect> getNewObjNo();

    // Stores in the page itself what the nodes above say about its looks: for a page that gets another
    // parent.
    void keepInherited();

    // --- annotations (pageAnnotations.cpp)

    PDFObject* getAnnots();
    // True when the page's dictionary holds the value directly.
    std::pair<PDFObject*, bool> getMacroAnnots();
    void addAnnots(PDFObject* annotations);
    void removeAnnots();
    // Puts it behind the others in the array, which it returns. For annotations that the list below doesn't
    // hold.
    PDFSmartPtr<PDFObjectArray> appendAnnots(PDFIndirect* annotation);

    // The list of notes, stamps, links and attached files. Before walking it call initAnnotation(); false
    // when the page has none.
    bool initAnnotation();
    FilterIterator beginAnnotations();
    FilterIterator endAnnotation();
    // The page then owns the annotation, which must come from `new`.
    std::pair<FilterIterator, bool> insertAnnotation(PDFAnnotation& annotation);
    // Both also erase the popups. Other annotations stay.
    bool eraseAnnotation(FilterIterator position);
    bool eraseAnnotation();
    FilterIterator findNextAnnotation(FilterIterator position);

    // --- contents (pageContents.cpp)

    PDFObject* getContents();  // a stream or an array of references to streams; null when there is none
    bool addPDFContent(PDFIndirect* stream);    // behind what is there; always true
    void putContentFirst(PDFIndirect* stream);  // what is there paints over it
    // Brackets the contents, so that what is added behind them starts with a fresh graphics state.
    // False without contents; a Failure when they can't be bracketed.
    bool savePageContentState();

    // --- rotation and size (pageResizing.cpp)

    // Turns the page to this angle, or by it.
    void setPDFRotation(const int& value, bool relative);
    // Gives the page this size, as its reader sees it, with everything on it and what leads to places on it.
    // False means that nothing changed.
    bool setPageSize(const float& width, const float& height);
    // Its steps, with the factors of both directions.
    bool changeAllAnnotationSize(float horizontal, float vertical);
    bool changeDestPageLink(PDFAnnotation* link, float horizontal, float vertical);
    bool changeDestPageOutlines(float horizontal, float vertical);

private:
    // These would be about its own entries, of which it has none: ask getPageDic(), getObject() and
    // putObject().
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

    // The entry of the page's dictionary or of the nearest node above that has it as a T.
    template <class T>
    T* inherited(const PDFName& key, bool remember);
    // The contents as an array that no other page has; null when there are none.
    PDFObjectArray* ownContentArray();
    PDFSmartPtr<PDFIndirect> newContent(std::string_view text);
    class DestinationScaling;
    void scaleOutlines(DestinationScaling& scaling);
    void scalePatterns(float horizontal, float vertical);
    FilterIterator::Position findListed(const FilterIterator& position);
    void eraseListed(PDFObjectArray& array, FilterIterator::Position first, FilterIterator::Position last);

    PDFDocument* owner_ = nullptr;
    PDFDocument* addOwner_ = nullptr;
    PDFDocImpl* equalDoc_ = nullptr;
    PDFSmartPtr<PDFObject> pageObject_;
    PDFDictionary* pageDictionary_ = nullptr;  // the document keeps it alive
    int sourceFilePageNo_ = 0;
    int destFilePageNo_ = 0;
    int pagesIndex_ = 0;
    bool good_ = true;
    bool initialised_ = false;
    enum { NOT_BUILT = 0, BUILT = 1, WITHOUT_ARRAY = 2 } annotationState_ = NOT_BUILT;
    std::list<PDFAnnotation*> annotations_;  // owned
    bool isNamedTwice_ = false;              // some annotation, in /Annots
};

}  // namespace PDF_Base
