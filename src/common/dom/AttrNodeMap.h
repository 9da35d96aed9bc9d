#pragma once

#include <memory>
#include <unordered_set>

#include "common/dom/LxElement.h"
#include "common/dom/LxNodeList.h"

namespace TrelCommon {

// The attributes of an element, in a ring through their sibling links that is entered at the last one. The
// ring belongs to the element, which holds one reference to each of them; maps only look at it. An element
// keeps one from when somebody asks for it, and inside the library others are made for the moment.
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
    void add(LxNode* attribute);        // without any check
    LxNode* remove(LxNode* attribute);  // null when it isn't here; else its reference is the caller's

private:
    void check(const LxNode* node, int sourceId) const;
    LxNode* replace(LxNode* old, LxNode* attribute);
    LxNode* last() const { return owner_ ? owner_->lastAttribute_ : nullptr; }
    bool mayHave(LxName localName) const;

    LxElement* owner_;
    // In the kept map, once there are many attributes: the local names of all, and of some that are gone. So
    // adding an attribute doesn't compare it with each of the others.
    std::unique_ptr<std::unordered_set<LxName>> names_;
};

}  // namespace TrelCommon
