#pragma once

#include <memory>
#include <set>
#include <utility>

#include "common/dom/LxElement.h"
#include "common/dom/LxNodeList.h"

namespace TrelCommon {

// The attributes of an element. They are linked as a ring through their sibling links, and the element points
// to the last one. The element owns the ring and holds one reference to each attribute; a map only gives
// access to the ring. An element keeps the map that getAttributes() returns. The library itself also makes
// maps that it needs only for a moment.
class AttrNodeMap final : public LxNamedNodeMap {
public:
    TRELCOMMON_TYPE(AttrNodeMap, LxNamedNodeMap, 0xF49D3AEA)

    explicit AttrNodeMap(const LxElement* owner) : owner_(const_cast<LxElement*>(owner)) {}

    LxNode* getFirstNode() const override { return last() ? last()->nextSibling_ : nullptr; }
    LxNode* getLastNode() const override { return last(); }
    LxNode* getNextNode(LxNode* node) const override {
        return node && node != last() ? node->nextSibling_ : nullptr;
    }
    LxNode* getPreviousNode(LxNode* node) const override;
    int getLength() const override { return owner_ ? owner_->attributeCount_ : 0; }
    LxNode* item(int index) const override;
    LxNode* getNamedItem(LxName name) const override;
    LxNode* getNamedItemNS(LxName namespaceUri, LxName localName) const override;
    LxNode* setNamedItem(LxNode* node) override;
    LxNode* setNamedItemNS(LxNode* node) override;
    LxNode* removeNamedItem(LxName name) override { return remove(getNamedItem(name)); }
    LxNode* removeNamedItemNS(LxName namespaceUri, LxName localName) override {
        return remove(getNamedItemNS(namespaceUri, localName));
    }

    void forgetOwner() { owner_ = nullptr; }  // a map that outlives its element is empty
    bool contains(const LxNode* attribute) const;
    void add(LxNode* attribute);  // checks nothing
    // Returns the attribute, which the caller then has to release. Returns null when the element doesn't have
    // the attribute.
    LxNode* remove(LxNode* attribute);

private:
    void check(const LxNode* node, int sourceId) const;
    LxNode* replace(LxNode* old, LxNode* attribute);
    LxNode* last() const { return owner_ ? owner_->lastAttribute_ : nullptr; }
    bool mayHave(LxName namespaceUri, LxName localName) const;

    LxElement* owner_;
    // The namespaces and local names of all attributes, and of some that were removed. With these names, most
    // new attributes needn't be compared with each of the others. The set of names is made only when there
    // are many attributes, and only in the map that getAttributes() returns.
    using Name = std::pair<LxNameEnum, LxNameEnum>;
    static Name fullName(const LxNode& attribute);
    std::unique_ptr<std::set<Name>> names_;
};

}  // namespace TrelCommon
