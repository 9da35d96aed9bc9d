#pragma once

#include <unicode/unistr.h>

#include "common/base/LxPtr.h"
#include "common/base/LxRCObject.h"
#include "common/base/typeIdentity.h"
#include "common/values/LxValue.h"

namespace TrelCommon {

class LxDocument;
class LxNamedNodeMap;
class LxNodeIterator;
class LxNodeList;

// A node of a document tree. Its document makes it and must outlive it. A parent holds one reference to each
// child; results of type LxPtr hold one, too, but plain pointers don't. In pull mode (see LxDocument), the
// functions that return neighbouring nodes load as much as they need, so they can throw the errors of the
// parser. Only one thread at a time may change a tree.
class TRELCOMMON_EXPORT LxNode : public LxRCObject {
public:
    using UnicodeString = icu::UnicodeString;

    enum LxNodeType {
        ELEMENT_NODE = 1,
        ATTRIBUTE_NODE,
        TEXT_NODE,
        CDATA_SECTION_NODE,
        ENTITY_REFERENCE_NODE,
        ENTITY_NODE,
        PROCESSING_INSTRUCTION_NODE,
        COMMENT_NODE,
        DOCUMENT_NODE,
        DOCUMENT_TYPE_NODE,
        DOCUMENT_FRAGMENT_NODE,
        NOTATION_NODE,
    };

    TRELCOMMON_TYPE(LxNode, LxRCObject, 0x74DC3393)
    ~LxNode() override;

    virtual LxName getNodeName() const;  // with prefix
    virtual LxName getLocalName() const = 0;
    virtual LxName getNamespaceUri() const { return {}; }
    virtual LxName getPrefix() const { return {}; }
    virtual void setPrefix(LxName /*prefix*/) {}
    virtual LxValue getNodeValue() const { return {}; }
    virtual void setNodeValue(const LxValue& value);
    virtual LxNodeType getNodeType() const = 0;

    virtual LxNode* getParentNode() const { return parent_; }
    virtual bool hasChildNodes() const { return getFirstChild() != nullptr; }
    virtual LxPtr<LxNodeList> getChildNodes()
        const;  // this and all other lists show the tree as it is at the moment
    virtual LxNode* getFirstChild() const;
    virtual LxNode* getLastChild() const;
    virtual LxNode* getPreviousSibling() const { return previousSibling_; }
    virtual LxNode* getNextSibling() const;
    virtual LxDocument* getOwnerDocument() const { return ownerDocument_; }

    // A new child that already has a parent is first removed from that parent. A call that fails changes
    // nothing.
    virtual LxNode* insertBefore(LxNode* newChild, LxNode* refChild);
    virtual LxPtr<LxNode> replaceChild(LxNode* newChild, LxNode* oldChild);  // returns the old child
    virtual LxPtr<LxNode> removeChild(LxNode* oldChild);
    virtual LxNode* appendChild(LxNode* newChild);

    virtual LxNamedNodeMap* getAttributes() const { return nullptr; }
    virtual bool hasAttributes() const { return false; }
    virtual LxPtr<LxNode> cloneNode(bool deep) const;  // null for documents, fragments and attributes

    virtual LxName lookupPrefix(LxName namespaceUri) const;
    virtual bool isDefaultNamespace(LxName namespaceUri) const;
    virtual LxName lookupNamespaceUri(LxName prefix) const;

    // For derived classes: finishAttributes() is called before the attributes are saved, and the functions
    // that begin with "is" answer questions about the class.
    virtual void finishAttributes() {}
    virtual bool isElementNode() const { return false; }
    virtual bool isText() const { return false; }
    virtual bool isFO() const { return false; }
    virtual bool isKRFO() const { return false; }
    virtual bool isArea() const { return false; }
    virtual bool isBlock() const { return false; }
    virtual bool isInline() const { return false; }
    virtual bool isInlineBlock() const { return false; }
    virtual bool isNeutral() const { return false; }
    virtual bool isOutOfLine() const { return false; }

    virtual UnicodeString getText() const { return {}; }
    virtual void setText(const UnicodeString& /*text*/) {}

    // The elements below this node that have the name; "*" is any name.
    virtual LxPtr<LxNodeList> getElementsByTagName(LxName localName) const;
    virtual LxPtr<LxNodeList> getElementsByTagNameNS(LxName namespaceUri, LxName localName) const;
    virtual LxPtr<LxNodeList> getDescendantNodes() const;
    virtual LxNodeIterator getIterator() const;

    // Called when a loaded element or text is added to its parent. A derived class may add another node
    // instead, or return null to leave the loaded node out.
    virtual LxNode* appendChildEx(LxNode* child) { return appendChild(child); }
    virtual LxNode* appendChildText(const UnicodeString& text);

    // Bit 0 (the children are still being loaded) and bit 1 (all children were loaded) are set by the
    // document only.
    bool getFlag(int mask) const { return (flags_ & mask) != 0; }
    void setFlag(int mask, bool on) { flags_ = on ? flags_ | mask : flags_ & ~mask; }
    bool isLoading() const { return getFlag(loadingFlag); }
    bool isLoaded() const { return getFlag(loadingFlag | loadedFlag); }

    // These functions never load anything.
    bool hasChildNodesFast() const { return lastChild_ != nullptr; }
    LxNode* getFirstChildFast() const { return lastChild_ ? lastChild_->nextSibling_ : nullptr; }
    LxNode* getLastChildFast() const { return lastChild_; }
    LxNode* getNextSiblingFast() const {
        return parent_ && parent_->lastChild_ != this ? nextSibling_ : nullptr;
    }
    LxNode* getParentNodeFast() const { return parent_; }

    void removeAllChildNodes();

    bool isDescendantOf(const LxNode* node) const;
    bool isDescendantOrSelfOf(const LxNode* node) const { return this == node || isDescendantOf(node); }
    bool isFollowingOf(const LxNode* node) const;
    bool isPrecedingOf(const LxNode* node) const;
    int countPrecedingSiblings() const;
    int countFollowingSiblings() const;
    int getChildNodeCount() const;
    int getNodeDepth() const;  // 0 for the document element

    // The first child, or the nearest ancestor, that has the name or type; else null.
    LxNode* getChildNodeByName(LxName localName) const;
    LxNode* getChildNodeByNameNS(LxName namespaceUri, LxName localName) const;
    LxNode* getAncestorByName(LxName localName) const;
    LxNode* getAncestorByNameNS(LxName namespaceUri, LxName localName) const;
    LxNode* getAncestorOrSelfByName(LxName localName);
    LxNode* getAncestorByTypeID(unsigned typeId) const;
    LxNode* getCommonAncestorOrSelf(const LxNode* node) const;
    LxNode* getCommonAncestor(const LxNode* node) const;

    UnicodeString getInnerText() const;  // for an element: all texts and instructions below it

protected:
    explicit LxNode(LxDocument* ownerDocument) : ownerDocument_(ownerDocument) {}

    static constexpr int loadingFlag = 1;
    static constexpr int loadedFlag = 2;

private:
    friend class AttrNodeMap;
    friend class LxElement;
    friend class LxDocument;
    friend class LxTreeIterator;

    void checkNewChild(const LxNode* newChild, int sourceId) const;
    void checkChild(const LxNode* child, int sourceId, const char16_t* name) const;
    void join(LxNode* newChild, LxNode* next);
    LxPtr<LxNode> unlink(LxNode* child);
    void noteRemoval();
    void releaseChildren();
    static LxNode* takeChildren(LxNode& parent);

    int flags_ = 0;
    LxNode* parent_ = nullptr;           // for an attribute: its element
    LxNode* nextSibling_ = nullptr;      // for the last child: the first child
    LxNode* previousSibling_ = nullptr;  // for the first child: null
    LxNode* lastChild_ = nullptr;
    LxDocument* ownerDocument_;
};

}  // namespace TrelCommon
