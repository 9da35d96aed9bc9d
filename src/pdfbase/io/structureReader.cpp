// A load finds out whether the document is web-optimised, and reads the open action. The load option can ask
// for the article threads, too, and for the page list when there is an open action. Name trees and bookmarks
// are read when somebody needs them. Reading marks nothing as modified. Every node of a tree is visited only
// once, because the nodes of a damaged file may lead back to themselves.

#include "pdfbase/io/structureReader.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_set>
#include <utility>
#include <vector>

#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/linearizationData.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"

namespace PDF_Base {

namespace {

PDFDictionary* pageTreeRoot(PDFDocImpl& document) {
    PDFDictionary* const catalog = document.getCatalog();
    return entry<PDFDictionary>(catalog, "/Pages", document.owner);
}

// Walks through a tree whose nodes have their children in /Kids, without recursion.
class TreeWalk {
public:
    explicit TreeWalk(PDFDocument* document) : document_(document) {}
    TreeWalk(PDFDocument* document, PDFDictionary* root) : document_(document) { enter(root); }

    // Returns the next kid, which may be a reference; null at the end.
    PDFObject* next() {
        while (!open_.empty()) {
            Level& level = open_.back();
            if (level.next < level.kids->elements.size()) {
                return level.kids->elements[level.next++].get();
            }
            open_.pop_back();
        }
        return nullptr;
    }

    // Makes next() go on with the kids of this node. Returns false when the node has no kids or was entered
    // before.
    bool enter(PDFDictionary* node) {
        PDFSmartPtr<PDFObjectArray> kids(entry(node, "/Kids", document_));
        const bool isNew = kids && visited_.insert(node).second;
        if (isNew) {
            // In a hostile file, thousands of nodes may share thousands of kids.
            constexpr std::size_t mostRepeated = 100'000;
            repeated_ += visited_.insert(kids.get()).second ? 0 : kids->elements.size();
            if (repeated_ > mostRepeated) {
                throw Failure(Failure::READING,
                              "The branches of a tree in the document are the same again and again");
            }
            open_.push_back({std::move(kids), 0});
        }
        return isNew;
    }

    // How many nodes are above the kid that next() returned last.
    std::size_t depth() const { return open_.size(); }

private:
    struct Level {
        PDFSmartPtr<PDFObjectArray> kids;
        std::size_t next;
    };

    PDFDocument* document_;
    std::vector<Level> open_;
    std::set<const PDFObject*> visited_;  // nodes, and their lists of kids
    std::size_t repeated_ = 0;
};

// Steps from page to page, and watches whether the tree is as the standard wants it. In a tree with faults,
// other programs may find different pages. Some rely on /Count, /Type and /Parent, and some ignore pages that
// the tree holds directly instead of by references. A page that stands in the tree twice is a fault, too: it
// has only one /Parent, so edits would mix up its places.
class PageWalk {
public:
    PageWalk(PDFDocument* document, PDFDictionary* root)
        : document_(document), walk_(document, root), isSound_(nameOf(root, "/Type", document) != "/Page") {
        open_.push_back({root, 0, passesOn(*root)});
    }

    // The next page as it stands in its node, normally a reference; null behind the last page.
    PDFObject* next() {
        while (PDFObject* const kid = walk_.next()) {
            leaveNodes();
            auto* const dictionary = followed<PDFDictionary>(kid, document_);
            const PagePart part = dictionary ? partOfPageTree(*dictionary, document_) : PagePart::NONE;
            const char* const type = part == PagePart::PAGE ? "/Page" : "/Pages";
            isSound_ = isSound_ && part != PagePart::NONE && objectAs<PDFIndirect>(kid) &&
                       nameOf(dictionary, "/Type", document_) == type;
            if (part == PagePart::PAGE) {
                isSound_ = isSound_ && !dictionary->getValueOf("/Kids") && !hasOtherParent(*dictionary) &&
                           pages_.insert(dictionary).second;
                ++found_;
                return kid;
            }
            if (part == PagePart::NODE && walk_.enter(dictionary)) {
                open_.push_back({dictionary, found_, open_.back().passesOn || passesOn(*dictionary)});
            } else {
                isSound_ = false;
            }
        }
        leaveNodes();
        return nullptr;
    }

    // Whether the tree is as the standard wants it. Only known once all pages were passed.
    bool isSound() const { return isSound_; }

private:
    struct Node {
        PDFDictionary* dictionary;
        std::int64_t pagesBefore = 0;
        bool passesOn = false;       // pages inherit something from this node or a node above it
        IndirectObj reference = {};  // the /Parent of pages in this node
    };

    static bool states(PDFDictionary& node, const char* key) { return isPresent(node.getValueOf(key)); }
    static bool passesOn(PDFDictionary& node) {
        return states(node, "/Resources") || states(node, "/MediaBox") || states(node, "/CropBox") ||
               states(node, "/Rotate");
    }

    void leaveNodes() {
        for (; open_.size() > walk_.depth(); open_.pop_back()) {
            const Node& node = open_.back();
            isSound_ = isSound_ && integerOf(node.dictionary, "/Count", document_).value_or(0) ==
                                       found_ - node.pagesBefore;
        }
    }

    // Whether /Parent leads to another node than the one that holds the page. Edits would look for the page
    // in the wrong node. Programs would also disagree about what the page inherits: some ask the node that
    // /Parent leads to, others the nodes that lead to the page. A page without /Parent counts, too, when it
    // lacks /Resources or /MediaBox and a node above has something to inherit.
    bool hasOtherParent(PDFDictionary& page) {
        const auto* const reference = objectAs<PDFIndirect>(page.getValueOf("/Parent"));
        if (reference && reference->getReference() == open_.back().reference) {
            return false;
        }
        const auto* const parent = entry<PDFDictionary>(&page, "/Parent", document_);
        if (reference && parent == open_.back().dictionary) {
            open_.back().reference = reference->getReference();
        }
        const bool isComplete = states(page, "/Resources") && states(page, "/MediaBox");
        return parent != open_.back().dictionary && (parent || (open_.back().passesOn && !isComplete));
    }

    PDFDocument* document_;
    TreeWalk walk_;
    std::vector<Node> open_;
    std::unordered_set<const PDFDictionary*> pages_;
    std::int64_t found_ = 0;
    bool isSound_;
};

// The reference to a page; empty for a page that its node holds directly.
IndirectObj referenceOf(PDFObject* page) {
    const auto* const reference = objectAs<PDFIndirect>(page);
    return reference ? reference->getReference() : IndirectObj();
}

void findOpenPage(PDFDocImpl& document, PDFDictionary* root) {
    ViewState& view = document.view;
    if (view.openPageRef.number == 0) {
        view.openPageNo = 1;
        view.openPageDoc = &document;
        if (PDFObject* const first = PageWalk(document.owner, root).next()) {
            view.openPageRef = referenceOf(first);
        }
        return;
    }
    const auto& pages = document.pages.pageList;
    for (std::size_t i = 0; i < pages.size(); ++i) {
        if (referenceOf(pages[i]->getPageIndObj()) == view.openPageRef) {
            view.openPageDoc = pages[i]->getOwner()->getDocImpl();
            view.openPageNo = static_cast<int>(i) + 1;
            return;
        }
    }
}

// Goes through name trees, and calls `visit` with each name and its value.
class NameWalk {
public:
    explicit NameWalk(PDFDocument* document) : document_(document), walk_(document) {}

    template <class Visitor>
    void read(PDFObject* root, Visitor visit) {
        for (PDFObject* kid = root; kid; kid = walk_.next()) {
            if (auto* const node = followed<PDFDictionary>(kid, document_)) {
                const auto* const names = entry<PDFObjectArray>(node, "/Names", document_);
                if (names && known_.insert(names).second) {
                    readNames(*names, visit);
                }
                walk_.enter(node);
            }
        }
    }

private:
    template <class Visitor>
    void readNames(const PDFObjectArray& names, Visitor visit) {
        for (std::size_t i = 0; i + 1 < names.elements.size(); i += 2) {
            const auto* const key = followed<PDFString>(names.elements[i].get(), document_);
            if (!key) {
                return;
            }
            if (key == names.elements[i].get() || known_.insert(key).second) {
                visit(*key, names.elements[i + 1]);
            }
        }
    }

    PDFDocument* document_;
    TreeWalk walk_;
    // The lists that were read, and the names that are objects of their own. Each is read only once, because
    // many nodes may refer to the same long list or name.
    std::set<const PDFObject*> known_;
};

// Reads all name trees of the document into one map.
void readNameTrees(PDFDocImpl& document) {
    if (document.outline.namesRead) {
        return;
    }
    document.outline.namesRead = true;
    auto* const trees = entry<PDFDictionary>(document.getCatalog(), "/Names", document.owner);
    if (!trees) {
        return;
    }
    NameWalk walk(document.owner);
    const auto read = [&](PDFObject* root) {
        walk.read(root, [&](const PDFString& name, const PDFSmartPtr<PDFObject>& value) {
            document.outline.namedDests.emplace(name.bytes(), value);
        });
    };
    // The targets of links come first. Other trees may use the same names for something else, and the first
    // value of a name counts.
    read(trees->getValueOf("/Dests"));
    for (const auto& [tree, root] : trees->entries()) {
        read(root.get());
    }
}

void readOpenAction(PDFDocImpl& document, PDFObject* value) {
    ViewState& view = document.view;
    view.openActionPresent = value != nullptr;
    bool isHere = true;
    if (auto* const action = objectAs<PDFDictionary>(value)) {
        isHere = nameOf(action, "/S", document.owner) != "/GoToR";
        PDFObject* const target = entry(action, "/D", document.owner);
        value = target ? target : entry(action, "/Dest", document.owner);
    }
    if (isHere && (objectAs<PDFString>(value) || objectAs<PDFName>(value))) {
        readNameTrees(document);
        value = findNamedDestination(document.owner, value);
    }
    const PDFObjectArray* const destination = destinationArray(document.owner, value);
    if (!destination) {
        return;
    }
    for (const auto& element : destination->elements) {
        if (const auto* const reference = objectAs<PDFIndirect>(element.get())) {
            view.openPageRef = reference->getReference();
        } else if (const auto* const name = objectAs<PDFName>(element.get())) {
            view.displayPos.fit |= *name == "/Fit";
            view.displayPos.fitH |= *name == "/FitH";
            view.displayPos.fitV |= *name == "/FitV";
        }
    }
}

}  // namespace

// A dictionary without the right /Type counts as a page when other programs show it as a page, because a save
// must not lose it.
PagePart partOfPageTree(PDFDictionary& dictionary, PDFDocument* document) {
    const auto* const type = entry<PDFName>(&dictionary, "/Type", document);
    if (type && *type == "/Page") {
        return PagePart::PAGE;
    }
    if (entry<PDFObjectArray>(&dictionary, "/Kids", document)) {
        return PagePart::NODE;
    }
    const bool isShown = !type || dictionary.getValueOf("/Contents") || dictionary.getValueOf("/Annots");
    return isShown ? PagePart::PAGE : PagePart::NONE;
}

bool readCatalog(PDFDocImpl& document) {
    PDFDictionary* const root = pageTreeRoot(document);
    if (!root) {
        return false;
    }
    document.source.linearized = isLinearizedSource(document);
    PDFObject* const openAction = entry(document.getCatalog(), "/OpenAction", document.owner);
    readOpenAction(document, openAction);

    const SourceState& source = document.source;
    if (source.screenShowLoad) {
        return true;
    }
    if (openAction && (source.loadOption & LOAD_PAGES_FOR_OPEN_ACTION)) {
        loadPageTree(document);
    }
    findOpenPage(document, root);
    if (source.loadOption & LOAD_ARTICLE_THREADS) {
        document.readArticleThreads();
    }
    return true;
}

std::vector<NamedValue> readNameTree(PDFDocImpl& document, const char* key) {
    std::vector<NamedValue> values;
    auto* const trees = entry<PDFDictionary>(document.getCatalog(), "/Names", document.owner);
    NameWalk(document.owner)
        .read(entry(trees, key, document.owner), [&](const PDFString& name, const auto& value) {
            values.push_back({std::string(name.bytes()), value});
        });
    return values;
}

std::map<std::int64_t, PDFObject*> readNumberTree(PDFDictionary* root, PDFDocument* document) {
    std::map<std::int64_t, PDFObject*> values;
    std::set<const PDFObject*> known;
    std::vector<PDFObject*> open = {root};
    while (!open.empty()) {
        auto* const node = followed<PDFDictionary>(open.back(), document);
        open.pop_back();
        const auto* const pairs = entry<PDFObjectArray>(node, "/Nums", document);
        const std::size_t count = pairs && known.insert(pairs).second ? pairs->elements.size() : 0;
        for (std::size_t i = 0; i + 1 < count; i += 2) {
            if (const auto* const number = followed<PDFNumeric>(pairs->elements[i].get(), document)) {
                values.emplace(number->getInt(), pairs->elements[i + 1].get());
            }
        }
        auto* const kids = entry<PDFObjectArray>(node, "/Kids", document);
        if (kids && known.insert(kids).second) {
            for (const auto& kid : kids->elements) {
                open.push_back(kid.get());
            }
        }
    }
    return values;
}

void needNamedDestinations(PDFDocImpl& document) {
    const SourceState& source = document.source;
    if (source.reader && !source.screenShowLoad && (source.loadOption & LOAD_NAMES_AND_OUTLINES)) {
        readNameTrees(document);
    }
}

bool loadPageTree(PDFDocImpl& document) {
    PageListState& pages = document.pages;
    if (pages.pagesLoaded) {
        return true;
    }
    PDFDictionary* const root = pageTreeRoot(document);
    if (!root || !entry<PDFObjectArray>(root, "/Kids", document.owner)) {
        pages.pagesLoaded = true;
        return false;
    }
    // The pages are stored only when all were found, so that a failure leaves no incomplete list.
    std::vector<PDFSmartPtr<PDFPage>> found;
    PageWalk walk(document.owner, root);
    while (PDFObject* const page = walk.next()) {
        const int number = static_cast<int>(found.size()) + 1;
        found.push_back(makeObject<PDFPage>(document.owner, page, number, number));
        pages.documentPages.emplace(referenceOf(page), &document);
    }
    pages.isTreeSound = walk.isSound();
    pages.pageList = std::move(found);
    pages.pagesLoaded = true;
    pages.sourceLabels = document.getCatalog()->getValueOf("/PageLabels");
    document.outline.pageNumbers.forget();
    return true;
}

std::set<IndirectObj> secondNumbersOfNodes(PDFDocImpl& document) {
    PDFDictionary* const root = pageTreeRoot(document);
    if (!root) {
        return {};
    }
    const auto isOwn = [&](const IndirectObj& number, const PDFDictionary* node) {
        const auto entry = document.source.xrefEntries.find(number);
        return entry != document.source.xrefEntries.end() && entry->second.object.get() == node;
    };
    std::set<IndirectObj> others;
    std::map<const PDFDictionary*, IndirectObj> kept = {
        {root, referenceOf(document.getCatalog()->getValueOf("/Pages"))}};
    TreeWalk walk(document.owner, root);
    while (PDFObject* const kid = walk.next()) {
        auto* const node = followed<PDFDictionary>(kid, document.owner);
        if (!node || !node->getValueOf("/Kids")) {
            continue;
        }
        IndirectObj number = referenceOf(kid);
        const auto [first, isNew] = kept.try_emplace(node, number);
        if (!isNew && first->second != number) {
            if (isOwn(number, node)) {
                std::swap(first->second, number);
            }
            others.insert(number);
        }
        walk.enter(node);
    }
    return others;
}

std::set<IndirectObj> frameOf(PDFDocImpl& document, const PDFDictionary& trailer) {
    std::set<IndirectObj> frame;
    for (const auto& [key, value] : trailer.entries()) {
        frame.insert(referenceOf(value.get()));
    }
    PDFDictionary* const catalog = document.getCatalog();
    PDFObject* kid = catalog ? catalog->getValueOf("/Pages") : nullptr;
    for (TreeWalk walk(document.owner); kid; kid = walk.next()) {
        frame.insert(referenceOf(kid));
        if (auto* const node = followed<PDFDictionary>(kid, document.owner)) {
            frame.insert(referenceOf(node->getValueOf("/Kids")));
            walk.enter(node);
        }
    }
    return frame;
}

}  // namespace PDF_Base
