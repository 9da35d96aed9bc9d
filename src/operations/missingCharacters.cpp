#include "operations/missingCharacters.h"

#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <array>
#include <cstdio>
#include <set>

#include "platform/textEncoding.h"

namespace QMPlexaCP {

namespace {

// Returns the character as people see it, or its number when the encoding lacks it or nobody could see it
// alone.
std::string nameOf(UChar32 character) {
    const icu::UnicodeString text(character);
    const bool isSeen = (U_GET_GC_MASK(character) & (U_GC_M_MASK | U_GC_C_MASK | U_GC_Z_MASK)) == 0;
    const auto encoded = quillmark::encodeText({text.getBuffer(), static_cast<std::size_t>(text.length())},
                                               quillmark::narrowEncoding(), quillmark::Unmappable::refuse);
    if (isSeen && encoded) {
        return *encoded;
    }
    std::array<char, 12> number{};
    std::snprintf(number.data(), number.size(), "U+%04X", static_cast<unsigned>(character));
    return number.data();
}

}  // namespace

std::string adviceFor(const std::u16string& missing) {
    constexpr std::size_t mostNamed = 20;
    const icu::UnicodeString text(missing.data(), static_cast<int>(missing.size()));
    std::set<UChar32> named;
    std::string names;
    for (int i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
        if (named.insert(text.char32At(i)).second && named.size() <= mostNamed) {
            names += " " + nameOf(text.char32At(i));
        }
    }
    return "Missing:" + names + (named.size() > mostNamed ? " and others" : "") +
           ". Installing a font that has them helps.";
}

}  // namespace QMPlexaCP
