// A bookmark is read first, then all bookmarks below it, then its next sibling. No function calls itself,
// because a file may nest its bookmarks very deeply. A row of siblings ends at a bookmark that was read
// before, because the links of a damaged file may form a circle.

#include "pdfbase/outlines/outlineReader.h"

#include <unordered_set>
#include <vector>

#include "pdfbase/document/documentState.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/outlines/outlineItem.h"

namespace PDF_Base {

namespace {

// Whether the dictionary is a bookmark: it has a title, or names `above` as its parent. The links of a
// damaged file may lead to any other object, even to a page. Such an object must stay as it is when bookmarks
// are edited or deleted.
bool isBookmark(PDFDictionary& dictionary, const PDFDictionary* above, PDFDocument* document) {
    return isPresent(dictionary.getValueOf("/Title")) || entry(&dictionary, "/Parent", document) == above;
}

}  // namespace

bool readOutlines(PDFDocImpl& document) {
    OutlineState& outline = document.outline;
    if (outline.itemsRead) {
        return !outline.itemNodes.empty();
    }
    outline.itemsRead = true;
    PDFDictionary* const root = document.getOutlines();
    if (!root) {
        return false;
    }
    struct Step {
        PDFObject* item;
        PDFTreeNodeTD* parent;  // null at the top level
        const PDFDictionary* above;
    };
    std::vector<Step> steps = {{root->getValueOf("/First"), nullptr, root}};
    std::unordered_set<const PDFDictionary*> visited = {root};
    while (!steps.empty()) {
        const auto [object, parent, above] = steps.back();
        steps.pop_back();
        auto* const dictionary = followed<PDFDictionary>(object, document.owner);
        if (!dictionary || !isBookmark(*dictionary, above, document.owner) ||
            !visited.insert(dictionary).second) {
            continue;
        }
        const auto item = makeObject<PDFOutline>(&document, object);
        item->setOutlineIndex(static_cast<unsigned>(outline.itemNodes.size()) + 1);
        PDFTree& tree = outline.outlineTree;
        PDFTreeNodeTD* const node = parent ? tree.appendChild(PDFIterator(parent, TREE_PRE_ORDER), item)
                                           : tree.insert(tree.end(), item);
        outline.itemNodes.emplace_hint(outline.itemNodes.end(), item->getOutlineIndex(), node);
        steps.push_back({dictionary->getValueOf("/Next"), parent, above});
        steps.push_back({dictionary->getValueOf("/First"), node, dictionary});
    }
    return !outline.itemNodes.empty();
}

}  // namespace PDF_Base
