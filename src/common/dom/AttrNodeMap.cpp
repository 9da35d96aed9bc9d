#include "common/dom/AttrNodeMap.h"

#include <typeinfo>
#include <utility>

#include "common/base/sharedTexts.h"
#include "common/base/throwError.h"
#include "common/dom/attributes.h"

namespace TrelCommon {

namespace {

constexpr int setNamedItemSource = 2;
constexpr int setNamedItemNSSource = 3;
constexpr int manyAttributes = 32;
constexpr LxNameEnum anyNamespace{-1};

}  // namespace

// Returns the namespace and the local name of an attribute. The namespace may change later when it is
// looked up by a prefix, or when the attribute is of a class that the application has written. In these
// cases, the result has `anyNamespace` in place of the namespace.
AttrNodeMap::Name AttrNodeMap::fullName(const LxNode& attribute) {
    const bool isPlain = typeid(attribute) == typeid(Attr);
    const bool isFixed = isPlain || (typeid(attribute) == typeid(AttrNS) &&
                                     static_cast<const AttrNS&>(attribute).hasOwnNamespace());
    return {isFixed ? LxNameEnum(attribute.getNamespaceUri()) : anyNamespace, attribute.getLocalName()};
}

bool AttrNodeMap::mayHave(LxName namespaceUri, LxName localName) const {
    const AttrNodeMap* const kept = owner_ ? owner_->attributes_.load(std::memory_order_acquire) : this;
    return !kept || !kept->names_ || kept->names_->contains({namespaceUri, localName}) ||
           kept->names_->contains({anyNamespace, localName});
}

LxNode* AttrNodeMap::getPreviousNode(LxNode* node) const {
    if (node == getFirstNode()) {
        return nullptr;
    }
    LxNode* previous = getFirstNode();
    while (previous && previous->nextSibling_ != node) {
        previous = getNextNode(previous);
    }
    return previous;
}

LxNode* AttrNodeMap::item(int index) const {
    if (index < 0 || index >= getLength()) {
        return nullptr;
    }
    LxNode* node = getFirstNode();
    while (index-- > 0) {
        node = node->nextSibling_;
    }
    return node;
}

LxNode* AttrNodeMap::getNamedItem(LxName name) const {
    LxNode* node = getFirstNode();
    while (node && node->getNodeName() != name) {
        node = getNextNode(node);
    }
    return node;
}

LxNode* AttrNodeMap::getNamedItemNS(LxName namespaceUri, LxName localName) const {
    LxNode* node = mayHave(namespaceUri, localName) ? getFirstNode() : nullptr;
    while (node && !(node->getLocalName() == localName && node->getNamespaceUri() == namespaceUri)) {
        node = getNextNode(node);
    }
    return node;
}

void AttrNodeMap::check(const LxNode* node, int sourceId) const {
    const int code = !node                                                       ? 2051
                     : !owner_ || node->ownerDocument_ != owner_->ownerDocument_ ? 2054
                     : node->getNodeType() != LxNode::ATTRIBUTE_NODE             ? 2055
                     : node->parent_                                             ? 2056
                                                                                 : 0;
    if (code != 0) {
        throwLibError(static_cast<unsigned short>(code), sourceId, LxEmptyString::EMPTY_VALUE,
                      LxEmptyString::EMPTY_VALUE);
    }
}

void AttrNodeMap::add(LxNode* attribute) {
    attribute->addRef();
    attribute->parent_ = owner_;
    attribute->nextSibling_ = last() ? std::exchange(last()->nextSibling_, attribute) : attribute;
    owner_->lastAttribute_ = attribute;
    ++owner_->attributeCount_;
    if (AttrNodeMap* const kept = owner_->attributes_.load(std::memory_order_relaxed); kept && kept->names_) {
        kept->names_->insert(fullName(*attribute));
    } else if (owner_->attributeCount_ == manyAttributes) {
        auto names = std::make_unique<std::set<Name>>();
        for (LxNode* node = getFirstNode(); node; node = getNextNode(node)) {
            names->insert(fullName(*node));
        }
        owner_->keptAttributes()->names_ = std::move(names);
    }
}

bool AttrNodeMap::contains(const LxNode* attribute) const {
    LxNode* node = getFirstNode();
    while (node && node != attribute) {
        node = getNextNode(node);
    }
    return node;
}

LxNode* AttrNodeMap::remove(LxNode* attribute) {
    if (!attribute || !contains(attribute)) {
        return nullptr;
    }
    LxNode* previous = last();
    while (previous->nextSibling_ != attribute) {
        previous = previous->nextSibling_;
    }
    previous->nextSibling_ = attribute->nextSibling_;
    if (attribute == last()) {
        owner_->lastAttribute_ = previous == attribute ? nullptr : previous;
    }
    attribute->nextSibling_ = attribute->parent_ = nullptr;
    --owner_->attributeCount_;
    return attribute;
}

// Puts the attribute in the place of the old one, or at the end when `old` is null.
LxNode* AttrNodeMap::replace(LxNode* old, LxNode* attribute) {
    add(attribute);
    if (!old) {
        return nullptr;
    }
    LxNode* previous = getPreviousNode(old);
    LxNode* const beforeLast = getPreviousNode(attribute);
    if (beforeLast != old) {
        // Moves the new attribute from the end of the ring to the place behind the old one.
        beforeLast->nextSibling_ = attribute->nextSibling_;
        owner_->lastAttribute_ = beforeLast;
        attribute->nextSibling_ = old->nextSibling_;
        old->nextSibling_ = attribute;
    }
    (previous ? previous : last())->nextSibling_ = attribute;
    old->nextSibling_ = old->parent_ = nullptr;
    --owner_->attributeCount_;
    return old;
}

LxNode* AttrNodeMap::setNamedItem(LxNode* node) {
    check(node, setNamedItemSource);
    return replace(getNamedItem(node->getNodeName()), node);
}

LxNode* AttrNodeMap::setNamedItemNS(LxNode* node) {
    check(node, setNamedItemNSSource);
    // The namespace of a prefix depends on the element that has the attribute. So the attribute gets its new
    // owner for a moment, while the namespace is looked up.
    node->parent_ = owner_;
    const LxName namespaceUri = node->getNamespaceUri();
    node->parent_ = nullptr;
    return replace(getNamedItemNS(namespaceUri, node->getLocalName()), node);
}

}  // namespace TrelCommon
