// A save copies nodes of the page tree, and puts the pages of other documents into these copies. So the
// document itself doesn't change. A page of another document goes into the same node as the next page that
// the document itself has. When no such page follows, the page goes into the root.

#include "pdfbase/copy/merging.h"

#include <algorithm>

#include "pdfbase/copy/pageCopy.h"
#include "pdfbase/copy/signaturePicture.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/page/pageBranches.h"
#include "pdfbase/page/sharedPictures.h"

namespace PDF_Base {

PDFIndirect* needReference(PDFDocImpl& document, const char* key) {
    PDFDictionary& catalog = *document.getCatalog();
    PDFSmartPtr<PDFDictionary> dictionary(entry(&catalog, key, document.owner));
    if (!dictionary || !objectAs<PDFIndirect>(catalog.getValueOf(key))) {
        if (!dictionary) {
            dictionary = new PDFDictionary(PDFName(key));
        }
        catalog.put(key, document.addObject(dictionary.get()).get());
    }
    return objectAs<PDFIndirect>(catalog.getValueOf(key));
}

namespace {

void countPage(PDFDictionary* node, PlannedChanges& changes) {
    constexpr int deepestTree = 1000;
    for (int level = 0; node && level < deepestTree; ++level) {
        if (const auto* const count = numberIn(followed(node->getValueOf("/Count")))) {
            node->setValue("/Count", count->getInt() + 1);
        }
        node = changes.entry(*node, "/Parent");
    }
}

// Pages of other documents that follow each other, and the page of the document itself behind them.
struct Row {
    PDFPage* behind;  // null when no such page follows
    std::vector<PDFPage*> pages;
};

std::vector<Row> foreignRows(PDFDocImpl& document) {
    std::vector<Row> rows(1);
    for (const auto& page : document.pages.pageList) {
        if (page->getOwner() != document.owner) {
            rows.back().pages.push_back(page.get());
        } else if (!rows.back().pages.empty()) {
            rows.back().behind = page.get();
            rows.emplace_back();
        }
    }
    return rows;
}

SourceList sourcesOf(const PDFDocImpl& document) {
    SourceList sources;
    std::set<const PDFDocImpl*> known = {&document};
    for (const auto& page : document.pages.pageList) {
        PDFDocImpl* const source = page->getOwner()->getDocImpl();
        if (known.insert(source).second) {
            sources.push_back(source);
        }
    }
    return sources;
}

void placePages(PDFDocImpl& document, ObjectCopier& copier, PlannedChanges& changes) {
    const PDFSmartPtr<PDFIndirect> root(needReference(document, "/Pages"));
    std::map<const PDFDocImpl*, SignatureWidgets> signatures;
    for (const Row& row : foreignRows(document)) {
        PDFSmartPtr<PDFObject> parent(root.get());
        PDFDictionary* node = nullptr;
        std::size_t position = 0;
        if (row.behind && row.behind->getPageDic()) {
            auto* const above = objectAs<PDFIndirect>(row.behind->getPageDic()->getValueOf("/Parent"));
            node = above ? changes.dictionary(above->getReference()) : nullptr;
            if (node) {
                const auto& kids = changes.array(*node, "/Kids").elements;
                position = static_cast<std::size_t>(
                    std::find_if(kids.begin(), kids.end(),
                                 [&](const auto& kid) {
                                     return isSameObject(kid.get(), row.behind->getPageIndObj());
                                 }) -
                    kids.begin());
                parent = above->clone(true);
            }
        }
        if (!node) {
            node = changes.dictionary(root->getReference());
            position = changes.array(*node, "/Kids").elements.size();
        }
        for (PDFPage* const page : row.pages) {
            PDFDocImpl& source = *page->getOwner()->getDocImpl();
            const auto [widgets, isNew] = signatures.try_emplace(&source);
            if (isNew) {
                widgets->second.readForm(source);
            }
            const auto copy = copyPage(*page, document, parent.get(), widgets->second, copier);
            if (!copy) {
                throw Failure(Failure::WRITING, "A page of another document can't be copied");
            }
            PDFObject* const object = page->getPageIndObj();
            copier.replace(keyOf(object, source), copy.get());
            const auto placed = copier.add(source, object, ObjectCopier::PAGE);
            insertInto(changes.array(*node, "/Kids"), position++, placed.get());
            countPage(node, changes);
        }
    }
    // A document may have only the copy of a page that other pages lead to.
    for (const auto& page : document.pages.pageList) {
        const PDFDocImpl& source = *page->getOwner()->getDocImpl();
        const CopyKey key = keyOf(page->getPageIndObj(), source);
        const auto copy = source.merge.copiedPages.find(key.reference);
        if (&source != &document && copy != source.merge.copiedPages.end()) {
            copier.lead({copy->second.original, &source, nullptr}, key);
        }
    }
    PDFDictionary& top = *changes.dictionary(root->getReference());
    top.setValue("/Count", static_cast<long>(document.pages.pageList.size()));
}

}  // namespace

void placeOwnPages(PDFDocImpl& document) {
    long ownPages = 0;
    for (const auto& page : document.pages.pageList) {
        if (page->getOwner() != document.owner) {
            continue;
        }
        ++ownPages;
        // Pages of the source file have a page number there. They aren't new, even when they name no parent.
        const bool isNew = page->getSourceFilePageNo() == 0 || page->getAddOwner() == document.owner;
        PDFDictionary* const dictionary = page->getPageDic();
        if (!isNew || !dictionary || dictionary->getValueOf("/Parent")) {
            continue;
        }
        if (!document.getCatalog()) {
            document.makeCatalog();
        }
        PDFIndirect* const root = needReference(document, "/Pages");
        auto& node = *objectAs<PDFDictionary>(document.parseIndirectObj(root->getReference()));
        PDFSmartPtr<PDFObjectArray> kids(entry(&node, "/Kids", document.owner));
        if (!kids) {
            kids = new PDFObjectArray;
            node.put("/Kids", kids.get());
        }
        appendTo(*kids, page->getPageIndObj()->clone(true));
        const auto* const count = numberIn(entry(&node, "/Count", document.owner));
        setNumber(node, "/Count", count ? count->getInt() + 1 : ownPages);
        page->keepInherited();  // after changeParent(), it would store the new parent's values
        page->changeParent(root->clone(true).get());
    }
}

void preparePages(PDFDocImpl& document) {
    const SourceList sources = sourcesOf(document);
    if (!sources.empty()) {
        needReference(document, "/Pages");
    }
    if (std::any_of(sources.begin(), sources.end(),
                    [&](PDFDocImpl* source) { return hasOutlineToMerge(document, *source); })) {
        needReference(document, "/Outlines");
    }
    placeOwnPages(document);
}

namespace {

// Leaves out the pictures of pages that weren't taken. Documents that hold the same file share their
// pictures, so all pictures of such a file stay.
void leaveOutOtherPictures(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier) {
    std::map<const PDFDocument*, std::vector<PDFPage*>> taken;
    for (const auto& page : document.pages.pageList) {
        taken[page->getOwner()].push_back(page.get());
    }
    std::map<const PDFDocImpl*, int> documentsOfFile;
    for (const auto& [source, first] : document.merge.sourceKeys) {
        ++documentsOfFile[first];
    }
    for (PDFDocImpl* const source : sources) {
        const auto first = document.merge.sourceKeys.find(source);
        if (first != document.merge.sourceKeys.end() && documentsOfFile[first->second] > 1) {
            continue;
        }
        std::vector<PDFPage*> others;
        for (const auto& page : source->pages.pageList) {
            if (!document.isThisPageInDoc(source, keyOf(page->getPageIndObj(), *source).reference)) {
                others.push_back(page.get());
            }
        }
        if (!others.empty()) {
            for (const IndirectObj& picture : picturesOnlyOn(*source, others, taken[source->owner])) {
                copier.replace({picture, source, nullptr}, nullptr);
            }
        }
    }
}

void mergePages(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier,
                PlannedChanges& changes) {
    for (PDFDocImpl* const source : sources) {
        const auto same = document.merge.sourceKeys.find(source);
        if (same != document.merge.sourceKeys.end() && same->second != source) {
            copier.shareResources(*source, *same->second);
        }
    }
    const auto fontNames = prepareSourceFields(document, sources, copier, !document.source.reader);
    const Attachments attachments = prepareAttachments(document, sources, copier);
    pruneSourceThreads(document, sources, copier);
    leaveOutOtherPictures(document, sources, copier);
    placePages(document, copier, changes);
    mergeOutlines(document, sources, copier, changes);
    mergeFields(document, sources, fontNames, copier, changes);
    mergeThreads(sources, copier, changes);
    mergeAttachments(document, attachments, copier, changes);
    if (!document.source.reader) {
        mergeOutputIntents(sources, copier, changes);
    }
}

}  // namespace

void mergeSources(PDFDocImpl& document, SavePlan& plan) {
    ObjectCopier& copier = *plan.copier;
    PlannedChanges changes(document, plan);
    for (const auto& [original, version] : document.ownVersions.all()) {
        copier.replace(original, followed(version.reference.get()));
    }
    SourceList sources = sourcesOf(document);
    if (!sources.empty()) {
        mergePages(document, sources, copier, changes);
    }
    for (const PDFCommObject& object : document.merge.putCopyList) {
        PDFDocImpl& source = *object.getOwner()->getDocImpl();
        copier.add(source, object.getObjInd(), ObjectCopier::SINGLE_OBJECT);
        sources.push_back(&source);
    }
    std::set<const PDFDocImpl*> known;
    std::erase_if(sources, [&](const PDFDocImpl* source) { return !known.insert(source).second; });
    mergeLayers(sources, copier, changes);
}

void branchPages(PDFDocImpl& document, SavePlan& plan) {
    if (document.source.reader || sourcesOf(document).empty()) {
        return;
    }
    PlannedChanges changes(document, plan);
    const IndirectObj root = needReference(document, "/Pages")->getReference();
    PDFObjectArray& kids = changes.array(*changes.dictionary(root), "/Kids");
    std::vector<TreeKid> pages;
    for (const auto& kid : kids.elements) {
        const auto* const page = objectAs<PDFIndirect>(kid.get());
        if (!page) {
            return;
        }
        pages.push_back({page->getReference()});
    }
    pages = withBranches(
        root, std::move(pages), [&plan](PDFDictionary& added) { return plan.add(added); },
        [&](const TreeKid& kid, const IndirectObj& parent) {
            auto* const copy = objectAs<PDFDictionary>(plan.copier->select(kid.reference));
            (copy ? copy : changes.dictionary(kid.reference))
                ->put("/Parent", new PDFIndirect(parent.number, parent.generation, document.owner));
        });
    kids.elements.clear();
    for (const TreeKid& kid : pages) {
        appendTo(kids, makeObject<PDFIndirect>(kid.reference));
    }
}

}  // namespace PDF_Base
