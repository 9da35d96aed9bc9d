#pragma once

#include "common/dom/LxNode.h"

namespace TrelCommon {

// Walks through a subtree, and visits each node twice: before its children (pre-visit) and after them
// (post-visit). The order decides which of these visits nextNode() and previousNode() report. When the
// program takes the current node out of the subtree, the walk ends. The iterator holds no reference to the
// current node, so this node must not be deleted before the next call.
class TRELCOMMON_EXPORT LxTreeIterator {
public:
    enum TraversalOrder {
        PRE_ORDER = 1,
        POST_ORDER = 2,
        PRE_AND_POST_ORDER = 3,  // reports a node twice, but once if it has no children and is no element
    };

    LxTreeIterator() = default;
    // When `current` is null, the iterator stands before the start, or behind the end if `atPostVisit`.
    LxTreeIterator(const LxNode* root, const LxNode* current, bool atPostVisit, TraversalOrder order)
        : root_(root), current_(current), atPostVisit_(atPostVisit), order_(order) {}

    LxNode* nextNode();
    LxNode* previousNode();
    bool hasNextNode() const;
    bool hasPreviousNode() const;

    LxNode* getRootNode() const { return const_cast<LxNode*>(root_); }
    LxNode* getCurrentNode() const { return const_cast<LxNode*>(current_); }
    void setCurrentNode(const LxNode* node, bool atPostVisit) {
        current_ = node;
        atPostVisit_ = atPostVisit;
    }
    void setToStart() { setCurrentNode(root_, false); }
    void setToEnd() { setCurrentNode(root_, true); }
    bool atPreVisit() const { return !atPostVisit_; }
    bool atPostVisit() const { return atPostVisit_; }
    void setAtPreVisit(bool atPreVisit) { atPostVisit_ = !atPreVisit; }
    void setAtPostVisit(bool atPostVisit) { atPostVisit_ = atPostVisit; }
    TraversalOrder getTraversalOrder() const { return order_; }
    void setTraversalOrder(TraversalOrder order) { order_ = order; }

    bool operator==(const LxTreeIterator& other) const {
        return root_ == other.root_ && current_ == other.current_ && atPostVisit_ == other.atPostVisit_ &&
               order_ == other.order_;
    }

private:
    bool hasLeftTree();
    LxNode* walk(bool isForward);
    bool hasMore(bool isForward) const;

    const LxNode* root_ = nullptr;
    const LxNode* current_ = nullptr;
    bool atPostVisit_ = true;
    TraversalOrder order_ = PRE_AND_POST_ORDER;
    unsigned knownRemovals_ = 0;  // the document's count of removals when hasLeftTree() last read it
};

}  // namespace TrelCommon
