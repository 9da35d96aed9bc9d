#include <algorithm>
#include <string_view>

#include "portability/cconv.h"

// How a text is cut: whole characters are kept as long as they end within the limit. Only a surrogate pair of
// UTF-16 and a character of EUC-JP-FIX can be cut in the middle. A CR is left out when its LF would be cut
// off.

namespace {

constexpr int escape = 0x1B;

struct Text {
    std::string_view bytes;
    int length;
    int limit;  // at most the length

    // The byte at the position, or -1 behind the end.
    int operator[](int position) const {
        return position < length ? static_cast<unsigned char>(bytes[static_cast<std::size_t>(position)]) : -1;
    }
};

bool isWithin(int byte, int first, int last) {
    return byte >= first && byte <= last;
}

int oneByte(const Text&, int) {
    return 1;
}

int shiftJisWidth(const Text& text, int position) {
    return isWithin(text[position], 0x81, 0x9F) || text[position] >= 0xE0 ? 2 : 1;
}

int eucJpWidth(const Text& text, int position) {
    const int lead = text[position];
    return lead == 0x8F ? 3 : lead == 0x8E || isWithin(lead, 0xA1, 0xFE) ? 2 : 1;
}

int doubleByteWidth(const Text& text, int position) {
    return text[position] >= 0x81 ? 2 : 1;
}

int gb18030Width(const Text& text, int position) {
    if (!isWithin(text[position], 0x81, 0xFE)) {
        return 1;
    }
    const int second = text[position + 1];
    if (isWithin(second, '0', '9')) {
        const int third = text[position + 2];
        const int fourth = text[position + 3];
        const bool isOne =
            (third < 0 || isWithin(third, 0x81, 0xFE)) && (fourth < 0 || isWithin(fourth, '0', '9'));
        return isOne ? 4 : 2;
    }
    return second < 0 || isWithin(second, 0x40, 0x7E) || isWithin(second, 0x80, 0xFE) ? 2 : 1;
}

int utf8Width(const Text& text, int position) {
    const int lead = text[position];
    return lead < 0xC0 || lead > 0xFD ? 1
           : lead < 0xE0              ? 2
           : lead < 0xF0              ? 3
           : lead < 0xF8              ? 4
           : lead < 0xFC              ? 5
                                      : 6;
}

bool cutsLineEnd(const Text& text, int kept) {
    return kept == text.limit && kept > 0 && text[kept - 1] == '\r' && text[kept] == '\n';
}

template <int (*width)(const Text& text, int position)>
int cutBytes(const Text& text) {
    int kept = 0;
    while (kept < text.limit && width(text, kept) <= text.limit - kept) {
        kept += width(text, kept);
    }
    return kept - (cutsLineEnd(text, kept) ? 1 : 0);
}

// Cuts a text with units of `width` bytes, in either byte order: an ASCII character is the first or the last
// byte of its unit.
template <int width>
int cutUnits(const Text& text) {
    const int kept = text.limit - text.limit % width;
    const auto isUnit = [&](int start, int character) {
        return text[start] == character || text[start + width - 1] == character;
    };
    const bool cutsPair =
        kept > 0 && kept <= text.length - width && isUnit(kept - width, '\r') && isUnit(kept, '\n');
    return kept - (cutsPair ? width : 0);
}

// The length that can be kept of an ISO-2022-JP text. An escape sequence tells how many bytes a character
// has. When the text doesn't begin with an escape sequence, nothing is kept. An escape sequence is kept only
// when there is room for a character behind it.
int cutIso2022Jp(const Text& text) {
    int kept = 0;
    int width = 0;
    bool isDesignatedCr = false;  // the last CR stands directly behind its escape sequence
    while (kept < text.limit) {
        if (text[kept] == escape) {
            const int kind = text[kept + 1];
            const int left = text.limit - kept;
            if (!(kind == '(' && left > 3) && !(kind == '$' && left > 4)) {
                break;
            }
            width = kind == '(' ? 1 : 2;
            kept += 3;
            isDesignatedCr = width == 1 && text[kept] == '\r';
            if (text[kept] == escape) {
                continue;
            }
        } else if (text[kept] == '\r') {
            isDesignatedCr = false;
        }
        if (width == 0 || width > text.limit - kept) {
            break;
        }
        kept += width;
    }
    return kept - (cutsLineEnd(text, kept) ? (isDesignatedCr ? 4 : 1) : 0);
}

struct {
    std::string_view prefix;
    int (*cut)(const Text& text);
} constexpr cutters[] = {
    {"Shift_JIS", cutBytes<shiftJisWidth>},
    {"WINDOWS31J", cutBytes<shiftJisWidth>},
    {"ISO-10646-UCS-2", cutUnits<2>},
    {"ISO-10646-UCS-4", cutUnits<4>},
    {"UTF-16", cutUnits<2>},
    {"UTF-8", cutBytes<utf8Width>},
    {"EUC-JP", cutBytes<eucJpWidth>},
    {"ISO-2022-JP", cutIso2022Jp},
    {"ChineseGBK", cutBytes<doubleByteWidth>},
    {"GB18030", cutBytes<gb18030Width>},
    {"ChineseBIG5", cutBytes<doubleByteWidth>},
    {"KoreanKSC", cutBytes<doubleByteWidth>},
    {"ISO8859-1", cutBytes<oneByte>},
};

}  // namespace

int CutStr(const char* text, int length, int limit, const char* charset) {
    if (length < 0 || limit < 0) {
        return 0;
    }
    for (const auto& [prefix, cut] : cutters) {
        if (charset && std::string_view(charset).starts_with(prefix)) {
            return cut({{text, static_cast<std::size_t>(length)}, length, std::min(limit, length)});
        }
    }
    return length;
}
