// The file's page tree and the document's page list change together. An edit first finds the places of its
// pages in the tree and looks at everything it will need; when something is missing, nothing has changed yet.
//
// Pages added from other documents have no place in this tree before the document is saved, so they cannot be
// edited here: their own document must stay as it is.

#include <algorithm>
#include <optional>

#include "pdfbase/document/documentState.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

// Where a page stands in the tree.
struct Place {
    PDFPage* page = nullptr;
    PDFDictionary* parent = nullptr;
    PDFObjectArray* kids = nullptr;
    std::size_t index = 0;
    std::vector<PDFDictionary*> nodes;  // the parent and all above it
};

// Empty when one of them doesn't say how many pages it has.
std::vector<PDFDictionary*> nodesFrom(PDFPage& page, PDFDictionary* parent) {
    std::vector<PDFDictionary*> nodes;
    for (PDFDictionary* node = parent; node && std::find(nodes.begin(), nodes.end(), node) == nodes.end();
         node = page.getParent(node)) {
        if (!numberIn(node->getParsedValueOf(page.getOwner(), "/Count"))) {
            return {};
        }
        nodes.push_back(node);
    }
    return nodes;
}

std::optional<Place> findPlace(PDFDocImpl& document, int number) {
    Place place;
    place.page = document.getPage(number);
    if (!place.page || place.page->getOwner() != document.owner) {
        return std::nullopt;
    }
    place.parent = place.page->getOwnerParent();
    if (place.parent) {
        place.kids = objectAs<PDFObjectArray>(place.parent->getParsedValueOf(document.owner, "/Kids"));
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
    // A tree may name a page more than once.
    std::size_t earlier = 0;
    for (std::size_t i = 0; found.size() > 1 && i + 1 < static_cast<std::size_t>(number); ++i) {
        earlier += isSameObject(document.pages.pageList[i]->getPageIndObj(), object) ? 1 : 0;
    }
    if (earlier >= found.size()) {
        return std::nullopt;
    }
    place.index = found[earlier];
    return place;
}

void changeCounts(const Place& place, long by) {
    for (PDFDictionary* const node : place.nodes) {
        const PDFNumeric* const count = numberIn(node->getParsedValueOf(place.page->getOwner(), "/Count"));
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

std::ptrdiff_t positionOf(int number) {
    return static_cast<std::ptrdiff_t>(number) - 1;
}

// The references by which a page names its contents.
std::vector<IndirectObj> contentsOf(PDFPage& page) {
    std::vector<IndirectObj> references;
    if (const auto* const reference = objectAs<PDFIndirect>(page.getObject("/Contents", false))) {
        references.push_back(reference->getReference());
    }
    if (const auto* const array = objectAs<PDFObjectArray>(page.getContents())) {
        for (const auto& element : array->elements) {
            if (const auto* const reference = objectAs<PDFIndirect>(element.get())) {
                references.push_back(reference->getReference());
            }
        }
    }
    return references;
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
    const std::optional<Place> place = findPlace(*this, number);
    if (!place) {
        return false;
    }
    const PDFSmartPtr<PDFPage> page(place->page);
    eraseFrom(*place->kids, place->index);
    changeCounts(*place, -1);
    auto& list = pages.pageList;
    list.erase(list.begin() + positionOf(number));
    pages.pageEditFlags |= PageListState::PAGE_DELETED;

    const auto* const reference = objectAs<PDFIndirect>(page->getPageIndObj());
    const bool isStillThere = std::any_of(list.begin(), list.end(), [&page](const auto& other) {
        return other->getOwner() == page->getOwner() &&
               isSameObject(other->getPageIndObj(), page->getPageIndObj());
    });
    if (reference && !isStillThere) {
        pages.documentPages.erase({reference->getReference(), this});
    }
    pages.deletedPages.push_back(page);
    return true;
}

std::set<IndirectObj> PDFDocImpl::objectsOfDeletedPages() {
    std::set<IndirectObj> objects;
    const auto forEachObject = [](PDFPage& page, auto&& visit) {
        if (const auto* const reference = objectAs<PDFIndirect>(page.getPageIndObj())) {
            visit(reference->getReference());
        }
        for (const IndirectObj& content : contentsOf(page)) {
            visit(content);
        }
    };
    for (const auto& page : pages.deletedPages) {
        forEachObject(*page, [&objects](const IndirectObj& reference) { objects.insert(reference); });
    }
    for (std::size_t i = 0; !objects.empty() && i < pages.pageList.size(); ++i) {
        if (pages.pageList[i]->getOwner() == owner) {
            forEachObject(*pages.pageList[i],
                          [&objects](const IndirectObj& reference) { objects.erase(reference); });
        }
    }
    return objects;
}

bool PDFDocImpl::movePage(int from, int to) {
    if (from == to) {
        return true;
    }
    const std::optional<Place> a = findPlace(*this, from);
    const std::optional<Place> b = findPlace(*this, to);
    if (!a || !b) {
        return false;
    }
    const PDFSmartPtr<PDFPage> page(a->page);
    const PDFSmartPtr<PDFObject> kid = a->kids->elements[a->index];
    const bool isSameNode = a->kids == b->kids;
    if (!isSameNode) {
        page->keepInherited();
        page->changeParent(parentOf(*b).get());
        changeCounts(*a, -1);
        changeCounts(*b, 1);
    }
    eraseFrom(*a->kids, a->index);
    const std::size_t index = b->index - (isSameNode && a->index < b->index ? 1 : 0);
    insertKid(*b, to > from ? index + 1 : index, kid.get());
    auto& list = pages.pageList;
    list.erase(list.begin() + positionOf(from));
    list.insert(list.begin() + positionOf(to), page);
    pages.pageEditFlags |= PageListState::PAGE_MOVED;
    return true;
}

bool PDFDocImpl::swapPage(int first, int second) {
    if (first == second) {
        return true;
    }
    const std::optional<Place> a = findPlace(*this, first);
    const std::optional<Place> b = findPlace(*this, second);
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
    auto& list = pages.pageList;
    std::swap(list[static_cast<std::size_t>(positionOf(first))],
              list[static_cast<std::size_t>(positionOf(second))]);
    pages.pageEditFlags |= PageListState::PAGES_SWAPPED;
    return true;
}

bool PDFDocImpl::insertBlankPage(int before, float width, float height, int rotation) {
    loadPages();
    const int count = static_cast<int>(pages.pageList.size());
    const int number = before < 1 || before > count ? count + 1 : before;
    const bool isBehind = number > count;
    const std::optional<Place> place = findPlace(*this, isBehind ? count : number);
    if (!place) {
        return false;
    }
    const PDFSmartPtr<PDFIndirect> reference = addObject(blankPage(*this, width, height, rotation).get());
    const auto page = makeObject<PDFPage>(owner, reference.get(), 0, 0);
    page->changeParent(parentOf(*place).get());
    insertKid(*place, isBehind ? place->index + 1 : place->index, reference.get());
    changeCounts(*place, 1);
    pages.pageList.insert(pages.pageList.begin() + positionOf(number), page);
    pages.pageEditFlags |= PageListState::PAGE_ADDED;
    return true;
}

}  // namespace PDF_Base
