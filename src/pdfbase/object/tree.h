#pragma once

#include <cstdint>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

// A node of a PDFTree. Only the tree makes and destroys nodes.
struct PDFCORE_EXPORT PDFTreeNodeTD {
    PDFTreeNodeTD* parent = nullptr;  // null for a root
    PDFTreeNodeTD* firstChild = nullptr;
    PDFTreeNodeTD* lastChild = nullptr;
    // The first child has no previous sibling, and the last child has no next one. The roots form a ring
    // instead: the sentinel, an extra node that marks the end of the tree, stands between the last root and
    // the first.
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
    // Takes the position of `other`. After a walk along siblings, `other` may stand behind the last one. A
    // new iterator for pre-order then stands on the node that follows this sibling and all nodes below it.
    PDFIterator(const PDFIterator& other, TreeNodeTypeE type);
    // Takes the position of `other` as the constructor above would for the old type of this iterator. Then it
    // takes the type of `other`.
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
    PDFTreeNodeTD* parentNode_ = nullptr;  // still set when a walk along siblings has passed the last one
    bool skipChildren_ = false;
};

// An ordered tree with any number of roots. Each node can hold an object. Copies of a tree share the objects.
class PDFCORE_EXPORT PDFTree {
public:
    PDFTree();
    explicit PDFTree(const PDFSmartPtr<PDFObject>& root);
    explicit PDFTree(const PDFIterator& from);  // copies the node `from` and all nodes below it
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

    PDFIterator setRoot(const PDFSmartPtr<PDFObject>& object);  // adds a root in front of the others

    // When there is no such sibling, the next two functions return end() for a root, and the null iterator
    // for any other node.
    PDFIterator nextSibling(const PDFIterator& it) const;
    PDFIterator previousSibling(const PDFIterator& it) const;
    PDFIterator getChild(const PDFIterator& it, unsigned index) const;
    PDFTreeNodeTD* getParent(const PDFIterator& it) const;

    unsigned childrenSize(const PDFIterator& it) const;
    unsigned siblingsSize(const PDFIterator& it) const;  // counts the node and the siblings behind it
    unsigned index(const PDFIterator& it) const;         // among its siblings
    int size() const;
    bool isValid(const PDFIterator& it) const;  // stands on a node with an object

    // Unless a comment says otherwise, the functions from here on need iterators that stand on nodes, which
    // end() doesn't. They return the new node, or the first node that was moved. When an iterator stands on
    // no node, or when a node would be moved below itself, they change nothing and return null.
    PDFTreeNodeTD* appendChild(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object);
    PDFTreeNodeTD* appendChild(const PDFIterator& it) { return appendChild(it, PDFSmartPtr<PDFObject>()); }
    // Appends a copy of the node `from` and of all nodes below it.
    PDFTreeNodeTD* appendChild(const PDFIterator& it, const PDFIterator& from);
    // insert() and insertSubtree() insert before `it`, or behind the last root when `it` is end(). The two
    // functions for subtrees insert a copy of the node `from` and of all nodes below it.
    PDFTreeNodeTD* insert(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object);
    PDFTreeNodeTD* insertAfter(const PDFIterator& it, const PDFSmartPtr<PDFObject>& object);
    PDFTreeNodeTD* insertSubtree(const PDFIterator& it, const PDFIterator& from);
    PDFTreeNodeTD* insertAfterSubtree(const PDFIterator& it, const PDFIterator& from);

    // Copies `from` and the siblings between `from` and `to`, with all nodes below them. When `to` stands on
    // no node, copies `from` and all siblings behind it. Copies nothing when `to` stands on a node that isn't
    // a sibling behind `from`.
    PDFTree subtree(const PDFIterator& from, const PDFIterator& to) const;
    void subtree(PDFTree& tree, const PDFIterator& from, const PDFIterator& to) const;

    void erase(const PDFIterator& it);
    void eraseChildren(const PDFIterator& it);
    void clear();

    // Moves the children of a node up by one level, right behind the node. Returns the node of `it`.
    PDFTreeNodeTD* flatten(const PDFIterator& it);
    // Exchanges a node with its next sibling; the last root goes to the front.
    void swap(const PDFIterator& it);
    // Moves all children of `from` behind the last child of `it`. Returns the node of `it` when `from` has no
    // children.
    PDFTreeNodeTD* addChildren(const PDFIterator& it, const PDFIterator& from);
    // Moves `first` and the siblings between `first` and `last` behind the last child of `it`. When `last`
    // stands on no node, moves `first` and all siblings behind it. When `last` stands on `first`, moves
    // nothing and returns `first`. When `last` stands on another node that isn't a sibling behind `first`,
    // moves nothing and returns null.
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
