#pragma once

#include "common/base/LxRCObject.h"
#include "common/base/typeIdentity.h"
#include "common/values/LxName.h"

namespace TrelCommon {

class LxNode;
class LxNodeIterator;

// A collection of nodes in a certain order. The collection holds no reference to the node that it belongs to,
// and must not outlive that node.
class TRELCOMMON_EXPORT LxNodeIterable : public LxRCObject {
public:
    TRELCOMMON_TYPE(LxNodeIterable, LxRCObject, 0x548EE986)

    virtual LxNodeIterator getIterator() const;
    virtual LxNode* getFirstNode() const = 0;
    virtual LxNode* getLastNode() const = 0;
    virtual LxNode* getNextNode(LxNode* node) const = 0;
    virtual LxNode* getPreviousNode(LxNode* node) const = 0;
};

// A list that searches the tree again at each call. To go through it by index takes quadratic time; use an
// LxNodeIterator instead.
class TRELCOMMON_EXPORT LxNodeList : public LxNodeIterable {
public:
    TRELCOMMON_TYPE(LxNodeList, LxRCObject, 0x316E063E)

    virtual int getLength() const = 0;
    virtual LxNode* item(int index) const = 0;  // null outside the list
};

// The attributes of an element. The functions that set or remove an attribute return the attribute that was
// taken out, or null when there was none. The caller has to release the returned attribute.
class TRELCOMMON_EXPORT LxNamedNodeMap : public LxNodeIterable {
public:
    TRELCOMMON_TYPE(LxNamedNodeMap, LxRCObject, 0x953D7483)

    virtual int getLength() const = 0;
    virtual LxNode* item(int index) const = 0;
    virtual LxNode* getNamedItem(LxName name) const = 0;  // `name` includes the prefix
    virtual LxNode* getNamedItemNS(LxName namespaceUri, LxName localName) const = 0;
    virtual LxNode* setNamedItem(LxNode* node) = 0;  // returns the node that it replaces
    virtual LxNode* setNamedItemNS(LxNode* node) = 0;
    virtual LxNode* removeNamedItem(LxName name) = 0;
    virtual LxNode* removeNamedItemNS(LxName namespaceUri, LxName localName) = 0;
};

}  // namespace TrelCommon
