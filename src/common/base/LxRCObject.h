#pragma once

#include <atomic>

#include "common/base/LxObjectBase.h"

namespace TrelCommon {

// An object that counts its references, and deletes itself when release() takes the last one. It starts with
// no reference; several threads may add and release references. Usually an LxPtr holds it.
class TRELCOMMON_EXPORT LxRCObject : public LxObjectBase {
public:
    LxRCObject(const LxRCObject&) = delete;
    LxRCObject& operator=(const LxRCObject&) = delete;

    // addRef(), release() and removeRef() return the new count.
    int addRef() const { return count_.fetch_add(1, std::memory_order_relaxed) + 1; }
    int release() const {  // when the result is 0 or below, the object is deleted
        const int count = removeRef();
        if (count <= 0) {
            delete this;
        }
        return count;
    }
    // Never deletes the object: when the result is 0 or below, the caller has to delete it.
    int removeRef() const { return count_.fetch_sub(1, std::memory_order_acq_rel) - 1; }
    int getRefCount() const { return count_.load(std::memory_order_relaxed); }

    static unsigned getStaticTypeID() { return 0x90AF0240; }
    bool isA(unsigned typeId) const override;

protected:
    LxRCObject() = default;
    ~LxRCObject() override;

private:
    mutable std::atomic<int> count_ = 0;
};

}  // namespace TrelCommon
