#pragma once

#include <map>

#include "common/base/typeIdentity.h"
#include "common/values/LxValue.h"

namespace TrelCommon {

// A value that has a name, such as an attribute.
class TRELCOMMON_EXPORT LxNamedValue : public LxValue {
public:
    LxNamedValue() = default;
    LxNamedValue(const LxValue& value, LxName name) : LxValue(value), name_(name) {}

    LxName getName() const { return name_; }
    void setName(LxName name) { name_ = name; }
    LxValue getValue() const { return *this; }
    void setValue(const LxValue& value) { LxValue::operator=(value); }

private:
    LxName name_;
};

// The named values that a compound LxValue consists of. They are sorted by the numbers that LxName gives to
// the names, not by the alphabet.
class TRELCOMMON_EXPORT LxNamedValueMap : public LxRCObject {
public:
    TRELCOMMON_TYPE(LxNamedValueMap, LxRCObject, 0x2C9A7E15)

    void put(LxName name, const LxValue& value) { values_.insert_or_assign(name, value); }
    LxValue get(LxName name) const;  // an empty value when the map has no such name
    int getCount() const { return static_cast<int>(values_.size()); }

private:
    friend class LxNamedValueMapIterator;
    std::map<LxName, LxValue> values_;
};

// Goes through a map once. The map must not change during that time.
class TRELCOMMON_EXPORT LxNamedValueMapIterator {
public:
    explicit LxNamedValueMapIterator(const LxNamedValueMap* map)
        : position_(map->values_.begin()), end_(map->values_.end()) {}

    bool hasNext() const { return position_ != end_; }
    LxNamedValue next();

private:
    std::map<LxName, LxValue>::const_iterator position_;
    std::map<LxName, LxValue>::const_iterator end_;
};

}  // namespace TrelCommon
