#pragma once

#include <memory>
#include <unordered_set>

#include "common/dom/LxElement.h"
#include "common/dom/LxNodeList.h"

namespace TrelCommon {

// The attributes of an element, in a ring through their sibling links that is entered at the last one. The
// map holds one reference to each.
class AttrNodeMap final : public LxNamedNodeMap {
public:
    TRELCOMMON_TYPE(AttrNodeMap, LxNamedNodeMap, 0xF49D3AEA)

    explicit AttrNodeMap(LxElement* owner) : owner_(owner) {}
    ~AttrNodeMap() override;

    LxNode* getFirstNode() const override { return last_ ? last_->nextSibling_ : nullptr; }
    LxNode* getLastNode() const override { return last_; }
    LxNode* getNextNode(LxNode* node) const override {
        return node && node != last_ ? node->nextSibling_ : nullptr;
    }
    LxNode* getPreviousNode(LxNode* node) const override;
    int getLength() const override { return count_; }
    LxNode* item(int index) const override;
    LxNode* getNamedItem(LxName name) const override;
    LxNode* getNamedItemNS(LxName namespaceUri, LxName localName) const override;
    LxNode* setNamedItem(LxNode* node) override;
    LxNode* setNamedItemNS(LxNode* node) override;
    LxNode* removeNamedItem(LxName name) override { return remove(getNamedItem(name)); }
    LxNode* removeNamedItemNS(LxName namespaceUri, LxName localName) override {
        return remove(getNamedItemNS(namespaceUri, localName));
    }

    bool contains(const LxNode* attribute) const;
    void add(LxNode* attribute);        // without any check
    LxNode* remove(LxNode* attribute);  // null when it isn't here; else the map's reference is the caller's

private:
    void check(const LxNode* node, int sourceId) const;
    LxNode* replace(LxNode* old, LxNode* attribute);
    bool mayHave(LxName localName) const { return !names_ || names_->contains(localName); }

    int count_ = 0;
    LxElement* owner_;
    LxNode* last_ = nullptr;
    // Once there are many attributes: the local names of all, and of some that are gone. So adding an
    // attribute doesn't compare it with each of the others.
    std::unique_ptr<std::unordered_set<LxName>> names_;
};

}  // namespace TrelCommon
