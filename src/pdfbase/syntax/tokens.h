#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/export.h"
#include "pdfbase/syntax/byteCursor.h"

namespace PDF_Base {

// The words of PDF syntax, read at a cursor. No function here reports an error: a word that can't be read
// counts as missing.

// Steps over white space. Comments count as white space, here and in the next two functions.
void skipSpace(ByteCursor& cursor);

// Reads the next keyword, number, name or delimiter. "<<" and ">>" count as one delimiter each. Of a very
// long word, only the start is read. Returns an empty text at the end of the input.
PDFCORE_EXPORT std::string readToken(ByteCursor& cursor);

// Reads the next digits as a number. A minus sign may stand in front of them. No value when there are no
// digits, or when the number is too large for 64 bits.
std::optional<std::int64_t> readInteger(ByteCursor& cursor);

// Steps behind the line end that follows the keyword "stream". Blanks and tabs may stand in front of the line
// end. Returns false when there is no line end.
bool skipLineEnd(ByteCursor& cursor);

// Steps behind the end of a literal string. The cursor must stand behind the opening parenthesis.
PDFCORE_EXPORT void skipText(ByteCursor& cursor);

// Reads the name at the cursor, with its slash. Escapes in the name aren't decoded. Empty when no slash is
// there.
std::string readNameText(ByteCursor& cursor);

// Reads an escape in a literal string, and adds the character that it stands for. The cursor must stand
// behind the backslash. The caller handles escaped line ends.
void readEscape(ByteCursor& cursor, std::string& text);

// Reads a literal string whose opening bracket has just been read, and decodes its escapes. No value when the
// string has no end.
PDFCORE_EXPORT std::optional<std::string> readLiteralString(ByteCursor& cursor);

}  // namespace PDF_Base
