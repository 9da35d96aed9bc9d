#pragma once

// For the library's own sources; not installed.

#include <string_view>

#include "pdfbase/object/array.h"

namespace PDF_Base {

class PDFDocument;

// How far contents are from restoring each graphics state that they save. Viewers put up with either.
struct SavedStates {
    int unsaved = 0;     // restored without having been saved
    int unrestored = 0;  // saved and left so
};

SavedStates savedStatesIn(std::string_view contents);
// The states after all streams of a page together. Streams that can't be unpacked show nothing, and count for
// nothing. Throws a Failure when there is more than any honest page has.
SavedStates savedStatesOf(const PDFObjectArray& streams, PDFDocument* document);

}  // namespace PDF_Base
