#pragma once

#include "common/dom/LxAttr.h"
#include "common/values/LxNamedValue.h"

namespace TrelCommon {

// An attribute without a namespace.
class Attr : public LxAttr {
public:
    Attr(LxDocument* ownerDocument, LxName name) : LxAttr(ownerDocument) { value_.setName(name); }

    LxName getNodeName() const override { return value_.getName(); }
    LxName getLocalName() const override { return value_.getName(); }
    LxValue getValue() const override { return value_.getValue(); }
    void setValue(const LxValue& value) override { value_.setValue(value); }
    const LxValue& value() const { return value_; }

private:
    LxNamedValue value_;
};

// An attribute that has a namespace, or only a prefix. When it has only a prefix, its namespace is the one
// that this prefix stands for in the attribute's element.
class AttrNS final : public Attr {
public:
    TRELCOMMON_TYPE(AttrNS, LxAttr, 0x8EEE55FD)

    AttrNS(LxDocument* ownerDocument, LxName namespaceUri, LxName prefix, LxName localName)
        : Attr(ownerDocument, localName), namespaceUri_(namespaceUri), prefix_(prefix) {}

    LxName getNodeName() const override { return LxNode::getNodeName(); }
    LxName getPrefix() const override { return prefix_; }
    void setPrefix(LxName prefix) override { prefix_ = prefix; }
    bool hasOwnNamespace() const { return !namespaceUri_.isEmpty(); }
    LxName getNamespaceUri() const override {
        return namespaceUri_.isEmpty() && !prefix_.isEmpty() ? lookupNamespaceUri(prefix_) : namespaceUri_;
    }

private:
    LxName namespaceUri_;
    LxName prefix_;
};

}  // namespace TrelCommon
