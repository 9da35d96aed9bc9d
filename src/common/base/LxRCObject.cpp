#include "common/base/LxRCObject.h"

namespace TrelCommon {

LxObjectBase::~LxObjectBase() = default;

bool LxObjectBase::isA(unsigned typeId) const {
    return typeId == getStaticTypeID();
}

LxRCObject::~LxRCObject() = default;

int LxRCObject::addRef() const {
    return count_.fetch_add(1, std::memory_order_relaxed) + 1;
}

int LxRCObject::release() const {
    const int count = removeRef();
    if (count <= 0) {
        delete this;
    }
    return count;
}

int LxRCObject::removeRef() const {
    return count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
}

bool LxRCObject::isA(unsigned typeId) const {
    return typeId == getStaticTypeID() || LxObjectBase::isA(typeId);
}

}  // namespace TrelCommon
