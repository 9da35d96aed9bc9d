#pragma once

#include <cstdint>
#include <vector>

#include "contents/xobjectTemplate.h"

namespace PDF_Base {

class PDFPage;

// A page, often of another document, as an object to place with addTemplate(). It shows the page's media box,
// without annotations and not turned by /Rotate. To show a smaller part, call setBoundingBox() before the
// first placing. The page itself isn't changed. The page's document must stay open until the document that
// shows the page is saved for the last time.
class PDFCONTENT_EXPORT PDFPageXObject : public PDFTemplate {
public:
    PDFPageXObject(PDFDocument* document, PDFPage* page);
    ~PDFPageXObject() override;

    // The upper edge and the right edge of the media box. They are its height and width only when the box
    // begins at 0 0. Callers rely on it.
    float getOriginHeight() const override { return mediaBox().ury; }
    float getOriginWidth() const override { return mediaBox().urx; }
    Extent getExtent() const override { return FORM; }

protected:
    // Throws "The page's contents cannot be decoded" rather than showing a part of them.
    void onMakeObjectEvent() override;

private:
    Rectangle mediaBox() const;
    std::vector<std::uint8_t> readContents() const;
    void putResources(PDFStream& form) const;

    PDFPage* page_;  // not owned
};

}  // namespace PDF_Base
