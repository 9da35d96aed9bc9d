#pragma once

#include <memory>

#include "contents/contentWriter.h"

namespace PDF_Base {

class PDFPage;
class PDFStream;

// Draws on a page, in front of what it shows or behind it. Draw, then call outputContents() once; without it
// the page stays as it was.
//
// Many producers leave the coordinates changed at the end of a page. Call PDFPage::savePageContentState()
// first, once a page, or the drawing may land anywhere.
class PDFCONTENT_EXPORT PDFContents : public PDFContentByte {
public:
    static constexpr char SAVESTATE[] = "q\n";
    static constexpr char RESTORESTATE[] = "Q\n";
    static constexpr char ROTATE90[] = "0 1 -1 0 ";
    static constexpr char ROTATE180[] = "-1 0 0 -1 ";
    static constexpr char ROTATE270[] = "0 -1 1 0 ";
    static constexpr char ROTATEFINAL[] = " cm\n";

    // Pages are numbered from 1. With the page's /Rotate as the rotation of `box` (0, 90, 180 or 270), the
    // drawing stands upright in coordinates that begin at the lower left corner that the reader sees. `box`
    // is the page as it is displayed: at 90 and 270 degrees width and height have changed places. The page's
    // own box must begin at 0 0; move the drawing otherwise.
    PDFContents(PDFDocument* document, int page, const Rectangle& box);
    ~PDFContents() override;

    PageResources* getResources() const override { return resources_.get(); }  // the resources of the page

    // The stream that outputContents() would add at this moment, but without the end of the graphics state
    // that the constructor saves. Take it into a PDFSmartPtr.
    PDFStream* getContentsStream() const;
    // Puts the drawing on the page. Throws, with the page unchanged, when states are still saved, when it was
    // called before, and when the document has no such page.
    enum Layer { IN_FRONT, BEHIND };
    void outputContents(Layer layer = IN_FRONT);

private:
    std::unique_ptr<PageResources> resources_;
    ByteBuffer rotation_;      // the line that turns the contents; mostly empty
    PDFPage* page_ = nullptr;  // owned by the document
};

}  // namespace PDF_Base
