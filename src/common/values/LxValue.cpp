#include "common/values/LxValue.h"

#include <array>
#include <charconv>
#include <cmath>
#include <limits>
#include <string>

#include "common/uri/uriText.h"
#include "common/values/LxNamedValue.h"
#include "common/values/LxTokenizer.h"
#include "common/values/LxUtil.h"
#include "platform/hexText.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

// The object that stores a colour with a profile.
class ColorObject : public LxRCObject {
public:
    TRELCOMMON_TYPE(ColorObject, LxRCObject, 0x51D0B8E3)

    explicit ColorObject(const LxColor& color) : color_(color) {}
    const LxColor& color() const { return color_; }

private:
    LxColor color_;
};

template <typename Number, typename... Format>
UnicodeString numberText(Number number, Format... format) {
    std::array<char, 40> digits;
    const auto result = std::to_chars(digits.data(), digits.data() + digits.size(), number, format...);
    return {digits.data(), static_cast<std::int32_t>(result.ptr - digits.data()), US_INV};
}

template <typename Number, typename... Format>
bool readWhole(const std::string& digits, Number& number, Format... format) {
    const char* start = digits.data() + (digits.starts_with('+') ? 1 : 0);
    const char* end = digits.data() + digits.size();
    const auto result = std::from_chars(start, end, number, format...);
    return result.ec == std::errc() && result.ptr == end;
}

bool isBlank(char16_t character) {
    return character == u' ' || (character >= u'\t' && character <= u'\r');
}

bool isQuote(char16_t character) {
    return character == u'"' || character == u'\'';
}

bool belongsToWord(char16_t character) {
    return (character >= u'0' && character <= u'9') || (character >= u'a' && character <= u'z') ||
           (character >= u'A' && character <= u'Z') || character >= 0x80 ||
           std::u16string_view(u"_-.+#%").find(character) != std::u16string_view::npos;
}

}  // namespace

UnicodeString LxUtil::toString(int number) {
    return numberText(number);
}

UnicodeString LxColor::toString(bool svgStyle) const {
    UnicodeString text;
    if (svgStyle || !hasProfile()) {
        text.append(u'#');
        for (int shift = 20; shift >= 0; shift -= 4) {
            text.append(char16_t(quillmark::hexDigit(rgb_ >> shift, quillmark::HexCase::upper)));
        }
    }
    if (hasProfile()) {
        text += UnicodeString(svgStyle ? u" icc-color(" : u"rgb-icc(") + profile_;
        for (const double component : components_) {
            text += u',' + numberText(component, std::chars_format::general, 6);
        }
        text += u')';
    }
    return text;
}

LxValue::LxValue(const LxColor& color) : isColor_(true) {
    if (color.hasProfile()) {
        content_ = Compound{new ColorObject(color)};
    } else {
        content_ = static_cast<long>(color.getRGB());
    }
}

LxValue::LxValue(LxNamedValueMap* map) : content_(Compound{map}) {}

LxValue::LxValue(LxRCObject* object) : content_(LxPtr<LxRCObject>(object)) {}

LxValue LxValue::parse(const UnicodeString& text) {
    const std::u16string_view view = uriText::view(text);
    if (view.size() >= 2 && isQuote(view.front()) && view.back() == view.front()) {
        return text.tempSubString(1, text.length() - 2);
    }
    if (view.empty() || view.size() > 400 || view.front() >= 0x80) {
        return LxName(text);  // a text of more than 400 characters isn't read as a number
    }
    std::string digits;
    text.toUTF8String(digits);
    if (digits.front() == '#') {
        std::uint32_t rgb = 0;
        const bool isColor = digits.size() == 7 && digits[1] != '-' &&
                             std::from_chars(digits.data() + 1, digits.data() + 7, rgb, 16).ptr == &digits[7];
        return isColor ? LxValue(LxColor(rgb)) : LxValue(LxName(text));
    }
    long integer = 0;
    double real = 0;
    if (readWhole(digits, integer)) {
        return integer;
    }
    // A number ends with a digit or a point: "inf" and "nan" are names.
    const char last = digits.back();
    if (((last >= '0' && last <= '9') || last == '.') && readWhole(digits, real)) {
        return real;
    }
    return LxName(text);
}

UnicodeString LxValue::toString() const {
    if (isColor_) {
        return getColorValue().toString(false);
    }
    switch (getStorageClass()) {
        case StorageClass::integer:
            return numberText(std::get<long>(content_));
        case StorageClass::real:
            return numberText(std::get<double>(content_));
        case StorageClass::name:
            return LxName(std::get<LxNameEnum>(content_)).toString();
        case StorageClass::text:
            return std::get<UnicodeString>(content_);
        case StorageClass::compound:
            break;
        default:
            return {};
    }
    UnicodeString text;
    if (const LxNamedValueMap* map = getNamedValueMap()) {
        for (LxNamedValueMapIterator values(map); values.hasNext();) {
            text += (text.isEmpty() ? UnicodeString() : UnicodeString(u' ')) + values.next().toString();
        }
    }
    return text;
}

int LxValue::getIntegerValue() const {
    double number = 0;
    if (const long* integer = std::get_if<long>(&content_)) {
        number = static_cast<double>(*integer);
    } else if (const double* real = std::get_if<double>(&content_)) {
        number = std::isnan(*real) ? 0 : std::floor(*real + 0.5);
    }
    using Limits = std::numeric_limits<int>;
    return number <= Limits::min()   ? Limits::min()
           : number >= Limits::max() ? Limits::max()
                                     : static_cast<int>(number);
}

LxNameEnum LxValue::getNameValue() const {
    const LxNameEnum* name = std::get_if<LxNameEnum>(&content_);
    return name ? *name : LxNameEnum::none;
}

LxColor LxValue::getColorValue() const {
    if (!isColor_) {
        return {};
    }
    if (const long* rgb = std::get_if<long>(&content_)) {
        return LxColor(static_cast<std::uint32_t>(*rgb));
    }
    return static_cast<const ColorObject*>(std::get<Compound>(content_).object.get())->color();
}

LxNamedValueMap* LxValue::getNamedValueMap() const {
    const Compound* compound = std::get_if<Compound>(&content_);
    return compound && !isColor_ ? static_cast<LxNamedValueMap*>(compound->object.get()) : nullptr;
}

LxValue LxNamedValueMap::get(LxName name) const {
    const auto found = values_.find(name);
    return found == values_.end() ? LxValue() : found->second;
}

LxNamedValue LxNamedValueMapIterator::next() {
    const auto& [name, value] = *position_++;
    return {value, name};
}

int LxTokenizer::nextToken() {
    value_ = LxValue();
    while (isBlank(*position_)) {
        ++position_;
    }
    const char16_t* start = position_;
    if (!*start) {
        return end;
    }
    if (isQuote(*start)) {
        do {
            ++position_;
        } while (*position_ && *position_ != *start);
        value_ = UnicodeString(start + 1, static_cast<std::int32_t>(position_ - start - 1));
        position_ += *position_ ? 1 : 0;
        return text;
    }
    while (belongsToWord(*position_)) {
        ++position_;
    }
    if (position_ == start) {
        value_ = LxName(UnicodeString(*position_++));
        return *start;
    }
    value_ = LxValue::parse(UnicodeString(start, static_cast<std::int32_t>(position_ - start)));
    return value_.getTypeCode() == LxValue::colorType                ? color
           : value_.getStorageClass() == LxValue::StorageClass::name ? name
                                                                     : number;
}

LxValue LxTokenizer::nextTokenValue() {
    nextToken();
    return value_;
}

}  // namespace TrelCommon
