// The list of annotations is made from /Annots when somebody first asks for it. From then on inserting and
// erasing change both. Annotations that the list doesn't hold, such as form fields, are in /Annots only.

#include <algorithm>
#include <iterator>
#include <memory>
#include <set>
#include <utility>

#include "pdfbase/annotations/annotation.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/unsharedEntries.h"
#include "pdfbase/page/annotationRemoval.h"

namespace PDF_Base {

namespace {

// Whether the object is the catalog or a part of the page tree. Such an object is never erased, even when a
// damaged file names it as an annotation.
bool holdsPages(const PDFDictionary& object) {
    return object.getValueOf("/Pages") || object.getValueOf("/Kids") || object.isType(PDFName("/Page"));
}

bool isListed(const PDFDictionary& annotation) {
    constexpr const char* subtypes[] = {"/Text", "/Stamp", "/Link", "/FileAttachment"};
    const auto* const subtype = objectAs<PDFName>(annotation.getValueOf("/Subtype"));
    return subtype && !holdsPages(annotation) &&
           std::any_of(std::begin(subtypes), std::end(subtypes),
                       [subtype](const char* known) { return *subtype == known; });
}

// The popup of a note, which is erased with the note; null when there is none. A damaged file may name any
// other object here, even its catalog or another note. Such an object must stay, so the function returns
// null for it. A reference to a missing object is returned, because it may be erased.
PDFIndirect* popupOf(PDFDictionary& annotation, PDFDocument* document) {
    auto* const reference = objectAs<PDFIndirect>(annotation.getValueOf("/Popup"));
    PDFObject* const object = followed(reference, document);
    auto* const popup = objectAs<PDFDictionary>(object);
    const bool isPopup = nameOf(popup, "/Subtype") == "/Popup" && !holdsPages(*popup);
    return !object || isPopup ? reference : nullptr;
}

}  // namespace

FilterIterator::~FilterIterator() = default;

void FilterIterator::satisfy_predicate() {}

void FilterIterator::increment() {
    ++currentPos;
    satisfy_predicate();
}

PDFPage::~PDFPage() {
    if (original_ && original_->addOwner_ == document_) {
        original_->addOwner_ = nullptr;  // the document may be gone soon
    }
    for (const PDFAnnotation* annotation : annotations_) {
        delete annotation;
    }
}

PDFObject* PDFPage::getAnnots() {
    return getObject("/Annots", true);
}

std::pair<PDFObject*, bool> PDFPage::getMacroAnnots() {
    PDFObject* const annotations = getAnnots();
    return {annotations, annotations && annotations == getObject("/Annots", false)};
}

void PDFPage::addAnnots(PDFObject* annotations) {
    putObject("/Annots", annotations);
}

void PDFPage::removeAnnots() {
    if (PDFDictionary* const page = getPageDic()) {
        page->remove("/Annots");
    }
}

bool PDFPage::initAnnotation() {
    if (annotationState_ != NOT_BUILT) {
        return annotationState_ == BUILT;
    }
    annotationState_ = WITHOUT_ARRAY;
    const PDFSmartPtr<PDFObjectArray> array(getAnnots());
    if (!array) {
        return false;
    }
    std::set<const PDFDictionary*> known;
    std::set<IndirectObj> references;
    for (const auto& element : array->elements) {
        auto* const reference = objectAs<PDFIndirect>(element.get());
        isNamedTwice_ = isNamedTwice_ || (reference && !references.insert(reference->getReference()).second);
        const PDFSmartPtr<PDFDictionary> dictionary(followed(element.get(), owner_));
        if (dictionary && isListed(*dictionary) && known.insert(dictionary.get()).second) {
            annotations_.push_back(new PDFAnnotation(dictionary, document_));
            annotations_.back()->setIndirect(reference);
            annotations_.back()->setAnnotArrary(array);
        }
    }
    annotationState_ = BUILT;
    return true;
}

FilterIterator PDFPage::beginAnnotations() {
    return {annotations_.begin(), annotations_.end()};
}

FilterIterator PDFPage::endAnnotation() {
    return {annotations_.end(), annotations_.end()};
}

PDFSmartPtr<PDFObjectArray> PDFPage::appendAnnots(PDFIndirect* annotation) {
    const PDFSmartPtr<PDFObject> before(getAnnots());
    PDFSmartPtr<PDFObjectArray> array(unsharedArray(getPageDic(), "/Annots", owner_));
    if (!array) {
        array = makeObject<PDFObjectArray>();
        appendTo(*array, annotation);
        addAnnots(document_->addObject(array.get()).get());
        return array;
    }
    appendTo(*array, annotation);
    if (before.get() != array.get()) {
        for (PDFAnnotation* const listed : annotations_) {
            listed->setAnnotArrary(array);
        }
    }
    return array;
}

std::pair<FilterIterator, bool> PDFPage::insertAnnotation(PDFAnnotation& annotation) {
    initAnnotation();
    annotationState_ = BUILT;
    const PDFSmartPtr<PDFIndirect> reference = document_->addObject(annotation.getAnnotDictionary().get());
    annotation.setIndirect(reference.get());
    annotation.setAnnotArrary(appendAnnots(reference.get()));
    annotations_.push_back(&annotation);
    return {FilterIterator(std::prev(annotations_.end()), annotations_.end()), true};
}

// Finds a position in the list. Positions are only compared, so `position` may belong to another list.
FilterIterator::Position PDFPage::findListed(const FilterIterator& position) {
    auto it = annotations_.begin();
    while (it != annotations_.end() && it != position.current()) {
        ++it;
    }
    return it;
}

bool PDFPage::eraseAnnotation(FilterIterator position) {
    const auto found = findListed(position);
    return found != annotations_.end() && eraseAnnotations(*this, {(*found)->getAnnotDictionary().get()});
}

bool eraseAnnotations(PDFPage& page, const std::set<const PDFDictionary*>& unwanted) {
    const PDFSmartPtr<PDFObjectArray> array(page.getAnnots());
    std::list<PDFAnnotation*>& listed = page.annotations_;
    std::list<PDFAnnotation*> erased;
    for (auto it = listed.begin(); array && it != listed.end() && erased.size() < unwanted.size();) {
        const auto current = it++;
        if (unwanted.contains((*current)->getAnnotDictionary().get())) {
            erased.splice(erased.end(), listed, current);
        }
    }
    if (!erased.empty()) {
        page.eraseListed(*array, erased);
    }
    return !erased.empty();
}

bool PDFPage::eraseAnnotation() {
    const PDFSmartPtr<PDFObjectArray> array(getAnnots());
    if (!array) {
        return false;
    }
    eraseListed(*array, std::exchange(annotations_, {}));
    return true;
}

// Erases annotations that were just taken from the list. Their dictionaries stay objects of the document, but
// are emptied.
void PDFPage::eraseListed(PDFObjectArray& array, const std::list<PDFAnnotation*>& erased) {
    std::set<IndirectObj> references;
    std::set<const PDFObject*> directOnes;
    for (PDFAnnotation* const listed : erased) {
        const std::unique_ptr<PDFAnnotation> annotation(listed);
        const PDFSmartPtr<PDFDictionary> dictionary = annotation->getAnnotDictionary();
        if (const PDFIndirect* const reference = annotation->getIndirect()) {
            references.insert(reference->getReference());
        } else {
            directOnes.insert(dictionary.get());
        }
        if (PDFIndirect* const popup = popupOf(*dictionary, owner_)) {
            references.insert(popup->getReference());
            if (auto* const popupDictionary = followed<PDFDictionary>(popup, owner_)) {
                popupDictionary->clear();
            }
        }
        dictionary->clear();
    }
    // The search ends when all elements to be erased are found. So the rest of a long array isn't read each
    // time when a caller deletes all annotations one by one, beginning with the first. But when /Annots names
    // an annotation twice, the whole array is searched.
    std::size_t wanted = references.size() + directOnes.size();
    auto& elements = array.elements;
    std::size_t kept = 0;
    std::size_t next = 0;
    for (; next < elements.size() && (wanted > 0 || isNamedTwice_); ++next) {
        PDFObject* const element = elements[next].get();
        const auto* const reference = objectAs<PDFIndirect>(element);
        if (reference ? references.contains(reference->getReference()) : directOnes.contains(element)) {
            element->leaveParent(&array);
            wanted -= wanted > 0 ? 1 : 0;
        } else if (kept++ != next) {
            elements[kept - 1] = std::move(elements[next]);
        }
    }
    if (kept != next) {
        const auto begin = elements.begin();
        elements.erase(begin + static_cast<std::ptrdiff_t>(kept), begin + static_cast<std::ptrdiff_t>(next));
        array.setModified(true);
    }
    if (array.elements.empty()) {
        removeAnnots();
    }
}

FilterIterator PDFPage::findNextAnnotation(FilterIterator position) {
    auto found = findListed(position);
    if (found != annotations_.end()) {
        ++found;
    }
    return {found, annotations_.end()};
}

}  // namespace PDF_Base
