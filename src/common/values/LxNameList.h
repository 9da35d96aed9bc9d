#pragma once

#include "common/values/LxName.h"

namespace TrelCommon {

// A view of an array of names that somebody else owns.
class TRELCOMMON_EXPORT LxNameList {
public:
    LxNameList() = default;
    explicit LxNameList(const LxNameEnum* items);  // the array ends with 0
    LxNameList(const LxNameEnum* items, int count) : items_(items), count_(items ? count : 0) {}

    int getCount() const { return count_; }
    LxName getItem(int index) const;  // empty outside the list
    int indexOf(LxName name) const;   // -1 when it isn't there
    bool hasItem(LxName name) const { return indexOf(name) != -1; }

private:
    const LxNameEnum* items_ = nullptr;
    int count_ = 0;
};

}  // namespace TrelCommon
