#include "pdfbase/object/documentEncoding.h"

#include <algorithm>
#include <array>

namespace PDF_Base {

namespace {

// The character of each byte; 0 for a byte that stands for nothing.
constexpr std::array<char16_t, 256> makeUnits() {
    std::array<char16_t, 256> units = {};
    for (unsigned byte = 0x20; byte < 256; ++byte) {
        units[byte] = static_cast<char16_t>(byte);
    }
    for (const char16_t space : {u'\t', u'\n', u'\r'}) {
        units[space] = space;
    }
    constexpr char16_t accents[] = {0x02D8, 0x02C7, 0x02C6, 0x02D9, 0x02DD, 0x02DB, 0x02DA, 0x02DC};
    constexpr char16_t signs[] = {0x2022, 0x2020, 0x2021, 0x2026, 0x2014, 0x2013, 0x0192, 0x2044, 0x2039,
                                  0x203A, 0x2212, 0x2030, 0x201E, 0x201C, 0x201D, 0x2018, 0x2019, 0x201A,
                                  0x2122, 0xFB01, 0xFB02, 0x0141, 0x0152, 0x0160, 0x0178, 0x017D, 0x0131,
                                  0x0142, 0x0153, 0x0161, 0x017E, 0x0000, 0x20AC};
    std::copy(std::begin(accents), std::end(accents), units.begin() + 0x18);
    std::copy(std::begin(signs), std::end(signs), units.begin() + 0x80);
    units[0x7F] = 0;
    units[0xAD] = 0;
    return units;
}

constexpr std::array<char16_t, 256> units = makeUnits();

}  // namespace

char16_t CDocCode::getUnicode(unsigned char byte) const {
    return units[byte] ? units[byte] : u'?';
}

bool CDocCode::pfGetPdfDocChar(char16_t unit, char& byte) const {
    const auto found = unit < 256 && units[unit] == unit ? units.begin() + unit
                                                         : std::find(units.begin(), units.end(), unit);
    if (unit == 0 || found == units.end()) {
        return false;
    }
    byte = static_cast<char>(found - units.begin());
    return true;
}

bool CDocCode::IsPdfDocCode(const icu::UnicodeString& text, std::string& bytes) const {
    for (std::int32_t i = 0; i < text.length(); ++i) {
        char byte = 0;
        if (!pfGetPdfDocChar(text[i], byte)) {
            return false;
        }
        bytes += byte;
    }
    return true;
}

}  // namespace PDF_Base
