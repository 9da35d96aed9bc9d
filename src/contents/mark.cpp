/*
 * Draws a picture or a page of a PDF file into a given rectangle. The constructors find out the
 * size, which fittedInto() and paint() use for scaling. A page becomes an object of the document
 * at once, a picture only in the first paint(), so that paintInkOnly() can still make it a
 * stencil. Later calls of paint() use the same object again.
 */
#include "contents/mark.h"

#include <algorithm>
#include <array>
#include <optional>

#include "contents/image.h"
#include "contents/pageForm.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageGeometry.h"

namespace PDF_Base {

namespace {

// A picture with 1 bit for each pixel has two colours. When only one of them is white, returns the other one;
// without a palette, this is `black`. Returns nothing for all other pictures, and when the other colour is
// transparent.
std::optional<Color> inkOf(const qmgs::GS_RasterImage& picture, const Color& black) {
    if (picture.getBitsPerComponent() != 1) {
        return std::nullopt;
    }
    // The sample value that means white. The other value, 1 - white, is the ink.
    unsigned white = picture.ZeroIsWhite() ? 0 : 1;
    Color ink = black;
    if (picture.ClSpace() == qmgs::GS_INDEXED) {
        // Both entries are read below, which takes 6 bytes of the palette.
        if (picture.getPaletteEntryCount() != 2) {
            return std::nullopt;
        }
        const unsigned char* const map = picture.getColorMap();
        const std::array<Color, 2> colors = {Color(map[0], map[1], map[2]), Color(map[3], map[4], map[5])};
        // If the first colour isn't white, the second one is assumed to be, and the next check
        // confirms it. The palette black, white gives white = 1 and black ink.
        white = colors[0].equals(Color::WHITE) ? 0 : 1;
        ink = colors[1 - white];
        if (!colors[white].equals(Color::WHITE) || ink.equals(Color::WHITE)) {
            return std::nullopt;
        }
    } else if (picture.ClSpace() != qmgs::GS_GREY) {
        return std::nullopt;
    }
    const qmgs::GS_TransColor hidden = picture.getTransColor();
    // A range that is exactly the white value hides only white, which does no harm. With white =
    // 1, a range from 0 to 1 hides the ink, too.
    const bool hidesInk = picture.getTransType() == 2 && (hidden.low != white || hidden.high != white);
    return hidesInk ? std::nullopt : std::optional(ink);
}

// Adds the picture or page to the document if it isn't there yet.
void makeObjectOf(PDFTemplate& object) {
    try {
        // The call is made for its effect, so the returned reference is ignored.
        object.getIndirectReference();
    } catch (const std::runtime_error& error) {
        throw Failure(Failure::PICTURE, error.what());
    }
}

}  // namespace

Mark::Mark(PDFDocument* document, std::istream& picture)
    : picture_(std::make_unique<PDFImage>(document, picture)) {
    if (!picture_->getImageState()) {
        throw Failure(Failure::PICTURE, picture_->getGraphic().failure());
    }
    width_ = picture_->getOriginWidth();
    height_ = picture_->getOriginHeight();
}

Mark::Mark(PDFDocument* document, PDFPage* page) {
    const PageGeometry geometry(page);
    width_ = static_cast<float>(geometry.width());
    height_ = static_cast<float>(geometry.height());
    // Also keeps fittedInto() and paint() from dividing by 0.
    if (width_ <= 0 || height_ <= 0) {
        throw Failure(Failure::PICTURE, "The PDF file has no such page");
    }
    page_ = std::make_unique<PDFPageXObject>(document, page);
    // Turns the rectangle that the reader sees into the page's own coordinates. It replaces the
    // media box, so the form is cropped like the page.
    const RectangleAnnot seen = geometry.toPage({0, height_, width_, 0}, PageGeometry::TURNING);
    page_->setBoundingBox(Rectangle(seen.left, seen.bottom, seen.right, seen.top, 0));
    matrix_ = geometry.toReaderMatrix();
    // Has to follow setBoundingBox(), because the box is written into the form when the object is
    // made.
    makeObjectOf(*page_);
}

// Stands here because the header only declares PDFImage and PDFPageXObject, and deleting them
// needs their full definitions.
Mark::~Mark() = default;

bool Mark::hasAlpha() const {
    const qmgs::GS_RasterImage* const image = picture_ ? picture_->getGraphic().getRasterImage() : nullptr;
    return image && image->getAlphaDataSize() > 0;
}

void Mark::paintInkOnly(const Color& black) {
    const qmgs::GS_RasterImage* const image = picture_ ? picture_->getGraphic().getRasterImage() : nullptr;
    if (const std::optional<Color> ink = image ? inkOf(*image, black) : std::nullopt) {
        ink_ = *ink;
        isStencil_ = true;
        // output() then paints the same samples that inkOf() has chosen, since any ink is darker
        // than white.
        picture_->setDirectMask(true);
    }
}

Rectangle Mark::fittedInto(const Rectangle& box) const {
    // The smaller scale makes both sides fit. A mark of 200 x 100 in a box of 100 x 100 gets the
    // scale 0.5 and the size 100 x 50, with 25 points free below and above.
    const float scale = std::min((box.urx - box.llx) / width_, (box.ury - box.lly) / height_);
    const float x = (box.llx + box.urx - width_ * scale) / 2;
    const float y = (box.lly + box.ury - height_ * scale) / 2;
    return Rectangle(x, y, x + width_ * scale, y + height_ * scale, 0);
}

void Mark::paint(PDFContentByte& canvas, const Rectangle& place) {
    const float width = place.urx - place.llx;
    const float height = place.ury - place.lly;
    PDFTemplate* const object = picture_ ? static_cast<PDFTemplate*>(picture_.get()) : page_.get();
    makeObjectOf(*object);
    if (page_) {
        const auto scaled = [](double value, float side, float whole) {
            return static_cast<float>(value * side / whole);
        };
        // a, c and e yield x and are scaled with the width; b, d and f yield y and are scaled with
        // the height. When a page 600 wide fills a place 300 wide that begins at 50, e = 600
        // becomes 300 + 50 = 350.
        const auto& [a, b, c, d, e, f] = matrix_;
        canvas.addTemplate(object, scaled(a, width, width_), scaled(b, height, height_),
                           scaled(c, width, width_), scaled(d, height, height_),
                           scaled(e, width, width_) + place.llx, scaled(f, height, height_) + place.lly);
        return;
    }
    if (isStencil_) {
        // A stencil is painted in the current fill colour. Saving the state keeps this colour away
        // from later drawings.
        canvas.saveState();
        canvas.setColorFill(ink_);
    }
    // A picture fills a square with sides of 1, so the matrix takes the size itself and not a
    // scale.
    canvas.addTemplate(object, width, 0, 0, height, place.llx, place.lly);
    if (isStencil_) {
        canvas.restoreState();
    }
}

}  // namespace PDF_Base
