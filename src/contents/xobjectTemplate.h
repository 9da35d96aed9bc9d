#pragma once

#include <memory>

#include "contents/contentWriter.h"
#include "contents/rectangle.h"
#include "contents/signalSlot.h"
#include "pdfbase/page/pageResources.h"

namespace PDF_Base {

class PDFStream;

// The base of everything that is made once and placed on pages many times with addTemplate(). The first call
// of getIndirectReference() makes the object in the document, with onMakeObjectEvent() of the subclass.
// addTemplate() calls getIndirectReference().
//
// A plain template makes no object. Call fillForm() to put its drawing into a document. Use DrawnForm for
// drawings, PDFImage for pictures, PDFPageXObject for pages.
class PDFCONTENT_EXPORT PDFTemplate : public PDFContentByte {
public:
    explicit PDFTemplate(PDFDocument* document);
    ~PDFTemplate() override;

    // setWidth() also moves the left edge of the box to 0, and setHeight() moves the lower edge to 0.
    void setWidth(float width);
    void setHeight(float height);
    // getWidth() and getHeight() return the size of the box, cut to whole numbers.
    float getWidth() const { return box_.getWidth(); }
    float getHeight() const { return box_.getHeight(); }
    Rectangle getBoundingBox() const { return box_; }
    void setBoundingBox(const Rectangle& box) { box_ = box; }

    // Write the operators that stand before and behind the text of a form field.
    void beginVariableText();
    void endVariableText();

    // The template's own resources, never null. They have functions that add fonts and objects. Put any other
    // entry, such as /ExtGState, into their dictionary.
    PageResources* getResources() const override { return getPageResources(); }
    PageResources* getPageResources() const { return resources_.get(); }

    int getType() const { return 0; }
    // Returns the reference of the object, and makes the object first when there is none yet. The reference
    // of a plain template is 0 0. When making the object fails, the next call tries again.
    PDFIndirect getIndirectReference();
    // Adds the object to the template's own resources, and returns its name there.
    PDFName showImport();

    // The natural size of the picture or page that the template shows; 0 when it shows neither.
    virtual float getOriginHeight() const { return 0; }
    virtual float getOriginWidth() const { return 0; }

    // The area that the object fills when it isn't scaled: the unit square for a picture, the bounding box
    // for a form.
    enum Extent { PLAIN, PICTURE, FORM };
    virtual Extent getExtent() const { return PLAIN; }
    // How a picture has to be turned, as in qmgs::Picture. addTemplate() turns it.
    virtual int getOrientation() const { return 1; }
    virtual bool isInFillColor() const { return false; }  // true for a stencil

protected:
    // Makes the object, adds it to the document, and passes its reference to setIndirectReference().
    virtual void onMakeObjectEvent() {}
    void setIndirectReference(const PDFIndirect& reference) { reference_ = reference; }

private:
    Slot makeObjectSlot_;
    Signal makeObjectSignal_{"NoName-Signal"};
    bool isMade_ = false;
    PDFIndirect reference_;
    std::unique_ptr<PageResources> resources_;
    Rectangle box_{0, 0};
};

// Turns the stream, such as that of a field's appearance, into a form that shows what was drawn into the
// template. The form shares the template's resources. Throws when a graphics state was saved, but not
// restored.
PDFCONTENT_EXPORT void fillForm(const PDFTemplate& drawing, PDFStream& stream);

}  // namespace PDF_Base
