/*
 * Opens a picture with the graphics library and copies its size, depth and colour spaces into
 * members during construction. The constructors for a path and a stream delegate to the one for a
 * graphic, which calls readImageInfo(). Width and height come from these copies, while the
 * orientation is read from the raster image at each call. FetchImgType() uses the copied colour
 * spaces to find the kind of transparency, and CnvColorData() converts a transparent colour for
 * it.
 */
#include "contents/image.h"

#include "pdfbase/document/document.h"
#include "pdfbase/object/stream.h"

// Reads what a picture file tells about itself. imageOutput.cpp writes the picture.
namespace PDF_Base {

using qmgs::GS_ColorSpace;

namespace {

constexpr float resolution = 72;  // the graphics library asks for it, but it has no effect

// Index 0 is the lowest byte: byteOf(0x112233, 2) is 0x11.
constexpr unsigned long byteOf(unsigned long value, int index) {
    return value >> (8 * index) & 0xFF;
}

}  // namespace

PDFImage::PDFImage(PDFDocument* document, qmgs::GS_Graphic graphic)
    : PDFTemplate(document), stream_(new PDFStream(new PDFDictionary)), graphic_(std::move(graphic)) {
    // This has to run in the body, after the default values of the members were set. Otherwise
    // they would overwrite what was read.
    readImageInfo();
}

PDFImage::PDFImage(PDFDocument* document, const char* path)
    : PDFImage(document, qmgs::GS_Graphic(path, resolution)) {}

PDFImage::PDFImage(PDFDocument* document, std::istream& stream)
    : PDFImage(document, qmgs::GS_Graphic(stream, resolution)) {}

PDFImage::~PDFImage() = default;

int PDFImage::getOrientation() const {
    const qmgs::GS_RasterImage* const image = graphic_.getRasterImage();
    return image ? image->orientation() : 1;
}

// Orientations above 4 include a quarter turn, so rows and columns change places. A picture of
// 4000 columns and 3000 rows with orientation 6 is 3000 wide and 4000 high.
float PDFImage::getOriginHeight() const {
    return static_cast<float>(getOrientation() > 4 ? columns_ : rows_);
}

float PDFImage::getOriginWidth() const {
    return static_cast<float>(getOrientation() > 4 ? rows_ : columns_);
}

bool PDFImage::setImageMask(const char* path, PageResources* resources) {
    // The mask's graphic ends with this call, so putMasktoImage() can't keep a reference to it.
    qmgs::GS_Graphic mask(path, resolution);
    return putMasktoImage(mask, resources);
}

bool PDFImage::setImageMask(std::istream& stream, PageResources* resources) {
    qmgs::GS_Graphic mask(stream, resolution);
    return putMasktoImage(mask, resources);
}

void PDFImage::readImageInfo() {
    const qmgs::GS_RasterImage* const image = graphic_.getRasterImage();
    // Without a raster image, the size stays 0 and isRead_ stays false, which getImageState()
    // reports.
    if (image == nullptr) {
        return;
    }
    graphicType_ = image->Gtype();
    compression_ = image->Ctype();
    columns_ = image->Columns();
    rows_ = image->Rows();
    bits_ = image->BitsPerComponent();
    colorSpace_ = image->ClSpace();
    targetColorSpace_ = image->getClSpace();
    predictor_ = image->Predictor();
    isRead_ = true;
}

void PDFImage::FetchImgType(qmgs::GS_RasterImage* image) {
    if (image == nullptr || !image->hasTransparency()) {
        return;
    }
    // Every type but 2 is treated as an alpha channel. In a version before 1.4, transparency_ is
    // then left unchanged.
    if (image->getTransType() != 2) {
        if (outputVersion() >= PdfCommon::PdfVersion::V1_4) {
            transparency_ = ALPHA;
        }
        return;
    }
    transparency_ = COLOR_KEY;
    const qmgs::GS_TransColor color = image->getTransColor();
    unsigned long low = color.low;
    unsigned long high = color.high;
    // Viewers compare the transparent colour with the stored samples, so it must be converted like them.
    if (colorSpace_ != targetColorSpace_ && colorSpace_ != qmgs::GS_CMYK && colorSpace_ != qmgs::GS_INDEXED) {
        CnvColorData(image->getColorMap(), &low, colorSpace_, targetColorSpace_);
        CnvColorData(image->getColorMap(), &high, colorSpace_, targetColorSpace_);
    }
    const int components = qmgs::componentsOf(colorSpace_);
    // Stores pairs of lowest and highest value, beginning with the highest byte. With three
    // components, 0x102030 and 0x112131 become 10 11 20 21 30 31. The eight bytes of keyColor_
    // have room for four components.
    for (int i = 0; i < components; ++i) {
        const std::size_t at = 2 * static_cast<std::size_t>(i);
        keyColor_[at] = static_cast<unsigned char>(byteOf(low, components - 1 - i));
        keyColor_[at + 1] = static_cast<unsigned char>(byteOf(high, components - 1 - i));
    }
}

void PDFImage::CnvColorData(const unsigned char* map, unsigned long* value, const GS_ColorSpace& from,
                            const GS_ColorSpace& to) {
    if (to != qmgs::GS_RGB) {
        return;
    }
    if (from == qmgs::GS_GREY) {
        *value = byteOf(*value, 0) * 0x010101;
    } else if (from == qmgs::GS_CMYK) {
        // The lowest byte is black, and the three above it are cyan, magenta and yellow. Each is
        // inverted and then darkened by the black part. Pure cyan, 0xFF000000, gives 0x00FEFE,
        // because 255 * 255 / 256 is cut to 254.
        const unsigned long light = 255 - byteOf(*value, 0);
        unsigned long color = 0;
        for (int i = 3; i > 0; --i) {
            color = color << 8 | (255 - byteOf(*value, i)) * light / 256;
        }
        *value = color;
    } else if (from == qmgs::GS_INDEXED) {
        const unsigned long index = byteOf(*value, 0);
        const qmgs::GS_RasterImage* const image = graphic_.getRasterImage();
        // Without a map, or with an index behind the end of the palette, the value stays as it is.
        if (map != nullptr && image != nullptr && index < image->getColorMapSize()) {
            *value = map[index];
        }
    }
}

}  // namespace PDF_Base
