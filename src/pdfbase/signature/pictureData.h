#pragma once

// For the library's own sources.

#include <cstdint>
#include <string>
#include <string_view>

#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/syntax/byteCursor.h"

namespace PDF_Base {

class PDFObject;

// The name itself, or the first one of an array.
std::string firstNameIn(PDFObject* value);

// Contents hold small pictures between "BI" and "EI". Some readers take what the data of such a picture lacks
// from the bytes that follow the contents. Gives how far they read: beyond `end` where something is missing,
// or may be. The contents begin at the cursor; what is read is taken from the budget.
std::int64_t endOfPictures(ByteCursor& cursor, std::int64_t end, std::int64_t& budget);

// The same for Flate data that have no end of their own: whether such a picture lacks something there.
bool hasOpenPicture(ByteView bytes);

// Of contents without filters.
bool lacksPictureData(std::string_view contents);

}  // namespace PDF_Base
