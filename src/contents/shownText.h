#pragma once

// For the project's own sources; not installed.

#include <unicode/ubidi.h>
#include <unicode/unistr.h>

#include <string_view>

#include "contents/export.h"

namespace PDF_Base {

// The text with blanks in place of control characters, and without the characters that show nothing.
PDFCONTENT_EXPORT icu::UnicodeString printable(const icu::UnicodeString& text);

// A text as it can be shown: printable, with accents joined to their letters, and Arabic letters in the forms
// that they have in a word.
PDFCONTENT_EXPORT icu::UnicodeString shownText(std::u16string_view text);

// A line in the order in which its letters stand from left to right. The direction is that of the paragraph;
// UBIDI_DEFAULT_LTR takes it from the line.
PDFCONTENT_EXPORT icu::UnicodeString inOrderOfPage(const icu::UnicodeString& line, UBiDiLevel direction);

}  // namespace PDF_Base
