#pragma once

#include <unicode/unistr.h>

#include <deque>
#include <string_view>
#include <unordered_map>

#include "common/base/LxRCObject.h"
#include "common/base/typeIdentity.h"
#include "common/values/LxName.h"

namespace TrelCommon {

// The texts of the names. Builtin names always exist. All other names that LxName makes are in one table,
// which the whole process shares. This table is deleted together with its names when its last holder releases
// it. So hold the table as long as you keep names: call addRefSharedNameTable() first, and
// releaseSharedNameTable() in the end. Documents and parsers hold the table as long as they exist. All
// functions may be called by several threads at the same time.
class TRELCOMMON_EXPORT LxNameTable : public LxRCObject {
public:
    TRELCOMMON_TYPE(LxNameTable, LxRCObject, 0x31FB5B85)

    // Returns `none` when the text is no builtin name.
    static LxNameEnum getBuiltinNameEnum(const icu::UnicodeString& text);
    static const icu::UnicodeString& getBuiltinNameString(LxNameEnum id);

    static LxNameEnum getSharedNameEnum(const icu::UnicodeString& text);  // makes a new name when needed
    static const icu::UnicodeString& getSharedNameString(LxNameEnum id);  // empty for an unknown id

    static LxNameTable* getSharedNameTable();     // adds no reference: the table may be deleted at any time
    static LxNameTable* addRefSharedNameTable();  // call releaseSharedNameTable() once for each call
    static void releaseSharedNameTable();

    LxNameTable();
    ~LxNameTable() override;

    LxNameEnum getNameEnum(const icu::UnicodeString& text);
    const icu::UnicodeString& getNameString(LxNameEnum id) const;
    LxNameEnum lookupName(const icu::UnicodeString& text) const;  // never makes a name
    LxNameEnum getNameLast() const;

private:
    friend class LxName;

    // A text with its hash, so that the hash is calculated only once for a search in two tables.
    struct Key {
        explicit Key(const icu::UnicodeString& name);
        bool operator==(const Key& other) const { return text == other.text; }

        std::u16string_view text;
        std::size_t hash;
    };
    struct KeyHash {
        std::size_t operator()(const Key& key) const { return key.hash; }
    };
    using Ids = std::unordered_map<Key, LxNameEnum, KeyHash>;
    struct Builtin;

    static const Builtin& builtin();
    static void setupSharedNameTable();
    // Finds or makes a name. For a name that isn't builtin, `getTable` returns the table. It is called while
    // the lock is held.
    template <typename GetTable>
    static LxNameEnum findName(const icu::UnicodeString& text, GetTable getTable);
    LxNameEnum getNonBuiltinNameEnum(const icu::UnicodeString& text, const Key& key);

    std::deque<icu::UnicodeString> texts_;  // a deque never moves its texts: ids_ and callers point to them
    Ids ids_;
};

}  // namespace TrelCommon
