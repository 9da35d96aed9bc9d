#pragma once

#include <memory>

#include "contents/contentWriter.h"

namespace PDF_Base {

class PDFPage;
class PDFStream;

// Draws on a page, in front of what the page shows or behind it. The page shows the drawing only after
// outputContents(), which is called once, at the end. In many files, the contents of a page end with changed
// coordinates, which would move the drawing. Therefore call PDFPage::savePageContentState() first, once for
// each page.
class PDFCONTENT_EXPORT PDFContents : public PDFContentByte {
public:
    static constexpr char SAVESTATE[] = "q\n";
    static constexpr char RESTORESTATE[] = "Q\n";
    static constexpr char ROTATE90[] = "0 1 -1 0 ";
    static constexpr char ROTATE180[] = "-1 0 0 -1 ";
    static constexpr char ROTATE270[] = "0 -1 1 0 ";
    static constexpr char ROTATEFINAL[] = " cm\n";

    // Pages are numbered from 1. `box` has the size of the page as the reader sees it. So when the page is
    // turned by 90 or 270 degrees, the width of `box` is the height of the page's own box. `box.rotation`
    // should be the page's /Rotate (0, 90, 180 or 270). The drawing then stands upright, in coordinates that
    // begin at the lower left corner that the reader sees. This is only right when the page's own box begins
    // at 0 0; otherwise the caller has to move the drawing.
    PDFContents(PDFDocument* document, int page, const Rectangle& box);
    ~PDFContents() override;

    PageResources* getResources() const override { return resources_.get(); }  // the resources of the page

    // Returns a new stream with everything that has been drawn so far. The constructor has
    // written a "q". The "Q" that belongs to it is missing until outputContents() is called. Take the stream
    // into a PDFSmartPtr.
    PDFStream* getContentsStream() const;
    // Puts the drawing on the page. Throws and leaves the page unchanged when saveState() and restoreState()
    // weren't called equally often, when this function was called before, or when the document has no such
    // page.
    enum Layer { IN_FRONT, BEHIND };
    void outputContents(Layer layer = IN_FRONT);

private:
    std::unique_ptr<PageResources> resources_;
    ByteBuffer rotation_;      // the line that turns the contents; empty when the page isn't turned
    PDFPage* page_ = nullptr;  // owned by the document
};

}  // namespace PDF_Base
