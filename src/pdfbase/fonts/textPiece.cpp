#include "pdfbase/fonts/textPiece.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>

#include <algorithm>
#include <array>

namespace PDF_Base {

namespace {

// In these scripts, every letter has one form and its own place. Accents are joined to their letters before,
// see shownText().
bool isPlain(UScriptCode script) {
    switch (script) {
        case USCRIPT_COMMON:
        case USCRIPT_INHERITED:
        case USCRIPT_LATIN:
        case USCRIPT_GREEK:
        case USCRIPT_CYRILLIC:
        case USCRIPT_HAN:
        case USCRIPT_HIRAGANA:
        case USCRIPT_KATAKANA:
        case USCRIPT_HANGUL:
        case USCRIPT_BOPOMOFO:
            return true;
        default:
            return false;
    }
}

// Whether a unit of UTF-16 is a character of a plain script, or of none. Most texts have only such
// characters, and looking up their scripts would take time.
constexpr bool isSurelyPlain(char16_t unit) {
    constexpr char16_t firstHebrew = 0x590, firstEastAsian = 0x2E80, lastHan = 0x9FFF;
    constexpr char16_t firstHangul = 0xAC00, lastHangul = 0xD7A3;
    return unit < firstHebrew || (unit >= firstEastAsian && unit <= lastHan) ||
           (unit >= firstHangul && unit <= lastHangul);
}

// Returns the script of a letter, mark or sign in a text whose letters fonts may have to arrange. Joiners and
// marks that several scripts share give USCRIPT_INHERITED, and all other characters USCRIPT_COMMON.
UScriptCode scriptOf(UChar32 character) {
    if (character <= 0xFFFF && isSurelyPlain(static_cast<char16_t>(character))) {
        return USCRIPT_COMMON;
    }
    if (isJoiner(character)) {
        return USCRIPT_INHERITED;
    }
    UErrorCode error = U_ZERO_ERROR;
    const UScriptCode script = uscript_getScript(character, &error);
    if (script != USCRIPT_COMMON && script != USCRIPT_INHERITED) {
        // Digits go from left to right in every script.
        return isPlain(script) || u_isdigit(character) ? USCRIPT_COMMON : script;
    }
    if ((U_GET_GC_MASK(character) & (U_GC_L_MASK | U_GC_M_MASK)) == 0) {
        return USCRIPT_COMMON;
    }
    std::array<UScriptCode, USCRIPT_CODE_LIMIT> users{script};
    uscript_getScriptExtensions(character, users.data(), static_cast<int>(users.size()), &error);
    return isPlain(users[0]) ? USCRIPT_COMMON : USCRIPT_INHERITED;
}

// Whether the place or the form of a letter depends on those beside it. Arabic letters whose form is chosen
// already don't count.
bool dependsOnOthers(UChar32 character) {
    if ((U_GET_GC_MASK(character) & U_GC_M_MASK) != 0) {
        return true;
    }
    const int joining = u_getIntPropertyValue(character, UCHAR_JOINING_TYPE);
    return joining == U_JT_DUAL_JOINING || joining == U_JT_LEFT_JOINING || joining == U_JT_RIGHT_JOINING;
}

}  // namespace

TextPiece pieceAt(const icu::UnicodeString& text, int begin) {
    for (int at = begin; at < text.length();) {
        if (isSurelyPlain(text[at])) {
            ++at;
            continue;
        }
        const int start = at;
        int end = at;  // behind the last letter; blanks count only between letters
        UScriptCode script = USCRIPT_INHERITED;
        bool isArranged = false;
        for (; at < text.length(); at = text.moveIndex32(at, 1)) {
            const UChar32 character = text.char32At(at);
            if (character == u' ' && end > start) {
                continue;
            }
            const UScriptCode next = scriptOf(character);
            if (next == USCRIPT_COMMON ||
                (next != script && next != USCRIPT_INHERITED && script != USCRIPT_INHERITED)) {
                break;
            }
            script = next == USCRIPT_INHERITED ? script : next;
            isArranged = isArranged || dependsOnOthers(character);
            end = text.moveIndex32(at, 1);
        }
        if (isArranged) {
            return start > begin ? TextPiece{start}
                                 : TextPiece{end, true, uscript_isRightToLeft(script) != 0};
        }
        at = std::max(end, text.moveIndex32(start, 1));
    }
    return {text.length()};
}

icu::UnicodeString readable(const icu::UnicodeString& text, int begin, const TextPiece& piece) {
    icu::UnicodeString part(text, begin, piece.end - begin);
    return piece.isFromTheRight ? part.reverse() : part;
}

}  // namespace PDF_Base
