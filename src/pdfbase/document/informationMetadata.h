#pragma once

// For the library's own sources; not installed.

#include <string>
#include <string_view>

#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

// Gives the text of XMP metadata with title, author, subject, keywords, programs and dates as this /Info
// dictionary has them. All the rest stays. Empty when the text can't be read.
std::string metadataWith(std::string_view text, PDFDictionary& information);

// "2006-03-07T09:05:01+09:00" for "D:20060307090501+09'00'".
std::string metadataDate(std::string_view date);

}  // namespace PDF_Base
