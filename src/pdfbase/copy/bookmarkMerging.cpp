// The sources' bookmarks follow the document's own. Each item is copied with links to its new neighbours.

#include <algorithm>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/outlines/outlineItem.h"
#include "pdfbase/outlines/outlineReader.h"

namespace PDF_Base {

namespace {

struct Item {
    PDFOutline* outline;
    std::size_t parent;  // 0 is the root
    PDFSmartPtr<PDFDictionary> copy = {};
    int shown = 0;  // the number of items that are visible below this one when it is open
};

// Returns which bookmarks are kept: 0 for all, 1 for all except those whose page is missing, 2 for none. When
// the two documents have different settings, the higher number counts.
int treatType(PDFDocImpl& document, PDFDocImpl& source) {
    return std::max(document.outline.editor.getTreatType(), source.outline.editor.getTreatType());
}

bool leadsNowhere(const PDFOutline& item, PDFDocImpl& document, PDFDocImpl& source) {
    const TargetEntry target = readTarget(*item.getOutlineDic(), *source.owner);
    const bool isRemote = target.isAction && target.action.kind != PdfCommon::ACTION_GOTO;
    const IndirectObj& page = target.destination.page;
    return !isRemote && target.array && page.number != 0 &&
           document.outline.pageNumbers.find(document, page, &source) == 0;
}

// Appends the bookmarks of the source in the order in which viewers show them.
void appendItems(PDFDocImpl& document, PDFDocImpl& source, std::vector<Item>& items) {
    readOutlines(source);
    std::map<const PDFTreeNodeTD*, std::size_t> positions = {{nullptr, 0}};
    const PDFTree& tree = source.outline.outlineTree;
    for (PDFIterator it = tree.begin(); it != tree.end(); ++it) {
        const PDFTreeNodeTD* const node = it.getNode();
        auto* const outline = objectAs<PDFOutline>(node->object.get());
        const std::size_t parent = positions.at(node->parent);
        const bool isDead = leadsNowhere(*outline, document, source);
        if (isDead && treatType(document, source) == 1) {
            positions.emplace(node, parent);  // the item's children take its place
            continue;
        }
        positions.emplace(node, items.size());
        Item item{outline, parent};
        item.copy = outline->getOutlineDic()->clone(true).get();
        for (const char* key : {"/Parent", "/Prev", "/Next", "/First", "/Last", "/Count", "/SE"}) {
            item.copy->remove(key);
        }
        if (isDead) {
            item.copy->remove("/Dest");
            item.copy->remove("/A");
        }
        items.push_back(std::move(item));
    }
}

}  // namespace

bool hasOutlineToMerge(PDFDocImpl& document, PDFDocImpl& source) {
    return (source.source.loadOption & LOAD_NAMES_AND_OUTLINES) && treatType(document, source) != 2 &&
           readOutlines(source);
}

void mergeOutlines(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier,
                   PlannedChanges& changes) {
    std::vector<Item> items = {{nullptr, 0}};
    for (PDFDocImpl* const source : sources) {
        if (hasOutlineToMerge(document, *source)) {
            appendItems(document, *source, items);
        }
    }
    if (items.size() == 1) {
        return;
    }
    auto* const rootReference = objectAs<PDFIndirect>(document.getCatalog()->getValueOf("/Outlines"));
    PDFDictionary& root = *changes.dictionary(rootReference->getReference());
    const auto referenceTo = [&](std::size_t index) {
        return index == 0 ? rootReference->clone(true)
                          : makeObject<PDFIndirect>(items[index].outline->getReference().number,
                                                    items[index].outline->getReference().generation,
                                                    items[index].outline->getOwner()->owner);
    };

    std::vector<std::size_t> lastChild(items.size(), 0);
    for (std::size_t i = 1; i < items.size(); ++i) {
        const std::size_t parent = items[i].parent;
        PDFDictionary& above = parent == 0 ? root : *items[parent].copy;
        items[i].copy->put("/Parent", referenceTo(parent));
        if (const std::size_t previous = std::exchange(lastChild[parent], i)) {
            items[i].copy->put("/Prev", referenceTo(previous));
            items[previous].copy->put("/Next", referenceTo(i));
        } else if (PDFOutline* const own = parent == 0 ? document.outline.editor.getLast() : nullptr) {
            const IndirectObj& reference = own->getReference();
            items[i].copy->put("/Prev",
                               new PDFIndirect(reference.number, reference.generation, document.owner));
            changes.dictionary(reference)->put("/Next", referenceTo(i));
        } else {
            above.put("/First", referenceTo(i));
        }
        above.put("/Last", referenceTo(i));
    }
    for (std::size_t i = items.size() - 1; i > 0; --i) {
        const bool isOpen = items[i].outline->isOpened();
        if (items[i].shown > 0) {
            items[i].copy->setValue("/Count", isOpen ? items[i].shown : -items[i].shown);
        }
        items[items[i].parent].shown += 1 + (isOpen ? items[i].shown : 0);
    }
    root.setValue("/Count", document.outline.editor.getOutlinesCount() + items[0].shown);

    for (const Item& item : items) {
        if (item.outline) {
            copier.replace({item.outline->getReference(), item.outline->getOwner(), nullptr},
                           item.copy.get());
        }
    }
    for (std::size_t i = 1; i < items.size(); ++i) {
        copier.add(*items[i].outline->getOwner(), referenceTo(i).get(), ObjectCopier::PAGE);
    }
}

}  // namespace PDF_Base
