/*
 * Small pictures of 3 by 2 dots are placed on a page, and the tests look at the dictionary that
 * the saved file has for them. One helper makes a picture for a color space, the other saves the
 * page and cuts the dictionary out of the bytes as text. Tests change single fields of the picture
 * between these two steps. The last test needs no file and converts single color values.
 */
#include <gmock/gmock.h>

#include "shownPicture.h"

using namespace qmgs;
using testing::HasSubstr;
using testing::Not;

namespace {

Picture picture(GS_ColorSpace colorSpace, int bits = 8) {
    Picture made;
    made.columns = 3;
    made.rows = 2;
    made.bits = bits;
    made.colorSpace = colorSpace;
    // Samples smaller than a byte still get a full byte here. RGB with 16 bits takes 3 * 6 * 16 /
    // 8 = 36 bytes.
    made.samples.resize(static_cast<std::size_t>(componentsOf(colorSpace) * 6 * std::max(bits, 8) / 8));
    if (colorSpace == GS_INDEXED) {
        made.palette.resize(768);
    }
    return made;
}

// The dictionary of the picture in the saved file. If the picture has a mask, the mask's dictionary stands in
// front of this one.
std::string dictionaryOf(const Picture& made, const char* version = "%PDF-1.7") {
    PicturePage page(GS_Graphic(made), version);
    const std::string file = page.save();
    // Searches for the end together with the word stream, so a dictionary nested in the color
    // space does not stop it early.
    const std::size_t end = file.find(">>stream", file.rfind("/Width 3"));
    return file.substr(file.rfind(" obj", end), end - file.rfind(" obj", end));
}

TEST(ImageDictionary, SaysHowTheSamplesAreMeant) {
    const auto lightIsZero = [](GS_ColorSpace colorSpace) {
        Picture made = picture(colorSpace);
        made.zeroIsWhite = true;
        return made;
    };
    const auto transparent = [](GS_ColorSpace colorSpace, std::uint32_t low, std::uint32_t high) {
        // The bounds hold one byte per component, the first component highest: 0x102030 and
        // 0x405060 become 16 to 64, 32 to 80 and 48 to 96.
        Picture made = picture(colorSpace);
        made.transparent = {low, high};
        return made;
    };
    // The expected text goes from /ColorSpace straight to /Filter, and keys are written in
    // alphabetical order. So a Lab picture gets no /Decode, even with zeroIsWhite set.
    Picture lab = lightIsZero(GS_LAB);
    lab.whitePoint = {0.5F, 1, 0.25F};
    lab.range = {-128, 127, -100, 100};
    const std::pair<Picture, std::string> cases[] = {
        {picture(GS_GREY),
         "/BitsPerComponent 8 /ColorSpace /DeviceGray /Filter /FlateDecode /Height 2 /Name /X "
         "/Subtype /Image /Type /XObject /Width 3 "},
        {lightIsZero(GS_GREY), "/Decode [ 1 0 ]"},
        {lightIsZero(GS_RGB), "/Decode [ 1 0 1 0 1 0 ]"},
        {lightIsZero(GS_CMYK), "/Decode [ 1 0 1 0 1 0 1 0 ]"},
        {lab, "/ColorSpace [ /Lab <</Range [ -128 127 -100 100 ] /WhitePoint [ 0.5 1 0.25 ] >>] /Filter"},
        {picture(GS_INDEXED), "/ColorSpace [ /Indexed /DeviceRGB 255 "},
        {transparent(GS_RGB, 0x102030, 0x405060), "/Mask [ 16 64 32 80 48 96 ]"},
        {transparent(GS_CMYK, 0x01020304, 0x05060708), "/Mask [ 1 5 2 6 3 7 4 8 ]"},
        {transparent(GS_INDEXED, 7, 9), "/Mask [ 7 9 ]"},
    };
    for (const auto& [made, expected] : cases) {
        EXPECT_THAT(dictionaryOf(made), HasSubstr(expected));
    }
}

TEST(ImageDictionary, UsesWhatTheVersionKnows) {
    const Picture deep = picture(GS_RGB, 16);
    EXPECT_THAT(dictionaryOf(deep, "%PDF-1.4"), HasSubstr("/BitsPerComponent 8 "));
    EXPECT_THAT(dictionaryOf(deep, "%PDF-1.5"), HasSubstr("/BitsPerComponent 16 "));
    Picture faint = picture(GS_RGB);
    faint.alpha = Bytes(6, 100);
    EXPECT_THAT(dictionaryOf(faint, "%PDF-1.3"), Not(HasSubstr("/SMask")));
    EXPECT_THAT(dictionaryOf(faint, "%PDF-1.4"), HasSubstr("/SMask"));
}

TEST(Image, ConvertsColorsToRgb) {
    struct Converter : PDF_Base::PDFImage {
        using PDFImage::PDFImage;
        unsigned long rgb(unsigned long value, GS_ColorSpace from) {
            // Changes the value in place, which here is the copy taken as parameter.
            CnvColorData(getGraphic().getRasterImage()->getColorMap(), &value, from, GS_RGB);
            return value;
        }
    };
    Picture made = picture(GS_INDEXED);
    made.palette = {5, 6, 7};
    Converter converter(nullptr, GS_Graphic(made));
    EXPECT_EQ(converter.rgb(0x80, GS_GREY), 0x808080U);
    // Full magenta leaves red and blue at 0xFE, not at 0xFF.
    EXPECT_EQ(converter.rgb(0x00FF0000, GS_CMYK), 0xFE00FEU);
    EXPECT_EQ(converter.rgb(2, GS_INDEXED), 7U);
    EXPECT_EQ(converter.rgb(3, GS_INDEXED), 3U);                         // the palette has no index 3
    EXPECT_THROW(converter.getIndirectReference(), std::runtime_error);  // the image has no document
}

}  // namespace
