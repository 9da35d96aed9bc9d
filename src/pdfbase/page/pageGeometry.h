#pragma once

#include <array>

#include "pdfbase/export.h"
#include "pdfcommon/annotationRecords.h"

namespace PDF_Base {

class PDFPage;

// Translates between a page's own coordinates and those that its reader sees: the page turned by its
// rotation, with the lower left corner of its visible area at the origin. Both use the same unit. Later
// changes of the page don't change this object.
class PDFCORE_EXPORT PageGeometry {
public:
    PageGeometry() = default;  // both kinds of coordinates are the same
    // With null, or a page without any usable box, both kinds of coordinates are the same.
    explicit PageGeometry(PDFPage* page);

    PointAnnot toPage(const PointAnnot& reader) const;
    PointAnnot toReader(const PointAnnot& page) const;

    // The numbers for a "cm" operator that translates contents from the one kind of coordinates to the other.
    using Matrix = std::array<double, 6>;
    const Matrix& toPageMatrix() const { return matrix_; }
    Matrix toReaderMatrix() const;

    enum Placement {
        TURNING,  // the rectangle lies on the page and turns with it
        // Only the upper left corner turns with the page. The rectangle keeps its width and height, since
        // viewers show its contents upright.
        UPRIGHT,
    };
    RectangleAnnot toPage(const RectangleAnnot& reader, Placement placement) const;
    RectangleAnnot toReader(const RectangleAnnot& page, Placement placement) const;

    // The size of the visible area as the reader sees it; 0 x 0 when the page has none.
    double width() const { return width_; }
    double height() const { return height_; }
    // The rotation of the page in degrees, clockwise: 0, 90, 180 or 270. Also 0 for a page without a visible
    // area, and for a rotation that is no multiple of 90.
    int rotation() const { return rotation_; }

private:
    Matrix matrix_ = {1, 0, 0, 1, 0, 0};
    double width_ = 0;
    double height_ = 0;
    int rotation_ = 0;
};

}  // namespace PDF_Base
