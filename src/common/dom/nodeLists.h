#pragma once

#include "common/dom/LxNode.h"
#include "common/dom/LxNodeList.h"

namespace TrelCommon {

// A list that goes from one node to the next to count its nodes, or to find the node with an index.
class WalkedNodeList : public LxNodeList {
public:
    int getLength() const override;
    LxNode* item(int index) const override;
};

class ChildNodeList final : public WalkedNodeList {
public:
    TRELCOMMON_TYPE(ChildNodeList, LxNodeList, 0xA76795D5)

    explicit ChildNodeList(const LxNode* node) : node_(node) {}

    LxNode* getFirstNode() const override { return node_->getFirstChild(); }
    LxNode* getLastNode() const override { return node_->getLastChild(); }
    LxNode* getNextNode(LxNode* node) const override { return node->getNextSibling(); }
    LxNode* getPreviousNode(LxNode* node) const override { return node->getPreviousSibling(); }

private:
    const LxNode* node_;
};

// The nodes below a root in document order: all nodes, or only the elements with the given name.
class TreeNodeList final : public WalkedNodeList {
public:
    TRELCOMMON_TYPE(TreeNodeList, LxNodeList, 0x9814666D)

    enum class Filter { none, name, namespaceAndName };

    TreeNodeList(const LxNode* root, Filter filter, LxName namespaceUri, LxName name)
        : root_(root), filter_(filter), namespaceUri_(namespaceUri), name_(name), any_(u"*") {}

    LxNode* getFirstNode() const override { return getNextNode(const_cast<LxNode*>(root_)); }
    LxNode* getLastNode() const override;
    LxNode* getNextNode(LxNode* node) const override;
    LxNode* getPreviousNode(LxNode* node) const override;

private:
    bool passes(const LxNode& node) const;

    const LxNode* root_;
    Filter filter_;
    LxName namespaceUri_;
    LxName name_;
    LxName any_;
};

}  // namespace TrelCommon
