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

// The one object in the document that all marked pages show. It begins at 0 0 and brings its opacity along.
std::unique_ptr<PDF_Base::DrawnForm> makeStamp(PDF_Base::PDFDocument& document, PDF_Base::Mark& mark,
                                               float opacity);

// The same for an area full of tiles, which begin in its lower left corner.
std::unique_ptr<PDF_Base::DrawnForm> makeTiles(PDF_Base::PDFDocument& document, PDF_Base::Mark& mark,
                                               float opacity, Size tile, Size area);

}  // namespace PDFWaterMark
