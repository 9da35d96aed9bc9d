// The file's page tree and the document's page list change together. An edit first finds the places of its
// pages in the tree, and looks at everything that it will need. If something is missing, the edit fails, and
// all pages stay where they are.
//
// The own pages of a document are those that don't come from another document. Only they are in the tree.
// Each save puts the pages of other documents between them. So the tree must have the own pages in the same
// order as the page list.

#include <algorithm>
#include <optional>
#include <set>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

// The place of a page in the tree.
struct Place {
    PDFPage* page = nullptr;
    PDFDictionary* parent = nullptr;
    PDFObjectArray* kids = nullptr;
    std::size_t index = 0;
    std::vector<PDFDictionary*> nodes;  // the parent and all above it
};

// Returns `parent` and all nodes above it; nothing when one of these nodes has no /Count.
std::vector<PDFDictionary*> nodesFrom(PDFPage& page, PDFDictionary* parent) {
    std::vector<PDFDictionary*> nodes;
    std::set<PDFDictionary*> seen;
    for (PDFDictionary* node = parent; node && seen.insert(node).second; node = page.getParent(node)) {
        if (!numberIn(entry(node, "/Count", page.getOwner()))) {
            return {};
        }
        nodes.push_back(node);
    }
    return nodes;
}

bool isOwn(PDFDocImpl& document, int number) {
    return document.getPage(number)->getOwner() == document.owner;
}

// Returns the number of the first own page on the way from `from` to `to`; 0 when there is none. The page
// `from` counts, the page `to` doesn't.
int firstOwn(PDFDocImpl& document, int from, int to) {
    for (int number = from; number != to; number += from < to ? 1 : -1) {
        if (isOwn(document, number)) {
            return number;
        }
    }
    return 0;
}

// Finds an own page in the tree; nothing when the tree is damaged there.
std::optional<Place> findPlace(PDFDocImpl& document, int number) {
    Place place;
    place.page = document.getPage(number);
    place.parent = place.page->getOwnerParent();
    if (place.parent) {
        place.kids = entry<PDFObjectArray>(place.parent, "/Kids", document.owner);
        place.nodes = nodesFrom(*place.page, place.parent);
    }
    if (!place.kids || place.nodes.empty()) {
        return std::nullopt;
    }
    const PDFObject* const object = place.page->getPageIndObj();
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < place.kids->elements.size(); ++i) {
        if (isSameObject(place.kids->elements[i].get(), object)) {
            found.push_back(i);
        }
    }
    // The /Kids of a node may name a page several times. The page list then has the page as often, and in the
    // same order.
    // In a damaged tree, the /Kids of several nodes may name the page. Then this function finds no place.
    const PageListState& pages = document.pages;
    const bool isOnlyPlace = found.size() == 1 && pages.isTreeSound;
    std::size_t earlier = 0, all = isOnlyPlace ? 1 : 0;
    for (std::size_t i = 0; !isOnlyPlace && i < pages.pageList.size(); ++i) {
        const PDFPage& other = *pages.pageList[i];
        const bool isSame = other.getOwner() == document.owner && isSameObject(other.getPageIndObj(), object);
        earlier += isSame && i + 1 < static_cast<std::size_t>(number) ? 1 : 0;
        all += isSame ? 1 : 0;
    }
    if (all != found.size()) {
        return std::nullopt;
    }
    place.index = found[earlier];
    return place;
}

void changeCounts(const Place& place, long by) {
    for (PDFDictionary* const node : place.nodes) {
        const PDFNumeric* const count = numberIn(entry(node, "/Count", place.page->getOwner()));
        setNumber(*node, "/Count", count->getInt() + by);
    }
}

void insertKid(const Place& beside, std::size_t index, PDFObject* page) {
    insertInto(*beside.kids, index, page);
    page->setParent(beside.kids);
}

PDFSmartPtr<PDFObject> parentOf(const Place& place) {
    return place.page->getObject("/Parent", false)->clone(true);
}

// Moves a page in the tree when it gets another number in the page list.
bool moveInTree(PDFDocImpl& document, int from, int to) {
    const int passed = isOwn(document, from) ? firstOwn(document, to, from) : 0;
    if (passed == 0) {
        return true;
    }
    const std::optional<Place> a = findPlace(document, from);
    const std::optional<Place> b = findPlace(document, passed);
    if (!a || !b) {
        return false;
    }
    const PDFSmartPtr<PDFObject> kid = a->kids->elements[a->index];
    const bool isSameNode = a->kids == b->kids;
    if (!isSameNode) {
        a->page->keepInherited();
        a->page->changeParent(parentOf(*b).get());
        changeCounts(*a, -1);
        changeCounts(*b, 1);
    }
    eraseFrom(*a->kids, a->index);
    const std::size_t index = b->index - (isSameNode && a->index < b->index ? 1 : 0);
    insertKid(*b, to > from ? index + 1 : index, kid.get());
    return true;
}

bool swapInTree(PDFDocImpl& document, int first, int second) {
    const std::optional<Place> a = findPlace(document, first);
    const std::optional<Place> b = findPlace(document, second);
    if (!a || !b) {
        return false;
    }
    if (a->kids != b->kids) {
        a->page->keepInherited();
        b->page->keepInherited();
        const PDFSmartPtr<PDFObject> parent = parentOf(*a);
        a->page->changeParent(parentOf(*b).get());
        b->page->changeParent(parent.get());
    }
    PDFSmartPtr<PDFObject>& kidA = a->kids->elements[a->index];
    PDFSmartPtr<PDFObject>& kidB = b->kids->elements[b->index];
    std::swap(kidA, kidB);
    kidA->setParent(a->kids);
    kidB->setParent(b->kids);
    a->kids->setModified(true);
    b->kids->setModified(true);
    return true;
}

std::ptrdiff_t positionOf(int number) {
    return static_cast<std::ptrdiff_t>(number) - 1;
}

PDFSmartPtr<PDFDictionary> blankPage(PDFDocImpl& document, float width, float height, int rotation) {
    const auto page = makeObject<PDFDictionary>("/Page");
    page->put("/Resources", new PDFDictionary);
    for (const char* const box : {"/CropBox", "/MediaBox"}) {
        const auto numbers = makeObject<PDFObjectArray>();
        for (PDFNumeric* const number :
             {new PDFNumeric(0), new PDFNumeric(0), new PDFNumeric(width), new PDFNumeric(height)}) {
            storeIn(*numbers, number);
        }
        page->put(box, numbers);
    }
    page->setValue("/Rotate", rotation);
    page->put("/Contents", document.addObject(new PDFStream(new PDFDictionary)));
    return page;
}

}  // namespace

bool PDFDocImpl::deletePage(int number) {
    separatePages();
    const PDFSmartPtr<PDFPage> page(getPage(number));
    if (!page) {
        return false;
    }
    placeOwnPages(*this);
    if (isOwn(*this, number)) {
        const std::optional<Place> place = findPlace(*this, number);
        if (!place) {
            return false;
        }
        eraseFrom(*place->kids, place->index);
        changeCounts(*place, -1);
        pages.deletedPages.push_back(page);
    } else {
        ownVersions.forget(*page);
        letterPages.forget(*page);
    }
    auto& list = pages.pageList;
    list.erase(list.begin() + positionOf(number));
    outline.pageNumbers.forget();
    pages.pageEditFlags |= PageListState::PAGE_DELETED;

    const auto* const reference = objectAs<PDFIndirect>(page->getPageIndObj());
    const bool isStillThere = std::any_of(list.begin(), list.end(), [&page](const auto& other) {
        return other->getOwner() == page->getOwner() &&
               isSameObject(other->getPageIndObj(), page->getPageIndObj());
    });
    if (reference && !isStillThere) {
        pages.documentPages.erase({reference->getReference(), page->getOwner()->getDocImpl()});
    }
    return true;
}

bool PDFDocImpl::movePage(int from, int to) {
    if (from == to) {
        return true;
    }
    separatePages();
    const PDFSmartPtr<PDFPage> page(getPage(from));
    if (!page || !getPage(to)) {
        return false;
    }
    placeOwnPages(*this);
    if (!moveInTree(*this, from, to)) {
        return false;
    }
    auto& list = pages.pageList;
    list.erase(list.begin() + positionOf(from));
    list.insert(list.begin() + positionOf(to), page);
    outline.pageNumbers.forget();
    pages.pageEditFlags |= PageListState::PAGE_MOVED;
    return true;
}

bool PDFDocImpl::swapPage(int first, int second) {
    if (first == second) {
        return true;
    }
    if (!getPage(first) || !getPage(second)) {
        return false;
    }
    separatePages();
    placeOwnPages(*this);
    // When one of the pages belongs to another document, only the own page moves in the tree.
    const bool isDone = !isOwn(*this, first)    ? moveInTree(*this, second, first)
                        : !isOwn(*this, second) ? moveInTree(*this, first, second)
                                                : swapInTree(*this, first, second);
    if (!isDone) {
        return false;
    }
    auto& list = pages.pageList;
    std::swap(list[static_cast<std::size_t>(positionOf(first))],
              list[static_cast<std::size_t>(positionOf(second))]);
    outline.pageNumbers.forget();
    pages.pageEditFlags |= PageListState::PAGES_SWAPPED;
    return true;
}

bool PDFDocImpl::insertBlankPage(int before, float width, float height, int rotation) {
    loadPages();
    const int count = static_cast<int>(pages.pageList.size());
    if (count == 0) {
        return false;
    }
    placeOwnPages(*this);
    // A page with the number 0 goes behind the last one, not in front of the first. Callers rely on it.
    const int number = before < 1 || before > count ? count + 1 : before;
    const int next = firstOwn(*this, number, count + 1);
    const int beside = next != 0 ? next : firstOwn(*this, number - 1, 0);
    const std::optional<Place> place = beside != 0 ? findPlace(*this, beside) : std::nullopt;
    if (beside != 0 && !place) {
        return false;
    }
    const PDFSmartPtr<PDFIndirect> reference = addObject(blankPage(*this, width, height, rotation).get());
    const auto page = makeObject<PDFPage>(owner, reference.get(), 0, 0);
    if (place) {
        page->changeParent(parentOf(*place).get());
        insertKid(*place, next != 0 ? place->index : place->index + 1, reference.get());
        changeCounts(*place, 1);
    }
    pages.pageList.insert(pages.pageList.begin() + positionOf(number), page);
    placeOwnPages(*this);  // puts the new page into the tree if it is the document's only own page
    outline.pageNumbers.forget();
    pages.pageEditFlags |= PageListState::PAGE_ADDED;
    return true;
}

}  // namespace PDF_Base
