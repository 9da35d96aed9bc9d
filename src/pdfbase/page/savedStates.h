#pragma once

// For the library's own sources; not installed.

#include <string_view>

#include "pdfbase/object/array.h"

namespace PDF_Base {

class PDFDocument;

// The numbers of graphics states that aren't both saved and restored in the contents of a page. Viewers
// accept such contents.
struct SavedStates {
    int unsaved = 0;     // restored without having been saved
    int unrestored = 0;  // saved and never restored
};

SavedStates savedStatesIn(std::string_view contents);
// Counts the states in all streams of a page together, without the streams that can't be unpacked. Throws a
// Failure when the contents are too large, or when more than 10000 states are unsaved or unrestored. No
// honest document has such contents.
SavedStates savedStatesOf(const PDFObjectArray& streams, PDFDocument* document);

}  // namespace PDF_Base
