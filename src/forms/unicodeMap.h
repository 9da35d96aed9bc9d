#pragma once

// For the library's own sources.

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

namespace PDF_Acroform {

// The texts that the codes of a font stand for. Each code has two bytes.
class UnicodeMap {
public:
    // `toUnicode` is the content of the font's /ToUnicode.
    explicit UnicodeMap(std::string_view toUnicode);

    // U+FFFD stands for codes that aren't in the map.
    std::u16string textOf(std::string_view codes) const;

private:
    struct Range {
        std::uint32_t last;
        std::u16string text;  // that of the first code; its last character counts up with the codes
    };
    std::map<std::uint32_t, Range> ranges_;  // by their first codes
};

}  // namespace PDF_Acroform
