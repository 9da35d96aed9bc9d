#pragma once

#include <array>
#include <iosfwd>
#include <memory>

#include "contents/rectangle.h"

namespace PDF_Base {

class PDFContentByte;
class PDFDocument;
class PDFImage;
class PDFPage;
class PDFPageXObject;

// A picture or a PDF page that is shown somewhere in a document: the seal in a signature, or a watermark. It
// looks as a viewer shows it, turned and cropped, and is stored only once, however often it is painted.
class PDFCONTENT_EXPORT Mark {
public:
    // Both constructors throw a Failure of the kind PICTURE when the picture or the page can't be shown. The
    // stream isn't needed afterwards. The page's document must stay open until the document that shows the
    // page is saved for the last time.
    Mark(PDFDocument* document, std::istream& picture);
    Mark(PDFDocument* document, PDFPage* page);
    ~Mark();

    // The size in points. A picture has a point for each of its dots.
    float width() const { return width_; }
    float height() const { return height_; }
    bool hasAlpha() const;  // such a mark needs PDF 1.4; in older documents it stands on white

    // When a picture has only white and one more colour, its white parts let the page show through from now
    // on. When such a picture has no palette, its dark parts are painted in the colour `black`. Other marks
    // stay as they are.
    void paintInkOnly(const Color& black);

    // The largest place in the middle of the box that has the mark's proportions.
    Rectangle fittedInto(const Rectangle& box) const;
    // Fills the place with the mark; throws a Failure of the kind PICTURE when the mark can't be read to its
    // end.
    void paint(PDFContentByte& canvas, const Rectangle& place);

private:
    std::unique_ptr<PDFImage> picture_;  // one of these two is set
    std::unique_ptr<PDFPageXObject> page_;
    std::array<double, 6> matrix_{};  // from the page's coordinates to those of its reader
    float width_ = 0;
    float height_ = 0;
    int orientation_ = 1;  // how the picture's dots are turned, 1 to 8
    Color ink_;            // the colour of a stencil
    bool isStencil_ = false;
};

}  // namespace PDF_Base
