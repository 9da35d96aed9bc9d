// With a deleted page, a save leaves out its contents and annotations, the fields that nobody sees any more,
// and what the structure of the document says of the page, such as texts for the blind. Other objects that
// only the page needed are found when the objects are written.

#include <set>

#include "pdfbase/copy/plannedChanges.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

using Objects = std::set<IndirectObj>;

// Calls `visit` with each element of an array, or with the value itself.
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
// them are taken out, too.
class TreePruning {
public:
    TreePruning(PDFDocImpl& document, SavePlan& plan, const char* parentKey, const char* kidsKey)
        : document_(document), changes_(document, plan), parentKey_(parentKey), kidsKey_(kidsKey) {}

    // Notes how many kids of a node are gone, not counting kids that are nodes themselves.
    void countLost(const IndirectObj& node, std::size_t kids) { lostKids_[node] = kids; }

    void leaveOut(const Objects& nodes) {
        lost_ = nodes;
        for (const auto& [node, count] : lostKids_) {
            if (count == kidsOf(node)) {
                lost_.insert(node);
            }
        }
        std::vector<IndirectObj> open(lost_.begin(), lost_.end());
        while (!open.empty()) {
            const IndirectObj parent = nodeAbove(open.back());
            open.pop_back();
            const std::size_t kids = kidsOf(parent);
            if (kids > 0 && ++lostKids_[parent] == kids && lost_.insert(parent).second) {
                open.push_back(parent);
            }
        }
        for (const auto& [node, count] : lostKids_) {
            if (!lost_.contains(node)) {
                dropFrom(changes_.dictionary(node), kidsKey_);
            }
        }
    }
    const Objects& lost() const { return lost_; }

    void dropFrom(PDFDictionary* holder, const char* key) {
        if (holder && entry<PDFObjectArray>(holder, key, document_.owner)) {
            std::erase_if(changes_.array(*holder, key).elements, [this](const auto& element) {
                const auto* const reference = objectAs<PDFIndirect>(element.get());
                return reference && lost_.contains(reference->getReference());
            });
        }
    }

private:
    PDFDictionary* dictionaryAt(const IndirectObj& reference) const {
        return objectAs<PDFDictionary>(document_.parseIndirectObj(reference));
    }

    std::size_t kidsOf(const IndirectObj& node) const {
        std::size_t count = 0;
        forEachElement(entry(dictionaryAt(node), kidsKey_, document_.owner),
                       [&count](PDFObject*) { ++count; });
        return count;
    }

    // The number of the node above. Damaged annotations may name the page tree there, which must stay.
    IndirectObj nodeAbove(const IndirectObj& reference) const {
        PDFDictionary* const node = dictionaryAt(reference);
        const auto* const above = node ? objectAs<PDFIndirect>(node->getValueOf(parentKey_)) : nullptr;
        const PDFDictionary* const parent = above ? dictionaryAt(above->getReference()) : nullptr;
        return parent && !parent->getValueOf("/Count") ? above->getReference() : IndirectObj();
    }

    PDFDocImpl& document_;
    PlannedChanges changes_;
    const char* const parentKey_;
    const char* const kidsKey_;
    Objects lost_;
    std::map<IndirectObj, std::size_t> lostKids_;
};

struct PageObjects {
    Objects contents;  // also the page itself
    Objects annotations;
};

PageObjects objectsOf(PDFPage& page) {
    PageObjects objects;
    const auto addTo = [](Objects& references) {
        return [&references](PDFObject* object) {
            if (const auto* const reference = objectAs<PDFIndirect>(object)) {
                references.insert(reference->getReference());
            }
        };
    };
    addTo(objects.contents)(page.getPageIndObj());
    addTo(objects.contents)(page.getObject("/Contents", false));
    forEachElement(page.getContents(), addTo(objects.contents));
    forEachElement(page.getAnnots(), addTo(objects.annotations));
    return objects;
}

// The value of a number in a tree of numbers; null when there is none.
PDFObject* findNumber(PDFDictionary* node, std::int64_t number, PDFDocument* document) {
    constexpr int deepest = 50;
    for (int depth = 0; node && depth < deepest; ++depth) {
        if (const auto* const pairs = entry<PDFObjectArray>(node, "/Nums", document)) {
            for (std::size_t i = 0; i + 1 < pairs->elements.size(); i += 2) {
                const auto* const key = followed<PDFNumeric>(pairs->elements[i].get(), document);
                if (key && key->getInt() == number) {
                    return followed(pairs->elements[i + 1].get(), document);
                }
            }
            return nullptr;
        }
        PDFDictionary* next = nullptr;
        forEachElement(entry(node, "/Kids", document), [&](PDFObject* kid) {
            auto* const below = next ? nullptr : followed<PDFDictionary>(kid, document);
            const auto limits = numbersOf(below, "/Limits", document);
            const auto wanted = static_cast<float>(number);
            if (limits && limits->size() == 2 && limits->front() <= wanted && wanted <= limits->back()) {
                next = below;
            }
        });
        node = next;
    }
    return nullptr;
}

// Leaves out the elements of the structure that describe nothing but contents of deleted pages.
void pruneStructure(PDFDocImpl& document, SavePlan& plan, const Objects& deleted) {
    PDFDocument* const owner = document.owner;
    auto* const root = entry<PDFDictionary>(document.getCatalog(), "/StructTreeRoot", owner);
    auto* const parents = entry<PDFDictionary>(root, "/ParentTree", owner);
    Objects elements;
    for (const auto& page : document.pages.deletedPages) {
        const auto number = integerOf(page->getPageDic(), "/StructParents", owner);
        forEachElement(number ? findNumber(parents, *number, owner) : nullptr, [&](PDFObject* element) {
            if (const auto* const reference = objectAs<PDFIndirect>(element)) {
                elements.insert(reference->getReference());
            }
        });
    }
    const auto isDeleted = [&deleted](PDFObject* page) {
        const auto* const reference = objectAs<PDFIndirect>(page);
        return reference && deleted.contains(reference->getReference());
    };
    TreePruning structure(document, plan, "/P", "/K");
    for (const IndirectObj& reference : elements) {
        auto* const element = objectAs<PDFDictionary>(document.parseIndirectObj(reference));
        std::size_t lost = 0;
        forEachElement(entry(element, "/K", owner), [&](PDFObject* kid) {
            auto* const content = followed<PDFDictionary>(kid, owner);
            PDFObject* const ownPage = content ? content->getValueOf("/Pg") : nullptr;
            const bool isElement = content && content->getValueOf("/S");
            lost += !isElement && isDeleted(ownPage ? ownPage : element->getValueOf("/Pg")) ? 1 : 0;
        });
        if (lost > 0) {
            structure.countLost(reference, lost);
        }
    }
    structure.leaveOut({});
    for (const IndirectObj& element : structure.lost()) {
        plan.replacements[element] = nullptr;
    }
}

}  // namespace

void PDFDocImpl::leaveOutDeletedPages(SavePlan& plan, bool isUpdate) {
    PageObjects deleted;
    for (const auto& page : pages.deletedPages) {
        PageObjects objects = objectsOf(*page);
        deleted.contents.merge(objects.contents);
        deleted.annotations.merge(objects.annotations);
    }
    for (std::size_t i = 0; !deleted.contents.empty() && i < pages.pageList.size(); ++i) {
        if (pages.pageList[i]->getOwner() == owner) {
            const PageObjects kept = objectsOf(*pages.pageList[i]);
            for (const IndirectObj& object : kept.contents) {
                deleted.contents.erase(object);
            }
            for (const IndirectObj& object : kept.annotations) {
                deleted.annotations.erase(object);
            }
        }
    }
    // An update keeps the form: a signature in it must not vanish.
    if (!isUpdate && !deleted.contents.empty()) {
        pruneStructure(*this, plan, deleted.contents);
        TreePruning fields(*this, plan, "/Parent", "/Kids");
        fields.leaveOut(deleted.annotations);
        PlannedChanges changes(*this, plan);
        PDFDictionary* const form = changes.entry(changes.catalog(), "/AcroForm");
        fields.dropFrom(form, "/Fields");
        fields.dropFrom(form, "/CO");
        deleted.contents.insert(fields.lost().begin(), fields.lost().end());
    }
    for (const IndirectObj& object : deleted.contents) {
        plan.replacements[object] = nullptr;
    }
}

}  // namespace PDF_Base
