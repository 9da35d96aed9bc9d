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

// A node of a document tree. Its document makes it and must outlive it. A parent holds a reference to each
// child. A result of type LxPtr also holds a reference to its node, but a plain pointer doesn't. In pull mode
// (see LxDocument), the functions that return neighbouring nodes load as much as they need, so they can throw
// the errors of the parser. Several threads may read a tree, also in pull mode. While one thread changes the
// tree, no other thread may use it.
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
    // Returns a list of the children. All lists of nodes also show changes that are made to the tree later.
    virtual LxPtr<LxNodeList> getChildNodes() const;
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

    // Derived classes may override these functions. finishAttributes() is called before the attributes are
    // saved. The functions that begin with "is" tell what kind of node this is.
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

    // Both functions list the elements below this node that have the name. "*" stands for any name or any
    // namespace.
    virtual LxPtr<LxNodeList> getElementsByTagName(LxName localName) const;
    virtual LxPtr<LxNodeList> getElementsByTagNameNS(LxName namespaceUri, LxName localName) const;
    // Both functions go through all nodes below this node, not only through elements.
    virtual LxPtr<LxNodeList> getDescendantNodes() const;
    virtual LxNodeIterator getIterator() const;

    // The document calls these functions to add what it loads: the first for an element, the second for a
    // text. A derived class may add a different node instead and return that node, or add nothing and return
    // null. When the first function doesn't return an element, all that the loaded element contains is left
    // out.
    virtual LxNode* appendChildEx(LxNode* child) { return appendChild(child); }
    virtual LxNode* appendChildText(const UnicodeString& text);

    // Bit 0 means that the children are still being loaded. It stays set when the loading fails or is
    // aborted. Bit 1 means that all children have been loaded. isLoaded() is true when either bit is set.
    // Programs must not change these two bits, but may use the others.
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

    // Both functions return the first child that has the name, or null.
    LxNode* getChildNodeByName(LxName localName) const;
    LxNode* getChildNodeByNameNS(LxName namespaceUri, LxName localName) const;
    // These functions return the nearest ancestor that has the name or type, or null.
    // getAncestorOrSelfByName() may also return this node.
    LxNode* getAncestorByName(LxName localName) const;
    LxNode* getAncestorByNameNS(LxName namespaceUri, LxName localName) const;
    LxNode* getAncestorOrSelfByName(LxName localName);
    LxNode* getAncestorByTypeID(unsigned typeId) const;
    // Both functions return the nearest node that is above both this node and `node`, or null. The first
    // function may also return one of these two nodes.
    LxNode* getCommonAncestorOrSelf(const LxNode* node) const;
    LxNode* getCommonAncestor(const LxNode* node) const;

    // For an element, returns all texts and processing instructions below it, one after the other. For any
    // other node, and when isText() is true, returns getText().
    UnicodeString getInnerText() const;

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
    LxNode* parent_ = nullptr;           // for an attribute of an element: that element
    LxNode* nextSibling_ = nullptr;      // for the last child: the first child
    LxNode* previousSibling_ = nullptr;  // for the first child: null
    LxNode* lastChild_ = nullptr;
    LxDocument* ownerDocument_;
};

}  // namespace TrelCommon
