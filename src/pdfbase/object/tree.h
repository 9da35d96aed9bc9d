#pragma once

#include <cstdint>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

// A node of a PDFTree. Only the tree makes and destroys nodes.
struct PDFCORE_EXPORT PDFTreeNodeTD {
    PDFTreeNodeTD* parent = nullptr;  // null for a root
    PDFTreeNodeTD* firstChild = nullptr;
    PDFTreeNodeTD* lastChild = nullptr;
    // A row of children begins and ends with null. The roots form a ring instead: the sentinel, an extra node
    // that marks the end of the tree, stands between the last root and the first.
    PDFTreeNodeTD* prevSibling = nullptr;
    PDFTreeNodeTD* nextSibling = nullptr;
    PDFSmartPtr<PDFObject> object;

    bool isSentinel() const { return sentinel_; }

private:
    friend class PDFTree;
    explicit PDFTreeNodeTD(const PDFSmartPtr<PDFObject>& held) : object(held) {}
    PDFTreeNodeTD(const PDFTreeNodeTD&) = delete;
    PDFTreeNodeTD& operator=(const PDFTreeNodeTD&) = delete;
    ~PDFTreeNodeTD() = default;

    bool sentinel_ = false;
};

enum TreeNodeTypeE : std::int32_t {
    TREE_PRE_ORDER = 0,
    TREE_SIBLINGS = 1,
};

// A position in a tree that moves over all nodes in pre-order, or along one row of siblings. It stays usable
// as long as its node exists.
class PDFCORE_EXPORT PDFIterator {
public:
    PDFIterator() = default;
    PDFIterator(PDFTreeNodeTD* node, TreeNodeTypeE type);
    PDFIterator(const PDFIterator&) = default;
    // The next two functions take the position of `other`, with one exception. `other` may walk along
    // siblings and stand behind the last one. An iterator for pre-order then goes to the next node that is
    // neither one of these siblings nor below one of them. For an assignment, the type before the assignment
    // decides this; afterwards the iterator has the type of `other`.
    PDFIterator(const PDFIterator& other, TreeNodeTypeE type);
    PDFIterator& operator=(const PDFIterator& other);

    // Iterators are equal when they stand on the same node.
    bool operator==(const PDFIterator& other) const { return node_ == other.node_; }

    // Returns the pointer in the node, so callers can give the node another object. The iterator must stand
    // on a node.
    PDFSmartPtr<PDFObject>& operator*() const { return node_->object; }
    PDFSmartPtr<PDFObject>& operator->() const { return node_->object; }

    // The next ++ in pre-order skips all nodes below this node.
    void skipChildren() { skipChildren_ = true; }

    PDFIterator& operator++();
    PDFIterator& operator--();
    PDFIterator& operator+=(unsigned steps);
    PDFIterator& operator-=(unsigned steps);

    PDFTreeNodeTD* getNode() const { return node_; }

private:
    PDFTreeNodeTD* lastSibling() const { return parentNode_ ? parentNode_->lastChild : nullptr; }
    void setParent() { parentNode_ = node_ ? node_->parent : nullptr; }
    void place(const PDFIterator& other, TreeNodeTypeE type);

    TreeNodeTypeE type_ = TREE_PRE_ORDER;
    PDFTreeNodeTD* node_ = nullptr;
    PDFTreeNodeTD* parentNode_ = nullptr;  // the row's parent, even when node_ is behind the row
    bool skipChildren_ = false;
};

// An ordered tree with any number of roots. Each node can hold an object. Copies of a tree share the objects.
class PDFCORE_EXPORT PDFTree {
public:
    PDFTree();
    explicit PDFTree(const PDFSmartPtr<PDFObject>& root);
    explicit PDFTree(const PDFIterator& from);  // a copy of that subtree
    PDFTree(const PDFTree& other);
    PDFTree& operator=(const PDFTree& other);
    ~PDFTree();

    PDFIterator begin() const { return {head_->nextSibling, TREE_PRE_ORDER}; }
    PDFIterator end() const { return {head_, TREE_PRE_ORDER}; }
    // Returns the first child of a node; the null iterator when the node has no children. To walk along the
    // children, make an iterator of the type TREE_SIBLINGS from the result. That walk ends at the null
    // iterator.
    PDFIterator begin(const PDFIterator& it) const;
    PDFIterator end(const PDFIterator&) const { return {}; }

    PDFIterator setRoot(const PDFSmartPtr<PDFObject>& object);  // a new first root

    // When there is no such sibling, returns the null iterator, or end() for a root.
    PDFIterator nextSibling(const PDFIterator& it) const;
    PDFIterator previousSibling(const PDFIterator& it) const;
    PDFIterator getChild(const PDFIterator& it, unsigned index) const;
    PDFTreeNodeTD* getParent(const PDFIterator& it) const;

    unsigned childrenSize(const PDFIterator& it) const;
    unsigned siblingsSize(const PDFIterator& it) const;  // the node and its siblings behind it
    unsigned index(const PDFIterator& it) const;         // among its siblings
    int size() const;
    bool isValid(const PDFIterator& it) const;  // stands on a node with an object

    // From here on, the functions that return a node return the new node, or the first node that was moved.
    // They change nothing and return null when an iterator doesn't stand on a node although one is needed, or
    // when a node would get below itself.
    PDFTreeNodeTD* appendChild(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object);
    PDFTreeNodeTD* appendChild(const PDFIterator& it) { return appendChild(it, PDFSmartPtr<PDFObject>()); }
    PDFTreeNodeTD* appendChild(const PDFIterator& it, const PDFIterator& from);  // a copy of that subtree
    // Inserts before `it`, or, when `it` is end(), behind the last root.
    PDFTreeNodeTD* insert(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object);
    PDFTreeNodeTD* insertAfter(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object);
    PDFTreeNodeTD* insertSubtree(const PDFIterator& it, const PDFIterator& from);
    PDFTreeNodeTD* insertAfterSubtree(const PDFIterator& it, const PDFIterator& from);

    // Copies the siblings from `from` on with all nodes below them, and stops before `to`. Copies nothing
    // when `to` is a node that doesn't follow `from` among the siblings.
    PDFTree subtree(const PDFIterator& from, const PDFIterator& to) const;
    void subtree(PDFTree& tree, const PDFIterator& from, const PDFIterator& to) const;

    void erase(const PDFIterator& it);
    void eraseChildren(const PDFIterator& it);
    void clear();

    // Makes the children the siblings right behind their parent. Returns the node of `it`.
    PDFTreeNodeTD* flatten(const PDFIterator& it);
    // Exchanges a node with its next sibling; the last root goes to the front.
    void swap(const PDFIterator& it);
    // Both functions move nodes behind the last child of `it`. The first one moves all children of `from`,
    // and returns the node of `it` when there are none. The second one moves the siblings from `first` on
    // that stand before `last`. It moves nothing when `last` is a node that doesn't follow `first`.
    PDFTreeNodeTD* addChildren(const PDFIterator& it, const PDFIterator& from);
    PDFTreeNodeTD* addChildren(const PDFIterator& it, const PDFIterator& first, const PDFIterator& last);

private:
    using Node = PDFTreeNodeTD;

    void initRoot();
    void copy(const PDFTree& other);

    static void link(Node* first, Node* last, Node* parent, Node* previous, Node* next);
    // The next three link a new node and return it.
    static Node* asLastChild(Node* parent, Node* node);
    static Node* inFrontOf(Node* next, Node* node);
    static Node* behind(Node* previous, Node* node);
    static void unlink(Node* first, Node* last);
    static Node* copyOf(const Node* from);
    static void destroy(Node* node);

    Node* head_;  // the sentinel
};

}  // namespace PDF_Base
