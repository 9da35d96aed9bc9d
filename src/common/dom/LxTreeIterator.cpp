#include "common/dom/LxTreeIterator.h"

#include "common/dom/LxDocument.h"

namespace TrelCommon {

// A step goes into the children, to the next sibling or back to the parent. It is reported or not, as the
// order says; then the next one follows. previousNode() is the mirror image.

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
    if (!current_) {
        if (!root_ || atPostVisit_) {
            return nullptr;
        }
        current_ = root_;
        if (order_ != POST_ORDER) {
            return getCurrentNode();
        }
    } else if (hasLeftTree()) {
        setCurrentNode(nullptr, true);
        return nullptr;
    }
    for (;;) {
        bool isReported = false;
        if (!atPostVisit_) {
            if (const LxNode* child = current_->getFirstChild()) {
                current_ = child;
                isReported = order_ != POST_ORDER;
            } else {
                atPostVisit_ = true;
                isReported =
                    order_ == POST_ORDER || (order_ == PRE_AND_POST_ORDER && current_->isElementNode());
            }
        } else if (const LxNode* next = current_ == root_ ? nullptr : current_->getNextSibling()) {
            setCurrentNode(next, false);
            isReported = order_ != POST_ORDER;
        } else {
            current_ = current_ == root_ ? nullptr : current_->getParentNode();
            if (!current_) {
                return nullptr;
            }
            isReported = order_ != PRE_ORDER;
        }
        if (isReported) {
            return getCurrentNode();
        }
    }
}

LxNode* LxTreeIterator::previousNode() {
    if (!current_) {
        if (!root_ || !atPostVisit_) {
            return nullptr;
        }
        current_ = root_;
        if (order_ != PRE_ORDER) {
            return getCurrentNode();
        }
    } else if (hasLeftTree()) {
        setCurrentNode(nullptr, false);
        return nullptr;
    }
    for (;;) {
        bool isReported = false;
        if (atPostVisit_) {
            if (const LxNode* child = current_->getLastChild()) {
                current_ = child;
                isReported = order_ != PRE_ORDER;
            } else {
                atPostVisit_ = false;
                isReported =
                    order_ == PRE_ORDER || (order_ == PRE_AND_POST_ORDER && current_->isElementNode());
            }
        } else if (const LxNode* previous = current_ == root_ ? nullptr : current_->getPreviousSibling()) {
            setCurrentNode(previous, true);
            isReported = order_ != PRE_ORDER;
        } else {
            current_ = current_ == root_ ? nullptr : current_->getParentNode();
            if (!current_) {
                return nullptr;
            }
            isReported = order_ != POST_ORDER;
        }
        if (isReported) {
            return getCurrentNode();
        }
    }
}

bool LxTreeIterator::hasNextNode() const {
    if (!root_ || !current_) {
        return root_ && !atPostVisit_;
    }
    if (current_ == root_) {
        return !atPostVisit_ && root_->hasChildNodes();
    }
    if (order_ != PRE_ORDER || (!atPostVisit_ && current_->hasChildNodes())) {
        return true;
    }
    for (const LxNode* node = current_; node && node != root_; node = node->getParentNode()) {
        if (node->getNextSibling()) {
            return true;
        }
    }
    return false;
}

bool LxTreeIterator::hasPreviousNode() const {
    if (!root_ || !current_) {
        return root_ && atPostVisit_;
    }
    if (current_ == root_) {
        return atPostVisit_ && root_->hasChildNodes();
    }
    if (order_ != POST_ORDER || (atPostVisit_ && current_->hasChildNodes())) {
        return true;
    }
    for (const LxNode* node = current_; node && node != root_; node = node->getParentNode()) {
        if (node->getPreviousSibling()) {
            return true;
        }
    }
    return false;
}

}  // namespace TrelCommon
