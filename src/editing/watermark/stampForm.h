#pragma once

// For the library's own sources.

#include <memory>

#include "contents/drawnForm.h"

namespace PDF_Base {
class Mark;
}

namespace PDFWaterMark {

struct Size {
    float width = 0;
    float height = 0;
};

// Makes the form that all marked pages show, and draws the mark into it with this opacity. The lower left
// corner of the form is at 0 0.
std::unique_ptr<PDF_Base::DrawnForm> makeStamp(PDF_Base::PDFDocument& document, PDF_Base::Mark& mark,
                                               float opacity);

// Like makeStamp(), but fills an area with tiles, which begin in its lower left corner.
std::unique_ptr<PDF_Base::DrawnForm> makeTiles(PDF_Base::PDFDocument& document, PDF_Base::Mark& mark,
                                               float opacity, Size tile, Size area);

}  // namespace PDFWaterMark
