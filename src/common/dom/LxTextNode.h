#pragma once

#include <string>

#include "common/dom/LxNode.h"

namespace TrelCommon {

class TRELCOMMON_EXPORT LxTextNode : public LxNode {
public:
    TRELCOMMON_TYPE(LxTextNode, LxNode, 0x92151179)

    LxTextNode(LxDocument* ownerDocument, const UnicodeString& text);

    LxName getLocalName() const override { return LxNameEnum::textNode; }
    LxNodeType getNodeType() const override { return TEXT_NODE; }
    LxValue getNodeValue() const override { return LxTextNode::getText(); }
    void setNodeValue(const LxValue& value) override { LxTextNode::setText(value.toString()); }
    bool isText() const override { return true; }
    UnicodeString getText() const override;
    void setText(const UnicodeString& text) override;
    LxPtr<LxNode> cloneNode(bool deep) const override;

    virtual int getLength() const { return LxTextNode::getText().length(); }
    virtual UnicodeString getData() const { return LxTextNode::getText(); }
    virtual void setData(const UnicodeString& text) { LxTextNode::setText(text); }

private:
    std::string text_;  // packed to save memory; see packedText.h
};

// A processing instruction. Its target and its content are one text.
class TRELCOMMON_EXPORT LxPINode : public LxTextNode {
public:
    TRELCOMMON_TYPE(LxPINode, LxTextNode, 0x1A6FA3CF)

    using LxTextNode::LxTextNode;

    LxNodeType getNodeType() const override { return PROCESSING_INSTRUCTION_NODE; }
    LxPtr<LxNode> cloneNode(bool deep) const override;
};

// A node that groups several nodes. Appending a fragment to another node makes the fragment itself a child,
// not the nodes in it. Saving a fragment writes only the nodes in it.
class TRELCOMMON_EXPORT LxDocumentFragment : public LxNode {
public:
    TRELCOMMON_TYPE(LxDocumentFragment, LxNode, 0x319C59B1)

    explicit LxDocumentFragment(LxDocument* ownerDocument) : LxNode(ownerDocument) {}

    LxName getLocalName() const override { return LxNameEnum::documentFragmentNode; }
    LxNodeType getNodeType() const override { return DOCUMENT_FRAGMENT_NODE; }
};

}  // namespace TrelCommon
