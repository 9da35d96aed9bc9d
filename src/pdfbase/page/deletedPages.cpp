// A save that writes the whole file leaves out the deleted pages, their contents and their annotations. It
// also leaves out the form fields that no page shows any more, the names of places on these pages, the
// pictures that no other page shows, and the parts of the document's structure that describe these pages,
// such as texts that are read to blind people. What the other pages need stays. Other objects that only
// deleted pages needed are found and left out when the objects are written.
//
// Copies of pages outside the page tree count as the pages that they are copies of, or else as deleted.
//
// An update begins with the bytes of the source, so the deleted pages stay in the file, but no viewer shows
// them.

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "pdfbase/copy/plannedChanges.h"
#include "pdfbase/document/destinations.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/keptButtons.h"
#include "pdfbase/io/fileContents.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/sharedPictures.h"
#include "pdfbase/page/strayPages.h"

namespace PDF_Base {

namespace {

using Objects = std::set<IndirectObj>;

// Says whether a reference leads to a page that no viewer shows any more.
using PageTest = std::function<bool(PDFObject*)>;

// Calls `visit` with each element of an array, or with a value that is no array. Does nothing for null.
template <class Visitor>
void forEachElement(PDFObject* value, Visitor visit) {
    if (const auto* const array = objectAs<PDFObjectArray>(value)) {
        for (const auto& element : array->elements) {
            visit(element.get());
        }
    } else if (isPresent(value)) {
        visit(value);
    }
}

// Takes nodes out of a tree in which each node names the one above it. Nodes that then have nothing below
// them are taken out, too. `frame` has the objects that hold the document together, such as the catalog: see
// frameOf(). They always stay, even when a damaged file names them as nodes.
class TreePruning {
public:
    TreePruning(PDFDocImpl& document, SavePlan& plan, const Objects& frame, const char* parentKey,
                const char* kidsKey)
        : document_(document),
          plan_(plan),
          changes_(document, plan),
          frame_(frame),
          parentKey_(parentKey),
          kidsKey_(kidsKey) {}

    // Says whether a kid that is no node itself is gone.
    using KidTest = std::function<bool(PDFObject*)>;

    // Finds the kids of a node that are gone, except those that are nodes themselves. leaveOut() uses the
    // same test again.
    void findLost(const IndirectObj& node, const KidTest& isLost) {
        PDFObject* const kids = entry(dictionaryAt(node), kidsKey_, document_.owner);
        const auto added = lostIn_.try_emplace({kids, &isLost}, 0);
        auto& lost = added.first->second;
        if (added.second) {
            forEachElement(kids, [&](PDFObject* kid) { lost += isLost(kid) ? 1 : 0; });
        }
        if (lost > 0) {
            lostKids_[node] = {lost, &isLost};
        }
    }

    void leaveOut(const Objects& nodes) {
        lost_ = nodes;
        for (const auto& [node, kids] : lostKids_) {
            if (kids.count == kidsOf(node)) {
                lost_.insert(node);
            }
        }
        std::erase_if(lost_, [this](const IndirectObj& node) {
            return frame_.contains(node) || needed_.contains(node);
        });
        std::vector<IndirectObj> open(lost_.begin(), lost_.end());
        while (!open.empty()) {
            const IndirectObj kid = open.back();
            const IndirectObj parent = nodeAbove(kid);
            open.pop_back();
            if (isListed(kid, parent) && ++lostKids_[parent].count == kidsOf(parent) &&
                !needed_.contains(parent) && lost_.insert(parent).second) {
                open.push_back(parent);
            }
        }
        for (const auto& [node, kids] : lostKids_) {
            // The save may leave out the node already, for example as a deleted bookmark.
            if (PDFDictionary* const copy = lost_.contains(node) ? nullptr : changes_.dictionary(node)) {
                keepOtherButtons(
                    *dictionaryAt(node), *copy, document_.owner,
                    [this](PDFObject* kid) {
                        const auto* const reference = objectAs<PDFIndirect>(kid);
                        return reference && lost_.contains(reference->getReference());
                    },
                    [this](const IndirectObj& kid) { return changes_.dictionary(kid); });
                dropFrom(copy, kidsKey_, kids.isLost);
            }
        }
    }
    const Objects& lost() const { return lost_; }

    // After this call, leaveOut() keeps this node and all nodes above it, also in two odd cases. A field
    // above the node may itself be a widget on a deleted page. Or all the kids that the field lists may be
    // gone: some programs copy a widget together with its page, but don't add the copy to the field's /Kids.
    void keep(IndirectObj node) {
        while (node != IndirectObj() && needed_.insert(node).second) {
            node = nodeAbove(node);
        }
    }

    // Removes the lost nodes from a list, and also the elements for which `isLost` is true. Thousands of
    // dictionaries may share one long list. They then share the shortened list, too.
    void dropFrom(PDFDictionary* holder, const char* key, const KidTest* isLost = nullptr) {
        if (!holder || !entry<PDFObjectArray>(holder, key, document_.owner)) {
            return;
        }
        const auto* const shared = objectAs<PDFIndirect>(holder->getValueOf(key));
        IndirectObj* const shortened = shared ? &shortenedLists_[{shared->getReference(), isLost}] : nullptr;
        if (!shortened || *shortened == IndirectObj()) {
            PDFObjectArray& list = changes_.array(*holder, key);
            std::erase_if(list.elements, [&](const auto& element) {
                const auto* const reference = objectAs<PDFIndirect>(element.get());
                return (reference && lost_.contains(reference->getReference())) ||
                       (isLost && (*isLost)(element.get()));
            });
            if (shortened) {
                *shortened = plan_.add(list);
            }
        }
        if (shortened) {
            holder->put(key, makeObject<PDFIndirect>(*shortened));
        }
    }

private:
    PDFDictionary* dictionaryAt(const IndirectObj& reference) const {
        return objectAs<PDFDictionary>(document_.parseIndirectObj(reference));
    }

    std::size_t kidsOf(const IndirectObj& node) const {
        PDFObject* const kids = entry(dictionaryAt(node), kidsKey_, document_.owner);
        const auto* const list = objectAs<PDFObjectArray>(kids);
        return list ? list->elements.size() : isPresent(kids) ? 1 : 0;
    }

    bool isListed(const IndirectObj& kid, const IndirectObj& parent) {
        PDFDictionary* const node = dictionaryAt(parent);
        PDFSmartPtr<PDFObject> kids(entry(node, kidsKey_, document_.owner));
        if (!objectAs<PDFObjectArray>(kids.get())) {
            const auto* const only = node ? objectAs<PDFIndirect>(node->getValueOf(kidsKey_)) : nullptr;
            return only && only->getReference() == kid;
        }
        auto& known = listedKids_[kids.get()];
        if (!known.list) {
            known.list = kids;
            forEachElement(kids.get(), [&](PDFObject* element) {
                if (const auto* const reference = objectAs<PDFIndirect>(element)) {
                    known.kids.insert(reference->getReference());
                }
            });
        }
        return known.kids.contains(kid);
    }

    // Returns the reference to the node above. It is empty when there is none, or when that node is in
    // `frame_`.
    IndirectObj nodeAbove(const IndirectObj& reference) const {
        PDFDictionary* const node = dictionaryAt(reference);
        const auto* const above = node ? objectAs<PDFIndirect>(node->getValueOf(parentKey_)) : nullptr;
        return above && !frame_.contains(above->getReference()) ? above->getReference() : IndirectObj();
    }

    PDFDocImpl& document_;
    SavePlan& plan_;
    PlannedChanges changes_;
    const Objects& frame_;
    const char* const parentKey_;
    const char* const kidsKey_;
    struct KnownList {
        PDFSmartPtr<PDFObject> list;
        Objects kids;
    };
    struct LostKids {
        std::size_t count = 0;
        const KidTest* isLost = nullptr;  // null when only nodes are gone
    };

    Objects lost_;
    Objects needed_;
    std::map<IndirectObj, LostKids> lostKids_;
    // What findLost() has counted. Thousands of nodes may share one list of kids.
    std::map<std::pair<const PDFObject*, const KidTest*>, std::size_t> lostIn_;
    std::map<const PDFObject*, KnownList> listedKids_;
    // The new lists that take the place of lists which are objects of their own.
    std::map<std::pair<IndirectObj, const KidTest*>, IndirectObj> shortenedLists_;
};

// The objects that belong to some pages. Lists that thousands of pages share are read once.
class PageObjects {
public:
    void add(PDFPage& page) {
        take(page.getPageIndObj(), contents);
        take(page.getObject("/Contents", false), contents);
        takeAll(page.getContents(), contents);
        takeAll(page.getAnnots(), annotations);
    }

    Objects contents;  // also the pages themselves
    Objects annotations;

private:
    static void take(PDFObject* object, Objects& objects) {
        if (const auto* const reference = objectAs<PDFIndirect>(object)) {
            objects.insert(reference->getReference());
        }
    }
    void takeAll(PDFObject* list, Objects& objects) {
        if (list && lists_.try_emplace(list, list).second) {
            forEachElement(list, [&objects](PDFObject* element) { take(element, objects); });
        }
    }

    std::map<const PDFObject*, PDFSmartPtr<PDFObject>> lists_;
};

// Returns the elements without kids that describe a page for which `isDeleted` returns true. Some programs
// write such elements for pictures, and the /ParentTree doesn't name them. A long document has hundreds of
// thousands of elements, so those that nobody else needs are loaded only for a moment.
Objects elementsWithoutKids(PDFDocImpl& document, PDFDictionary* root, const PageTest& isDeleted) {
    Objects found, known;
    std::vector<IndirectObj> open;
    const auto addKids = [&](PDFObject* kids) {
        bool hasKids = false;
        forEachElement(kids, [&](PDFObject* kid) {
            hasKids = true;
            const auto* const reference = objectAs<PDFIndirect>(kid);
            if (reference && known.insert(reference->getReference()).second) {
                open.push_back(reference->getReference());
            }
        });
        return hasKids;
    };
    addKids(root ? root->getValueOf("/K") : nullptr);
    while (!open.empty()) {
        const IndirectObj reference = open.back();
        open.pop_back();
        const auto entry = document.source.xrefEntries.find(reference);
        const bool isInSource = entry != document.source.xrefEntries.end();
        const bool wasLoaded = !isInSource || entry->second.object;
        PDFObject* object = document.parseIndirectObj(reference);
        if (isInSource && objectAs<PDFIndirect>(entry->second.object.get())) {
            // In a hostile file, thousands of objects may be nothing but references to the same element.
            object = entry->second.object.get();
        }
        auto* const element = objectAs<PDFDictionary>(object);
        const bool hasKids = addKids(element ? element->getValueOf("/K") : object);
        if (element && !hasKids && element->getValueOf("/S") && isDeleted(element->getValueOf("/Pg"))) {
            found.insert(reference);
        }
        if (!wasLoaded) {
            dropUnused(entry->second);
        }
    }
    return found;
}

// Leaves out the elements of the structure that describe nothing but contents of deleted pages. Other
// elements lose only their parts about deleted pages.
void pruneStructure(PDFDocImpl& document, SavePlan& plan, const Objects& frame, const PageTest& isDeleted) {
    PDFDocument* const owner = document.owner;
    auto* const root = entry<PDFDictionary>(document.getCatalog(), "/StructTreeRoot", owner);
    const auto parents = readNumberTree(entry<PDFDictionary>(root, "/ParentTree", owner), owner);
    Objects elements;
    std::set<const PDFObject*> known;  // the lists that were read; pages may share a list
    const auto addElements = [&](PDFDictionary* described, const char* key) {
        const auto number = integerOf(described, key, owner);
        const auto found = number ? parents.find(*number) : parents.end();
        PDFObject* const value = found != parents.end() ? found->second : nullptr;
        auto* const list = followed<PDFObjectArray>(value, owner);
        if (list && !known.insert(list).second) {
            return;
        }
        forEachElement(list ? list : value, [&](PDFObject* element) {
            if (const auto* const reference = objectAs<PDFIndirect>(element)) {
                elements.insert(reference->getReference());
            }
        });
    };
    for (const auto& page : document.pages.deletedPages) {
        addElements(page->getPageDic(), "/StructParents");
        PDFObject* const annotations = page->getAnnots();
        if (annotations && known.insert(annotations).second) {
            forEachElement(annotations, [&](PDFObject* annotation) {
                addElements(followed<PDFDictionary>(annotation, owner), "/StructParent");
            });
        }
    }
    const auto isLost = [&](PDFObject* kid, bool isElementDeleted) {
        auto* const content = followed<PDFDictionary>(kid, owner);
        PDFObject* const page = content ? content->getValueOf("/Pg") : nullptr;
        const bool isElement = content && content->getValueOf("/S");
        return !isElement && (page ? isDeleted(page) : isElementDeleted);
    };
    // The first test is for elements whose own page stays or isn't known.
    const std::array<TreePruning::KidTest, 2> tests = {[&](PDFObject* kid) { return isLost(kid, false); },
                                                       [&](PDFObject* kid) { return isLost(kid, true); }};
    TreePruning structure(document, plan, frame, "/P", "/K");
    for (const IndirectObj& reference : elements) {
        auto* const element = objectAs<PDFDictionary>(document.parseIndirectObj(reference));
        const bool isElementDeleted = element && isDeleted(element->getValueOf("/Pg"));
        structure.findLost(reference, tests[isElementDeleted ? 1 : 0]);
    }
    structure.leaveOut(elementsWithoutKids(document, root, isDeleted));
    for (const IndirectObj& element : structure.lost()) {
        plan.replacements[element] = nullptr;
    }
}

// Leaves out the names of places on deleted pages. Many programs make these names from headings, so the
// names would still show text of the deleted pages.
void pruneDestinations(PDFDocImpl& document, PlannedChanges& changes, const PageTest& isDeleted) {
    const auto isLost = [&](PDFObject* place) {
        auto* const array = destinationArray(document.owner, followed(place, document.owner));
        return array && !array->elements.empty() && isDeleted(array->elements[0].get());
    };
    std::vector<NamedValue> named = readNameTree(document, "/Dests");
    if (std::erase_if(named, [&](const NamedValue& place) { return isLost(place.value.get()); }) > 0) {
        std::ranges::stable_sort(named, {}, &NamedValue::name);  // viewers find names only in a sorted list
        const auto names = makeObject<PDFObjectArray>();
        for (const NamedValue& place : named) {
            appendTo(*names, new PDFString(std::string_view(place.name)));
            appendTo(*names, place.value->clone(true));
        }
        PDFDictionary& tree = changes.neededEntry(changes.neededEntry(changes.catalog(), "/Names"), "/Dests");
        tree.clear();
        tree.put("/Names", names);
    }
    if (PDFDictionary* const older = changes.entry(changes.catalog(), "/Dests")) {
        const PDFDictionary::Entries places = older->entries();
        for (const auto& [name, place] : places) {
            if (isLost(place.get())) {
                older->remove(name);
            }
        }
    }
}

}  // namespace

void PDFDocImpl::leaveOutDeletedPages(SavePlan& plan, bool isUpdate) {
    PageObjects deleted, own;
    for (const auto& page : pages.deletedPages) {
        deleted.add(*page);
    }
    std::vector<PDFPage*> kept;
    for (std::size_t i = 0; !deleted.contents.empty() && i < pages.pageList.size(); ++i) {
        if (pages.pageList[i]->getOwner() == owner) {
            kept.push_back(pages.pageList[i].get());
            own.add(*pages.pageList[i]);
        }
    }
    for (const IndirectObj& object : own.contents) {
        deleted.contents.erase(object);
    }
    for (const IndirectObj& object : own.annotations) {
        deleted.annotations.erase(object);
    }
    const Objects frame = deleted.contents.empty() ? Objects() : frameOf(*this, *plan.trailer);
    // An update keeps the form: a signature in it must not vanish.
    if (!isUpdate && !deleted.contents.empty()) {
        StrayPages strayPages(*this, *plan.trailer);
        const PageTest isDeleted = [&](PDFObject* page) {
            const auto* const reference = objectAs<PDFIndirect>(page);
            return reference && (deleted.contents.contains(reference->getReference()) ||
                                 strayPages.shownFor(reference->getReference()) == IndirectObj());
        };
        pruneStructure(*this, plan, frame, isDeleted);
        TreePruning fields(*this, plan, frame, "/Parent", "/Kids");
        for (const IndirectObj& annotation : own.annotations) {
            // The window of a note has a /Parent, too, but that is the note, not a form field.
            auto* const dictionary = objectAs<PDFDictionary>(parseIndirectObj(annotation));
            if (nameOf(dictionary, "/Subtype", owner) != "/Popup") {
                fields.keep(annotation);
            }
        }
        fields.leaveOut(deleted.annotations);
        PlannedChanges changes(*this, plan);
        pruneDestinations(*this, changes, isDeleted);
        PDFDictionary* const form = changes.entry(changes.catalog(), "/AcroForm");
        fields.dropFrom(form, "/Fields");
        fields.dropFrom(form, "/CO");
        const auto isWidget = [this](const IndirectObj& lost) {
            return nameOf(objectAs<PDFDictionary>(parseIndirectObj(lost)), "/Subtype", owner) == "/Widget";
        };
        if (form && form->getValueOf("/XFA") && std::ranges::any_of(fields.lost(), isWidget)) {
            // The XML form describes all fields once more, with their values. Without it, viewers show the
            // fields that are left.
            form->remove("/XFA");
            changes.catalog().remove("/NeedsRendering");
        }
        deleted.contents.insert(fields.lost().begin(), fields.lost().end());
        std::vector<PDFPage*> unwanted;
        for (const auto& page : pages.deletedPages) {
            unwanted.push_back(page.get());
        }
        deleted.contents.merge(picturesOnlyOn(*this, unwanted, kept));
    }
    for (const IndirectObj& object : deleted.contents) {
        if (!frame.contains(object)) {
            plan.replacements[object] = nullptr;
        }
    }
}

}  // namespace PDF_Base
