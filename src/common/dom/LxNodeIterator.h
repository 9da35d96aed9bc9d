#pragma once

#include "common/base/LxPtr.h"
#include "common/dom/LxNodeList.h"

namespace TrelCommon {

// A place in a collection: the node that nextNode() gives next, or the end.
class TRELCOMMON_EXPORT LxNodeIterator {
public:
    LxNodeIterator() = default;
    explicit LxNodeIterator(const LxNodeIterable* collection);
    LxNodeIterator(const LxNode* node,
                   LxNode* start);  // goes over the descendants, behind `start` when it is given

    LxNode* nextNode();  // null at the end
    // Moves back to the previous node and returns it. nextNode() then returns the same node again.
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
