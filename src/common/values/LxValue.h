#pragma once

#include <unicode/unistr.h>

#include <variant>

#include "common/base/LxPtr.h"
#include "common/base/LxRCObject.h"
#include "common/values/LxColor.h"
#include "common/values/LxName.h"

namespace TrelCommon {

class LxNamedValueMap;

// The value of an attribute or a property: nothing, a number, a name, a text, a colour, an object, or several
// named values together. Copies of a value share its object or its named values.
class TRELCOMMON_EXPORT LxValue {
public:
    enum class StorageClass { none = 0, integer = 1, real = 2, name = 3, text = 4, object = 5, compound = 7 };
    static constexpr int colorType = 24;  // the type code of colours; other values have 0

    LxValue() = default;
    LxValue(int number) : LxValue(static_cast<long>(number)) {}
    LxValue(long number) : content_(number) {}
    LxValue(double number) : content_(number) {}
    LxValue(LxNameEnum name) : content_(name) {}
    LxValue(LxName name) : content_(static_cast<LxNameEnum>(name)) {}
    LxValue(const icu::UnicodeString& text) : content_(text) {}
    LxValue(const LxColor& color);  // stored as integer, or as compound when the colour has a profile
    explicit LxValue(LxNamedValueMap* map);
    explicit LxValue(LxRCObject* object);

    LxValue(const LxValue&) = default;
    LxValue(LxValue&&) = default;
    LxValue& operator=(LxValue&&) = default;
    LxValue& operator=(const LxValue& other) {
        // Most values are texts. The assignment of std::variant would often make a second copy of the text.
        if (const icu::UnicodeString* text = other.getTextValue(); text && this != &other) {
            content_.emplace<icu::UnicodeString>(*text);
        } else {
            content_ = other.content_;
        }
        isColor_ = other.isColor_;
        return *this;
    }
    ~LxValue() = default;

    // Reads a number, a text in quotes, or a colour such as "#ff0000". Any other text becomes a name.
    static LxValue parse(const icu::UnicodeString& text);

    StorageClass getStorageClass() const {
        return static_cast<StorageClass>(storageClasses[content_.index()]);
    }
    int getTypeCode() const { return isColor_ ? colorType : 0; }

    // Returns the value as a text, which is the same in every locale. Several named values are separated by
    // blanks. The text of an object is empty.
    icu::UnicodeString toString() const;
    operator icu::UnicodeString() const { return toString(); }

    int getIntegerValue() const;                // a real number is rounded; 0 when no number is stored
    LxNameEnum getNameValue() const;            // none for other values
    LxColor getColorValue() const;              // black for other values
    LxNamedValueMap* getNamedValueMap() const;  // null for other values
    const icu::UnicodeString* getTextValue() const { return std::get_if<icu::UnicodeString>(&content_); }

    // True when type and content are equal. For objects, named values and colours with a profile, both values
    // must share the same object in memory.
    bool operator==(const LxValue&) const = default;

private:
    struct Compound {
        LxPtr<LxRCObject> object;
        bool operator==(const Compound&) const = default;
    };

    static constexpr unsigned char storageClasses[] = {0, 1, 2, 3, 4, 5, 7};  // one for each type in content_
    std::variant<std::monostate, long, double, LxNameEnum, icu::UnicodeString, LxPtr<LxRCObject>, Compound>
        content_;
    bool isColor_ = false;
};

}  // namespace TrelCommon
