/*
 * Puts picture files on PDF pages and checks how they look: PicturePage saves a page with the
 * picture, shownBy() gives the points of that page, and differenceOf() compares them with the
 * expected points. The files come from Netpbm commands, or from cmykJpeg(), tiff() and
 * tiffOfDepth(), which call libjpeg and libtiff directly. Tests of transparency and stencils paint
 * one shared ground colour below the picture and compute the expected mix themselves. Further
 * tests count the image objects in a saved document, or check that a picture or mask that can't be
 * used is refused.
 */
#include <gtest/gtest.h>
#include <jpeglib.h>
#include <tiffio.h>

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <sstream>

#include "contents/pageContents.h"
#include "contents/rectangle.h"
#include "pdfbase/document/savedDocument.h"
#include "pdfbase/page/page.h"
#include "shownPicture.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

TEST(Pictures, ShowWhatTheirFilesHold) {
    for (const PictureFile& one : pictureFiles()) {
        SCOPED_TRACE(one.name);
        const std::string file = one.bytes();
        // The expected points come from other programs that read the same bytes, so an error in
        // the library's own reader can't hide in both sides of the comparison.
        const Points expected = pointsOf(runPipeline(one.reads, file));
        for (const char* const version : {"%PDF-1.4", "%PDF-1.7"}) {
            EXPECT_LE(differenceOf(shownBy(PicturePage(file, version).save()), expected), one.tolerance)
                << version;
        }
    }
}

TEST(Pictures, JpegFilesStayAsTheyAre) {
    const TemporaryFolder folder;
    const std::string picture = runPipeline({{"cjpeg"}}, pnmPicture(3));
    // Bytes behind the end of the file's picture are left out; a missing end mark is added.
    for (const std::string& file : {picture, picture + "more", picture.substr(0, picture.size() - 2)}) {
        writeFile(folder.file("in.pdf"), PicturePage(file).save());
        // With -all, pdfimages writes a JPEG stream out as it is stored, without decoding it.
        // Equal bytes therefore prove that the picture was not compressed a second time.
        EXPECT_EQ(runTool({"pdfimages", "-all", folder.file("in.pdf"), folder.file("out")}).exitCode, 0);
        EXPECT_EQ(readFile(folder.file("out-000.jpg")), picture);
    }
}

TEST(Pictures, PngFilesTakeNoMoreRoom) {
    const std::string picture = runPipeline({{"pnmtopng"}}, pnmPicture(3));
    // The 2000 bytes leave room for the page and the rest of the PDF structure. Storing the points
    // with a clearly weaker compression than the PNG file's would exceed them.
    EXPECT_LT(PicturePage(picture).save().size(), picture.size() + 2000);
}

// --- files that only libjpeg and libtiff can make

using Samples = std::vector<std::uint8_t>;

// Compresses CMYK samples, four bytes per point and row after row, into a JPEG file in memory.
// `stored` selects how libjpeg keeps them: JCS_CMYK leaves the components as they are, JCS_YCCK
// converts the first three. For both, libjpeg adds an Adobe marker. The samples are not inverted
// here, so the caller must pass them the way Adobe files hold them.
std::string cmykJpeg(const Samples& samples, int columns, int rows, J_COLOR_SPACE stored) {
    jpeg_compress_struct info{};
    jpeg_error_mgr errors{};
    // The standard error handler ends the process on a fatal error, so no return code needs
    // checking below.
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    unsigned char* buffer = nullptr;
    unsigned long size = 0;
    // As the buffer starts as null, libjpeg allocates it and enlarges it when needed. Pointer and
    // size are final only after jpeg_finish_compress(), and the caller must free the memory.
    jpeg_mem_dest(&info, &buffer, &size);
    info.image_width = static_cast<JDIMENSION>(columns);
    info.image_height = static_cast<JDIMENSION>(rows);
    info.input_components = 4;
    info.in_color_space = JCS_CMYK;
    // The defaults depend on in_color_space, which must be set before. They also choose a stored
    // colour space, so jpeg_set_colorspace() has to come after them.
    jpeg_set_defaults(&info);
    jpeg_set_colorspace(&info, stored);
    jpeg_start_compress(&info, TRUE);
    for (int row = 0; row < rows; ++row) {
        // libjpeg wants a pointer that isn't const, but it only reads the row when compressing.
        auto* start = const_cast<JSAMPLE*>(samples.data() + row * columns * 4);
        jpeg_write_scanlines(&info, &start, 1);
    }
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    std::string file(reinterpret_cast<char*>(buffer), size);
    std::free(buffer);
    return file;
}

// Returns a TIFF file with one strip. Each sample has 8 bits, or 1 bit when there are fewer bytes than
// points. `setMore` may set other values.
std::string tiff(const Samples& samples, int columns, int rows, int photometric,
                 const std::function<void(TIFF*)>& setMore = {}) {
    const TemporaryFolder folder;
    TIFF* const file = TIFFOpen(folder.file("out").c_str(), "w");
    // The integer division yields the samples per point: 576 bytes for 24 x 8 points give 3. With
    // 1 bit per point, 4 bytes for 8 x 4 points give 0, which selects one sample of 1 bit below.
    const int count = static_cast<int>(samples.size()) / columns / rows;
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, columns);
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, rows);
    // One strip holds all rows, so a single write of strip 0 stores the whole picture.
    TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, rows);
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, std::max(count, 1));
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, count == 0 ? 1 : 8);
    TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, photometric);
    // This runs after the usual fields, so it can replace them, and before the first write, since
    // libtiff refuses to change fields such as the compression once writing has begun.
    if (setMore) {
        setMore(file);
    }
    // libtiff takes a pointer that isn't const and may reorder the bytes in place, so it gets a
    // copy.
    Samples copy = samples;
    EXPECT_GT(TIFFWriteEncodedStrip(file, 0, copy.data(), static_cast<tmsize_t>(copy.size())), 0);
    // Closing writes the directory of the TIFF file. Reading the file back before this would miss
    // it.
    TIFFClose(file);
    return readFile(folder.file("out"));
}

// Like tiff(), but each sample has `bits` bits. The values from 0 to 255 are scaled to this depth. Only the
// indices of a palette are stored as they are.
std::string tiffOfDepth(int bits, const Samples& values, int samplesPerPoint, int photometric,
                        const std::function<void(TIFF*)>& setMore = {}) {
    // The rows must have pictureColumns points, as the width isn't a parameter here.
    const std::size_t perRow = static_cast<std::size_t>(pictureColumns * samplesPerPoint);
    const bool hasIndices = photometric == PHOTOMETRIC_PALETTE;
    Samples packed;
    for (std::size_t row = 0; row < values.size(); row += perRow) {
        std::string digits;
        for (std::size_t i = 0; i < perRow; ++i) {
            // In a palette picture, the first sample of a point is the index. A second one is
            // alpha and is scaled like other samples.
            const bool isIndex = hasIndices && i % static_cast<std::size_t>(samplesPerPoint) == 0;
            const int value = values[row + i];
            // Rounds to the nearest step. With 4 bits, 128 becomes (128 * 15 + 127) / 255 = 8.
            // With 8 bits, each value stays as it is.
            const int sample = isIndex ? value : (value * ((1 << bits) - 1) + 127) / 255;
            for (int bit = bits; bit-- > 0;) {
                digits += (sample >> bit & 1) != 0 ? '1' : '0';
            }
        }
        // Every row of a TIFF file begins at a full byte, so the last byte is filled with zeros: a
        // row of 10 digits grows to 16.
        digits.resize((digits.size() + 7) / 8 * 8, '0');
        for (std::size_t i = 0; i < digits.size(); i += 8) {
            packed.push_back(static_cast<std::uint8_t>(std::stoi(digits.substr(i, 8), nullptr, 2)));
        }
    }
    // tiff() derives depth and sample count from the number of bytes, which doesn't work for
    // packed samples. Both are set again here before the strip is written, and before `setMore`,
    // whose fields may depend on the depth.
    return tiff(packed, pictureColumns, pictureRows, photometric, [&](TIFF* file) {
        TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, samplesPerPoint);
        TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, bits);
        if (setMore) {
            setMore(file);
        }
    });
}

// Declares one extra sample per point as alpha that the colours have not been multiplied by.
// libtiff copies the array, so a local one is enough.
void setAlpha(TIFF* file) {
    const std::uint16_t kinds[] = {EXTRASAMPLE_UNASSALPHA};
    TIFFSetField(file, TIFFTAG_EXTRASAMPLES, 1, kinds);
}

// Returns the samples of a picture with 8 rows. In each row, every colour fills 8 points.
Samples patches(const std::vector<Samples>& colors) {
    Samples samples;
    for (int row = 0; row < 8; ++row) {
        for (const Samples& color : colors) {
            for (int column = 0; column < 8; ++column) {
                samples.insert(samples.end(), color.begin(), color.end());
            }
        }
    }
    return samples;
}

TEST(Pictures, LightStaysLightAndNeutralNeutral) {
    // No ink, half black ink and full black ink. The points in a row number 3 * 8 = 24, and the
    // columns 4, 12 and 20 used below lie inside the three patches, away from their edges.
    const Samples cmyk = patches({{0, 0, 0, 0}, {0, 0, 0, 128}, {0, 0, 0, 255}});
    Samples adobe = cmyk;
    // Adobe's CMYK JPEG files hold inverted values, where 255 means no ink.
    std::transform(adobe.begin(), adobe.end(), adobe.begin(), [](auto value) { return 255 - value; });
    // In 8 bits, a lightness of 255 stands for 100, so 137 is about 53.7, which is close to the
    // sRGB grey of 128. The components a and b are signed, and 0 is neutral.
    const Samples lab = patches({{255, 0, 0}, {137, 0, 0}, {0, 0, 0}});
    const std::pair<const char*, std::string> files[] = {
        {"Adobe CMYK", cmykJpeg(adobe, 24, 8, JCS_CMYK)},
        {"Adobe YCCK", cmykJpeg(adobe, 24, 8, JCS_YCCK)},
        {"CMYK TIFF", tiff(cmyk, 24, 8, PHOTOMETRIC_SEPARATED)},
        {"Lab TIFF", tiff(lab, 24, 8, PHOTOMETRIC_CIELAB)},
    };
    for (const auto& [name, file] : files) {
        SCOPED_TRACE(name);
        const Points shown = shownBy(PicturePage(file).save());
        ASSERT_EQ(shown.columns, 24);
        const auto valueAt = [&shown](int column, int component) {
            // Reads from row 4, in the middle of the patches. Column 12, component 0 is the value
            // at (4 * 24 + 12) * 3 = 324.
            return int{shown.values[static_cast<std::size_t>((4 * 24 + column) * 3 + component)]};
        };
        for (const int column : {4, 12, 20}) {
            // Black ink alone is shown as a dark grey with a slight tint.
            const int tolerance = column == 20 ? 4 : 2;
            EXPECT_NEAR(valueAt(column, 0), valueAt(column, 1), tolerance);
            EXPECT_NEAR(valueAt(column, 0), valueAt(column, 2), tolerance);
        }
        EXPECT_GE(valueAt(4, 0), 253);
        // The range is wide because half black ink and half lightness needn't lead to the same
        // grey.
        EXPECT_NEAR(valueAt(12, 0), 128, 25);
        EXPECT_LE(valueAt(20, 0), 45);
    }
}

TEST(Pictures, JbigInTiff) {
    const Samples bits = {0x0F, 0xF0, 0x55, 0x00};
    // Four bytes for 32 points make tiff() choose 1 bit per sample, the depth JBIG compression is
    // made for.
    const std::string file = tiff(bits, 8, 4, PHOTOMETRIC_MINISBLACK, [](TIFF* open) {
        TIFFSetField(open, TIFFTAG_COMPRESSION, COMPRESSION_JBIG);
    });
    const Points shown = shownBy(PicturePage(file).save());
    for (std::size_t i = 0; i < 32; ++i) {
        // The leftmost point is the highest bit, and a set bit is white. In 0x0F, point 0 reads
        // bit 7 and is 0, while point 4 reads bit 3 and is 255.
        EXPECT_EQ(shown.values[3 * i], (bits[i / 8] >> (7 - i % 8) & 1) * 255) << i;
    }
}

TEST(Pictures, TiffSamplesOfAnyDepth) {
    const Points colors = pointsOf(pnmPicture(3));
    const Points greys = pointsOf(pnmPicture(1));
    Samples grey;
    for (std::size_t i = 0; i < greys.values.size(); i += 3) {
        // The three components of a grey point are equal, so one of them is enough.
        grey.push_back(greys.values[i]);
    }
    for (const int bits : {2, 4, 5, 10, 12, 14}) {
        SCOPED_TRACE(bits);
        // Up to 8 bits, the tolerance is about half a step between two levels, plus rounding: 128
        // / 3 + 1 = 43 for 2 bits, 128 / 15 + 1 = 9 for 4 bits.
        const int tolerance = bits > 8 ? 1 : 128 / ((1 << bits) - 1) + 1;
        EXPECT_LE(
            differenceOf(shownBy(PicturePage(tiffOfDepth(bits, colors.values, 3, PHOTOMETRIC_RGB)).save()),
                         colors),
            tolerance);
        EXPECT_LE(differenceOf(
                      shownBy(PicturePage(tiffOfDepth(bits, grey, 1, PHOTOMETRIC_MINISBLACK)).save()), greys),
                  tolerance);
    }

    // A file of a kind that isn't supported isn't called damaged.
    const std::string floats = tiff(Samples(4 * 24 * 8), 24, 8, PHOTOMETRIC_MINISBLACK, [](TIFF* file) {
        TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, 1);
        TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, 32);
        TIFFSetField(file, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_IEEEFP);
    });
    std::istringstream stream(floats);
    // Only the beginning of the message is compared; the text after it may vary.
    EXPECT_EQ(qmgs::GS_Graphic(stream, 72).failure().substr(0, 45),
              "TIFF files of this kind are not supported: So");
}

// --- transparency

constexpr int ground[] = {51, 153, 255};
// Paints the colour of `ground`: 0.2 * 255 = 51, 0.6 * 255 = 153 and 1 * 255 = 255. Change both
// together, and keep the rectangle larger than the page, as blended() expects this colour below
// every point.
const std::string paintGround = "0.2 0.6 1 rg 0 0 1000 1000 re f";

// How `colors` look with this transparency over white, or over `ground`.
Points blended(const Points& colors, const Points& alpha, bool onWhite) {
    Points result = colors;
    // Alpha comes as grey points with three equal components, so one index serves both pictures. A
    // colour of 200 with alpha 128 over 51 gives (200 * 128 + 51 * 127 + 127) / 255 = 126.
    for (std::size_t i = 0; i < result.values.size(); ++i) {
        const int below = onWhite ? 255 : ground[i % 3];
        const int opacity = alpha.values[i];
        result.values[i] =
            static_cast<std::uint8_t>((colors.values[i] * opacity + below * (255 - opacity) + 127) / 255);
    }
    return result;
}

// Joins colours and alpha into four samples per point. With `multiplied`, the colours are stored
// as files with associated alpha hold them: 200 with alpha 128 becomes (200 * 128 + 127) / 255 =
// 100. Both pictures must have the same size.
Samples withAlpha(const Points& colors, const Points& alpha, bool multiplied) {
    Samples samples;
    for (std::size_t i = 0; i < colors.values.size(); i += 3) {
        for (std::size_t j = i; j < i + 3; ++j) {
            samples.push_back(static_cast<std::uint8_t>(
                multiplied ? (colors.values[j] * alpha.values[j] + 127) / 255 : colors.values[j]));
        }
        samples.push_back(alpha.values[i]);
    }
    return samples;
}

TEST(TransparentPictures, LetThePageShowThrough) {
    const TemporaryFolder folder;
    // Nine colours are few enough for palette indices of 4 bits, which allow 16.
    const std::string few = runPipeline({{"pnmquant", "9"}}, pnmPicture(3));
    const std::string alphaFile = folder.file("alpha");
    writeFile(alphaFile, pnmPicture(1));
    const std::string deepAlphaFile = folder.file("deep");
    writeFile(deepAlphaFile, pnmPicture(1, 65535));
    const std::string coarseAlphaFile = folder.file("coarse");
    // A greatest value of 4 leaves five levels of alpha. A PNG palette needs an entry for each
    // pair of colour and alpha, and 9 * 5 = 45 pairs still fit into its 256.
    writeFile(coarseAlphaFile, runPipeline({{"pamdepth", "4"}, {"pamdepth", "255"}}, pnmPicture(1)));
    const Points colors = pointsOf(pnmPicture(3));
    const Points fewColors = pointsOf(few);
    const Points alpha = pointsOf(readFile(alphaFile));
    const Points coarseAlpha = pointsOf(readFile(coarseAlphaFile));
    const auto tiffWith = [&](int kind) {
        return tiff(withAlpha(colors, alpha, kind == EXTRASAMPLE_ASSOCALPHA), pictureColumns, pictureRows,
                    PHOTOMETRIC_RGB, [kind](TIFF* file) {
                        const std::uint16_t kinds[] = {static_cast<std::uint16_t>(kind)};
                        TIFFSetField(file, TIFFTAG_EXTRASAMPLES, 1, kinds);
                    });
    };
    // Reducing to 15 and going back to 255 leaves only multiples of 17. These survive the scaling
    // to 4 bits in tiffOfDepth() without loss, so the expected values hold for both depths.
    const Points fineAlpha = pointsOf(runPipeline({{"pamdepth", "15"}, {"pamdepth", "255"}}, pnmPicture(1)));
    const Points greys = pointsOf(runPipeline({{"pamdepth", "15"}, {"pamdepth", "255"}}, pnmPicture(1)));
    Samples greysWithAlpha;
    Samples indicesWithAlpha;
    std::map<Samples, std::uint8_t> palette;
    for (std::size_t i = 0; i < fewColors.values.size(); i += 3) {
        const Samples color(&fewColors.values[i], &fewColors.values[i] + 3);
        // A new colour gets the current size of the map as its index, so indices count up from 0.
        // For a known colour, emplace() inserts nothing and returns the entry with its earlier
        // index.
        const std::uint8_t index = palette.emplace(color, palette.size()).first->second;
        indicesWithAlpha.insert(indicesWithAlpha.end(), {index, fineAlpha.values[i]});
        greysWithAlpha.insert(greysWithAlpha.end(), {greys.values[i], fineAlpha.values[i]});
    }
    const auto paletteTiff = [&](int bits) {
        return tiffOfDepth(bits, indicesWithAlpha, 2, PHOTOMETRIC_PALETTE, [&](TIFF* file) {
            std::array<std::vector<std::uint16_t>, 3> map;
            // libtiff reads 2^bits entries for each of the three components, so the vectors need
            // this length even though the palette uses fewer.
            map.fill(std::vector<std::uint16_t>(std::size_t{1} << bits));
            for (const auto& [color, index] : palette) {
                for (std::size_t i = 0; i < 3; ++i) {
                    // Colour maps in TIFF files have 16 bits: 255 * 257 = 65535.
                    map[i][index] = static_cast<std::uint16_t>(color[i] * 257);
                }
            }
            // libtiff takes the length of the arrays from the bits per sample, which tiffOfDepth()
            // has already set at this point. It copies them, so `map` may end with this function.
            TIFFSetField(file, TIFFTAG_COLORMAP, map[0].data(), map[1].data(), map[2].data());
            setAlpha(file);
        });
    };
    struct Case {
        const char* name;
        std::string file;
        const Points& colors;
        const Points& alpha;
    };
    const Case cases[] = {
        {"PNG", runPipeline({{"pnmtopng", "-force", "-alpha=" + alphaFile}}, pnmPicture(3)), colors, alpha},
        {"PNG, 16 bits",
         runPipeline({{"pnmtopng", "-force", "-alpha=" + deepAlphaFile}}, pnmPicture(3, 65535)), colors,
         alpha},
        {"PNG, palette", runPipeline({{"pnmtopng", "-alpha=" + coarseAlphaFile}}, few), fewColors,
         coarseAlpha},
        {"TIFF", tiffWith(EXTRASAMPLE_UNASSALPHA), colors, alpha},
        {"TIFF, colours multiplied by alpha", tiffWith(EXTRASAMPLE_ASSOCALPHA), colors, alpha},
        {"TIFF, palette", paletteTiff(8), fewColors, fineAlpha},
        {"TIFF, palette of 4 bits", paletteTiff(4), fewColors, fineAlpha},
        {"TIFF, 4 bits of grey", tiffOfDepth(4, greysWithAlpha, 2, PHOTOMETRIC_MINISBLACK, setAlpha), greys,
         fineAlpha},
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.name);
        EXPECT_LE(differenceOf(shownBy(PicturePage(one.file).save(paintGround)),
                               blended(one.colors, one.alpha, false)),
                  2);
        // Soft masks came with PDF 1.4. In a file of version 1.3, the picture must appear mixed
        // with white, and the ground stays hidden below it.
        EXPECT_LE(differenceOf(shownBy(PicturePage(one.file, "%PDF-1.3").save(paintGround)),
                               blended(one.colors, one.alpha, true)),
                  2);
    }
}

TEST(TransparentPictures, OneColor) {
    // The colour of the upper left point is transparent.
    const std::string few = runPipeline({{"pnmquant", "9"}}, pnmPicture(3));
    const std::string greys = pnmPicture(1, 3);
    std::ostringstream color;
    const Points points = pointsOf(few);
    // Without the conversion to int, the stream would write the bytes as characters instead of
    // hexadecimal numbers.
    color << "rgb:" << std::hex << int{points.values[0]} << "/" << int{points.values[1]} << "/"
          << int{points.values[2]};
    const std::pair<std::string, std::string> files[] = {
        {runPipeline({{"pamtogif", "-transparent==" + color.str()}}, few), few},
        {runPipeline({{"pnmtopng", "-transparent==" + color.str()}}, few), few},
        {runPipeline({{"pnmtopng", "-force", "-transparent=rgb:00/00/00"}}, pnmPicture(3)), pnmPicture(3)},
        {runPipeline({{"pnmtopng", "-force", "-transparent=rgb:00/00/00"}}, pnmPicture(3, 65535)),
         pnmPicture(3)},
        {runPipeline({{"pnmtopng", "-force", "-transparent=rgb:00/00/00"}}, greys), greys},
    };
    for (const auto& [file, source] : files) {
        Points expected = pointsOf(source);
        // This must be a copy, because the loop replaces the first point right away and still has
        // to compare the others with its old colour.
        const Samples missing(expected.values.begin(), expected.values.begin() + 3);
        for (auto at = expected.values.begin(); at != expected.values.end(); at += 3) {
            if (std::equal(missing.begin(), missing.end(), at)) {
                std::copy(std::begin(ground), std::end(ground), at);
            }
        }
        const std::string page = PicturePage(file).save(paintGround);
        EXPECT_LE(differenceOf(shownBy(page), expected), 2);
        // MuPDF shows a black box when a picture has a transparent colour and palette indices of 4 bits.
        EXPECT_EQ(page.find("/BitsPerComponent 4"), std::string::npos);
    }
}

// --- stencils

std::string swappedPalette(std::string bmp) {
    // Swaps the two colours of the palette and inverts all points, so that the picture looks the same.
    const std::size_t points = static_cast<unsigned char>(bmp[10]);
    // Byte 10 of a BMP file begins the offset of its points, and one byte suffices for the small
    // header here. The two palette entries of 4 bytes lie directly before the points: with an
    // offset of 62, bytes 54 to 57 change places with 58 to 61.
    std::swap_ranges(&bmp[points - 8], &bmp[points - 4], &bmp[points - 4]);
    std::transform(bmp.begin() + static_cast<long>(points), bmp.end(),
                   bmp.begin() + static_cast<long>(points),
                   [](char byte) { return static_cast<char>(~byte); });
    return bmp;
}

TEST(Stencils, DarkPointsPaint) {
    const std::string drawing = runPipeline({{"pamtopnm"}}, pnmPicture(1, 1));
    const std::string bmp = runPipeline({{"ppmtobmp", "-bpp", "1"}}, drawing);
    const std::string files[] = {
        runPipeline({{"pnmtopng"}}, drawing),
        runPipeline({{"pamtotiff", "-miniswhite", "-output=@out"}}, drawing),
        runPipeline({{"pamtotiff", "-minisblack", "-output=@out"}}, drawing),
        bmp,
        swappedPalette(bmp),
        runPipeline({{"pamtogif", "-transparent=white"}}, drawing),
    };
    Points expected = pointsOf(drawing);
    for (std::size_t i = 0; i < expected.values.size(); ++i) {
        // White points let the ground show through, and dark ones are painted black.
        expected.values[i] = static_cast<std::uint8_t>(expected.values[i] != 0 ? ground[i % 3] : 0);
    }
    const std::string black = runPipeline(
        {{"ppmmake", "black", std::to_string(pictureColumns), std::to_string(pictureRows)}, {"pnmtopng"}},
        "");
    for (const std::string& file : files) {
        SCOPED_TRACE(&file - files);
        PicturePage stencil(file);
        // A stencil has no colours of its own and is painted with the current fill colour. The
        // added "0 g" makes this black; otherwise it would still be the colour of the ground, and
        // nothing could be seen.
        stencil.image->setDirectMask(true);
        EXPECT_EQ(differenceOf(shownBy(stencil.save(paintGround + " 0 g")), expected), 0);

        // Here the drawing is the mask of an entirely black picture of the same size, so the page
        // must look the same as with the stencil.
        PicturePage masked(black);
        std::istringstream mask(file);
        PageResources resources(&masked.document, masked.document.getPage(1)->getResource());
        EXPECT_TRUE(masked.image->setImageMask(mask, &resources));
        EXPECT_EQ(masked.image->getMaskName(), "/DOVIm0");
        EXPECT_EQ(differenceOf(shownBy(masked.save(paintGround)), expected), 0);
    }
}

TEST(Stencils, NeedTwoColors) {
    const std::string grey = runPipeline({{"pnmtopng"}}, pnmPicture(1));
    PicturePage page(grey);
    std::istringstream mask(grey);
    PageResources resources(&page.document);
    EXPECT_FALSE(page.image->setImageMask(mask, &resources));
    EXPECT_FALSE(page.image->setImageMask("/nowhere", &resources));
    // Neither the grey picture nor the missing file may leave a mask behind, or the page saved at
    // the end would differ.
    EXPECT_EQ(page.image->getMaskName(), "");
    page.image->setDirectMask(true);
    EXPECT_THROW(page.image->getIndirectReference(), std::runtime_error);
    page.image->setDirectMask(false);  // the picture can still be shown as usual
    EXPECT_EQ(differenceOf(shownBy(page.save()), pointsOf(pnmPicture(1))), 0);
}

TEST(Pictures, AreStoredOnceForAllPages) {
    constexpr int pages = 1000;
    std::istringstream source(PdfBuilder::withPages(pages).build());
    PDFDocument document;
    ASSERT_EQ(document.load(source), LOAD_DONE);
    std::istringstream picture(runPipeline({{"pnmtopng"}}, pnmPicture(3)));
    PDFImage image(&document, picture);
    for (int page = 1; page <= pages; ++page) {
        PDFContents contents(&document, page, Rectangle(200, 100));
        contents.addTemplate(&image, 10, 10);
        contents.outputContents();
    }
    EXPECT_EQ(countOf(saved(document, false), "/Subtype /Image"), 1);
}

// A program may read its logo again for each page. The second picture differs from it only in its palette,
// the third only in its transparency.
TEST(Pictures, EqualOnesAreStoredOnce) {
    std::istringstream source(PdfBuilder::withPages(2).build());
    PDFDocument document;
    ASSERT_EQ(document.load(source), LOAD_DONE);
    // The version must allow transparency. If the third picture were mixed with white, as for
    // version 1.3, it would have no separate object for its alpha and the count below would be
    // wrong.
    document.setVersion("%PDF-1.7");
    const std::string pixels = "P3 2 1 255\n", grey = "P2 2 1 255\n";
    const TemporaryFolder folder;
    writeFile(folder.file("alpha.pgm"), grey + "0 128\n");
    const std::string files[] = {
        runPipeline({{"pnmtopng"}}, pixels + "255 0 0 0 0 255\n"),
        runPipeline({{"pnmtopng"}}, pixels + "255 0 0 0 255 0\n"),
        runPipeline({{"pnmtopng", "-force", "-alpha=" + folder.file("alpha.pgm")}},
                    pixels + "255 0 0 0 0 255\n"),
    };
    for (int page = 1; page <= 2; ++page) {
        PDFContents contents(&document, page, Rectangle(200, 100));
        for (const std::string& file : files) {
            std::istringstream picture(file);
            PDFImage image(&document, picture);
            // `image` ends with each turn of the loop, before outputContents() runs, so the
            // contents have to work without it. Six images are made in total, two from each file.
            contents.addTemplate(&image, 10, 10);
        }
        contents.outputContents();
    }
    EXPECT_EQ(countOf(saved(document, false), "/Subtype /Image"), 4);  // one of them is the transparency
}

TEST(Pictures, WritersOnSharedResourcesShowTheirOwn) {
    std::istringstream source(PdfBuilder::withPages(2).build());  // both pages inherit the same resources
    PDFDocument document;
    ASSERT_EQ(document.load(source), LOAD_DONE);
    const std::string pixel = "P6 1 1\n255\n";
    // The zero bytes are added as a string with a length, since a literal would end at the first
    // of them.
    std::istringstream red(runPipeline({{"pnmtopng", "-force"}}, pixel + "\xFF" + std::string(2, '\0')));
    std::istringstream white(runPipeline({{"pnmtopng", "-force"}}, pixel + "\xFF\xFF\xFF"));
    PDFImage first(&document, red);
    PDFImage second(&document, white);
    PDFContents onFirst(&document, 1, Rectangle(200, 100));
    // Both writers exist before either one writes its contents. If they gave their pictures the
    // same name in the shared resources, one page would show the picture of the other.
    PDFContents onSecond(&document, 2, Rectangle(200, 100));
    onFirst.addTemplate(&first, 0, 0, 200, 100);
    onSecond.addTemplate(&second, 0, 0, 200, 100);
    onFirst.outputContents();
    onSecond.outputContents();
    std::ostringstream output;
    document.save(output, false);
    EXPECT_EQ(shownBy(output.str()).values[1], 0);  // the first page is red
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), output.str());
    const Points page = pointsOf(runTool({"pdftoppm", "-f", "2", "-r", "72", folder.file("in.pdf")}).output);
    // Red and white differ in the second value, green: 0 on the first page, 255 here.
    EXPECT_EQ(page.values[1], 255);
}

TEST(Pictures, WhatCannotBeReadMakesNoObject) {
    PDF_Base::PDFDocument document;
    PDF_Base::PDFImage image(&document, "/nowhere");
    EXPECT_FALSE(image.getImageState());
    EXPECT_EQ(image.getBitPerComp() + image.getOriginWidth() + image.getOriginHeight(), 0);
    // Asking for the reference has to fail, so that no page can refer to a picture that was never
    // read.
    EXPECT_THROW(image.getIndirectReference(), std::runtime_error);
}

}  // namespace
