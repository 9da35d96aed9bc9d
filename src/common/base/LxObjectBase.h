#pragma once

#include <unicode/unistr.h>

#include "common/export.h"

namespace TrelCommon {

// The base of the library's classes that tell their type at run time by a 32-bit id. Each of them has a
// static getStaticTypeID() with the same value as its getTypeID(). isA() accepts the id of the object's class
// and the ids of its base classes, with one exception: LxNodeList and LxNamedNodeMap don't accept the id of
// LxNodeIterable.
class TRELCOMMON_EXPORT LxObjectBase {
public:
    virtual ~LxObjectBase();

    static unsigned getStaticTypeID() { return 0xA4EBD8C4; }
    virtual unsigned getTypeID() const = 0;
    virtual bool isA(unsigned typeId) const;
    virtual icu::UnicodeString getTypeName() const = 0;

protected:
    LxObjectBase() = default;
    LxObjectBase(const LxObjectBase&) = default;
    LxObjectBase& operator=(const LxObjectBase&) = default;
};

}  // namespace TrelCommon
