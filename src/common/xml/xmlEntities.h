#pragma once

#include <unicode/unistr.h>

#include <unordered_map>

#include "common/values/LxName.h"

namespace TrelCommon {

struct XmlEntity {
    icu::UnicodeString text;  // the address, if the entity is external
    bool isExternal = false;
    icu::UnicodeString base;  // a relative address is resolved against this address
};

// The entities that a document or its DTD declares. The first declaration of a name counts.
struct XmlEntities {
    using Table = std::unordered_map<LxName, XmlEntity>;
    Table general;
    Table parameter;
};

// Returns null when MathML has no such character entity. The result exists until the process ends.
const XmlEntity* findMathMLEntity(const icu::UnicodeString& name);

}  // namespace TrelCommon
