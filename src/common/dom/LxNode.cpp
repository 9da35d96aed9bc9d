#include "common/dom/LxNode.h"

#include <utility>

#include "common/base/sharedTexts.h"
#include "common/base/throwError.h"
#include "common/dom/LxDocument.h"
#include "common/dom/LxNodeIterator.h"
#include "common/dom/nodeLists.h"
#include "common/xml/LxXmlUtil.h"

// The structure of a tree: the children of a node form a ring, and the node points to the last one. Trees can
// be very deep, so no function in this file calls itself for the children. nodeRelations.cpp has the
// functions that compare a node with others and search around it.
namespace TrelCommon {

using icu::UnicodeString;

namespace {

enum Source {
    setNodeValueSource = 5,
    insertBeforeSource,
    replaceChildSource,
    removeChildSource,
    appendChildSource
};

[[noreturn]] void refuse(unsigned short code, int sourceId, const UnicodeString& argument) {
    throwLibError(code, sourceId, argument, LxEmptyString::EMPTY_VALUE);
}

// Whether the node is an attribute that belongs to an element. An attribute can also be a child, like any
// other node. Its parent is set in both cases, so this function searches the attributes of the parent.
bool isOwnedAttribute(const LxNode* node) {
    const LxNode* const owner =
        node->getNodeType() == LxNode::ATTRIBUTE_NODE ? node->getParentNodeFast() : nullptr;
    const LxNamedNodeMap* const attributes = owner ? owner->getAttributes() : nullptr;
    LxNode* attribute = attributes ? attributes->getFirstNode() : nullptr;
    while (attribute && attribute != node) {
        attribute = attributes->getNextNode(attribute);
    }
    return attribute;
}

}  // namespace

LxNode::~LxNode() {
    releaseChildren();
}

LxName LxNode::getNodeName() const {
    return LxXmlUtil::makeQName(getPrefix(), getLocalName());
}

void LxNode::setNodeValue(const LxValue&) {
    refuse(2059, setNodeValueSource, getTypeName());
}

LxPtr<LxNode> LxNode::cloneNode(bool) const {
    return nullptr;
}

LxNode* LxNode::appendChildText(const UnicodeString& text) {
    const LxPtr<LxNode> node = ownerDocument_->createTextNodeElement(text, this);
    return node ? appendChild(node.get()) : nullptr;
}

// Takes the children from their parent. They become a chain that ends with null.
LxNode* LxNode::takeChildren(LxNode& parent) {
    LxNode* const last = std::exchange(parent.lastChild_, nullptr);
    LxNode* const first = last ? std::exchange(last->nextSibling_, nullptr) : nullptr;
    for (LxNode* node = first; node; node = node->nextSibling_) {
        node->parent_ = node->previousSibling_ = nullptr;
    }
    return first;
}

void LxNode::removeAllChildNodes() {
    noteRemoval();
    releaseChildren();
}

void LxNode::noteRemoval() {
    if (ownerDocument_) {
        ownerDocument_->removals_.fetch_add(1, std::memory_order_relaxed);
    }
}

void LxNode::releaseChildren() {
    for (LxNode* waiting = takeChildren(*this); waiting;) {
        LxNode* const node = waiting;
        waiting = std::exchange(node->nextSibling_, nullptr);
        // The children of a node that is going to be deleted are released in this loop. Otherwise the node's
        // destructor would release them, and would call itself for each level of the tree.
        if (LxNode* const last = node->lastChild_; last && node->getRefCount() <= 1) {
            LxNode* const first = takeChildren(*node);
            last->nextSibling_ = waiting;
            waiting = first;
        }
        node->release();
    }
}

void LxNode::checkNewChild(const LxNode* newChild, int sourceId) const {
    if (newChild->ownerDocument_ != ownerDocument_) {
        refuse(2054, sourceId, u"newChild");
    }
    if (newChild->parent_ && isOwnedAttribute(newChild)) {
        refuse(2056, sourceId, u"newChild");
    }
    // A node must not become a child of itself or of a node below it. The search for this mistake goes up to
    // the root. Most new children have no nodes below them, and need no search.
    bool& attributesHaveChildren = ownerDocument_->attributesHaveChildren_;
    attributesHaveChildren = attributesHaveChildren || getNodeType() == ATTRIBUTE_NODE;
    const bool hasNodesBelow = newChild == this || newChild->lastChild_ || attributesHaveChildren;
    if (hasNodesBelow && isDescendantOrSelfOf(newChild)) {
        refuse(2067, sourceId, u"newChild");
    }
}

void LxNode::checkChild(const LxNode* child, int sourceId, const char16_t* name) const {
    if (child->parent_ != this || isOwnedAttribute(child)) {
        refuse(2057, sourceId, name);
    }
}

// Puts the child in front of `next`, or behind all other children when `next` is null.
void LxNode::join(LxNode* newChild, LxNode* next) {
    if (newChild->parent_) {
        const LxPtr<LxNode> held(newChild);
        newChild->parent_->removeChild(newChild);
        newChild->addRef();
    } else {
        newChild->addRef();
    }
    newChild->parent_ = this;
    LxNode* const previous = next ? next->previousSibling_ : lastChild_;
    newChild->previousSibling_ = previous;
    if (next) {
        newChild->nextSibling_ = next;
        next->previousSibling_ = newChild;
        (previous ? previous : lastChild_)->nextSibling_ = newChild;
    } else {
        newChild->nextSibling_ = previous ? std::exchange(previous->nextSibling_, newChild) : newChild;
        lastChild_ = newChild;
    }
}

// Takes the child out of the tree. The result holds the reference that the tree has held.
LxPtr<LxNode> LxNode::unlink(LxNode* child) {
    noteRemoval();
    LxNode* const previous = child->previousSibling_;
    LxNode* const next = child->nextSibling_;
    if (child == lastChild_) {
        lastChild_ = previous;
    } else {
        next->previousSibling_ = previous;
    }
    if (LxNode* const before = previous ? previous : lastChild_) {
        before->nextSibling_ = next;
    }
    child->parent_ = child->nextSibling_ = child->previousSibling_ = nullptr;
    LxPtr<LxNode> result(child);
    child->removeRef();
    return result;
}

LxNode* LxNode::appendChild(LxNode* newChild) {
    if (!newChild) {
        refuse(2051, appendChildSource, u"newChild");
    }
    checkNewChild(newChild, appendChildSource);
    join(newChild, nullptr);
    return newChild;
}

LxNode* LxNode::insertBefore(LxNode* newChild, LxNode* refChild) {
    if (!newChild) {
        refuse(2051, insertBeforeSource, u"newChild");
    }
    if (!refChild) {
        return appendChild(newChild);
    }
    checkChild(refChild, insertBeforeSource, u"refChild");
    if (newChild == refChild) {
        return newChild;
    }
    checkNewChild(newChild, insertBeforeSource);
    join(newChild, refChild);
    return newChild;
}

LxPtr<LxNode> LxNode::replaceChild(LxNode* newChild, LxNode* oldChild) {
    if (!newChild || !oldChild) {
        refuse(2051, replaceChildSource, newChild ? u"oldChild" : u"newChild");
    }
    checkChild(oldChild, replaceChildSource, u"oldChild");
    if (newChild == oldChild) {
        return oldChild;
    }
    checkNewChild(newChild, replaceChildSource);
    join(newChild, oldChild);
    return unlink(oldChild);
}

LxPtr<LxNode> LxNode::removeChild(LxNode* oldChild) {
    if (!oldChild) {
        refuse(2051, removeChildSource, u"oldChild");
    }
    checkChild(oldChild, removeChildSource, u"oldChild");
    return unlink(oldChild);
}

// While a document is loaded in pull mode, another thread may be adding nodes. So the next three functions
// take the document's lock. At all other times pullLock() returns null.
LxNode* LxNode::getFirstChild() const {
    LxLock* const lock = ownerDocument_ ? ownerDocument_->pullLock() : nullptr;
    if (!lock && !isLoading()) {
        return getFirstChildFast();
    }
    const LxMutex guard(lock);
    while (!lastChild_ && isLoading() && ownerDocument_->loadNextNode()) {
    }
    return getFirstChildFast();
}

LxNode* LxNode::getLastChild() const {
    const LxMutex guard(ownerDocument_ ? ownerDocument_->pullLock() : nullptr);
    while (isLoading() && ownerDocument_->loadNextNode()) {
    }
    return lastChild_;
}

LxNode* LxNode::getNextSibling() const {
    LxLock* const lock = ownerDocument_ ? ownerDocument_->pullLock() : nullptr;
    if (!lock && !(parent_ && parent_->isLoading())) {
        return getNextSiblingFast();
    }
    const LxMutex guard(lock);
    while (parent_ && parent_->lastChild_ == this && parent_->isLoading() && ownerDocument_->loadNextNode()) {
    }
    return getNextSiblingFast();
}

LxPtr<LxNodeList> LxNode::getChildNodes() const {
    return new ChildNodeList(this);
}

LxPtr<LxNodeList> LxNode::getElementsByTagName(LxName localName) const {
    return new TreeNodeList(this, TreeNodeList::Filter::name, {}, localName);
}

LxPtr<LxNodeList> LxNode::getElementsByTagNameNS(LxName namespaceUri, LxName localName) const {
    return new TreeNodeList(this, TreeNodeList::Filter::namespaceAndName, namespaceUri, localName);
}

LxPtr<LxNodeList> LxNode::getDescendantNodes() const {
    return new TreeNodeList(this, TreeNodeList::Filter::none, {}, {});
}

LxNodeIterator LxNode::getIterator() const {
    return LxNodeIterator(this, nullptr);
}

}  // namespace TrelCommon
