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

    // The size in points. Each pixel of a picture is one point wide and high.
    float width() const { return width_; }
    float height() const { return height_; }
    // Whether the mark is a picture with an alpha channel. In documents older than PDF 1.4 and in PDF/A-1,
    // such a picture is shown on a white background.
    bool hasAlpha() const;

    // Makes the white parts of a picture transparent. Only a picture with 1 bit for each pixel can change,
    // and one of its two colours must be white. When the picture has no palette, its dark parts get the
    // colour `black`. Call this function before paint().
    void paintInkOnly(const Color& black);

    // Returns the largest rectangle with the mark's proportions that fits into the box. It lies in the middle
    // of the box.
    Rectangle fittedInto(const Rectangle& box) const;
    // Draws the mark so that it fills `place`. Throws a Failure of the kind PICTURE when the picture can't be
    // stored in the document.
    void paint(PDFContentByte& canvas, const Rectangle& place);

private:
    std::unique_ptr<PDFImage> picture_;     // null when the mark is a page
    std::unique_ptr<PDFPageXObject> page_;  // null when the mark is a picture
    std::array<double, 6> matrix_{};        // PageGeometry::toReaderMatrix() of the page
    float width_ = 0;
    float height_ = 0;
    Color ink_;               // when `isStencil_` is true: the colour of all parts that aren't white
    bool isStencil_ = false;  // whether paintInkOnly() has made the white parts transparent
};

}  // namespace PDF_Base
