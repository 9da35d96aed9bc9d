#pragma once

#include "common/dom/LxNode.h"

namespace TrelCommon {

class LxElement;

// An attribute. It belongs to at most one element and isn't a child of that element.
class TRELCOMMON_EXPORT LxAttr : public LxNode {
public:
    TRELCOMMON_TYPE(LxAttr, LxNode, 0xC5B6A2E2)

    LxNodeType getNodeType() const override { return ATTRIBUTE_NODE; }
    LxNode* getParentNode() const override { return nullptr; }
    LxNode* getPreviousSibling() const override { return nullptr; }
    LxNode* getNextSibling() const override { return nullptr; }
    LxValue getNodeValue() const override { return getValue(); }
    void setNodeValue(const LxValue& value) override { setValue(value); }
    UnicodeString getText() const override { return getValue().toString(); }
    void setText(const UnicodeString& text) override { setValue(text); }

    virtual LxValue getValue() const = 0;
    virtual void setValue(const LxValue& value) = 0;
    virtual LxElement* getOwnerElement() const;

protected:
    explicit LxAttr(LxDocument* ownerDocument) : LxNode(ownerDocument) {}
};

}  // namespace TrelCommon
