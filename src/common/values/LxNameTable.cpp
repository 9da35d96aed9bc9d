#include "common/values/LxNameTable.h"

#include "common/base/LxMutex.h"
#include "common/base/sharedTexts.h"
#include "common/uri/uriText.h"
#include "common/values/LxUtil.h"
#include "common/values/LxValue.h"
#include "common/values/builtinNames.h"
#include "common/values/nameList.h"

// Several threads may use the names at the same time. Builtin names never change, so they are read without a
// lock. One lock guards the pointer to the shared table and the content of every table.

namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr std::int32_t builtinCount = 1886;

LxLock& tableLock() {
    static LxLock& lock = *new LxLock;  // never destroyed: names are used until the process has ended
    return lock;
}

LxNameTable* sharedTable = nullptr;

}  // namespace

LxNameTable::Key::Key(const UnicodeString& name)
    : text(uriText::view(name)), hash(std::hash<std::u16string_view>()(text)) {}

struct LxNameTable::Builtin {
    Builtin() : texts(splitNames(builtinNames)) {
        ids.reserve(texts.size());
        for (std::size_t id = 0; id < texts.size(); ++id) {
            ids.emplace(Key(texts[id]), static_cast<LxNameEnum>(id));
        }
    }

    LxNameEnum find(const Key& key) const {
        const auto found = ids.find(key);
        return found == ids.end() ? LxNameEnum::none : found->second;
    }

    std::vector<UnicodeString> texts;
    Ids ids;
};

const LxNameTable::Builtin& LxNameTable::builtin() {
    static const Builtin& names = *new Builtin;
    return names;
}

LxNameEnum LxNameTable::getBuiltinNameEnum(const UnicodeString& text) {
    return builtin().find(Key(text));
}

const UnicodeString& LxNameTable::getBuiltinNameString(LxNameEnum id) {
    const auto index = static_cast<std::int32_t>(id);
    return index > 0 && index < builtinCount ? builtin().texts[static_cast<std::size_t>(index)]
                                             : LxEmptyString::EMPTY_VALUE;
}

template <typename GetTable>
LxNameEnum LxNameTable::findName(const UnicodeString& text, GetTable getTable) {
    if (text.isEmpty()) {
        return LxNameEnum::none;
    }
    const Key key(text);
    if (const LxNameEnum id = builtin().find(key); id != LxNameEnum::none) {
        return id;
    }
    const LxMutex guard(tableLock());
    return getTable()->getNonBuiltinNameEnum(text, key);
}

LxNameEnum LxNameTable::getSharedNameEnum(const UnicodeString& text) {
    return findName(text, [] {
        setupSharedNameTable();
        return sharedTable;
    });
}

const UnicodeString& LxNameTable::getSharedNameString(LxNameEnum id) {
    if (static_cast<std::int32_t>(id) < builtinCount) {
        return getBuiltinNameString(id);
    }
    const LxMutex guard(tableLock());
    return sharedTable ? sharedTable->getNameString(id) : LxEmptyString::EMPTY_VALUE;
}

void LxNameTable::setupSharedNameTable() {
    if (!sharedTable) {
        sharedTable = new LxNameTable;
    }
}

LxNameTable* LxNameTable::getSharedNameTable() {
    const LxMutex guard(tableLock());
    setupSharedNameTable();
    return sharedTable;
}

LxNameTable* LxNameTable::addRefSharedNameTable() {
    const LxMutex guard(tableLock());
    setupSharedNameTable();
    sharedTable->addRef();
    return sharedTable;
}

void LxNameTable::releaseSharedNameTable() {
    const LxMutex guard(tableLock());
    if (sharedTable) {
        sharedTable->release();
    }
}

LxNameTable::LxNameTable() = default;

LxNameTable::~LxNameTable() {
    const LxMutex guard(tableLock());
    if (sharedTable == this) {
        sharedTable = nullptr;
    }
}

LxNameEnum LxNameTable::getNameEnum(const UnicodeString& text) {
    return findName(text, [this] { return this; });
}

LxNameEnum LxNameTable::getNonBuiltinNameEnum(const UnicodeString& text, const Key& key) {
    if (const auto found = ids_.find(key); found != ids_.end()) {
        return found->second;
    }
    // The characters are copied. A plain copy of the object could share the memory of `text`, and keep more
    // of it than the name needs.
    const UnicodeString& stored = texts_.emplace_back(text.getBuffer(), text.length());
    const auto id = static_cast<LxNameEnum>(builtinCount + static_cast<std::int32_t>(texts_.size()) - 1);
    ids_.emplace(Key(stored), id);
    return id;
}

const UnicodeString& LxNameTable::getNameString(LxNameEnum id) const {
    const auto index = static_cast<std::int32_t>(id) - builtinCount;
    if (index < 0) {
        return getBuiltinNameString(id);
    }
    const LxMutex guard(tableLock());
    const auto place = static_cast<std::size_t>(index);
    return place < texts_.size() ? texts_[place] : LxEmptyString::EMPTY_VALUE;
}

LxNameEnum LxNameTable::lookupName(const UnicodeString& text) const {
    const Key key(text);
    if (const LxNameEnum id = builtin().find(key); id != LxNameEnum::none) {
        return id;
    }
    const LxMutex guard(tableLock());
    const auto found = ids_.find(key);
    return found == ids_.end() ? LxNameEnum::none : found->second;
}

LxNameEnum LxNameTable::getNameLast() const {
    const LxMutex guard(tableLock());
    return static_cast<LxNameEnum>(builtinCount + static_cast<std::int32_t>(texts_.size()) - 1);
}

LxName::LxName(const UnicodeString& text) : id_(LxNameTable::getSharedNameEnum(text)) {}

LxName::LxName(const LxValue& value)
    : id_(value.getStorageClass() == LxValue::StorageClass::name
              ? value.getNameValue()
              : LxNameTable::getSharedNameEnum(value.toString())) {}

bool LxName::isBuiltin() const {
    return id_ >= LxNameEnum::none && static_cast<std::int32_t>(id_) < builtinCount;
}

const UnicodeString& LxName::toString() const {
    return LxNameTable::getSharedNameString(id_);
}

LxName LxName::generateID(const UnicodeString& prefix) {
    const UnicodeString start = prefix.isEmpty() ? UnicodeString(u'N') : prefix;
    // The lock is held from the search until the text is a name, so that no other thread takes the same text.
    const LxMutex guard(tableLock());
    const LxNameTable* table = LxNameTable::getSharedNameTable();
    auto number = static_cast<std::int32_t>(table->getNameLast());
    UnicodeString text;
    do {
        text = start + LxUtil::toString(++number);
    } while (table->lookupName(text) != LxNameEnum::none);
    return LxName(text);
}

}  // namespace TrelCommon
