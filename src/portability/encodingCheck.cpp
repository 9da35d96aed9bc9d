#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "portability/cconv.h"
#include "portability/codecSteps.h"
#include "portability/encodingScores.h"

// How the charset is found: an XML declaration decides it, else a byte-order mark, else the scores, which
// tell how well the text fits each encoding. Then the line ends are counted, in units of the encoding that
// was found.

namespace quillmark {

namespace {

using namespace std::string_view_literals;

constexpr std::size_t examinedBytes = 2048;

struct ByteOrderMark {
    std::string_view bytes;
    const char* charset;
    bool bigEndian;
};
// The longer marks stand first, since a UCS-4 mark begins like a UTF-16 mark.
constexpr std::array marks = {
    ByteOrderMark{"\0\0\xFE\xFF"sv, "ISO-10646-UCS-4", true},
    ByteOrderMark{"\xFF\xFE\0\0"sv, "ISO-10646-UCS-4", false},
    ByteOrderMark{"\xEF\xBB\xBF"sv, "UTF-8", true},
    ByteOrderMark{"\xFE\xFF"sv, "UTF-16", true},
    ByteOrderMark{"\xFF\xFE"sv, "UTF-16", false},
};

void setCharset(CconvDetectBlock& block, std::string_view name) {
    std::memset(block.charset, 0, sizeof block.charset);
    name.copy(block.charset, sizeof block.charset - 1);
}

// ASCII letters in units of this width, from the first letter to the last one. The zero bytes between the
// letters are the same in both byte orders. The zero bytes around the letters depend on the byte order, and
// are left out.
std::string spread(std::string_view letters, std::size_t width) {
    std::string result(1, letters.front());
    for (char letter : letters.substr(1)) {
        result.append(width - 1, '\0') += letter;
    }
    return result;
}

// Returns the width of the units in which the XML declaration is written, or 0 when there is no declaration.
// `text` begins behind the byte-order mark, if there is one.
std::size_t findXmlWidth(std::string_view text, bool hasMark) {
    constexpr struct { std::size_t width, start; } places[] = {{1, 0}, {2, 0}, {2, 1}, {4, 0}, {4, 3}};
    for (const auto& [width, start] : places) {
        for (std::string_view letters : {"<?xml"sv, "<?XML"sv}) {
            const std::string pattern = spread(letters, width);
            for (std::size_t position = start; position <= start + (hasMark ? 2 : 0); position += 2) {
                if (text.size() > position + pattern.size() && text.substr(position).starts_with(pattern)) {
                    return width;
                }
            }
        }
    }
    return 0;
}

// Returns the position of the word "encoding", or 0 when there is no such word.
std::size_t findEncodingWord(std::string_view data, std::size_t width) {
    const std::string lower = spread("encoding", width);
    const std::string upper = spread("ENCODING", width);
    for (std::size_t i = 0; i + lower.size() < data.size(); ++i) {
        if (data.substr(i).starts_with(lower) || data.substr(i).starts_with(upper)) {
            return i - i % width;
        }
    }
    return 0;
}

// The next text in single or double quotes.
std::optional<std::string> readQuoted(std::string_view data, std::size_t from, std::size_t width,
                                      bool bigEndian) {
    std::string value;
    bool isOpen = false;
    for (std::size_t i = from; i + width < data.size() && value.size() <= 258; i += width) {
        const std::uint32_t unit = readNumber(data.data() + i, static_cast<int>(width), bigEndian);
        const bool isQuote = unit == '"' || unit == '\'';
        if (isOpen && isQuote) {
            return value;
        }
        if (isOpen) {
            value += static_cast<char>(unit);
        }
        isOpen = isOpen || isQuote;
    }
    return std::nullopt;
}

// `text` begins with the XML declaration or with the mark before it. Nothing behind the first ">" belongs to
// the declaration.
void takeDeclaredName(CconvDetectBlock& block, std::string_view text, std::size_t width) {
    const std::string_view data = text.substr(0, std::min(text.find('>'), text.size() - 1) + 1);
    const std::size_t word = findEncodingWord(data, width);
    if (word > 0) {
        if (const auto value = readQuoted(data, word, width, block.bigEndian != 0)) {
            setCharset(block, *value);
        }
    }
    if (word == 0 || block.charset[0] == '\0') {
        setCharset(block, width == 1 ? "UTF-8" : width == 2 ? "UTF-16" : "ISO-10646-UCS-4");
    }
}

// Lowers the required score step by step, until an encoding can be chosen. When no encoding has a score above
// 7,000, the charset stays empty.
void decideByScores(CconvDetectBlock& block, std::string_view sample) {
    const int jis = scoreIso2022Jp(sample);
    const Utf8Score utf8 = scoreUtf8(sample);
    const int euc = scoreEucJp(sample);
    const int fix = scoreEucJpFix(sample);
    const int utf16Big = scoreUtf16(sample, true), utf16Little = scoreUtf16(sample, false);
    const int ucs4Big = scoreUcs4(sample, true), ucs4Little = scoreUcs4(sample, false);
    const ShiftJisScore shiftJis = scoreShiftJis(sample);
    const int u8 = utf8.score, u16 = std::max(utf16Big, utf16Little), u32 = std::max(ucs4Big, ucs4Little);
    const int sjis = shiftJis.score;

    for (int least = 10000; least >= 7000; least -= 100) {
        if (fix > least && fix > std::max({u8, euc, u16, u32, sjis})) {
            return setCharset(block, "EUC-JP-FIX");
        }
        if (euc > least && euc >= fix && euc > std::max({u8, u16, u32, sjis})) {
            return setCharset(block, "EUC-JP");
        }
        if (u16 > least && u16 >= fix && u16 > std::max({u8, euc, u32, sjis})) {
            block.bigEndian = utf16Big > utf16Little;
            return setCharset(block, "UTF-16");
        }
        if (u32 > least && u32 >= fix && u32 > std::max({u8, euc, u16, sjis})) {
            block.bigEndian = ucs4Big > ucs4Little;
            return setCharset(block, "ISO-10646-UCS-4");
        }
        if (sjis > least && sjis >= std::max({fix, euc, u16}) && sjis > std::max(u8, u32)) {
            return setCharset(block, shiftJis.doubleByte > 0 ? "WINDOWS31J"
                                     : shiftJis.high > 0     ? "ISO-8859-1"
                                                             : "ISO-646IRV");
        }
        if (u8 > least && u8 >= std::max({fix, euc, u16, u32, sjis})) {
            return setCharset(block, utf8.multibyte > 0 ? "UTF-8" : "ISO-646IRV");
        }
        if (jis > least) {
            return setCharset(block, "ISO-2022-JP");
        }
    }
}

struct LineEndCounts {
    int crLf = 0, cr = 0, lf = 0, lineSeparator = 0, paragraphSeparator = 0;
};

// The unit behind a CR or LF is needed to tell the kind of line end, so a CR or LF at the very end isn't
// counted.
LineEndCounts countLineEnds(std::string_view sample, std::size_t width, bool bigEndian) {
    std::vector<std::uint32_t> units;
    for (; sample.size() >= width; sample.remove_prefix(width)) {
        units.push_back(readNumber(sample.data(), static_cast<int>(width), bigEndian));
    }
    LineEndCounts counts;
    for (std::size_t i = 0; i < units.size(); ++i) {
        const std::uint32_t unit = units[i];
        if ((unit == '\r' || unit == '\n') && i + 1 < units.size()) {
            const std::uint32_t next = units[++i];
            const bool isPair = next != unit && (next == '\r' || next == '\n');
            ++(isPair ? counts.crLf : unit == '\r' ? counts.cr : counts.lf);
            continue;
        }
        const bool isUtf8 = i + 2 < units.size() && unit == 0xE2 && units[i + 1] == 0x80;
        if (unit == 0x2028 || (isUtf8 && units[i + 2] == 0xA8)) {
            ++counts.lineSeparator;
        } else if (unit == 0x2029 || (isUtf8 && units[i + 2] == 0xA9)) {
            ++counts.paragraphSeparator;
        }
    }
    return counts;
}

std::uint32_t chooseLineEnd(const LineEndCounts& counts, bool isIso2022Jp) {
    const auto& [crLf, cr, lf, ls, ps] = counts;
    if (isIso2022Jp) {
        return cr > lf ? 2 : lf > cr ? 3 : crLf > 0 ? 1 : 0;
    }
    if (ls > std::max({crLf, cr, lf, ps})) {
        return 4;
    }
    if (ps > std::max({crLf, cr, lf, ls})) {
        return 5;
    }
    if (cr > std::max({crLf, lf, ls, ps})) {
        return 2;
    }
    if (lf > std::max({crLf, cr, ls, ps})) {
        return 3;
    }
    return crLf > 0 ? 1 : 0;
}

bool detect(CconvDetectBlock& block) {
    setCharset(block, {});
    block.xmlDeclared = block.bomFound = block.lineEnd = block.wideClass = 0;
    block.bigEndian = 1;

    const std::string_view data(static_cast<const char*>(block.data),
                                static_cast<std::size_t>(std::max(block.count, 0)));
    const std::string_view text =
        data.substr(std::min(static_cast<std::size_t>(std::max(block.offset, 0)), data.size()));
    std::string_view behindMark = text;
    for (const ByteOrderMark& mark : marks) {
        if (text.starts_with(mark.bytes)) {
            block.bomFound = 1;
            block.bigEndian = mark.bigEndian;
            setCharset(block, mark.charset);
            behindMark = text.substr(mark.bytes.size());
            break;
        }
    }
    const std::size_t xmlWidth = findXmlWidth(behindMark, block.bomFound != 0);
    if (xmlWidth > 0) {
        block.xmlDeclared = 1;
        if (xmlWidth > 1) {
            block.bigEndian = behindMark.front() == '\0';
        }
        takeDeclaredName(block, text, xmlWidth);
    } else if (!block.bomFound) {
        decideByScores(block, text.substr(0, examinedBytes));
    }
    const std::string_view charset = block.charset;
    if (charset.empty()) {
        setCharset(block, "unknown");
        return false;
    }
    const bool isFix = charset == "EUC-JP-FIX";
    const std::size_t unitWidth = isFix || charset == "UTF-16"   ? 2
                                  : charset == "ISO-10646-UCS-4" ? 4
                                                                 : std::max<std::size_t>(xmlWidth, 1);
    block.lineEnd =
        chooseLineEnd(countLineEnds(text.substr(0, examinedBytes), unitWidth, isFix || block.bigEndian),
                      charset == "ISO-2022-JP");
    block.wideClass = cconvIsEndianAware(block.charset) ? 4098 : 1;
    return true;
}

}  // namespace

}  // namespace quillmark

int cconvChkEncode(CconvDetectBlock* block) {
    return quillmark::detect(*block) ? 1 : 0;
}

int cconvIsEndianAware(const char* charset) {
    const std::string_view name = charset ? charset : "";
    return name == "UTF-16" || name == "ISO-10646-UCS-2" || name == "ISO-10646-UCS-4" ? 1 : 0;
}
