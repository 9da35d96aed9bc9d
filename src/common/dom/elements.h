#pragma once

#include "common/dom/LxElement.h"

namespace TrelCommon {

// An element that doesn't store its namespace. The namespace is looked up by the element's prefix. It comes
// from a declaration on the element or on an ancestor, or from an ancestor that has the same prefix and
// stores its namespace.
class Element final : public LxElement {
public:
    TRELCOMMON_TYPE(Element, LxElement, 0xD27D366C)

    Element(LxDocument* ownerDocument, LxName prefix, LxName localName)
        : LxElement(ownerDocument), prefix_(prefix), localName_(localName) {}

    LxName getLocalName() const override { return localName_; }
    LxName getPrefix() const override { return prefix_; }
    void setPrefix(LxName prefix) override { prefix_ = prefix; }
    LxName getNamespaceUri() const override { return lookupNamespaceUri(prefix_); }

private:
    LxName prefix_;
    LxName localName_;
};

// An element that stores its namespace.
class ElementNS final : public LxElement {
public:
    TRELCOMMON_TYPE(ElementNS, LxElement, 0xC08077FC)

    ElementNS(LxDocument* ownerDocument, LxName namespaceUri, LxName prefix, LxName localName)
        : LxElement(ownerDocument), namespaceUri_(namespaceUri), prefix_(prefix), localName_(localName) {}

    LxName getLocalName() const override { return localName_; }
    LxName getPrefix() const override { return prefix_; }
    void setPrefix(LxName prefix) override { prefix_ = prefix; }
    LxName getNamespaceUri() const override { return namespaceUri_; }

private:
    LxName namespaceUri_;
    LxName prefix_;
    LxName localName_;
};

// Returns the same as element.getNamespaceUri(), which may have to search all ancestors. `parent` is the
// element's parent, and `namespaceOfParent` is the parent's namespace. When both elements have the same
// prefix, they usually have the same namespace, and no search is needed. `parent` may be null.
LxName namespaceBelow(const LxNode& element, const LxNode* parent, LxName namespaceOfParent);

}  // namespace TrelCommon
