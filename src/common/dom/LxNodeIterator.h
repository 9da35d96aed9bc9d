#pragma once

#include "common/base/LxPtr.h"
#include "common/dom/LxNodeList.h"

namespace TrelCommon {

// A place in a collection: the node that nextNode() gives next, or the end. The iterator holds no reference
// to this node, so the node must not be deleted before the next call.
class TRELCOMMON_EXPORT LxNodeIterator {
public:
    LxNodeIterator() = default;
    explicit LxNodeIterator(const LxNodeIterable* collection);
    // Goes through the nodes below `node`, in the order of the document. Begins with the node after `start`.
    // When `start` has children, this is its first child. When `start` is null, begins with the first node.
    LxNodeIterator(const LxNode* node, LxNode* start);

    LxNode* nextNode();  // null at the end
    // Moves back to the previous node and returns it. nextNode() then returns the same node again. When there
    // is no previous node, returns null and moves to the end.
    LxNode* previousNode();
    bool hasNextNode() const { return current_ != nullptr; }
    bool hasPreviousNode() const;
    void setToStart();
    void setToEnd() { current_ = nullptr; }

private:
    LxPtr<const LxNodeIterable> collection_;
    LxNode* current_ = nullptr;
};

}  // namespace TrelCommon
