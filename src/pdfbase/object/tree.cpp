/*
 * Keeps a forest of nodes that are tied together by parent, child and sibling pointers, and walks
 * it in pre-order or along one row. The roots and a sentinel form a ring, so a root has a
 * neighbour on both sides, while a row of children ends in null. The editing functions check their
 * iterators first, then change the rows through link() and unlink(). destroy() gets nodes that are
 * in no row. Iterators hold plain pointers, so an iterator to an erased node must not be used
 * again.
 */
#include "pdfbase/object/tree.h"

#include <memory>
#include <utility>

// All changes link or unlink a row of siblings. Copies are complete before they are linked, so a subtree may
// be copied into itself. No function calls itself, because a file may nest its bookmarks very deeply.

namespace PDF_Base {

namespace {

// Filters out the sentinel as well as null. The sentinel stands for the end and must not be
// copied, erased or given children.
PDFTreeNodeTD* nodeOf(const PDFIterator& it) {
    PDFTreeNodeTD* node = it.getNode();
    return node && !node->isSentinel() ? node : nullptr;
}

bool isRowEnd(const PDFTreeNodeTD* node) {
    return !node || node->isSentinel();
}

// Returns the last sibling before `end`. Null and the sentinel stand for the end of the row. Returns null
// when `end` doesn't follow `first` in its row.
PDFTreeNodeTD* lastBefore(PDFTreeNodeTD* first, const PDFTreeNodeTD* end) {
    PDFTreeNodeTD* last = first;
    while (last->nextSibling != end) {
        // The row is over before `end` was met, which is right if `end` itself means the end of a
        // row. In the row A B C, `first` A gives B for `end` C and C for null, but `first` C with
        // `end` A gives null.
        if (isRowEnd(last->nextSibling)) {
            return isRowEnd(end) ? last : nullptr;
        }
        last = last->nextSibling;
    }
    return last;
}

}  // namespace

PDFIterator::PDFIterator(PDFTreeNodeTD* node, TreeNodeTypeE type) : type_(type), node_(node) {
    setParent();
}

PDFIterator::PDFIterator(const PDFIterator& other, TreeNodeTypeE type) {
    place(other, type);
    type_ = type;
}

PDFIterator& PDFIterator::operator=(const PDFIterator& other) {
    if (this != &other) {
        place(other, type_);
        type_ = other.type_;
    }
    return *this;
}

void PDFIterator::place(const PDFIterator& other, TreeNodeTypeE type) {
    node_ = other.node_;
    skipChildren_ = false;
    // No node but a known parent: the other iterator has run past the last child of that parent.
    if (!node_ && other.parentNode_) {
        // In pre-order, the place behind a row is the node that follows the last sibling and all
        // below it. If A has the children B and C and the next root is D, an iterator past C moves
        // to D. When the row has no nodes left, the search starts from the parent, whose children
        // are skipped.
        if (other.type_ == TREE_SIBLINGS && type == TREE_PRE_ORDER) {
            node_ = other.lastSibling() ? other.lastSibling() : other.parentNode_;
            type_ = TREE_PRE_ORDER;
            skipChildren();
            ++*this;
        } else {
            // Keeps the parent, so that the iterator still knows its row and can step back into
            // it.
            parentNode_ = other.parentNode_;
            return;
        }
    }
    setParent();
}

PDFIterator& PDFIterator::operator++() {
    if (!node_) {
        return *this;
    }
    if (type_ == TREE_SIBLINGS) {
        // parentNode_ isn't renewed here. Past the last child it still names the parent, and
        // operator--() can find the way back to the last sibling.
        node_ = node_->nextSibling;
    } else if (type_ == TREE_PRE_ORDER) {
        if (node_->firstChild && !skipChildren_) {
            node_ = node_->firstChild;
        } else {
            // Goes up until a node has a next sibling. In A(B, C(D)), E the walk is A B C D E:
            // from D it climbs over C to A and goes on to E. Behind the last root comes the
            // sentinel, and one more step leads to the first root again, so a loop has to compare
            // with end().
            while (node_ && !node_->nextSibling) {
                node_ = node_->parent;
            }
            node_ = node_ ? node_->nextSibling : nullptr;
        }
        // The request to skip children holds for one step.
        skipChildren_ = false;
        setParent();
    }
    return *this;
}

PDFIterator& PDFIterator::operator--() {
    if (type_ == TREE_SIBLINGS) {
        node_ = node_ ? node_->prevSibling : lastSibling();
    } else if (type_ == TREE_PRE_ORDER && node_) {
        // The reverse of pre-order: the node before is the deepest last descendant of the previous
        // sibling or, without such a sibling, the parent. In A(B, C(D)), E the step back from E
        // goes through A and C to D.
        if (node_->prevSibling) {
            node_ = node_->prevSibling;
            while (node_->lastChild) {
                node_ = node_->lastChild;
            }
        } else {
            node_ = node_->parent;
        }
        setParent();
    }
    return *this;
}

PDFIterator& PDFIterator::operator+=(unsigned steps) {
    for (; steps > 0; --steps) {
        ++*this;
    }
    return *this;
}

PDFIterator& PDFIterator::operator-=(unsigned steps) {
    for (; steps > 0; --steps) {
        --*this;
    }
    return *this;
}

// Puts the nodes from `first` to `last`, which must be new or unlinked, between `previous` and `next`. Null
// for `previous` or `next` means that there is no such neighbour.
void PDFTree::link(Node* first, Node* last, Node* parent, Node* previous, Node* next) {
    // The nodes from `first` to `last` must already be chained to each other, because the loop
    // follows their sibling pointers.
    for (Node* node = first; node; node = node == last ? nullptr : node->nextSibling) {
        node->parent = parent;
    }
    // Among the roots, `previous` and `next` are real nodes, if need be both the sentinel. So the
    // parent's child pointers are used in rows of children alone.
    first->prevSibling = previous;
    last->nextSibling = next;
    (previous ? previous->nextSibling : parent->firstChild) = first;
    (next ? next->prevSibling : parent->lastChild) = last;
}

PDFTree::Node* PDFTree::asLastChild(Node* parent, Node* node) {
    link(node, node, parent, parent->lastChild, nullptr);
    return node;
}

PDFTree::Node* PDFTree::inFrontOf(Node* next, Node* node) {
    // With the sentinel as `next`, the node becomes the last root.
    link(node, node, next->parent, next->prevSibling, next);
    return node;
}

PDFTree::Node* PDFTree::behind(Node* previous, Node* node) {
    link(node, node, previous->parent, previous, previous->nextSibling);
    return node;
}

void PDFTree::unlink(Node* first, Node* last) {
    // The neighbours are read before anything changes. A missing one means that the parent's first
    // or last child pointer has to move instead.
    Node* const previous = first->prevSibling;
    Node* const next = last->nextSibling;
    (previous ? previous->nextSibling : first->parent->firstChild) = next;
    (next ? next->prevSibling : last->parent->lastChild) = previous;
    // Cuts the outer ends alone. The chain inside stays whole for a later link(), and the nodes
    // keep their old parent pointers.
    first->prevSibling = last->nextSibling = nullptr;
}

// Destroys an unlinked node and all below it, children first.
void PDFTree::destroy(Node* node) {
    Node* current = node;
    while (current) {
        if (Node* child = current->firstChild) {
            // Each child is taken off its parent's list before the walk goes down to it. When the
            // walk comes back, firstChild names the next child to destroy, so no stack is needed.
            // A(B(C), D) is deleted in the order C, B, D, A.
            current->firstChild = child->nextSibling;
            current = child;
        } else {
            // The top node may still name its former parent, which must survive, so the walk ends
            // here.
            Node* const parent = current == node ? nullptr : current->parent;
            delete current;
            current = parent;
        }
    }
}

PDFTree::Node* PDFTree::copyOf(const Node* from) {
    struct Destroy {
        void operator()(Node* node) const { destroy(node); }
    };
    // Owns the unfinished copy, so its nodes are freed if a later allocation throws. The new nodes
    // get the objects of the old ones, and no object is cloned.
    std::unique_ptr<Node, Destroy> copy(new Node(from->object));
    const Node* source = from;
    Node* target = copy.get();
    while (true) {
        if (source->firstChild) {
            source = source->firstChild;
        } else {
            // Stops at `from`, so the siblings of the top node aren't copied. `target` goes up in
            // step with `source` and stays its copy.
            while (source != from && !source->nextSibling) {
                source = source->parent;
                target = target->parent;
            }
            if (source == from) {
                return copy.release();
            }
            source = source->nextSibling;
            // A new sibling hangs below the same parent, so the target goes up one level first. On
            // the way down it stays, because it is the new parent already.
            target = target->parent;
        }
        target = asLastChild(target, new Node(source->object));
    }
}

void PDFTree::initRoot() {
    head_ = new Node(nullptr);
    head_->sentinel_ = true;
    // A sentinel linked to itself is the empty tree.
    head_->prevSibling = head_->nextSibling = head_;
}

PDFTree::PDFTree() {
    initRoot();
}

// After the delegated constructor has finished, the destructor runs even if adding the root
// throws.
PDFTree::PDFTree(const PDFSmartPtr<PDFObject>& root) : PDFTree() {
    setRoot(root);
}

PDFTree::PDFTree(const PDFIterator& from) : PDFTree() {
    insertSubtree(end(), from);
}

PDFTree::PDFTree(const PDFTree& other) : PDFTree() {
    copy(other);
}

PDFTree& PDFTree::operator=(const PDFTree& other) {
    // copy() clears this tree first, which would destroy the source of a self-assignment.
    if (this != &other) {
        copy(other);
    }
    return *this;
}

PDFTree::~PDFTree() {
    clear();
    delete head_;
}

void PDFTree::copy(const PDFTree& other) {
    clear();
    for (Node* root = other.head_->nextSibling; root != other.head_; root = root->nextSibling) {
        insertSubtree(end(), PDFIterator(root, TREE_PRE_ORDER));
    }
}

PDFIterator PDFTree::begin(const PDFIterator& it) const {
    return getChild(it, 0);
}

PDFIterator PDFTree::setRoot(const PDFSmartPtr<PDFObject>& object) {
    // Existing roots stay: the new one is put in front of them.
    return {insert(begin(), object), TREE_PRE_ORDER};
}

PDFIterator PDFTree::nextSibling(const PDFIterator& it) const {
    return {it.getNode() ? it.getNode()->nextSibling : nullptr, TREE_PRE_ORDER};
}

PDFIterator PDFTree::previousSibling(const PDFIterator& it) const {
    return {it.getNode() ? it.getNode()->prevSibling : nullptr, TREE_PRE_ORDER};
}

PDFIterator PDFTree::getChild(const PDFIterator& it, unsigned index) const {
    Node* child = it.getNode() ? it.getNode()->firstChild : nullptr;
    for (; child && index > 0; --index) {
        child = child->nextSibling;
    }
    return {child, TREE_PRE_ORDER};
}

PDFTreeNodeTD* PDFTree::getParent(const PDFIterator& it) const {
    return it.getNode() ? it.getNode()->parent : nullptr;
}

unsigned PDFTree::childrenSize(const PDFIterator& it) const {
    return siblingsSize(begin(it));
}

unsigned PDFTree::siblingsSize(const PDFIterator& it) const {
    unsigned count = 0;
    // Counts from the given node onwards. In the row A B C, B gives 2.
    for (const Node* node = it.getNode(); !isRowEnd(node); node = node->nextSibling) {
        ++count;
    }
    return count;
}

unsigned PDFTree::index(const PDFIterator& it) const {
    unsigned count = 0;
    if (const Node* node = nodeOf(it)) {
        while (!isRowEnd(node = node->prevSibling)) {
            ++count;
        }
    }
    return count;
}

int PDFTree::size() const {
    int count = 0;
    // Walks the whole tree on each call.
    for (PDFIterator it = begin(); it != end(); ++it) {
        ++count;
    }
    return count;
}

bool PDFTree::isValid(const PDFIterator& it) const {
    return nodeOf(it) && *it;
}

PDFTreeNodeTD* PDFTree::appendChild(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object) {
    return nodeOf(it) ? asLastChild(nodeOf(it), new Node(object)) : nullptr;
}

PDFTreeNodeTD* PDFTree::appendChild(const PDFIterator& it, const PDFIterator& from) {
    return nodeOf(it) && nodeOf(from) ? asLastChild(nodeOf(it), copyOf(nodeOf(from))) : nullptr;
}

PDFTreeNodeTD* PDFTree::insert(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object) {
    // Accepts the sentinel, so inserting at end() adds a last root. insertAfter() rejects it.
    return it.getNode() ? inFrontOf(it.getNode(), new Node(object)) : nullptr;
}

PDFTreeNodeTD* PDFTree::insertSubtree(const PDFIterator& it, const PDFIterator& from) {
    return it.getNode() && nodeOf(from) ? inFrontOf(it.getNode(), copyOf(nodeOf(from))) : nullptr;
}

PDFTreeNodeTD* PDFTree::insertAfter(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object) {
    return nodeOf(it) ? behind(nodeOf(it), new Node(object)) : nullptr;
}

PDFTreeNodeTD* PDFTree::insertAfterSubtree(const PDFIterator& it, const PDFIterator& from) {
    return nodeOf(it) && nodeOf(from) ? behind(nodeOf(it), copyOf(nodeOf(from))) : nullptr;
}

PDFTree PDFTree::subtree(const PDFIterator& from, const PDFIterator& to) const {
    PDFTree tree;
    Node* const first = nodeOf(from);
    // `to` is excluded and must follow in the same row, otherwise the result is empty. From B to D
    // in the row A B C D copies B and C, which become roots.
    if (!first || from == to || !lastBefore(first, to.getNode())) {
        return tree;
    }
    for (Node* node = first; node != to.getNode() && !isRowEnd(node); node = node->nextSibling) {
        tree.insertSubtree(tree.end(), PDFIterator(node, TREE_PRE_ORDER));
    }
    return tree;
}

void PDFTree::subtree(PDFTree& tree, const PDFIterator& from, const PDFIterator& to) const {
    // The copies are complete before `tree` changes, so it may be the tree that is being copied.
    // The swap hands its old nodes to `copies`, whose destructor frees them.
    PDFTree copies = subtree(from, to);
    std::swap(tree.head_, copies.head_);
}

void PDFTree::erase(const PDFIterator& it) {
    if (Node* const node = nodeOf(it)) {
        // destroy() doesn't repair neighbours, so the node has to leave its row first.
        unlink(node, node);
        destroy(node);
    }
}

void PDFTree::eraseChildren(const PDFIterator& it) {
    while (it.getNode() && it.getNode()->firstChild) {
        // The first child is looked up anew in each round, because the last one was just deleted.
        erase(begin(it));
    }
}

void PDFTree::clear() {
    while (begin() != end()) {
        erase(begin());
    }
}

PDFTreeNodeTD* PDFTree::flatten(const PDFIterator& it) {
    Node* const node = nodeOf(it);
    if (node && node->firstChild) {
        Node* const first = node->firstChild;
        Node* const last = node->lastChild;
        // Both ends are read before this call, which sets the node's child pointers to null. A(B,
        // C), D becomes A, B, C, D, and whatever is below B and C moves with them.
        unlink(first, last);
        link(first, last, node->parent, node, node->nextSibling);
    }
    return node;
}

void PDFTree::swap(const PDFIterator& it) {
    Node* const node = nodeOf(it);
    Node* const next = node ? node->nextSibling : nullptr;
    if (next) {
        Node* const parent = node->parent;
        unlink(node, node);
        // The node moves behind its next sibling with all its children: swapping A in the row A B
        // C gives B A C. A last child stays where it is.
        link(node, node, parent, next, next->nextSibling);
    }
}

PDFTreeNodeTD* PDFTree::addChildren(const PDFIterator& it, const PDFIterator& from) {
    const PDFIterator first = begin(from);
    // Moves the children, unlike appendChild(), which copies. Without children, the target node
    // itself is returned.
    return first.getNode() ? addChildren(it, first, end(from)) : nodeOf(it);
}

PDFTreeNodeTD* PDFTree::addChildren(const PDFIterator& it, const PDFIterator& first,
                                    const PDFIterator& last) {
    Node* const parent = nodeOf(it);
    Node* const begin = nodeOf(first);
    if (!parent || !begin || first == last) {
        return parent ? begin : nullptr;
    }
    // All checks come before the first change, so a refused call leaves both rows as they were.
    Node* const end = lastBefore(begin, last.getNode());
    if (!end) {
        return nullptr;
    }
    // A node can't be moved below itself. So the target must not be a moved node or stand below one. `above`
    // goes up from the target until it has the same parent as the moved nodes. It must not be one of them.
    const Node* above = parent;
    // With R(A(X), B), moving A and B below X climbs from X to A. A has the parent R like the
    // moved nodes and is one of them, so the call is refused.
    while (above && above->parent != begin->parent) {
        above = above->parent;
    }
    // `above` is null when the climb never met that parent, for example when the target stands
    // higher than the moved nodes. Then nothing can collide.
    for (const Node* moved = begin; above && moved != end->nextSibling; moved = moved->nextSibling) {
        if (moved == above) {
            return nullptr;
        }
    }
    unlink(begin, end);
    // lastChild is read after unlink(), because it may have been one of the moved nodes. In R(A,
    // B, C), moving A and B below R gives C, A, B.
    link(begin, end, parent, parent->lastChild, nullptr);
    return begin;
}

}  // namespace PDF_Base
