#include "common/dom/LxTreeIterator.h"

#include "common/dom/LxDocument.h"

namespace TrelCommon {

// How the iterator walks: from the pre-visit of a node, a step goes to the first child. When there is no
// child, the step goes to the post-visit of the same node. From the post-visit, a step goes to the next
// sibling, or back to the parent when there is none.
//
// When the iterator walks backwards, a step goes from the post-visit to the last child. When there is no
// child, the step goes to the pre-visit of the same node. From the pre-visit, a step goes to the previous
// sibling, or back to the parent when there is none.
//
// The traversal order decides which steps are reported to the caller. After a step that isn't reported, the
// iterator goes on with the next step.

bool LxTreeIterator::hasLeftTree() {
    const LxDocument* const document = root_->ownerDocument_;
    const unsigned removals = document ? document->removals_.load(std::memory_order_relaxed) : 0;
    if (removals == knownRemovals_) {
        return false;
    }
    knownRemovals_ = removals;
    return !current_->isDescendantOrSelfOf(root_);
}

LxNode* LxTreeIterator::nextNode() {
    return walk(true);
}

LxNode* LxTreeIterator::previousNode() {
    return walk(false);
}

LxNode* LxTreeIterator::walk(bool isForward) {
    // With the order `onArrival`, a node is reported only when the walk comes to it. With the order
    // `onLeaving`, a node is reported only when the walk leaves it.
    const TraversalOrder onArrival = isForward ? PRE_ORDER : POST_ORDER;
    const TraversalOrder onLeaving = isForward ? POST_ORDER : PRE_ORDER;
    if (!current_) {
        if (!root_ || atPostVisit_ == isForward) {
            return nullptr;
        }
        current_ = root_;
        if (order_ != onLeaving) {
            return getCurrentNode();
        }
    } else if (hasLeftTree()) {
        setCurrentNode(nullptr, isForward);
        return nullptr;
    }
    for (;;) {
        bool isReported = false;
        if (atPostVisit_ != isForward) {
            if (const LxNode* child = isForward ? current_->getFirstChild() : current_->getLastChild()) {
                current_ = child;
                isReported = order_ != onLeaving;
            } else {
                atPostVisit_ = isForward;
                isReported =
                    order_ == onLeaving || (order_ == PRE_AND_POST_ORDER && current_->isElementNode());
            }
        } else if (const LxNode* sibling = current_ == root_ ? nullptr
                                           : isForward       ? current_->getNextSibling()
                                                             : current_->getPreviousSibling()) {
            setCurrentNode(sibling, !isForward);
            isReported = order_ != onLeaving;
        } else {
            current_ = current_ == root_ ? nullptr : current_->getParentNode();
            if (!current_) {
                return nullptr;
            }
            isReported = order_ != onArrival;
        }
        if (isReported) {
            return getCurrentNode();
        }
    }
}

bool LxTreeIterator::hasNextNode() const {
    return hasMore(true);
}

bool LxTreeIterator::hasPreviousNode() const {
    return hasMore(false);
}

bool LxTreeIterator::hasMore(bool isForward) const {
    const bool isArriving = atPostVisit_ != isForward;
    if (!root_ || !current_) {
        return root_ && isArriving;
    }
    if (current_ == root_) {
        return isArriving && root_->hasChildNodes();
    }
    if (order_ != (isForward ? PRE_ORDER : POST_ORDER) || (isArriving && current_->hasChildNodes())) {
        return true;
    }
    for (const LxNode* node = current_; node && node != root_; node = node->getParentNode()) {
        if (isForward ? node->getNextSibling() : node->getPreviousSibling()) {
            return true;
        }
    }
    return false;
}

}  // namespace TrelCommon
