#pragma once

#include <unicode/unistr.h>

#include <cstdint>
#include <functional>

#include "common/export.h"

namespace TrelCommon {

class LxValue;

// The number of a name. All numbers up to 1885 have a fixed text; the enumerators are the names that the
// library itself needs.
enum class LxNameEnum : std::int32_t {
    none = 0,
    textNode = 665,              // "#text"
    documentNode = 666,          // "#document"
    documentFragmentNode = 667,  // "#document-fragment"
    xmlNamespace = 668,          // the prefix "xml" always has this namespace
    xmlnsNamespace = 669,        // the namespace of namespace declarations
    xsltNamespace = 670,
    formattingObjectsNamespace = 671,
    xml = 675,
    xmlns = 676,
    xlink = 682,
};

// The name of an element, an attribute, a namespace or a keyword, stored as one number, so that names are
// compared quickly. LxNameTable has the texts of the names; see there how long a name stays valid.
class TRELCOMMON_EXPORT LxName {
public:
    constexpr LxName() = default;
    constexpr LxName(LxNameEnum id) : id_(id) {}
    // These constructors make a new name when there is no name with this text yet. An empty text gives the
    // empty name.
    explicit LxName(const icu::UnicodeString& text);
    explicit LxName(const LxValue& value);

    bool isEmpty() const { return id_ == LxNameEnum::none; }
    bool isBuiltin() const;

    const icu::UnicodeString& toString() const;
    explicit operator const icu::UnicodeString&() const { return toString(); }
    constexpr operator LxNameEnum() const { return id_; }

    friend constexpr bool operator==(LxName left, LxName right) { return left.id_ == right.id_; }
    friend constexpr bool operator==(LxName left, LxNameEnum right) { return left.id_ == right; }

    // Makes a name whose text did not exist before: `prefix` and a number. When `prefix` is empty, the text
    // begins with "N".
    static LxName generateID(const icu::UnicodeString& prefix);

private:
    LxNameEnum id_ = LxNameEnum::none;
};

}  // namespace TrelCommon

template <>
struct std::hash<TrelCommon::LxName> {
    std::size_t operator()(TrelCommon::LxName name) const noexcept {
        return static_cast<std::size_t>(static_cast<TrelCommon::LxNameEnum>(name));
    }
};
