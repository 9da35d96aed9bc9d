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
    // An iterator along siblings may stand behind the last sibling. When such an iterator is copied or
    // assigned to a pre-order iterator, the result stands on the next node that is neither in the row nor
    // below it. An assignment copies the type, too.
    PDFIterator(const PDFIterator& other, TreeNodeTypeE type);
    PDFIterator& operator=(const PDFIterator& other);

    // Iterators are equal when they stand on the same node.
    bool operator==(const PDFIterator& other) const { return node_ == other.node_; }

    // The node's own pointer to its object, which may be replaced. There must be a node.
    PDFSmartPtr<PDFObject>& operator*() const { return node_->object; }
    PDFSmartPtr<PDFObject>& operator->() const { return node_->object; }

    // Makes the next step in pre-order pass over the children of this node.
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

// An ordered tree with any number of roots, each node holding an object. Copies of trees share the objects.
//
// Functions that make or move a node return this node; flatten() returns its argument. They change nothing
// and return null for a null iterator, for end() where a node is needed, and when a node would get below
// itself.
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

    PDFTreeNodeTD* appendChild(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object);
    PDFTreeNodeTD* appendChild(const PDFIterator& it) { return appendChild(it, PDFSmartPtr<PDFObject>()); }
    PDFTreeNodeTD* appendChild(const PDFIterator& it, const PDFIterator& from);  // a copy of that subtree
    // Inserts before `it`, or, when `it` is end(), behind the last root.
    PDFTreeNodeTD* insert(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object);
    PDFTreeNodeTD* insertAfter(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object);
    PDFTreeNodeTD* insertSubtree(const PDFIterator& it, const PDFIterator& from);
    PDFTreeNodeTD* insertAfterSubtree(const PDFIterator& it, const PDFIterator& from);

    // Copies the siblings from `from` on with all nodes below them, and stops before `to`.
    PDFTree subtree(const PDFIterator& from, const PDFIterator& to) const;
    void subtree(PDFTree& tree, const PDFIterator& from, const PDFIterator& to) const;

    void erase(const PDFIterator& it);
    void eraseChildren(const PDFIterator& it);
    void clear();

    // The children become the siblings right behind their parent.
    PDFTreeNodeTD* flatten(const PDFIterator& it);
    // Exchanges a node with its next sibling; the last root goes to the front.
    void swap(const PDFIterator& it);
    // Move nodes behind the last child of `it`: all children of `from`, or the siblings from `first` on that
    // stand before `last`.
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
