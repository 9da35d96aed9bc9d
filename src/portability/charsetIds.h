#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// The IDs by which charsets and code sets are registered and found. A charset is an encoding of texts, such
// as EUC-JP. A code set is a set of characters that charsets can share, such as JIS X 0208. generateCharsets,
// the program that makes the conversion tables, checks that no two charsets and no two code sets have the
// same ID.

namespace quillmark {

constexpr char toAsciiLower(char letter) {
    return letter >= 'A' && letter <= 'Z' ? static_cast<char>(letter + ('a' - 'A')) : letter;
}

struct FixedCharsetId {
    std::string_view name;
    std::uint32_t id;
};

inline constexpr std::array fixedCharsetIds = {
    FixedCharsetId{"shift_jis", 1001},       FixedCharsetId{"windows31j", 1002},
    FixedCharsetId{"iso-10646-ucs-2", 1003}, FixedCharsetId{"iso-10646-ucs-4", 1004},
    FixedCharsetId{"utf-16", 1005},          FixedCharsetId{"utf-8", 1006},
    FixedCharsetId{"euc-jp", 1007},          FixedCharsetId{"euc-jp-fix", 1008},
    FixedCharsetId{"iso-2022-jp", 1009},     FixedCharsetId{"iso-646irv", 2001},
    FixedCharsetId{"jis_x0201latin", 2002},  FixedCharsetId{"jis_x0201kana", 2003},
    FixedCharsetId{"jis_c6226-1978", 2004},  FixedCharsetId{"jis_x0208-1983", 2005},
    FixedCharsetId{"jis_x0208-1990", 2006},  FixedCharsetId{"jis_x0212-1990", 2007},
    FixedCharsetId{"nec_extset", 2008},      FixedCharsetId{"ibm_extset", 2009},
    FixedCharsetId{"jis-78-83", 2010},       FixedCharsetId{"windows31j-usr", 3001},
    FixedCharsetId{"windowsntj-usr", 3002},  FixedCharsetId{"oasys_extset", 3003},
    FixedCharsetId{"oasys2_extset", 3004},   FixedCharsetId{"chinesegbk", 5000},
    FixedCharsetId{"chinesebig5", 5001},     FixedCharsetId{"koreanksc", 5002},
    FixedCharsetId{"gb18030", 5003},
};

// Returns the ID of a charset or code set. Upper and lower case don't matter. When a name has no fixed ID,
// the ID is calculated from the letters. Another name may then have the same ID.
constexpr std::uint32_t charsetId(std::string_view name) {
    for (const FixedCharsetId& fixed : fixedCharsetIds) {
        bool equal = fixed.name.size() == name.size();
        for (std::size_t i = 0; equal && i < name.size(); ++i) {
            equal = toAsciiLower(name[i]) == fixed.name[i];
        }
        if (equal) {
            return fixed.id;
        }
    }
    std::uint32_t id = 4000;
    std::uint32_t position = 0;
    for (char letter : name) {
        id += static_cast<unsigned char>(toAsciiLower(letter)) * ++position;
    }
    return id;
}

// The code sets that the Japanese codecs know.
inline constexpr std::uint32_t asciiSet = 2001;
inline constexpr std::uint32_t jisRomanSet = 2002;
inline constexpr std::uint32_t kanaSet = 2003;
inline constexpr std::uint32_t jis1978Set = 2004;
inline constexpr std::uint32_t jisX0208Set = 2006;
inline constexpr std::uint32_t jisX0212Set = 2007;
inline constexpr std::uint32_t necExtensionSet = 2008;
inline constexpr std::uint32_t ibmExtensionSet = 2009;
inline constexpr std::uint32_t windowsUserSet = 3001;
inline constexpr std::uint32_t oasysExtensionSet = 3003;

}  // namespace quillmark
