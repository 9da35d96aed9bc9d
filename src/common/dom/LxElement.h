#pragma once

#include <atomic>

#include "common/dom/LxAttr.h"
#include "common/dom/LxNode.h"

namespace TrelCommon {

class AttrNodeMap;

// An element with its attributes, which keep the order in which they were added. A parameter `name` is the
// whole name of an attribute, with the prefix if there is one.
class TRELCOMMON_EXPORT LxElement : public LxNode {
public:
    TRELCOMMON_TYPE(LxElement, LxNode, 0xD31942AA)
    ~LxElement() override;

    LxNodeType getNodeType() const override { return ELEMENT_NODE; }
    bool isElementNode() const override { return true; }
    LxNamedNodeMap* getAttributes() const override;  // never null
    bool hasAttributes() const override;
    LxPtr<LxNode> cloneNode(bool deep) const override;

    virtual LxValue getAttribute(LxName name) const;  // LxValue() when there is no such attribute
    virtual LxValue getAttributeNS(LxName namespaceUri, LxName localName) const;
    virtual void setAttribute(LxName name, const LxValue& value);
    virtual void setAttributeNS(LxName namespaceUri, LxName prefix, LxName localName, const LxValue& value);
    virtual void setAttributeNS(LxName namespaceUri, LxName qualifiedName, const LxValue& value);
    virtual void removeAttribute(LxName name);
    virtual void removeAttributeNS(LxName namespaceUri, LxName localName);
    virtual LxAttr* getAttributeNode(LxName name) const;
    virtual LxAttr* getAttributeNodeNS(LxName namespaceUri, LxName localName) const;
    virtual LxPtr<LxAttr> setAttributeNode(LxAttr* attr);  // returns the replaced attribute, or null
    virtual LxPtr<LxAttr> setAttributeNodeNS(LxAttr* attr);
    virtual LxPtr<LxAttr> removeAttributeNode(LxAttr* attr);  // null when the element doesn't have `attr`
    virtual bool hasAttribute(LxName name) const;
    virtual bool hasAttributeNS(LxName namespaceUri, LxName localName) const;
    virtual void setAttributeEx(LxName namespaceUri, LxName prefix, LxName localName,
                                const UnicodeString& text);  // called for each attribute that is loaded

protected:
    explicit LxElement(LxDocument* ownerDocument);

private:
    friend class AttrNodeMap;

    AttrNodeMap* keptAttributes() const;

    LxNode* lastAttribute_ = nullptr;
    mutable std::atomic<AttrNodeMap*> attributes_ = nullptr;  // null until the map is needed
    int attributeCount_ = 0;
};

}  // namespace TrelCommon
