#include "common/dom/packedText.h"

#include <cstring>
#include <new>

#include "common/uri/uriText.h"
#include "common/xml/scanning.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr char wideMark = '\xFF';

}  // namespace

std::string packText(const UnicodeString& text) {
    const std::u16string_view units = uriText::view(text);
    std::string packed;
    if (lengthUntil(units, [](char16_t unit) { return unit > 0x7F; }) == units.size()) {
        packed.resize(units.size());
        copyUnits(units.data(), text.length(), packed.data());
    } else {
        packed.reserve(1 + units.size() * sizeof(char16_t));
        packed += wideMark;
        packed.append(reinterpret_cast<const char*>(units.data()), units.size() * sizeof(char16_t));
    }
    return packed;
}

UnicodeString unpackText(const std::string& packed) {
    const bool isWide = packed.starts_with(wideMark);
    const auto length =
        static_cast<std::int32_t>(isWide ? (packed.size() - 1) / sizeof(char16_t) : packed.size());
    UnicodeString text;
    char16_t* const units = text.getBuffer(length);
    if (!units) {
        throw std::bad_alloc();
    }
    if (isWide) {
        std::memcpy(units, packed.data() + 1, packed.size() - 1);
    } else {
        copyUnits(packed.data(), length, units);
    }
    text.releaseBuffer(length);
    return text;
}

}  // namespace TrelCommon
