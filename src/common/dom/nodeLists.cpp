/*
 * Walks nodes in list order or document order, using the links of the tree. WalkedNodeList builds
 * length and index access on getFirstNode() and getNextNode(), TreeNodeList finds its neighbours
 * by climbing and descending, and LxNodeIterator keeps a position in such a collection. The lists
 * here store no nodes, so they follow changes of the tree, but each length or index costs a new
 * walk.
 */
#include "common/dom/nodeLists.h"

#include "common/dom/LxNodeIterator.h"

namespace TrelCommon {

namespace {

LxNode* lastBelow(LxNode* node) {
    while (LxNode* last = node->getLastChild()) {
        node = last;
    }
    return node;
}

}  // namespace

LxNodeIterator LxNodeIterable::getIterator() const {
    return LxNodeIterator(this);
}

int WalkedNodeList::getLength() const {
    int length = 0;
    for (LxNode* node = getFirstNode(); node; node = getNextNode(node)) {
        ++length;
    }
    return length;
}

// Returns null for a negative index or one past the end. Index 2 takes two steps from the first
// node.
LxNode* WalkedNodeList::item(int index) const {
    LxNode* node = index < 0 ? nullptr : getFirstNode();
    while (node && index-- > 0) {
        node = getNextNode(node);
    }
    return node;
}

// Filter::none also lets text nodes through. The namespace is compared last, since finding it may
// mean a search through the ancestors.
bool TreeNodeList::passes(const LxNode& node) const {
    const auto fits = [this](LxName wanted, LxName found) { return wanted == any_ || wanted == found; };
    return filter_ == Filter::none ||
           (node.getNodeType() == LxNode::ELEMENT_NODE && fits(name_, node.getLocalName()) &&
            (filter_ == Filter::name || fits(namespaceUri_, node.getNamespaceUri())));
}

// Tries the first child, then the next sibling, then the siblings of the ancestors up to the root.
// With root r, its children a and b, and a1 in a, the order from r is a, a1, b, null.
LxNode* TreeNodeList::getNextNode(LxNode* node) const {
    do {
        LxNode* next = node->getFirstChild();
        while (!next && node != root_) {
            next = node->getNextSibling();
            // The parent is null when the node has been taken out of the tree.
            if (!next && !(node = node->getParentNode())) {
                return nullptr;
            }
        }
        node = next;
    } while (node && !passes(*node));
    return node;
}

// The reverse of getNextNode(): from b it goes to a1, then a. Reaching the root means that there
// is no earlier node.
LxNode* TreeNodeList::getPreviousNode(LxNode* node) const {
    do {
        LxNode* const previous = node->getPreviousSibling();
        node = previous ? lastBelow(previous) : node->getParentNode();
    } while (node && node != root_ && !passes(*node));
    return node == root_ ? nullptr : node;
}

LxNode* TreeNodeList::getLastNode() const {
    LxNode* const last = lastBelow(const_cast<LxNode*>(root_));
    return last == root_ ? nullptr : passes(*last) ? last : getPreviousNode(last);
}

LxNodeIterator::LxNodeIterator(const LxNodeIterable* collection)
    : collection_(collection), current_(collection ? collection->getFirstNode() : nullptr) {}

// With `start`, the first node returned is the one after it. current_ is computed from
// collection_, so the class must declare collection_ first.
LxNodeIterator::LxNodeIterator(const LxNode* node, LxNode* start)
    : collection_(node->getDescendantNodes()),
      current_(start ? collection_->getNextNode(start) : collection_->getFirstNode()) {}

LxNode* LxNodeIterator::nextNode() {
    LxNode* const node = current_;
    current_ = node ? collection_->getNextNode(node) : nullptr;
    return node;
}

// A null current_ stands for the end, from where the step goes to the last node. Ask
// hasPreviousNode() first, because a step back from the first node also gives null.
LxNode* LxNodeIterator::previousNode() {
    if (collection_) {
        current_ = current_ ? collection_->getPreviousNode(current_) : collection_->getLastNode();
    }
    return current_;
}

// In an empty list both sides are null, so the result is false; at the end of a filled list it is
// true.
bool LxNodeIterator::hasPreviousNode() const {
    return collection_ && current_ != collection_->getFirstNode();
}

void LxNodeIterator::setToStart() {
    current_ = collection_ ? collection_->getFirstNode() : nullptr;
}

}  // namespace TrelCommon
