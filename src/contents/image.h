#pragma once

#include <array>
#include <iosfwd>
#include <span>

#include "contents/xobjectTemplate.h"
#include "imaging/graphic.h"
#include "pdfcommon/pdfVersion.h"

namespace PDF_Base {

// A picture file as an object that is placed on pages like any other template. The object is made when the
// picture is first placed. A document stores equal pictures only once. The size of the picture is known from
// the start. Placing a picture that could not be read throws a Failure that says why. A photo is shown
// upright when the camera has noted how it was held. Of a TIFF file, only the first page is read.
//
// A picture with one transparent colour lets the page show through in every document. An alpha channel has
// this effect only in a document of PDF 1.4 or later that isn't PDF/A-1. In all other documents, the picture
// is shown on a white background. In a picture with 16 bits for each component, a transparent colour counts
// as an alpha channel. A new document counts as older than PDF 1.4 until PDFDocument::setVersion() is called.
class PDFCONTENT_EXPORT PDFImage : public PDFTemplate {
public:
    PDFImage(PDFDocument* document, const char* path);
    PDFImage(PDFDocument* document, std::istream& stream);  // the stream isn't needed afterwards
    PDFImage(PDFDocument* document, qmgs::GS_Graphic graphic);
    ~PDFImage() override;

    bool getImageState() const { return isRead_; }  // false when the picture could not be read
    int getBitPerComp() const { return bits_; }
    // The size of the picture when it stands upright.
    float getOriginHeight() const override;
    float getOriginWidth() const override;
    Extent getExtent() const override { return PICTURE; }
    int getOrientation() const override;
    bool isInFillColor() const override { return isDirectMask_; }
    // The picture as it was read. Placing the picture changes it, and usually removes its samples.
    const qmgs::GS_Graphic& getGraphic() const { return graphic_; }

    // Makes the picture a stencil: only its dark pixels are painted, in the fill colour. When the picture has
    // a transparent colour, the other colour is painted instead. Placing a stencil throws when the picture
    // has more than 1 bit for each pixel.
    void setDirectMask(const bool& on) { isDirectMask_ = on; }
    // Shows the picture only where another picture, the mask, is dark. When the mask has a transparent
    // colour, the picture is shown where the mask has its other colour. `resources` belong to the page on
    // which the picture will be drawn, and the mask gets a name in them. Returns false and changes nothing
    // when the mask can't be read or has more than 1 bit for each pixel. The mask has no effect on a stencil,
    // nor on a picture whose own transparency is shown. Set the mask before the picture is placed.
    bool setImageMask(const char* path, PageResources* resources);
    bool setImageMask(std::istream& stream, PageResources* resources);
    PDFName getMaskName() const { return maskName_; }

protected:
    enum Transparency { OPAQUE = 0, STENCIL = 1, COLOR_KEY = 3, ALPHA = 5 };

    void onMakeObjectEvent() override;

    void readImageInfo();
    void FetchImgType(qmgs::GS_RasterImage* image);
    // When `to` is GS_RGB, converts a grey or CMYK colour to red, green and blue, and replaces a palette
    // index by the byte of `map` at this position. All other colours stay.
    void CnvColorData(const unsigned char* map, unsigned long* value, const qmgs::GS_ColorSpace& from,
                      const qmgs::GS_ColorSpace& to);

    void output();
    bool putMasktoImage(qmgs::GS_Graphic& graphic, PageResources* resources);
    PDFSmartPtr<PDFIndirect> FetchColorData(qmgs::GS_RasterImage* image, int& count);
    PDFSmartPtr<PDFIndirect> FetchImgData(qmgs::GS_RasterImage* image);
    qmgs::Bytes deflateap(std::span<const unsigned char> data) const;

    const std::array<unsigned char, 8>& keyColor() const { return keyColor_; }
    int transparency() const { return transparency_; }

private:
    PdfCommon::PdfVersion outputVersion() const;
    void prepare(qmgs::GS_RasterImage& image) const;
    void putColorSpace(qmgs::GS_RasterImage& image);
    void putSamples(PDFStream& stream, qmgs::GS_RasterImage& image) const;

    PDFSmartPtr<PDFStream> stream_;
    qmgs::GS_Graphic graphic_;
    int rows_ = 0;
    int columns_ = 0;
    int bits_ = 0;
    int compression_ = 0;
    qmgs::GS_ColorSpace colorSpace_ = qmgs::GS_RGB;
    qmgs::GS_ColorSpace targetColorSpace_ = qmgs::GS_RGB;
    int predictor_ = 1;
    int graphicType_ = 10000;                  // means that nothing was read
    std::array<unsigned char, 8> keyColor_{};  // lowest and highest value of each component
    int transparency_ = OPAQUE;
    PDFName maskName_;
    bool isDirectMask_ = false;
    bool isRead_ = false;
};

}  // namespace PDF_Base
