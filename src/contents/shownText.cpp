#include "contents/shownText.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/ushape.h>

#include <algorithm>
#include <memory>

#include "pdfbase/fonts/textPiece.h"

namespace PDF_Base {

using icu::UnicodeString;

namespace {

// The text with a letter and its mark joined wherever Unicode has one character for both.
UnicodeString joined(const UnicodeString& text) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::Normalizer2* const forms = icu::Normalizer2::getNFCInstance(error);
    UnicodeString result;
    for (int i = 0; i < text.length(); i = text.moveIndex32(i, 1)) {
        const UChar32 next = text.char32At(i);
        const int last = result.isEmpty() ? 0 : result.moveIndex32(result.length(), -1);
        const UChar32 both = U_SUCCESS(error) && !result.isEmpty() && u_getCombiningClass(next) != 0
                                 ? forms->composePair(result.char32At(last), next)
                                 : U_SENTINEL;
        if (both != U_SENTINEL) {
            result.truncate(last);
        }
        result.append(both != U_SENTINEL ? both : next);
    }
    return result;
}

// Gives Arabic letters the forms that they have in a word. Unicode has such forms for most of them.
UnicodeString withForms(const UnicodeString& text) {
    UErrorCode error = U_ZERO_ERROR;
    UnicodeString result;
    const int length = u_shapeArabic(
        text.getBuffer(), text.length(), result.getBuffer(text.length() + 1), text.length() + 1,
        U_SHAPE_LETTERS_SHAPE | U_SHAPE_LENGTH_GROW_SHRINK | U_SHAPE_TEXT_DIRECTION_LOGICAL, &error);
    result.releaseBuffer(U_SUCCESS(error) ? length : 0);
    return U_SUCCESS(error) ? result : text;
}

bool hasMarks(const UnicodeString& text) {
    const char16_t* const units = text.getBuffer();
    return std::any_of(units, units + text.length(),
                       [](char16_t unit) { return (U_GET_GC_MASK(unit) & U_GC_M_MASK) != 0; });
}

// Gives the letters of Arabic words their forms. Words with vowel signs, or with letters that lack such
// forms, stay as they are: the font arranges them.
UnicodeString withArabicForms(const UnicodeString& text) {
    UnicodeString result;
    for (int begin = 0; begin < text.length();) {
        const TextPiece piece = pieceAt(text, begin);
        const UnicodeString part(text, begin, piece.end - begin);
        const UnicodeString formed = piece.isArranged && !hasMarks(part) ? withForms(part) : part;
        result.append(pieceAt(formed, 0).isArranged ? part : formed);
        begin = piece.end;
    }
    return result;
}

// Returns the text as printable() gives it, but with all joiners.
UnicodeString visible(const UnicodeString& source) {
    UnicodeString result;
    for (int i = 0; i < source.length(); i = source.moveIndex32(i, 1)) {
        const UChar32 character = source.char32At(i);
        const int type = u_charType(character);
        if (type == U_CONTROL_CHAR || type == U_LINE_SEPARATOR || type == U_PARAGRAPH_SEPARATOR) {
            result.append(u' ');
        } else if (!u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) ||
                   isJoiner(character)) {
            result.append(character);
        }
    }
    return result;
}

}  // namespace

UnicodeString printable(const UnicodeString& source) {
    const UnicodeString text = visible(source);
    const char16_t* const units = text.getBuffer();
    if (std::none_of(units, units + text.length(), isJoiner)) {
        return text;
    }
    UnicodeString result;
    for (int begin = 0; begin < text.length();) {
        const TextPiece piece = pieceAt(text, begin);
        for (; begin < piece.end; ++begin) {
            if (piece.isArranged || !isJoiner(text[begin])) {
                result.append(text[begin]);
            }
        }
    }
    return result;
}

UnicodeString shownText(std::u16string_view text) {
    // Joiners go last: they decide which forms the letters beside them have.
    return printable(withArabicForms(joined(visible({text.data(), static_cast<int>(text.size())}))));
}

// A Hebrew vowel point comes before its letter, since people read it after the letter.
UnicodeString inOrderOfPage(const UnicodeString& line, UBiDiLevel direction) {
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<UBiDi, void (*)(UBiDi*)> order(ubidi_open(), ubidi_close);
    ubidi_setPara(order.get(), line.getBuffer(), line.length(), direction, nullptr, &error);
    if (U_FAILURE(error) || ubidi_getDirection(order.get()) == UBIDI_LTR) {
        return line;
    }
    UnicodeString result;
    const int length = ubidi_writeReordered(order.get(), result.getBuffer(line.length()), line.length(),
                                            UBIDI_DO_MIRRORING, &error);
    result.releaseBuffer(U_SUCCESS(error) ? length : 0);
    return U_SUCCESS(error) ? result : line;
}

bool isFromTheRight(UChar32 character) {
    const UCharDirection direction = u_charDirection(character);
    return direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC ||
           direction == U_ARABIC_NUMBER;
}

}  // namespace PDF_Base
