// `outlineTree` holds the bookmarks in their order, and `itemNodes` finds the node of a bookmark by its
// index. Edits change both, and also the titles and targets of the bookmarks. The links between the
// bookmarks' dictionaries are written when the document is saved, and only where they have changed.

#include "pdfbase/outlines/outlineEditor.h"

#include <unordered_map>

#include "pdfbase/document/documentState.h"
#include "pdfbase/outlines/outlineItem.h"
#include "pdfbase/outlines/outlineReader.h"

namespace PDF_Base {

namespace {

// The null iterator and end() both give null. In an empty tree begin() stands on the sentinel, so
// this is also the test for "no bookmarks".
PDFTreeNodeTD* realNode(const PDFIterator& it) {
    return it.getNode() && !it.getNode()->isSentinel() ? it.getNode() : nullptr;
}

PDFOutline* itemOf(const PDFTreeNodeTD* node) {
    return node && !node->isSentinel() ? objectAs<PDFOutline>(node->object.get()) : nullptr;
}

// Returns the next position behind `it` that isn't below `it`.
PDFIterator behind(PDFIterator it) {
    // The mark holds for one ++ only, and `it` is a copy, so the caller's iterator stays as it
    // was.
    it.skipChildren();
    return ++it;
}

OutlineState& outlineOf(PDFDocImpl& document) {
    // Functions that use `document_->outline` directly do so only after a call that came through
    // here, so the bookmarks have been read by then.
    readOutlines(document);
    return document.outline;
}

// Gaps aren't filled: after 1, 2 and 5 comes 6. But when the bookmark with the highest index is
// deleted, its index can be given out again.
unsigned nextIndex(const OutlineState& outline) {
    return outline.itemNodes.empty() ? 1 : outline.itemNodes.rbegin()->first + 1;
}

// Returns, for each bookmark with children, how many bookmarks are visible below it when it is open. The key
// null stands for the top level.
std::unordered_map<const PDFTreeNodeTD*, int> visibleBelow(const PDFTree& tree) {
    std::vector<const PDFTreeNodeTD*> nodes;
    for (PDFIterator it = tree.begin(); it != tree.end(); ++it) {
        nodes.push_back(it.getNode());
    }
    std::unordered_map<const PDFTreeNodeTD*, int> counts;
    // In reverse pre-order all children come before their parent, so the count of a node is
    // complete when the node is reached. Take an open A with the children B and C, where B is
    // closed and has the child D. The order is C, D, B, A. B gets 1, A gets 2 because D is hidden,
    // and the top level gets 1 + 2 = 3.
    for (auto node = nodes.rbegin(); node != nodes.rend(); ++node) {
        const auto own = counts.find(*node);
        const bool isOpen = own != counts.end() && itemOf(*node)->isOpened();
        // `own` must be used before the next line, which may insert a key and so make the iterator
        // invalid.
        const int shown = 1 + (isOpen ? own->second : 0);
        counts[(*node)->parent] += shown;
    }
    return counts;
}

void putLink(PDFDictionary& dictionary, const char* key, const IndirectObj& target, PDFDocument* document) {
    const auto* const old = objectAs<PDFIndirect>(dictionary.getValueOf(key));
    // The number 0 means that there is no target. A link that already has the right reference
    // isn't put again, so an unchanged dictionary isn't touched.
    if (target.number == 0) {
        dictionary.remove(key);
    } else if (!old || old->getReference() != target) {
        dictionary.put(key, new PDFIndirect(target.number, target.generation, document));
    }
}

void putLink(PDFDictionary& dictionary, const char* key, const PDFTreeNodeTD* target, PDFDocument* document) {
    PDFOutline* const item = itemOf(target);
    putLink(dictionary, key, item ? item->getReference() : IndirectObj(), document);
}

void putCount(PDFDictionary& dictionary, int count) {
    const auto* const old = objectAs<PDFNumeric>(dictionary.getValueOf("/Count"));
    if (count == 0) {
        dictionary.remove("/Count");
    } else if (!old || old->getInt() != count) {
        dictionary.setValue("/Count", count);
    }
}

}  // namespace

// Returns the null iterator when no bookmark has this index, or when there is no document.
PDFIterator PDFOutlineEdit::getOutline(unsigned index) {
    if (!document_) {
        return {};
    }
    const auto& nodes = outlineOf(*document_).itemNodes;
    const auto found = nodes.find(index);
    return found == nodes.end() ? PDFIterator() : PDFIterator(found->second, TREE_PRE_ORDER);
}

int PDFOutlineEdit::addItem(OutlineTD& record, Place place, unsigned anchorIndex) {
    if (!document_) {
        return OUTLINE_NOT_FOUND;
    }
    OutlineState& outline = outlineOf(*document_);
    const unsigned index = record.index != 0 ? record.index : nextIndex(outline);
    // An index of 0 can get here only when nextIndex() has wrapped around. It is refused because 0
    // stands for the top level.
    if (index == 0 || outline.itemNodes.contains(index)) {
        return OUTLINE_INDEX_IN_USE;
    }
    const PDFIterator anchor = getOutline(anchorIndex);
    const bool isTopLevel = place == LAST_CHILD && anchorIndex == 0;
    if (!anchor.getNode() && !isTopLevel) {
        return OUTLINE_NOT_FOUND;
    }
    // All checks come before this line, so a refused call adds no object to the document.
    const auto reference = document_->addObject(PDFDictionary::create());
    const auto item = makeObject<PDFOutline>(document_, reference.get());
    item->setOutlineTD(record);
    // Set separately from the record, whose index is still 0 when the caller has left the choice
    // to nextIndex().
    item->setOutlineIndex(index);

    PDFTree& tree = outline.outlineTree;
    PDFTreeNodeTD* node = nullptr;
    if (isTopLevel || place == BEFORE) {
        // Inserting before end() puts the item behind the last root.
        node = tree.insert(isTopLevel ? tree.end() : anchor, item);
    } else {
        node = place == BEHIND ? tree.insertAfter(anchor, item) : tree.appendChild(anchor, item);
    }
    outline.itemNodes.emplace(index, node);
    outline.edited = true;
    record.index = index;
    return OUTLINE_DONE;
}

int PDFOutlineEdit::PdfAddOutline(OutlineTD& record) {
    return addItem(record, LAST_CHILD, record.parentIndex);
}

// Here 0 doesn't stand for the top level: an `index` that no bookmark has gives OUTLINE_NOT_FOUND.
int PDFOutlineEdit::PdfInsertOutline(OutlineTD& record, unsigned index) {
    return addItem(record, BEFORE, index);
}

int PDFOutlineEdit::PdfAppendOutLine(OutlineTD& record, unsigned index) {
    return addItem(record, BEHIND, index);
}

int PDFOutlineEdit::PdfModifyOutline(const OutlineTD& record) {
    PDFOutline* const item = itemOf(getOutline(record.index).getNode());
    if (!item) {
        return OUTLINE_NOT_FOUND;
    }
    item->setOutlineTD(record);
    // An item was found, so `document_` can't be null here.
    document_->outline.edited = true;
    return OUTLINE_DONE;
}

// Removes the bookmarks of a subtree from `itemNodes`, and has the next save leave out their objects. Must be
// called before the nodes are erased.
void PDFOutlineEdit::forget(const PDFIterator& subtree) {
    OutlineState& outline = document_->outline;
    // The end lies outside the subtree, so the loop visits the node and all nodes below it. This
    // needs an iterator for pre-order, as getOutline() and begin() return.
    const PDFIterator end = behind(subtree);
    for (PDFIterator it = subtree; it != end; ++it) {
        PDFOutline* const item = itemOf(it.getNode());
        outline.itemNodes.erase(item->getOutlineIndex());
        outline.erasedItems.insert(item->getReference());
    }
    outline.edited = true;
}

int PDFOutlineEdit::PdfDeleteOutline(unsigned index) {
    if (!document_) {
        return OUTLINE_NOT_FOUND;
    }
    PDFTree& tree = outlineOf(*document_).outlineTree;
    // 0 stands for the top level, so all bookmarks are deleted. Callers rely on it.
    if (index == 0) {
        // Erasing destroys the node, so each round starts again from begin(), until only the
        // sentinel is left.
        while (realNode(tree.begin())) {
            forget(tree.begin());
            tree.erase(tree.begin());
        }
        return OUTLINE_DONE;
    }
    const PDFIterator item = getOutline(index);
    if (!item.getNode()) {
        return OUTLINE_NOT_FOUND;
    }
    forget(item);
    tree.erase(item);
    return OUTLINE_DONE;
}

// Moves `child` from the end of the target's children to `position`. To do this, the function moves the
// child at `position`, and all children after it, behind `child`.
void PDFOutlineEdit::placeChild(const PDFIterator& child, const PDFIterator& target, unsigned position) {
    PDFTree& tree = document_->outline.outlineTree;
    const PDFIterator follower = tree.getChild(target, position);
    // When no child stands at `position`, or when it is `child` itself, `child` is already in
    // place at the end. Otherwise, with the children A, B, C, X and position 1, the call moves B
    // and C behind X, which gives A, X, B, C.
    if (follower.getNode() && follower != child) {
        tree.addChildren(target, follower, child);
    }
    document_->outline.edited = true;
}

int PDFOutlineEdit::PdfMoveOutline(unsigned index, unsigned target, unsigned position) {
    const PDFIterator moved = getOutline(index);
    const PDFIterator parent = getOutline(target);
    if (!moved.getNode() || !parent.getNode()) {
        return OUTLINE_NOT_FOUND;
    }
    PDFTree& tree = document_->outline.outlineTree;
    // The caller counts positions while the moved bookmark still stands in its old place.
    if (tree.getParent(moved) == parent.getNode() && tree.index(moved) < position) {
        --position;
    }
    // The next sibling ends the range, so only this bookmark moves, with all nodes below it. If
    // there is no next sibling, the range runs to the end of the row, which is the same single
    // bookmark.
    if (!tree.addChildren(parent, moved, tree.nextSibling(moved))) {
        return OUTLINE_NOT_FOUND;  // no bookmark can be moved below itself
    }
    placeChild(moved, parent, position);
    return OUTLINE_DONE;
}

int PDFOutlineEdit::PdfCopyOutline(unsigned index, unsigned target, unsigned position) {
    const PDFIterator source = getOutline(index);
    const PDFIterator parent = getOutline(target);
    if (!source.getNode() || !parent.getNode()) {
        return OUTLINE_NOT_FOUND;
    }
    OutlineState& outline = document_->outline;
    // The new nodes still share their objects with the source. The loop below gives each one its
    // own item and dictionary, as otherwise an edit of the copy would change the source too.
    const PDFIterator copy(outline.outlineTree.appendChild(parent, source), TREE_PRE_ORDER);
    const PDFIterator end = behind(copy);
    for (PDFIterator it = copy; it != end; ++it) {
        const auto reference = document_->addObject(PDFDictionary::create());
        const auto item = makeObject<PDFOutline>(document_, reference.get());
        item->copy(*itemOf(it.getNode()));
        // The index must be entered in `itemNodes` before the next round, because nextIndex()
        // starts from the highest one there. If that is 7, a subtree of three bookmarks gets 8, 9
        // and 10 in pre-order.
        item->setOutlineIndex(nextIndex(outline));
        *it = item;
        outline.itemNodes.emplace(item->getOutlineIndex(), it.getNode());
    }
    // The source stays where it is, so `position` needs no correction as it does in a move.
    placeChild(copy, parent, position);
    return OUTLINE_DONE;
}

void PDFOutlineEdit::report(PDFTreeNodeTD& node, OutlineTD& record) {
    itemOf(&node)->getOutlineTD(record);
    record.hasChildren = node.firstChild != nullptr;
    const PDFOutline* const parent = itemOf(node.parent);
    record.parentIndex = parent ? parent->getOutlineIndex() : 0;
    PDFTreeNodeTD* const next = node.nextSibling;
    // Keeps the objects, not the nodes, because the caller may delete bookmarks between two calls
    // and a pointer to a node would then dangle. `levels_` must not be empty here.
    levels_.back() = {node.object, itemOf(next) ? next->object : nullptr};
}

PdfCommon::TRACK_STATE PDFOutlineEdit::PDFOutlineFindFirst(unsigned parentIndex, OutlineTD& record) {
    if (!document_) {
        return PdfCommon::TRACK_NONE;
    }
    const PDFTree& tree = outlineOf(*document_).outlineTree;
    PDFTreeNodeTD* const node =
        realNode(parentIndex == 0 ? tree.begin() : tree.getChild(getOutline(parentIndex), 0));
    if (!node) {
        return PdfCommon::TRACK_NONE;
    }
    // Each successful call opens a level on top of the others, so a caller can walk the children
    // of a bookmark and then go on with its siblings. A call that finds nothing opens none.
    levels_.emplace_back();
    report(*node, record);
    return PdfCommon::TRACK_FOUND;
}

// Returns null when the item is no longer in the tree.
PDFTreeNodeTD* PDFOutlineEdit::nodeOf(const PDFSmartPtr<PDFObject>& item) {
    const auto* const outline = objectAs<PDFOutline>(item.get());
    PDFTreeNodeTD* const node = outline ? getOutline(outline->getOutlineIndex()).getNode() : nullptr;
    // The index alone isn't enough, since a new bookmark may have got the index of a deleted one.
    return node && node->object == item ? node : nullptr;
}

PdfCommon::TRACK_STATE PDFOutlineEdit::PDFOutlineFindNext(OutlineTD& record) {
    if (!document_ || levels_.empty()) {
        return PdfCommon::TRACK_NONE;
    }
    const PDFTreeNodeTD* const last = nodeOf(levels_.back().reported);
    // While the last reported bookmark is in the tree, its present neighbour counts, so siblings
    // inserted behind it meanwhile are found. If it has been deleted, the walk goes on at the
    // neighbour remembered by report(): after A in A, B, C is deleted, B comes next.
    PDFTreeNodeTD* const next = last ? last->nextSibling : nodeOf(levels_.back().next);
    // The end of a level is told once. The next call goes on at the level above. Callers rely on it.
    if (!itemOf(next)) {
        levels_.pop_back();
        return PdfCommon::TRACK_NONE;
    }
    report(*next, record);
    return PdfCommon::TRACK_FOUND;
}

// Returns one more than the highest index in use, thus 1 when there are no bookmarks, and 0
// without a document.
unsigned PDFOutlineEdit::getOutlineMaxIndex() {
    return document_ ? nextIndex(outlineOf(*document_)) : 0;
}

// Bookmarks below a closed one aren't counted. Without bookmarks the map has no entry for the top
// level, and the lookup makes one with 0.
int PDFOutlineEdit::getOutlinesCount() {
    return document_ ? visibleBelow(outlineOf(*document_).outlineTree)[nullptr] : 0;
}

PDFOutline* PDFOutlineEdit::getFirst() {
    return document_ ? itemOf(outlineTreeBegin().getNode()) : nullptr;
}

PDFOutline* PDFOutlineEdit::getLast() {
    // The top level is a ring: the last item stands before the end.
    return document_ ? itemOf(outlineTreeEnd().getNode()->prevSibling) : nullptr;
}

PDFIterator PDFOutlineEdit::outlineTreeBegin() {
    return document_ ? outlineOf(*document_).outlineTree.begin() : PDFIterator();
}

PDFIterator PDFOutlineEdit::outlineTreeEnd() {
    return document_ ? outlineOf(*document_).outlineTree.end() : PDFIterator();
}

bool PDFOutlineEdit::outPutOutline() {
    if (!document_ || treatType_ < 0 || treatType_ > 2) {
        return false;
    }
    if (treatType_ == 2) {
        return PdfDeleteOutline(0) == OUTLINE_DONE;
    }
    OutlineState& outline = outlineOf(*document_);
    const bool pagesDeleted = (document_->pages.pageEditFlags & PageListState::PAGE_DELETED) != 0;
    // Type 0 has work to do only after an edit of the bookmarks or the deletion of a page. Type 1
    // always checks all bookmarks.
    if (treatType_ == 0 && !outline.edited && !pagesDeleted) {
        return true;
    }
    PDFTree& tree = outline.outlineTree;
    // Collected first, because erasing a node during the walk would destroy the node under the
    // iterator.
    std::vector<PDFIterator> unused;
    for (PDFIterator it = tree.begin(); it != tree.end(); ++it) {
        if (!itemOf(it.getNode())->isUsed()) {
            unused.push_back(it);
        }
    }
    for (const PDFIterator& it : unused) {
        if (treatType_ == 0) {
            itemOf(it.getNode())->setOutlineUnUsed();
        } else {
            // The children must move up before the other two calls, which would otherwise forget
            // and erase them as well. An unused child has its own place in `unused` and is handled
            // later at its new level.
            tree.flatten(it);
            forget(it);
            tree.erase(it);
        }
    }
    return true;
}

void PDFOutlineEdit::treatOutlineRalations() {
    if (!document_) {
        return;
    }
    PDFTree& tree = outlineOf(*document_).outlineTree;
    PDFDocument* const owner = document_->owner;
    PDFDictionary* const catalog = document_->getCatalog();
    if (!catalog) {
        return;
    }
    if (!getFirst()) {
        const auto* const root = objectAs<PDFIndirect>(catalog->getValueOf("/Outlines"));
        // Only a root that is an object of its own and can be found is left out of the save. A
        // direct dictionary goes away with the entry.
        if (root && document_->getOutlines()) {
            document_->outline.erasedItems.insert(root->getReference());
        }
        catalog->remove("/Outlines");
        return;
    }
    PDFSmartPtr<PDFDictionary> root(document_->getOutlines());
    if (!root) {
        root = new PDFDictionary("/Outlines");
    }
    // The top-level bookmarks need a reference to the root for their "/Parent", so a direct or new
    // root becomes an object of its own. The line below relies on finding a reference here.
    if (!objectAs<PDFIndirect>(catalog->getValueOf("/Outlines")) || !document_->getOutlines()) {
        catalog->put("/Outlines", document_->addObject(root.get()).get());
    }
    const IndirectObj rootReference = objectAs<PDFIndirect>(catalog->getValueOf("/Outlines"))->getReference();

    auto counts = visibleBelow(tree);
    putLink(*root, "/First", tree.begin().getNode(), owner);
    putLink(*root, "/Last", tree.end().getNode()->prevSibling, owner);
    putCount(*root, counts[nullptr]);
    for (PDFIterator it = tree.begin(); it != tree.end(); ++it) {
        const PDFTreeNodeTD* const node = it.getNode();
        PDFOutline* const item = itemOf(node);
        PDFDictionary& dictionary = *item->getOutlineDic();
        putLink(dictionary, "/First", node->firstChild, owner);
        putLink(dictionary, "/Last", node->lastChild, owner);
        // The neighbour of the first or last root is the sentinel, which has no item, so the ring
        // isn't written to the file.
        putLink(dictionary, "/Prev", node->prevSibling, owner);
        putLink(dictionary, "/Next", node->nextSibling, owner);
        PDFOutline* const parent = itemOf(node->parent);
        putLink(dictionary, "/Parent", parent ? parent->getReference() : rootReference, owner);
        // A negative count marks a closed bookmark: with three bookmarks that would show when
        // opened, it gets -3. A bookmark without children gets 0 from the map, which removes the
        // key.
        putCount(dictionary, item->isOpened() ? counts[node] : -counts[node]);
    }
}

}  // namespace PDF_Base
