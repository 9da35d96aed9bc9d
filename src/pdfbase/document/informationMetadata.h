#pragma once

// For the library's own sources; not installed.

#include <string>
#include <string_view>

#include "pdfbase/object/dictionary.h"

namespace PDF_Base {

// Returns the XMP metadata in `text` with the title, author, subject, keywords, programs and dates of this
// /Info dictionary. Texts that the dictionary lacks are removed from the metadata; dates that it lacks stay.
// All other metadata stay, too. The result is empty when `text` can't be read.
std::string metadataWith(std::string_view text, PDFDictionary& information);

// Turns a PDF date into a date for XMP: "D:20060307090501+09'00'" becomes "2006-03-07T09:05:01+09:00".
std::string metadataDate(std::string_view date);

}  // namespace PDF_Base
