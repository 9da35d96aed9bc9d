#pragma once

#include "contents/xobjectTemplate.h"

namespace PDF_Base {

// A drawing that is stored once and placed on any number of pages. Call setBoundingBox() and draw before the
// first placing: what is drawn later is lost.
class PDFCONTENT_EXPORT DrawnForm : public PDFTemplate {
public:
    using PDFTemplate::PDFTemplate;

    float getOriginHeight() const override { return getHeight(); }
    float getOriginWidth() const override { return getWidth(); }
    Extent getExtent() const override { return FORM; }

protected:
    void onMakeObjectEvent() override;
};

}  // namespace PDF_Base
