/*
 * Answers questions about a node by following the links of the tree anew at each call. Namespace
 * lookups start at declaringElement() and go outwards with outerElement(), and the nearest element
 * that says something about a prefix decides. Comparisons of positions collect one node's
 * ancestors in a set and climb from the other node until they meet it. Searches by name or type
 * share firstFrom(), which gets the link to follow and the test to apply.
 */
#include <unordered_set>

#include "common/dom/LxDocument.h"
#include "common/dom/LxNode.h"
#include "common/dom/LxNodeList.h"
#include "common/dom/LxTreeIterator.h"
#include "common/dom/elements.h"

// Functions of LxNode that look at other nodes. For example, they find ancestors, compare positions in the
// tree, and look up namespaces.
namespace TrelCommon {

using icu::UnicodeString;

namespace {

bool isElement(const LxNode* node) {
    return node && node->getNodeType() == LxNode::ELEMENT_NODE;
}

// Returns the element whose namespace declarations apply to the node, or null.
const LxNode* declaringElement(const LxNode* node) {
    switch (node->getNodeType()) {
        case LxNode::ELEMENT_NODE:
            return node;
        case LxNode::DOCUMENT_NODE:
            // A document has no declarations itself, so its document element answers for it. This
            // is null in a document without one, and the loops of the callers then end at once.
            return static_cast<const LxDocument*>(node)->getDocumentElement();
        case LxNode::ATTRIBUTE_NODE:
            return static_cast<const LxAttr*>(node)->getOwnerElement();
        case LxNode::ENTITY_NODE:
        case LxNode::DOCUMENT_TYPE_NODE:
        case LxNode::DOCUMENT_FRAGMENT_NODE:
        case LxNode::NOTATION_NODE:
            return nullptr;
        default:
            return isElement(node->getParentNode()) ? node->getParentNode() : nullptr;
    }
}

// Returns null when the parent is the document or a fragment, which ends the outward search.
const LxNode* outerElement(const LxNode* element) {
    const LxNode* const parent = element->getParentNode();
    return isElement(parent) ? parent : nullptr;
}

// Whether the element stores its namespace. For all other elements, the functions in this file look up the
// namespace.
bool hasOwnNamespace(const LxNode* element) {
    return !element->isA(Element::getStaticTypeID());
}

// Returns the first attribute for which `fits` is true, or null.
template <typename Fits>
const LxNode* findAttribute(const LxNode* element, Fits fits) {
    const LxNamedNodeMap* const attributes = element->hasAttributes() ? element->getAttributes() : nullptr;
    LxNode* node = attributes ? attributes->getFirstNode() : nullptr;
    while (node && !fits(*node)) {
        node = attributes->getNextNode(node);
    }
    return node;
}

// For the prefix `p` this finds `xmlns:p`, whose prefix is `xmlns` and whose local name is `p`.
// For an empty prefix it finds plain `xmlns`.
const LxNode* findDeclaration(const LxNode* element, LxName prefix) {
    return findAttribute(element, [prefix](const LxNode& attribute) {
        return (attribute.getPrefix() == LxNameEnum::xmlns && attribute.getLocalName() == prefix) ||
               (prefix.isEmpty() && attribute.getLocalName() == LxNameEnum::xmlns);
    });
}

// Follows `next` from node to node, and returns the first node for which `fits` is true, or null.
template <typename Fits>
LxNode* firstFrom(LxNode* node, LxNode* (LxNode::*next)() const, Fits fits) {
    // The starting node is tested too, so callers that want to leave out a node pass its parent or
    // first child.
    while (node && !fits(*node)) {
        node = (node->*next)();
    }
    return node;
}

// The name is captured by value, because the returned function is used after the parameter is
// gone.
auto isNamed(LxName localName) {
    return [localName](const LxNode& node) { return node.getLocalName() == localName; };
}
auto isNamed(LxName localName, LxName namespaceUri) {
    return [=](const LxNode& node) {
        // The cheap comparison of local names comes first; getNamespaceUri() may have to search
        // the ancestors.
        return node.getLocalName() == localName && node.getNamespaceUri() == namespaceUri;
    };
}

}  // namespace

LxName namespaceBelow(const LxNode& element, const LxNode* parent, LxName namespaceOfParent) {
    // The shortcut holds only if a lookup from the element would get past it and end with the
    // parent's answer. A parent that stores an empty namespace is excluded: lookupNamespaceUri()
    // skips it and may find a namespace further out.
    const bool isSameAsParent = !hasOwnNamespace(&element) && parent &&
                                parent->getPrefix() == element.getPrefix() &&
                                (!namespaceOfParent.isEmpty() || !hasOwnNamespace(parent)) &&
                                !findDeclaration(&element, element.getPrefix());
    return isSameAsParent ? namespaceOfParent : element.getNamespaceUri();
}

// Looks from the inside outwards for a prefix that means namespaceUri, and checks each candidate
// again from the starting element. If an outer element declares `p` as `u` and an inner one
// declares `p` as `v`, a search for `u` from the inner one rejects `p`. An empty result means that
// no prefix was found, so elements without a prefix can't supply one.
LxName LxNode::lookupPrefix(LxName namespaceUri) const {
    const LxNode* const start = declaringElement(this);
    for (const LxNode* element = start; element; element = outerElement(element)) {
        if (hasOwnNamespace(element) && element->getNamespaceUri() == namespaceUri &&
            !element->getPrefix().isEmpty() &&
            start->lookupNamespaceUri(element->getPrefix()) == namespaceUri) {
            return element->getPrefix();
        }
        // The declaration counts only if no inner element has given the prefix another meaning.
        const LxNode* const declaration = findAttribute(element, [&](const LxNode& attribute) {
            // A plain `xmlns` declaration is passed over here, because it has no prefix that could
            // be returned.
            return attribute.getPrefix() == LxNameEnum::xmlns &&
                   LxName(attribute.getNodeValue()) == namespaceUri &&
                   start->lookupNamespaceUri(attribute.getLocalName()) == namespaceUri;
        });
        if (declaration) {
            return declaration->getLocalName();
        }
    }
    return {};
}

// The nearest element that has no prefix or has an `xmlns` declaration decides. In `<a
// xmlns="u"><p:b/></a>`, b has a prefix and declares nothing, so a decides and the default is `u`.
// If nothing decides, the result is false, even for an empty namespaceUri.
bool LxNode::isDefaultNamespace(LxName namespaceUri) const {
    for (const LxNode* element = declaringElement(this); element; element = outerElement(element)) {
        if (element->getPrefix().isEmpty()) {
            return element->getNamespaceUri() == namespaceUri;
        }
        if (const LxNode* const declaration = findDeclaration(element, {})) {
            return LxName(declaration->getNodeValue()) == namespaceUri;
        }
    }
    return false;
}

LxName LxNode::lookupNamespaceUri(LxName prefix) const {
    for (const LxNode* element = declaringElement(this); element; element = outerElement(element)) {
        // hasOwnNamespace() must be tested before getNamespaceUri(): an Element would answer by
        // calling lookupNamespaceUri() with the same prefix again, without end. A stored namespace
        // goes before a declaration on the same element, but an empty one doesn't stop the search.
        if (hasOwnNamespace(element) && element->getPrefix() == prefix &&
            !element->getNamespaceUri().isEmpty()) {
            return element->getNamespaceUri();
        }
        if (const LxNode* const declaration = findDeclaration(element, prefix)) {
            // A declaration with an empty value also ends the search, so `xmlns=""` hides a
            // default namespace declared further out.
            return LxName(declaration->getNodeValue());
        }
    }
    return {};
}

// Starts at the parent, so a node isn't its own descendant. For null the loop runs past the root,
// and the result is false.
bool LxNode::isDescendantOf(const LxNode* node) const {
    const LxNode* ancestor = parent_;
    while (ancestor && ancestor != node) {
        ancestor = ancestor->parent_;
    }
    return ancestor && node;
}

// Tells whether this node comes later in document order without being a descendant of `node`. With
// root r, children a and b, a1 in a and b1 in b, the path of a1 is a1, a, r. From b1 the climb
// stops at b, whose parent r is on the path; its earlier sibling a is on the path too, so b1
// follows a1.
bool LxNode::isFollowingOf(const LxNode* node) const {
    if (!node) {
        return false;
    }
    std::unordered_set<const LxNode*> path;  // from the node to its root
    for (const LxNode* ancestor = node; ancestor; ancestor = ancestor->parent_) {
        path.insert(ancestor);
    }
    // Goes up until the parent of `branch` is `node` or one of its ancestors.
    const LxNode* branch = this;
    while (branch && !path.contains(branch->parent_)) {
        branch = branch->parent_;
    }
    // `branch` is null when the nodes have different roots. It is on the path when this node is
    // `node` itself or one of its ancestors.
    if (!branch || path.contains(branch)) {
        return false;
    }
    for (branch = branch->getPreviousSibling(); branch; branch = branch->getPreviousSibling()) {
        if (path.contains(branch)) {
            return true;
        }
    }
    return false;
}

bool LxNode::isPrecedingOf(const LxNode* node) const {
    return node && node->isFollowingOf(this);
}

int LxNode::countPrecedingSiblings() const {
    int count = 0;
    for (const LxNode* node = getPreviousSibling(); node; node = node->getPreviousSibling()) {
        ++count;
    }
    return count;
}

int LxNode::countFollowingSiblings() const {
    int count = 0;
    for (const LxNode* node = getNextSibling(); node; node = node->getNextSibling()) {
        ++count;
    }
    return count;
}

int LxNode::getChildNodeCount() const {
    const LxNode* const first = getFirstChild();
    return first ? 1 + first->countFollowingSiblings() : 0;
}

// The document and the document element both have depth 0, and a child of the document element has
// depth 1. In a tree without a document, the topmost node has depth 0.
int LxNode::getNodeDepth() const {
    int depth = 0;
    if (getNodeType() != DOCUMENT_NODE) {
        for (const LxNode* node = getParentNode(); node && node->getNodeType() != DOCUMENT_NODE;
             node = node->getParentNode()) {
            ++depth;
        }
    }
    return depth;
}

LxNode* LxNode::getChildNodeByName(LxName localName) const {
    return firstFrom(getFirstChild(), &LxNode::getNextSibling, isNamed(localName));
}

LxNode* LxNode::getChildNodeByNameNS(LxName namespaceUri, LxName localName) const {
    return firstFrom(getFirstChild(), &LxNode::getNextSibling, isNamed(localName, namespaceUri));
}

LxNode* LxNode::getAncestorByName(LxName localName) const {
    return firstFrom(getParentNode(), &LxNode::getParentNode, isNamed(localName));
}

LxNode* LxNode::getAncestorByNameNS(LxName namespaceUri, LxName localName) const {
    return firstFrom(getParentNode(), &LxNode::getParentNode, isNamed(localName, namespaceUri));
}

LxNode* LxNode::getAncestorOrSelfByName(LxName localName) {
    return getLocalName() == localName ? this : getAncestorByName(localName);
}

LxNode* LxNode::getAncestorByTypeID(unsigned typeId) const {
    return firstFrom(getParentNode(), &LxNode::getParentNode,
                     [typeId](const LxNode& node) { return node.isA(typeId); });
}

// Climbing from `node`, the first member of the set is the innermost common one. If one node
// contains the other, the outer one is returned; for null or nodes of different trees, the result
// is null.
LxNode* LxNode::getCommonAncestorOrSelf(const LxNode* node) const {
    std::unordered_set<const LxNode*> path;
    for (const LxNode* ancestor = this; ancestor; ancestor = ancestor->parent_) {
        path.insert(ancestor);
    }
    while (node && !path.contains(node)) {
        node = node->getParentNode();
    }
    return const_cast<LxNode*>(node);
}

// Leaves out both nodes themselves. Starting at the parent excludes `node`; if the result is this
// node, its parent is taken. For a and its child a1 under r, the result is r whichever of them is
// asked.
LxNode* LxNode::getCommonAncestor(const LxNode* node) const {
    LxNode* const ancestor =
        node && node->getParentNode() ? getCommonAncestorOrSelf(node->getParentNode()) : nullptr;
    return ancestor == this ? ancestor->getParentNode() : ancestor;
}

// Only elements that aren't text themselves gather text from below. `<a>x<b>y</b>z</a>` gives
// `xyz`, in document order and with nothing put between the parts.
UnicodeString LxNode::getInnerText() const {
    if (isText() || getNodeType() != ELEMENT_NODE) {
        return getText();
    }
    UnicodeString text;
    LxTreeIterator nodes(this, this, false, LxTreeIterator::PRE_ORDER);
    while (const LxNode* node = nodes.nextNode()) {
        if (node->isText()) {
            text += node->getText();
        }
    }
    return text;
}

}  // namespace TrelCommon
