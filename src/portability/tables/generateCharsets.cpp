// Writes the table folder of the character conversion and the built-in Shift_JIS table, at build time:
//
//     generateCharsets <table folder> <C++ header>
//
// 1. The tables of the code sets are made, mostly by asking ICU's converters for each code.
// 2. Each set becomes a subset file (.xml). If the set has a table of its own, this becomes a table source
// (.txt) and a cache of the same table (.cmp).
// 3. Each charset becomes a rule file (.xml) that names its codecs and its sets.
// 4. The header gets the Shift_JIS codes of ASCII, half-width kana and JIS X 0208.
//
// ruleFiles.cpp reads these files: it searches for texts instead of parsing XML. So the declaration stands in
// the first line, the numbers in tables are hexadecimal digits without a prefix, "--" occurs nowhere, no
// entity name ends with another entity name, and elements stand in a fixed order.

#include <unicode/ucnv.h>
#include <unicode/ucnv_err.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/generator.h"
#include "portability/charsetIds.h"
#include "portability/shiftJisCodes.h"

namespace {

struct Pair {
    std::uint32_t code;
    std::uint32_t codePoint;
};
// A table is used for decoding and for encoding. When two pairs have the same code or the same code point,
// the later one counts. So pairs that are only for encoding stand first. Example: when a table has
// {0x3F, 0x3013} and then {0x3F, 0x3F}, both characters are encoded as 0x3F, and 0x3F is decoded as U+003F.
using Table = std::vector<Pair>;

// A set with neither `table` nor `tableName` has code points as its codes.
struct CodeSet {
    std::string name;
    int width;
    std::string language;
    Table table;
    std::string tableName;  // another set, whose table this set uses
};

struct Charset {
    std::string name;
    std::string routine;
    std::vector<std::string> codeSets;
    std::string userSet;
};

const std::string userSetName = "windows31j-usr";

const std::vector<Charset> charsets = {
    {"UTF-8", "UTF-8", {"iso-10646"}, {}},
    {"UTF-16", "UTF-16", {"iso-10646"}, {}},
    {"ISO-10646-UCS-4", "ISO-10646-UCS-4", {"iso-10646"}, {}},
    {"ISO-10646-UCS-2", "ISO-10646-UCS-2", {"iso-10646-bmp"}, {}},
    {"Shift_JIS", "Shift_JIS", {"jis_x0201latin", "jis_x0201kana", "jis_x0208-1990"}, {}},
    {"WINDOWS31J",
     "WINDOWS31J",
     {"jis_x0201latin", "jis_x0201kana", "jis_x0208-1990", "nec_extset", "ibm_extset"},
     userSetName},
    {"EUC-JP", "EUC-JP", {"iso-646irv", "jis_x0208-1990", "jis_x0201kana", "jis_x0212-1990"}, {}},
    {"EUC-JP-FIX", "EUC-JP-FIX", {"iso-646irv", "jis_x0208-1990", "jis_x0201kana", "jis_x0212-1990"}, {}},
    {"ISO-2022-JP", "ISO-2022-JP", {"iso-646irv", "jis_x0208-1990", "jis_x0201latin", "jis_c6226-1978"}, {}},
    {"ChineseGBK", "SAME", {"gbk-1byte", "gbk-2byte"}, {}},
    {"ChineseBIG5", "SAME", {"big5-1byte", "big5-2byte"}, {}},
    {"KoreanKSC", "SAME", {"ksc-1byte", "ksc-2byte"}, {}},
    {"ISO8859-1", "SAME", {"iso8859-1"}, {}},
    {"ISO-8859-1", "SAME", {"iso8859-1"}, {}},
    {"ISO-646IRV", "SAME", {"iso-646irv-text"}, {}},
};

// Codes that switch between sets. They must not get into ISO-2022-JP text as characters.
bool isShiftCode(std::uint32_t code) {
    return code == 0x0E || code == 0x0F || code == 0x1B;
}

class Converter {
public:
    explicit Converter(const char* name, std::string prefix = {}) : prefix_(std::move(prefix)) {
        UErrorCode error = U_ZERO_ERROR;
        converter_.reset(ucnv_open(name, &error));
        ucnv_setToUCallBack(converter_.get(), UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
        ucnv_setFromUCallBack(converter_.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
        if (U_FAILURE(error)) {
            throw std::runtime_error(std::string("ICU has no converter ") + name);
        }
    }

    // Returns the codes of one width that stand for exactly one character. Private characters and codes that
    // switch between sets are left out. When several codes stand for the same character, the last one counts.
    // So the codes that ICU itself writes stand behind all others.
    Table table(int width, std::uint32_t firstLead, std::uint32_t lastLead) {
        Table result;
        const std::uint32_t first = width == 1 ? 1 : firstLead << 8;
        const std::uint32_t last = width == 1 ? 0xFF : lastLead << 8 | 0xFF;
        for (std::uint32_t code = first; code <= last; ++code) {
            const std::uint32_t codePoint = decode(bytes(code, width));
            const bool isPrivate = codePoint >= 0xE000 && codePoint <= 0xF8FF;
            if (codePoint != 0 && !isPrivate && !(width == 1 && isShiftCode(code))) {
                result.push_back({code, codePoint});
            }
        }
        std::stable_partition(result.begin(), result.end(), [&](const Pair& pair) {
            return encode(pair.codePoint) != bytes(pair.code, width);
        });
        return result;
    }

private:
    struct Close {
        void operator()(UConverter* converter) const { ucnv_close(converter); }
    };

    std::string bytes(std::uint32_t code, int width) const {
        std::string result = prefix_;
        if (width == 2) {
            result += static_cast<char>(code >> 8);
        }
        return result += static_cast<char>(code);
    }

    // The character, or 0 when the bytes aren't exactly one character.
    std::uint32_t decode(const std::string& text) {
        UChar units[8];
        UErrorCode error = U_ZERO_ERROR;
        const int count =
            ucnv_toUChars(converter_.get(), units, 8, text.data(), static_cast<int>(text.size()), &error);
        if (U_FAILURE(error) || count == 0) {
            return 0;
        }
        int position = 0;
        UChar32 codePoint;
        U16_NEXT(units, position, count, codePoint);
        return position == count ? static_cast<std::uint32_t>(codePoint) : 0;
    }

    std::string encode(std::uint32_t codePoint) {
        UChar units[2];
        int count = 0;
        U16_APPEND_UNSAFE(units, count, codePoint);
        char text[16];
        UErrorCode error = U_ZERO_ERROR;
        const int size = ucnv_fromUChars(converter_.get(), text, sizeof text, units, count, &error);
        return U_FAILURE(error) ? std::string() : std::string(text, static_cast<std::size_t>(size));
    }

    std::unique_ptr<UConverter, Close> converter_;
    std::string prefix_;
};

void append(Table& table, const Table& more) {
    table.insert(table.end(), more.begin(), more.end());
}

Table identity(std::uint32_t first, std::uint32_t last, const std::function<bool(std::uint32_t)>& isLeftOut) {
    Table result;
    for (std::uint32_t code = first; code <= last; ++code) {
        if (!isLeftOut(code)) {
            result.push_back({code, code});
        }
    }
    return result;
}

// The pairs of a Shift_JIS table whose codes have these lead bytes, with JIS codes in place of the Shift_JIS
// codes.
Table jisRows(const Table& shiftJis, std::uint32_t firstLead, std::uint32_t lastLead) {
    Table result;
    for (const Pair& pair : shiftJis) {
        const std::uint32_t lead = pair.code >> 8;
        if (lead >= firstLead && lead <= lastLead) {
            result.push_back({quillmark::sjisToJis(pair.code), pair.codePoint});
        }
    }
    return result;
}

Table jisX0208(const Table& shiftJis) {
    Table result = jisRows(shiftJis, 0x81, 0x84);
    append(result, jisRows(shiftJis, 0x88, 0x9F));
    append(result, jisRows(shiftJis, 0xE0, 0xEA));
    return result;
}

std::vector<CodeSet> makeCodeSets(const Table& shiftJis) {
    const Table ascii = identity(0x01, 0x7F, isShiftCode);

    Table jisRoman = {{0x5C, 0xA5}, {0x7E, 0x203E}};
    append(jisRoman, ascii);
    Table kana;
    for (std::uint32_t code = 0xA1; code <= 0xDF; ++code) {
        kana.push_back({code, code - 0xA1 + 0xFF61});
    }
    // Characters that some other programs use for these codes. They are only for encoding.
    Table jis = {{0x2141, 0x301C}, {0x2142, 0x2016}, {0x215D, 0x2212}, {0x2171, 0xA2},
                 {0x2172, 0xA3},   {0x224C, 0xAC},   {0x213D, 0x2014}};
    append(jis, jisX0208(shiftJis));

    Table ibm = jisRows(shiftJis, 0xED, 0xEE);
    append(ibm, jisRows(shiftJis, 0xFA, 0xFC));

    Table supplement = Converter("ISO_2022,locale=ja,version=1", "\x1B$(D").table(2, 0x21, 0x7E);
    for (Pair& pair : supplement) {
        if (pair.codePoint == 0x7E) {
            pair.codePoint = 0xFF5E;
        }
    }

    // U+3013 is written in place of wide characters that the charset lacks, so cconvInitConvert() needs a
    // code for it. Here it gets the code of "?".
    Table latin = {{0x3F, 0x3013}};
    Table asciiText = latin;
    append(latin, identity(0x01, 0xFF, isShiftCode));
    append(asciiText, ascii);

    const Table plane0 =
        identity(0x01, 0xFFFD, [](std::uint32_t code) { return code >= 0xD800 && code <= 0xDFFF; });

    std::vector<CodeSet> sets = {
        {"iso-10646", 4, "", {}, {}},
        {"iso-10646-bmp", 2, "", plane0, {}},
        {"iso-646irv", 1, "", ascii, {}},
        {"jis_x0201latin", 1, "ja", jisRoman, {}},
        {"jis_x0201kana", 1, "ja", kana, {}},
        {"jis_x0208-1990", 2, "ja", jis, {}},
        {"jis_c6226-1978", 2, "ja", {}, "jis_x0208-1990"},
        {"nec_extset", 2, "ja", jisRows(shiftJis, 0x87, 0x87), {}},
        {"ibm_extset", 2, "ja", ibm, {}},
        {"jis_x0212-1990", 2, "ja", supplement, {}},
        {"iso8859-1", 1, "", latin, {}},
        {"iso-646irv-text", 1, "", asciiText, {}},
    };
    const struct {
        const char *name, *converter, *language;
    } doubleByteSets[] = {
        {"gbk", "windows-936-2000", "zh-CN"},
        {"big5", "windows-950-2000", "zh-TW"},
        {"ksc", "windows-949-2000", "ko"},
    };
    for (const auto& [name, converterName, language] : doubleByteSets) {
        Converter converter(converterName);
        sets.push_back({std::string(name) + "-1byte", 1, language, converter.table(1, 0, 0), {}});
        sets.push_back({std::string(name) + "-2byte", 2, language, converter.table(2, 0x81, 0xFE), {}});
    }
    return sets;
}

template <typename Named>
void refuseSharedIds(const std::vector<Named>& records) {
    std::map<std::uint32_t, std::string> names;
    for (const Named& record : records) {
        const auto [place, isNew] = names.emplace(quillmark::charsetId(record.name), record.name);
        if (!isNew) {
            throw std::runtime_error(place->second + " and " + record.name + " have the same ID");
        }
    }
}

void writeUtf16(const std::string& path, const std::string& ascii) {
    std::string content = "\xFF\xFE";
    for (char letter : ascii) {
        content += letter;
        content += '\0';
    }
    quillmark::writeGenerated(path, content);
}

const std::string xmlDeclaration = "<?xml version=\"1.0\" encoding=\"UTF-16\"?>\n";

void writeTable(const std::string& path, const Table& table) {
    std::string source, cache;
    for (const Pair& pair : table) {
        char line[32];
        std::snprintf(line, sizeof line, "%04X %04X\n", pair.code, pair.codePoint);
        source += line;
        for (std::uint32_t number : {pair.code, pair.codePoint}) {
            for (int shift = 0; shift < 32; shift += 8) {
                cache += static_cast<char>(number >> shift);
            }
        }
    }
    writeUtf16(path + ".txt", source);
    quillmark::writeGenerated(path + ".cmp", cache);
}

// Writes the subset file and the table of a set. Both are named after the set; the "s-" keeps subset files
// apart from rule files.
void writeCodeSet(const std::string& folder, const CodeSet& set) {
    const bool hasTable = !set.table.empty() || !set.tableName.empty();
    writeUtf16(folder + "/s-" + set.name + ".xml",
               xmlDeclaration + "<subseta><name>" + set.name + "</name><lang domain=\"" + set.language +
                   "\"/><code bytenum=\"" + std::to_string(set.width) + "\"/>" +
                   (hasTable ? "<srtable>&t-" + set.name + ";</srtable>" : "") + "</subseta>\n");
    if (!set.table.empty()) {
        writeTable(folder + "/t-" + set.name, set.table);
    }
}

void writeCharset(const std::string& folder, const Charset& charset, const std::vector<CodeSet>& sets) {
    std::string entities, content;
    const auto declare = [&](const std::string& entity, const std::string& file) {
        entities += "<!ENTITY " + entity + " SYSTEM \"" + file + "\">\n";
    };
    for (const std::string& name : charset.codeSets) {
        const auto set =
            std::find_if(sets.begin(), sets.end(), [&](const CodeSet& each) { return each.name == name; });
        if (set == sets.end()) {
            throw std::runtime_error(charset.name + " names an unknown code set " + name);
        }
        declare("s-" + name, "s-" + name + ".xml");
        declare("t-" + name, "t-" + (set->tableName.empty() ? name : set->tableName) + ".txt");
        content += "<baseset>&s-" + name + ";</baseset>\n";
    }
    if (!charset.userSet.empty()) {
        declare("s-" + charset.userSet, "s-" + charset.userSet + ".xml");
        content += "<eudcset>&s-" + charset.userSet + ";</eudcset>\n";
    }
    std::string file = charset.name + ".xml";
    std::transform(file.begin(), file.end(), file.begin(), quillmark::toAsciiLower);
    writeUtf16(folder + "/" + file,
               xmlDeclaration + "<!DOCTYPE charset [\n" + entities + "]>\n<charset>\n<name>" + charset.name +
                   "</name>\n<rule construle=\"const" + charset.routine + "\" destrule=\"dest" +
                   charset.routine + "\"/>\n" + content + "</charset>\n");
}

void writeUserSet(const std::string& folder) {
    writeUtf16(folder + "/s-" + userSetName + ".xml",
               xmlDeclaration + "<subsetc><name>" + userSetName +
                   "</name><codec bytenum=\"2\"/><defrange start=\"7F21\" number=\"135E\"/></subsetc>\n");
}

std::string sortedArray(const std::string& name, std::map<std::uint32_t, std::uint32_t> entries) {
    std::string result = "inline constexpr std::uint16_t " + name + "[][2] = {\n";
    for (const auto& [from, to] : entries) {
        result += "{" + std::to_string(from) + "," + std::to_string(to) + "},\n";
    }
    return result + "};\n";
}

// Writes the tables for KVL_sjistounicode and KVL_unicodetosjis. These functions convert single codes, and
// work without the table folder.
void writeShiftJisHeader(const std::string& path, const Table& shiftJis) {
    std::map<std::uint32_t, std::uint32_t> toUnicode, fromUnicode;
    for (std::uint32_t code = 0x20; code <= 0x7E; ++code) {
        toUnicode[code] = code;
    }
    for (std::uint32_t code = 0xA1; code <= 0xDF; ++code) {
        toUnicode[code] = code - 0xA1 + 0xFF61;
    }
    for (const Pair& pair : jisX0208(shiftJis)) {
        toUnicode[quillmark::jisToSjis(pair.code)] = pair.codePoint;
    }
    for (const auto& [code, codePoint] : toUnicode) {
        fromUnicode[codePoint] = code;
    }
    fromUnicode[0xAD] = 0x2D;
    fromUnicode[0xB7] = 0x8145;
    fromUnicode[0x203E] = 0x7E;
    quillmark::writeGenerated(path, "#pragma once\n\n// Made by generateCharsets.\n\n#include <cstdint>\n\n" +
                                        sortedArray("shiftJisToUnicode", toUnicode) +
                                        sortedArray("unicodeToShiftJis", fromUnicode));
}

}  // namespace

int main(int argumentCount, char** arguments) {
    return quillmark::generate(argumentCount, 3, "generateCharsets <table folder> <C++ header>", [&] {
        const std::string folder = arguments[1];
        const Table shiftJis = Converter("ibm-943_P15A-2003").table(2, 0x81, 0xFC);
        const std::vector<CodeSet> sets = makeCodeSets(shiftJis);
        refuseSharedIds(sets);
        refuseSharedIds(charsets);
        for (const CodeSet& set : sets) {
            writeCodeSet(folder, set);
        }
        writeUserSet(folder);
        for (const Charset& charset : charsets) {
            writeCharset(folder, charset, sets);
        }
        writeShiftJisHeader(arguments[2], shiftJis);
    });
}
