#pragma once

#include <iosfwd>
#include <memory>
#include <string>
#include <utility>

#include "imaging/picture.h"

namespace qmgs {

// Options that callers may give; they have no effect.
enum GS_SrcCSType : int {};
enum GS_DstCSType : int {};

// A picture in the form that is needed to write it into a document.
class QMGRAPHIC_EXPORT GS_RasterImage {
public:
    explicit GS_RasterImage(Picture picture);
    virtual ~GS_RasterImage();

    GS_GraphicType Gtype() const { return picture_.type; }
    int Columns() const { return picture_.columns; }
    int Rows() const { return picture_.rows; }
    int orientation() const { return picture_.orientation; }
    GS_CompressionType Ctype() const { return picture_.compression; }
    GS_CompressionType getCtype() const { return picture_.compression; }
    short BitsPerComponent() const { return static_cast<short>(picture_.bits); }
    unsigned short getBitsPerComponent() const { return static_cast<unsigned short>(picture_.bits); }
    GS_ColorSpace ClSpace() const { return picture_.colorSpace; }
    GS_ColorSpace getClSpace() const { return picture_.colorSpace; }
    GS_Predictor Predictor() const { return picture_.predictor; }
    bool ZeroIsWhite() const { return picture_.zeroIsWhite; }

    const unsigned char* getImageData() const { return picture_.samples.data(); }
    std::size_t getImageDataSize() const { return picture_.samples.size(); }
    // Moves the samples to the caller. Afterwards this object has no samples.
    Bytes takeImageData() { return std::exchange(picture_.samples, {}); }

    const unsigned char* getColorMap() const { return picture_.palette.data(); }
    std::size_t getColorMapSize() const { return picture_.palette.size(); }
    int getPaletteEntryCount() const { return static_cast<int>(picture_.palette.size() / 3); }

    // The transparency is either a range of colours, or alpha samples of 8 bits each.
    bool hasTransparency() const { return picture_.transparent.has_value() || !picture_.alpha.empty(); }
    int getTransType() const { return picture_.transparent ? 2 : picture_.alpha.empty() ? 0 : 1; }
    GS_TransColor getTransColor() const { return picture_.transparent.value_or(GS_TransColor()); }
    const unsigned char* getAlphaData() const { return picture_.alpha.data(); }
    std::size_t getAlphaDataSize() const { return picture_.alpha.size(); }
    // Removes alpha, for viewers that don't support it. Each pixel gets the colour that people would see on
    // white paper. A range of transparent colours stays as it is.
    void blendWithWhite();

    // The white point and the range of Lab colours; null for other colour spaces.
    const float* getWhitePoint() const { return picture_.whitePoint ? picture_.whitePoint->data() : nullptr; }
    const int* getRangeValue() const { return picture_.range ? picture_.range->data() : nullptr; }

    void setCSConvOpt(GS_SrcCSType, GS_DstCSType) {}  // no effect
    void setNoPassThroughOpt(int) {}                  // no effect
    // Whether samples may have 16 bits. False reduces them to 8 bits, which can't be undone.
    void setBPC16Opt(bool allowed);
    // Some callers call gl_ConvertImage() when the kind is 101. No picture has this kind, because nothing has
    // to be converted.
    virtual int getKind() const { return 0; }
    int gl_ConvertImage() { return 0; }

private:
    Picture picture_;
};

// A picture file in the format JPEG, PNG, TIFF, GIF or BMP. The first bytes of the file tell the format. The
// constructors read the whole file; the stream or file isn't needed afterwards. A file isn't loaded when it
// is too large, or when its picture is damaged or incomplete; failure() then says why. Damage within the
// picture data of a JPEG file may go unnoticed, because this data is mostly not decoded.
class QMGRAPHIC_EXPORT GS_Graphic {
public:
    // The resolution has no effect: sizes are in pixels.
    GS_Graphic(const char* path, float resolution);
    GS_Graphic(std::istream& stream, float resolution);  // reads from the stream's position to its end
    explicit GS_Graphic(Picture picture);

    bool Loaded() const { return raster_ != nullptr; }
    bool isRaster() const { return Loaded(); }
    const std::string& failure() const { return failure_; }

    // Null when nothing was loaded.
    GS_RasterImage* getRasterImage() { return raster_.get(); }
    const GS_RasterImage* getRasterImage() const { return raster_.get(); }

private:
    template <typename ReadFile>
    void load(const ReadFile& readFile);

    std::unique_ptr<GS_RasterImage> raster_;
    std::string failure_;
};

}  // namespace qmgs
