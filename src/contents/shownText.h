#pragma once

// For the project's own sources; not installed.

#include <unicode/ubidi.h>
#include <unicode/unistr.h>

#include <string_view>

#include "contents/export.h"

namespace PDF_Base {

// Returns the text without invisible characters, such as the soft hyphen. Control characters and line
// separators become blanks. Joiners stay where the font arranges the letters, see pdfbase/fonts/textPiece.h.
PDFCONTENT_EXPORT icu::UnicodeString printable(const icu::UnicodeString& text);

// Returns the text as printable() gives it, with accents joined to their letters where Unicode has one
// character for both. Arabic letters get the forms that they have in a word, unless the font arranges the
// word.
PDFCONTENT_EXPORT icu::UnicodeString shownText(std::u16string_view text);

// Returns the characters of a line in the order in which they stand from left to right. `direction` is
// the direction of the paragraph. UBIDI_DEFAULT_LTR takes it from the line.
PDFCONTENT_EXPORT icu::UnicodeString inOrderOfPage(const icu::UnicodeString& line, UBiDiLevel direction);

// Whether the character belongs to a text that is written from right to left, such as a Hebrew letter or an
// Arabic digit.
PDFCONTENT_EXPORT bool isFromTheRight(UChar32 character);

}  // namespace PDF_Base
