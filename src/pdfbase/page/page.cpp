// The getters read the page's dictionary. For entries that pages inherit, they also read the nodes above the
// page.

#include "pdfbase/page/page.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/pageGeometry.h"

namespace PDF_Base {

namespace {

constexpr std::size_t boxNumbers = 4;

// The four numbers of a box; none when the box isn't usable.
std::vector<float> boxIn(PDFObject* value, PDFDocument* document) {
    const auto numbers = numbersIn(value, document);
    return numbers && numbers->size() == boxNumbers ? *numbers : std::vector<float>();
}

}  // namespace

PDFPage::PDFPage(PDFDocument* document) : owner_(document), document_(document) {
    const auto dictionary = makeObject<PDFDictionary>(PDFName("/Page"));
    dictionary->put("/Resources", new PDFDictionary);
    const auto mediaBox = makeObject<PDFObjectArray>();
    appendTo(*mediaBox, new PDFNumeric(0));
    appendTo(*mediaBox, new PDFNumeric(0));
    appendTo(*mediaBox, new PDFNumeric(595.22F));
    appendTo(*mediaBox, new PDFNumeric(842));
    dictionary->put("/MediaBox", mediaBox);
    pageObject_ = document->addObject(dictionary.get());
    pageDictionary_ = dictionary.get();
}

PDFPage::PDFPage(PDFDocument* document, PDFObject* pageObject, int sourcePage, int destinationPage)
    : owner_(document),
      document_(document),
      pageObject_(pageObject),
      sourceFilePageNo_(sourcePage),
      destFilePageNo_(destinationPage) {}

PDFSmartPtr<PDFPage> PDFPage::takenBy(PDFDocument* document) {
    auto page = makeObject<PDFPage>(owner_, pageObject_.get(), sourceFilePageNo_, 0);
    page->document_ = page->addOwner_ = document;
    page->equalDoc_ = equalDoc_;
    page->original_ = PDFSmartPtr<PDFPage>(this);
    page->pageDictionary_ = getPageDic();
    return page;
}

void PDFPage::setOwnDictionary(const PDFSmartPtr<PDFDictionary>& dictionary) {
    ownDictionary_ = dictionary;
    pageDictionary_ = dictionary.get();
}

PDFDictionary* PDFPage::getPageDic() {
    if (!pageDictionary_) {
        pageDictionary_ = followed<PDFDictionary>(pageObject_.get(), owner_);
    }
    return pageDictionary_;
}

PDFIndirect* PDFPage::needReference() {
    PDFDictionary* const page = getPageDic();
    PDFDictionary* const parent = getOwnerParent();
    auto* const kids = entry<PDFObjectArray>(parent, "/Kids", owner_);
    if (kids && page && pageObject_.get() == page) {
        const auto at = std::find(kids->elements.begin(), kids->elements.end(), pageObject_);
        if (at != kids->elements.end()) {
            pageObject_ = owner_->addObject(page);
            owner_->getDocImpl()->outline.pageNumbers.forget();
            *at = pageObject_;
            page->setParent(nullptr);
            kids->setModified(true);
        }
    }
    return objectAs<PDFIndirect>(pageObject_.get());
}

PDFObject* PDFPage::getObject(const PDFName& key, bool resolve) {
    PDFDictionary* const page = getPageDic();
    if (!page) {
        return nullptr;
    }
    // Whoever asks for the resources or annotations may change them. So an added page gets its own now.
    if (resolve && ownDictionary_) {
        document_->getDocImpl()->ownVersions.takeShared(*this, key);
    }
    return resolve ? entry(page, key, owner_) : page->getValueOf(key);
}

void PDFPage::putObject(const PDFName& key, PDFObject* value) {
    const PDFSmartPtr<PDFObject> held(value);
    if (PDFDictionary* const page = getPageDic()) {
        page->put(key, value);
    }
}

template <class T>
T* PDFPage::inherited(const PDFName& key, bool remember) {
    PDFDictionary* const page = getPageDic();
    constexpr int deepestTree = 1000;  // the nodes of a damaged file may form a circle
    PDFDictionary* node = page;
    for (int level = 0; node && level < deepestTree; ++level, node = getParent(node)) {
        T* const value = entry<T>(node, key, owner_);
        if (!isPresent(value)) {
            continue;
        }
        if (remember && node != page) {
            // The page gets a copy of the value, or of the reference to the value.
            page->store(key, node->getValueOf(key)->clone(true).get());
            return entry<T>(page, key, owner_);
        }
        return value;
    }
    return nullptr;
}

PDFObject* PDFPage::boxOf(PAGE_BOX_NAME box, bool remember) {
    switch (box) {
        case MEDIA_BOX:
            return inherited<PDFObject>("/MediaBox", remember);
        case CROP_BOX:
            return inherited<PDFObject>("/CropBox", remember);
        case BLEED_BOX:
            return getObject("/BleedBox", true);
        case TRIM_BOX:
            return getObject("/TrimBox", true);
        case ART_BOX:
            return getObject("/ArtBox", true);
    }
    return nullptr;
}

PDFObject* PDFPage::readBox(PAGE_BOX_NAME box) {
    return boxOf(box, true);
}

bool PDFPage::getBox(PAGE_BOX_NAME box, PDFRect& rectangle) {
    PDFObject* const value = boxOf(box, false);
    std::vector<float> numbers = boxIn(value, owner_);
    if (numbers.empty()) {
        rectangle.elements.resize(boxNumbers);
        const auto* const objects = followed<PDFObjectArray>(value, owner_);
        if (objects && objects->elements.size() == boxNumbers) {
            float* const elements = rectangle.elements.data();
            readNumbers(value, std::array{elements, elements + 1, elements + 2, elements + 3}, owner_);
        }
        return false;
    }
    rectangle.elements = std::move(numbers);
    return true;
}

bool PDFPage::checkRectangle(PDFObject* box) {
    return !boxIn(box, owner_).empty();
}

// A page without any box has the size 0 x 0, and the result is true all the same. Callers rely on it.
bool PDFPage::getPageSize(float& width, float& height) {
    const PageGeometry geometry(this);
    width = static_cast<float>(geometry.width());
    height = static_cast<float>(geometry.height());
    return true;
}

bool PDFPage::getPageRect(float& left, float& bottom, float& right, float& top) {
    PDFRect box(0, 0, 0, 0);
    if (!getBox(CROP_BOX, box) && !getBox(MEDIA_BOX, box)) {
        return false;
    }
    left = box.elements[0];
    bottom = box.elements[1];
    right = box.elements[2];
    top = box.elements[3];
    return true;
}

bool PDFPage::getPageRect(RectTD& rectangle) {
    return getPageRect(rectangle.left, rectangle.bottom, rectangle.right, rectangle.top);
}

void PDFPage::getPageInfo() {
    readBox(MEDIA_BOX);
    readBox(CROP_BOX);
    inherited<PDFDictionary>("/Resources", true);
}

bool PDFPage::isGood() {
    return getPageDic() && initPage();
}

bool PDFPage::initPage() {
    if (!initialised_) {
        initialised_ = true;
        PDFRect box(0, 0, 0, 0);
        good_ =
            getBox(MEDIA_BOX, box) && getBox(CROP_BOX, box) && inherited<PDFDictionary>("/Resources", true);
    }
    return good_;
}

bool PDFPage::repairPage() {
    PDFDictionary* const page = getPageDic();
    if (!page) {
        return false;
    }
    PDFObject* const mediaBox = readBox(MEDIA_BOX);
    PDFObject* const cropBox = readBox(CROP_BOX);
    const bool cropBoxFits = checkRectangle(cropBox);
    if (checkRectangle(mediaBox)) {
        if (!cropBoxFits) {
            page->put("/CropBox", mediaBox->clone(true));
        }
        return true;
    }
    if (!mediaBox && cropBoxFits) {
        page->put("/MediaBox", cropBox->clone(true));
    }
    return cropBox != nullptr;
}

PDFNumeric* PDFPage::getRotation() {
    return numberIn(inherited<PDFObject>("/Rotate", false));
}

PDFDictionary* PDFPage::getResource() {
    getObject("/Resources", true);  // an added page gets its own now
    return inherited<PDFDictionary>("/Resources", true);
}

void PDFPage::keepInherited() {
    getPageInfo();
    if (readBox(MEDIA_BOX) && !readBox(CROP_BOX)) {
        putObject("/CropBox", getPageDic()->getValueOf("/MediaBox")->clone(true).get());
    }
    if (!numberIn(getObject("/Rotate", true))) {
        const auto* const rotation = getRotation();
        putObject("/Rotate", new PDFNumeric(rotation ? rotation->getInt() : 0));
    }
}

PDFDictionary* PDFPage::getParent(PDFDictionary* node) {
    return entry<PDFDictionary>(node, "/Parent", owner_);
}

PDFDictionary* PDFPage::getOwnerParent() {
    return getParent(getPageDic());
}

void PDFPage::changeParent(PDFObject* parent) {
    putObject("/Parent", parent);
}

int PDFPage::getPagesIndex() {
    PDFDictionary* const parent = getOwnerParent();
    const auto* const kids = entry<PDFObjectArray>(parent, "/Kids", owner_);
    if (!kids) {
        return pagesIndex_;
    }
    // A page that isn't among the kids gets the number of the last one. Callers rely on it.
    int index = 0;
    for (const auto& kid : kids->elements) {
        ++index;
        if (isSameObject(kid.get(), pageObject_.get())) {
            break;
        }
    }
    return index;
}

PDFSmartPtr<PDFIndirect> PDFPage::getNewObjNo() {
    PDFCommObject page(owner_, pageObject_.get());
    page.setAddOwner(addOwner_ ? addOwner_ : owner_);
    return page.getNewObjNo();
}

}  // namespace PDF_Base
