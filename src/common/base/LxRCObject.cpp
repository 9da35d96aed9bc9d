#include "common/base/LxRCObject.h"

namespace TrelCommon {

LxObjectBase::~LxObjectBase() = default;

bool LxObjectBase::isA(unsigned typeId) const {
    return typeId == getStaticTypeID();
}

LxRCObject::~LxRCObject() = default;

bool LxRCObject::isA(unsigned typeId) const {
    return typeId == getStaticTypeID() || LxObjectBase::isA(typeId);
}

}  // namespace TrelCommon
