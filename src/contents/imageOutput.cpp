/*
 * Turns a raster picture of the graphics library into an image stream of the PDF document.
 * onMakeObjectEvent() lets output() fill `stream_` and then keeps the reference that addOnce()
 * returns. On the way, prepare() sets the library's options for the PDF version, and the fields
 * for bits, colour space and transparency decide which entries and extra objects are written.
 * putMasktoImage() writes a second picture as a stencil and links it to the same `stream_`. When a
 * step throws a Failure, no reference is set.
 */
#include "contents/image.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/addedOnce.h"
#include "pdfbase/document/archiveMetadata.h"
#include "pdfbase/document/document.h"
#include "pdfbase/document/documentVersion.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"

// Writes a picture as an object. Its palette, mask and alpha channel are objects of their own, which are made
// first. The samples are written last, because they are moved out of the picture. So the picture still has
// its samples when an earlier step fails.
namespace PDF_Base {

using PdfCommon::PdfVersion;
using qmgs::GS_RasterImage;

namespace {

const char* FilterNameTable(int compression) {
    return compression == qmgs::GS_DCT ? "/DCTDecode" : "/FlateDecode";  // plain samples are packed
}

const char* ColorSpaceNameTable(qmgs::GS_ColorSpace colorSpace) {
    switch (colorSpace) {
        case qmgs::GS_GREY:
            return "/DeviceGray";
        case qmgs::GS_RGB:
            return "/DeviceRGB";
        case qmgs::GS_CMYK:
            return "/DeviceCMYK";
        case qmgs::GS_LAB:
            return "/Lab";
        case qmgs::GS_INDEXED:
            return "/Indexed";
    }
    return "/none";
}

PDFIntArray* arrayOf(std::vector<long> numbers) {
    auto* const array = new PDFIntArray;
    array->elements = std::move(numbers);
    return array;
}

// Gives one pair "1 0" for each component, which swaps the lowest and the highest value. With 4
// components, the array is 1 0 1 0 1 0 1 0.
PDFIntArray* invertedDecode(int components) {
    std::vector<long> ends;
    for (int i = 0; i < components; ++i) {
        ends.insert(ends.end(), {1, 0});
    }
    return arrayOf(std::move(ends));
}

// The picture has two colours, and a stencil paints only one of them. When one colour is transparent, the
// stencil paints the other one. Otherwise it paints the darker one. Returns whether the samples to be painted
// have the value 1 instead of 0.
bool paintsWithOne(const GS_RasterImage& image) {
    // A key from 0 to 0 hides the samples 0, so those with 1 are painted. A key from 0 to 1 covers
    // both colours and names neither of them, so the brightness decides.
    if (image.getTransType() == 2) {
        const qmgs::GS_TransColor key = image.getTransColor();
        if (key.low == key.high) {
            return key.low == 0;
        }
    }
    // Brightness of a palette entry, times 1000: white gives 255000 and black 0. An entry beyond
    // the end of the palette counts as 0, so nothing is read there.
    const auto light = [&image](std::size_t entry) {
        if (3 * entry >= image.getColorMapSize()) {
            return 0;
        }
        const unsigned char* const color = image.getColorMap() + 3 * entry;
        return 299 * color[0] + 587 * color[1] + 114 * color[2];
    };
    // Without a palette both brightnesses are 0, and only ZeroIsWhite() decides. With the palette
    // white, black the comparison is 255000 > 0, so the samples with 1 are painted.
    return image.ZeroIsWhite() || light(0) > light(1);
}

PDFSmartPtr<PDFStream> newStream() {
    return makeObject<PDFStream>(new PDFDictionary);
}

void putHeader(PDFStream& stream, int columns, int rows, int bits) {
    stream.put("/Type", new PDFName("/XObject"));
    stream.put("/Subtype", new PDFName("/Image"));
    stream.put("/Name", new PDFName("/X"));
    stream.put("/BitsPerComponent", new PDFNumeric(bits));
    stream.put("/Width", new PDFNumeric(columns));
    stream.put("/Height", new PDFNumeric(rows));
}

// `content` must already be encoded with the filter that belongs to `compression`. Its length is
// read before the bytes are moved into the stream.
void putContent(PDFStream& stream, int compression, qmgs::Bytes content) {
    stream.put("/Filter", new PDFName(FilterNameTable(compression)));
    stream.put("/Length", new PDFNumeric(static_cast<long>(content.size())));
    stream.storeContent(std::move(content));
}

// The colours of all points as indices of the palette, with one byte for each point.
qmgs::Bytes indicesInBytes(const GS_RasterImage& image) {
    const int bits = image.BitsPerComponent();
    const std::size_t columns = static_cast<std::size_t>(image.Columns());
    qmgs::Bytes rows(image.getImageData(), image.getImageData() + image.getImageDataSize());
    if (image.getCtype() == qmgs::GS_FLATE) {
        PDFFilter filter;
        filter.addFilter(0, {.type = FILTER_FLATE,
                             .columns = image.Columns(),
                             .colors = 1,
                             .predictor = image.Predictor(),
                             .bitsPerComponent = bits});
        // The packed bytes are passed as a copy, because the result is written into `rows` itself.
        if (filter.decode(qmgs::Bytes(rows), rows) != FILTER_SUCCESS) {
            throw Failure(Failure::PICTURE, "The picture cannot be unpacked");
        }
    }
    // Each row begins at a new byte. 10 columns with 2 bits are 20 bits, so a row takes (20 + 7) /
    // 8 = 3 bytes, and the last 4 bits are padding. An incomplete row at the end is left out.
    const std::size_t rowLength = (columns * static_cast<std::size_t>(bits) + 7) / 8;
    qmgs::Bytes indices;
    indices.reserve(columns * static_cast<std::size_t>(image.Rows()));
    for (std::size_t row = 0; row + rowLength <= rows.size(); row += rowLength) {
        for (std::size_t bit = 0; bit < columns * static_cast<std::size_t>(bits);
             bit += static_cast<std::size_t>(bits)) {
            // The first index lies in the highest bits. With 2 bits, the third index of a row
            // begins at bit 4, so the shift is 8 - 2 - 4 = 2, and the mask 3 removes the indices
            // before it. This needs 1, 2, 4 or 8 bits, so that no index crosses a byte.
            const int shift = 8 - bits - static_cast<int>(bit % 8);
            indices.push_back(static_cast<std::uint8_t>(rows[row + bit / 8] >> shift & ((1 << bits) - 1)));
        }
    }
    return indices;
}

}  // namespace

// PDF/A-1 forbids transparency, which came with PDF 1.4. A PDF/A-1 document with a later version
// than 1.3 is therefore treated like 1.3 here, while other documents keep their version.
PdfVersion PDFImage::outputVersion() const {
    constexpr PdfVersion withoutTransparency = PdfVersion::V1_3;
    const PdfVersion version =
        getDocument() == nullptr ? PdfVersion::UNKNOWN : PDF_Base::outputVersion(*getDocument());
    return version > withoutTransparency && archivePart(*getDocument()) == 1 ? withoutTransparency : version;
}

void PDFImage::onMakeObjectEvent() {
    if (getDocument() == nullptr) {
        throw Failure(Failure::PICTURE, "The template has no document");
    }
    output();
    setIndirectReference(*addOnce(*getDocument(), stream_.get()));
}

// Tells the graphics library what the output can hold.
void PDFImage::prepare(GS_RasterImage& image) const {
    const PdfVersion version = outputVersion();
    image.setCSConvOpt(qmgs::GS_SrcCSType(9), qmgs::GS_DstCSType(3));
    // PDF allows 16 bits for each component only since version 1.5. The flags below add up in the
    // same way: version 1.4 sets both, 0x30, and version 1.6 only 0x10.
    image.setBPC16Opt(version > PdfVersion::V1_4);
    image.setNoPassThroughOpt((version <= PdfVersion::V1_4 ? 0x20 : 0) |
                              (version <= PdfVersion::V1_6 ? 0x10 : 0));
}

void PDFImage::output() {
    GS_RasterImage* const image = graphic_.getRasterImage();
    if (image == nullptr) {
        throw Failure(Failure::PICTURE, graphic_.failure());
    }
    prepare(*image);
    readImageInfo();
    // A stencil has exactly 1 bit for each pixel, which says whether the pixel is painted.
    if (isDirectMask_ && bits_ != 1) {
        throw Failure(Failure::PICTURE, "Only a picture with two colours can be a mask");
    }
    FetchImgType(image);

    // Some viewers show a black box when a picture has a transparent colour and its palette indices have
    // fewer than 8 bits. Such indices are therefore stored in whole bytes.
    const bool unpacksIndices =
        !isDirectMask_ && transparency_ == COLOR_KEY && colorSpace_ == qmgs::GS_INDEXED && bits_ < 8;
    // The header has to name the width in which the samples are stored at the end of this
    // function, not the one they have in the picture.
    putHeader(*stream_, columns_, rows_, unpacksIndices ? 8 : bits_);
    if (isDirectMask_) {
        // Replaces COLOR_KEY or ALPHA, so that the branches below write neither /Mask nor /SMask.
        // paintsWithOne() asks the picture itself for its transparent colour.
        transparency_ = STENCIL;
        stream_->put("/ImageMask", new PDFBoolean);
        stream_->getParam()->remove("/Mask");  // a stencil has none
        // By default a stencil is painted where its samples are 0. The inverted /Decode makes it
        // paint where they are 1.
        if (paintsWithOne(*image)) {
            stream_->put("/Decode", invertedDecode(1));
        }
    } else {
        putColorSpace(*image);
    }
    if (transparency_ == COLOR_KEY) {
        // The key has a lowest and a highest value for each component, so an RGB picture needs 6
        // numbers. Viewers compare them with the stored samples. Indices that are unpacked to 8
        // bits keep their values, so the key still fits them.
        const auto end = keyColor_.begin() + 2 * qmgs::componentsOf(colorSpace_);
        stream_->put("/Mask", arrayOf({keyColor_.begin(), end}));
    } else if (transparency_ == ALPHA) {
        stream_->put("/SMask", FetchImgData(image).get());
    } else if (image->getAlphaDataSize() > 0) {
        // The alpha channel isn't written in this case. The colours must be mixed with white
        // before putSamples() takes the samples away.
        image->blendWithWhite();
    }
    if (unpacksIndices) {
        // The unpacked indices are packed again without a predictor, so they need no /DecodeParms,
        // which putSamples() would write.
        putContent(*stream_, qmgs::GS_FLATE, deflateap(indicesInBytes(*image)));
    } else {
        putSamples(*stream_, *image);
    }
}

// The plain name is enough for grey, RGB and CMYK. For a palette or Lab, an array with the details
// replaces it under the same key.
void PDFImage::putColorSpace(GS_RasterImage& image) {
    auto* const name = new PDFName(ColorSpaceNameTable(colorSpace_));
    stream_->put("/ColorSpace", name);
    if (colorSpace_ == qmgs::GS_INDEXED) {
        int count = 0;
        const auto palette = FetchColorData(&image, count);
        const auto space = makeObject<PDFObjectArray>();
        appendTo(*space, new PDFName(ColorSpaceNameTable(colorSpace_)));
        appendTo(*space, new PDFName(ColorSpaceNameTable(qmgs::GS_RGB)));
        // PDF wants the highest index here, not the number of colours: 16 entries give 15. `count`
        // is set by FetchColorData(), so the palette has to be made first.
        appendTo(*space, new PDFNumeric(count - 1));
        appendTo(*space, palette.get());
        stream_->put("/ColorSpace", space.get());
    } else if (colorSpace_ == qmgs::GS_LAB) {
        const auto parameters = makeObject<PDFDictionary>();
        if (const float* const white = image.getWhitePoint()) {
            auto* const point = new PDFRealArray;
            point->elements = {white[0], white[1], white[2]};
            parameters->put("/WhitePoint", point);
        }
        if (const int* const range = image.getRangeValue()) {
            parameters->put("/Range", arrayOf({range[0], range[1], range[2], range[3]}));
        }
        const auto space = makeObject<PDFObjectArray>();
        appendTo(*space, new PDFName(ColorSpaceNameTable(colorSpace_)));
        appendTo(*space, parameters.get());
        stream_->put("/ColorSpace", space.get());
    } else if (image.ZeroIsWhite()) {
        stream_->put("/Decode", invertedDecode(qmgs::componentsOf(colorSpace_)));
    }
}

// Takes everything from `image` and not from the fields of this object, because putMasktoImage()
// passes a different picture. Afterwards `image` has no samples any more.
void PDFImage::putSamples(PDFStream& stream, GS_RasterImage& image) const {
    if (image.getCtype() == qmgs::GS_PLAIN) {
        // Packing only reads the samples, so it has to come before they are taken. The taken bytes
        // are dropped, because the packed ones replace them.
        qmgs::Bytes packed = deflateap({image.getImageData(), image.getImageDataSize()});
        image.takeImageData();
        putContent(stream, qmgs::GS_FLATE, std::move(packed));
        return;
    }
    if (image.getCtype() == qmgs::GS_FLATE) {
        // Samples that are already packed are stored as they are. A viewer can only undo their
        // predictor with the same values that were used for packing. /Colors is left out for one
        // component, because 1 is its default.
        const auto parameters = makeObject<PDFDictionary>();
        parameters->setValue("/Predictor", int{image.Predictor()});
        parameters->setValue("/Columns", image.Columns());
        if (const int colors = qmgs::componentsOf(image.ClSpace()); colors > 1) {
            parameters->setValue("/Colors", colors);
        }
        parameters->setValue("/BitsPerComponent", int{image.getBitsPerComponent()});
        stream.put("/DecodeParms", parameters.get());
    }
    putContent(stream, image.getCtype(), image.takeImageData());
}

// Returns false and writes nothing unless `graphic` holds a raster picture with 1 bit for each
// component. Otherwise the samples are moved out of `graphic`, and `resources` must not be null.
// The page's resources and the /Mask of this picture share one reference.
bool PDFImage::putMasktoImage(qmgs::GS_Graphic& graphic, PageResources* resources) {
    GS_RasterImage* const image = graphic.getRasterImage();
    if (image == nullptr || image->getBitsPerComponent() != 1) {
        return false;
    }
    if (getDocument() == nullptr) {
        throw Failure(Failure::PICTURE, "The template has no document");
    }
    prepare(*image);
    const auto stream = newStream();
    putHeader(*stream, image->Columns(), image->Rows(), 1);
    stream->put("/ImageMask", new PDFBoolean);
    if (paintsWithOne(*image)) {
        stream->put("/Decode", invertedDecode(1));
    }
    putSamples(*stream, *image);
    const auto reference = addOnce(*getDocument(), stream.get());
    stream_->put("/Mask", reference.get());
    maskName_ = resources->addXObject("/DOVIm", reference.get());
    return true;
}

// Makes the palette a packed stream and sets `count` to its number of entries. Without a picture
// the result is empty and `count` keeps its value.
PDFSmartPtr<PDFIndirect> PDFImage::FetchColorData(GS_RasterImage* image, int& count) {
    if (image == nullptr) {
        return {};
    }
    const auto stream = newStream();
    putContent(*stream, qmgs::GS_FLATE, deflateap({image->getColorMap(), image->getColorMapSize()}));
    count = image->getPaletteEntryCount();
    return addOnce(*getDocument(), stream.get());
}

PDFSmartPtr<PDFIndirect> PDFImage::FetchImgData(GS_RasterImage* image) {
    if (image == nullptr) {
        return {};
    }
    const auto stream = newStream();
    // The alpha channel is a grey picture of the same size as this one, with one byte for each
    // pixel.
    putHeader(*stream, columns_, rows_, 8);
    stream->put("/ColorSpace", new PDFName(ColorSpaceNameTable(qmgs::GS_GREY)));
    putContent(*stream, qmgs::GS_FLATE, deflateap({image->getAlphaData(), image->getAlphaDataSize()}));
    return addOnce(*getDocument(), stream.get());
}

qmgs::Bytes PDFImage::deflateap(std::span<const unsigned char> data) const {
    auto packed = packWithFlate(data, 6);  // a higher level hardly makes photographs smaller
    if (!packed) {
        throw Failure(Failure::PICTURE, "The picture cannot be packed");
    }
    // `*packed` is only a part of a local variable, so without the move the bytes would be copied.
    return std::move(*packed);
}

}  // namespace PDF_Base
