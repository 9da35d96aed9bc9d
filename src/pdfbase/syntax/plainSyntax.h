#pragma once

#include "pdfbase/syntax/byteCursor.h"

namespace PDF_Base {

// Whether the dictionary or array at the cursor is written so plainly that nobody can read it in two ways.
// Much quicker than to parse it, and strict: what isn't plain may still be sound. Other objects count as
// plain.
bool isPlainSyntax(ByteCursor& cursor);

}  // namespace PDF_Base
