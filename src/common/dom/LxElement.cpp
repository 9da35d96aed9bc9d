#include "common/dom/LxElement.h"

#include "common/base/sharedTexts.h"
#include "common/base/throwError.h"
#include "common/dom/AttrNodeMap.h"
#include "common/dom/LxDocument.h"
#include "common/dom/elements.h"
#include "common/xml/LxXmlUtil.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr int removeAttributeNodeSource = 4;

LxAttr* asAttribute(LxNode* node) {
    return node && node->isA(LxAttr::getStaticTypeID()) ? static_cast<LxAttr*>(node) : nullptr;
}

// `node` is an attribute that was just removed from its element, or null. The result takes over the reference
// that the element held.
LxPtr<LxAttr> takeAttribute(LxNode* node) {
    if (!node) {
        return nullptr;
    }
    const LxPtr<LxNode> held(node);
    node->removeRef();
    return asAttribute(node);
}

// Copies an element with its attributes, but without its children. The copy gets the namespace
// `namespaceUri`. Returns null when the document's createElementNS() returns null.
LxPtr<LxNode> copyElement(const LxElement& element, LxName namespaceUri) {
    LxPtr<LxElement> copy = element.LxNode::getOwnerDocument()->createElementNS(
        namespaceUri, element.getPrefix(), element.getLocalName());
    const AttrNodeMap attributes(&element);
    for (LxNode* node = copy ? attributes.getFirstNode() : nullptr; node;
         node = attributes.getNextNode(node)) {
        copy->setAttributeNS(node->getNamespaceUri(), node->getPrefix(), node->getLocalName(),
                             node->getNodeValue());
    }
    return copy;
}

}  // namespace

LxElement* LxAttr::getOwnerElement() const {
    return static_cast<LxElement*>(getParentNodeFast());
}

LxElement::LxElement(LxDocument* ownerDocument) : LxNode(ownerDocument) {}

LxElement::~LxElement() {
    AttrNodeMap attributes(this);
    while (lastAttribute_) {
        attributes.remove(attributes.getFirstNode())->release();
    }
    if (AttrNodeMap* const kept = attributes_) {
        kept->forgetOwner();
        kept->release();
    }
}

// Makes the map when somebody first asks for it. Several threads may do so at the same moment.
AttrNodeMap* LxElement::keptAttributes() const {
    AttrNodeMap* kept = attributes_.load(std::memory_order_acquire);
    if (!kept) {
        const LxPtr<AttrNodeMap> made(new AttrNodeMap(this));
        if (attributes_.compare_exchange_strong(kept, made.get(), std::memory_order_acq_rel)) {
            made->addRef();
            kept = made.get();
        }
    }
    return kept;
}

LxNamedNodeMap* LxElement::getAttributes() const {
    return keptAttributes();
}

bool LxElement::hasAttributes() const {
    return lastAttribute_ != nullptr;
}

// Goes through the tree and its copy at the same time.
LxPtr<LxNode> LxElement::cloneNode(bool deep) const {
    const auto finish = [](const LxNode& from, LxNode& copy) {
        copy.flags_ = from.isLoaded() ? (from.flags_ | loadedFlag) & ~loadingFlag : from.flags_;
    };
    LxPtr<LxNode> result = copyElement(*this, getNamespaceUri());
    if (!result) {
        return result;
    }
    const LxNode* from = this;
    LxNode* copy = result.get();
    for (const LxNode* child = deep ? getFirstChild() : nullptr;;) {
        if (child) {
            const bool isOwnClass =
                child->isA(Element::getStaticTypeID()) || child->isA(ElementNS::getStaticTypeID());
            const LxPtr<LxNode> childCopy =
                isOwnClass ? copyElement(*static_cast<const LxElement*>(child),
                                         namespaceBelow(*child, from, copy->getNamespaceUri()))
                           : child->cloneNode(true);
            copy->appendChild(childCopy.get());
            if (isOwnClass) {
                from = child;
                copy = childCopy.get();
                child = child->getFirstChild();
            } else {
                child = child->getNextSibling();
            }
            continue;
        }
        finish(*from, *copy);
        if (from == this) {
            return result;
        }
        child = from->getNextSibling();
        from = from->getParentNode();
        copy = copy->getParentNode();
    }
}

LxValue LxElement::getAttribute(LxName name) const {
    const LxAttr* const attribute = getAttributeNode(name);
    return attribute ? attribute->getValue() : LxValue();
}

LxValue LxElement::getAttributeNS(LxName namespaceUri, LxName localName) const {
    const LxAttr* const attribute = getAttributeNodeNS(namespaceUri, localName);
    return attribute ? attribute->getValue() : LxValue();
}

void LxElement::setAttribute(LxName name, const LxValue& value) {
    LxPtr<LxAttr> attribute(getAttributeNode(name));
    if (!attribute) {
        attribute = LxNode::getOwnerDocument()->createAttribute(name);
        AttrNodeMap(this).add(attribute.get());
    }
    attribute->setValue(value);
}

void LxElement::setAttributeNS(LxName namespaceUri, LxName prefix, LxName localName, const LxValue& value) {
    LxPtr<LxAttr> attribute(getAttributeNodeNS(namespaceUri, localName));
    if (attribute) {
        attribute->setPrefix(prefix);
    } else {
        attribute = LxNode::getOwnerDocument()->createAttributeNS(namespaceUri, prefix, localName);
        AttrNodeMap(this).add(attribute.get());
    }
    attribute->setValue(value);
}

void LxElement::setAttributeNS(LxName namespaceUri, LxName qualifiedName, const LxValue& value) {
    setAttributeNS(namespaceUri, LxXmlUtil::getPrefixFromQName(qualifiedName),
                   LxXmlUtil::getLocalPartFromQName(qualifiedName), value);
}

void LxElement::setAttributeEx(LxName namespaceUri, LxName prefix, LxName localName,
                               const UnicodeString& text) {
    setAttributeNS(namespaceUri, prefix, localName, text);
}

void LxElement::removeAttribute(LxName name) {
    takeAttribute(AttrNodeMap(this).removeNamedItem(name));
}

void LxElement::removeAttributeNS(LxName namespaceUri, LxName localName) {
    takeAttribute(AttrNodeMap(this).removeNamedItemNS(namespaceUri, localName));
}

LxAttr* LxElement::getAttributeNode(LxName name) const {
    return asAttribute(AttrNodeMap(this).getNamedItem(name));
}

LxAttr* LxElement::getAttributeNodeNS(LxName namespaceUri, LxName localName) const {
    return asAttribute(AttrNodeMap(this).getNamedItemNS(namespaceUri, localName));
}

LxPtr<LxAttr> LxElement::setAttributeNode(LxAttr* attr) {
    return takeAttribute(AttrNodeMap(this).setNamedItem(attr));
}

LxPtr<LxAttr> LxElement::setAttributeNodeNS(LxAttr* attr) {
    return takeAttribute(AttrNodeMap(this).setNamedItemNS(attr));
}

LxPtr<LxAttr> LxElement::removeAttributeNode(LxAttr* attr) {
    if (!attr) {
        throwLibError(2051, removeAttributeNodeSource, u"oldAttr", LxEmptyString::EMPTY_VALUE);
    }
    return takeAttribute(AttrNodeMap(this).remove(attr));
}

bool LxElement::hasAttribute(LxName name) const {
    return AttrNodeMap(this).getNamedItem(name) != nullptr;
}

bool LxElement::hasAttributeNS(LxName namespaceUri, LxName localName) const {
    return AttrNodeMap(this).getNamedItemNS(namespaceUri, localName) != nullptr;
}

}  // namespace TrelCommon
