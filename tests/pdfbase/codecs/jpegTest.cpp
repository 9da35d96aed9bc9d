/*
 * Checks the JPEG and JPEG 2000 codecs against cjpeg, djpeg and the OpenJPEG tools, which must be
 * installed, and pins the result codes for input that is refused. Several tests get a file from
 * encode() or from a tool, decode it with the codec and with a tool, and compare the samples. The
 * tools deliver samples with headers, in planes or in another byte order, so these are rearranged
 * first. Other tests change single header fields of a good file at fixed distances from a marker
 * or box name.
 */
#include "pdfbase/codecs/jpeg.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <sstream>

#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/codecs/jpeg2000.h"
#include "sampleEncoders.h"
#include "support/pictureFiles.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

// The samples are kept even when the codec reports an error, so that a test can check that a
// refused file leaves none.
struct Decoded {
    int result = 0;
    Bytes samples;
    int quality = 0;
    int colorSpace = 0;
};

using Codec = int (*)(ByteView, FtCParamTD&, FilterOutput&);
Decoded decode(Codec codec, const std::string& data) {
    FtCParamTD parameters;
    FilterOutput output;
    const Bytes bytes(data.begin(), data.end());
    const int result = codec(bytes, parameters, output);
    return {result, output.take(), parameters.quality, parameters.colorSpace};
}

// Checks the result code, and also that there is output exactly when success is expected. Tests of
// refusals therefore just call it and drop the returned string.
std::string encode(int type, int columns, int rows, int colors, int quality, const Bytes& samples,
                   int expected = 0) {
    FilterContTD filter;
    filter.type = type;
    filter.columns = columns;
    filter.rows = rows;
    filter.colors = colors;
    filter.quality = quality;
    FilterOutput output;
    EXPECT_EQ(encodeFilter(samples, filter, false, output), expected)
        << type << ": " << columns << " x " << rows << " x " << colors;
    EXPECT_EQ(output.size() == 0, expected != 0);
    const Bytes bytes = output.take();
    return {bytes.begin(), bytes.end()};
}

Bytes samplesOf(const std::string& pnm) {
    std::istringstream in(pnm);
    std::string word;
    in >> word >> word >> word >> word;
    // Exactly one whitespace character follows the fourth word of the header. Skipping more would
    // lose first samples that happen to have the value of a space or a line break.
    in.get();
    return {std::istreambuf_iterator<char>(in), {}};
}

// Each component rises with its own slope, x * (component + 3) + y * 5, modulo 256, so swapped
// components or rows show up. With three colours, the last component of the pixel (10, 1) is 10 *
// 5 + 5 = 55.
Bytes ramps(int columns, int rows, int colors) {
    Bytes samples(static_cast<std::size_t>(columns * rows * colors));
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const auto pixel = static_cast<int>(i) / colors;
        const int component = static_cast<int>(i) % colors;
        samples[i] = static_cast<std::uint8_t>(pixel % columns * (component + 3) + pixel / columns * 5);
    }
    return samples;
}

// The size at the start of a box counts its own four bytes and the four of the type: 12 bytes of
// content give 20.
std::string box(const std::string& type, const std::string& content) {
    return bigEndian(content.size() + 8, 4) + type + content;
}

}  // namespace

TEST(Jpeg, DecodesLikeOthers) {
    const std::string colors = pnmPicture(3);
    const std::string greys = pnmPicture(1);
    const struct {
        const char* what;
        const std::string& source;
        std::vector<std::string> options;
        double part;
        int colorSpace;
    } cases[] = {
        {"grey", greys, {}, 1, COLOR_SPACE_GRAY},
        {"colours", colors, {}, 1, COLOR_SPACE_RGB},
        {"progressive", colors, {"-progressive"}, 1, COLOR_SPACE_RGB},
        {"cut", colors, {}, 0.8, COLOR_SPACE_RGB},
        {"cut, progressive", colors, {"-progressive"}, 0.7, COLOR_SPACE_RGB},
    };
    for (const auto& one : cases) {
        std::vector<std::string> command = {"cjpeg"};
        command.insert(command.end(), one.options.begin(), one.options.end());
        std::string file = runPipeline({command}, one.source);
        // A file that is cut must still decode with result 0, and what is missing must be filled
        // in just as djpeg does it.
        file.resize(static_cast<std::size_t>(static_cast<double>(file.size()) * one.part));
        const Decoded decoded = decode(FtCDctDecode, file);
        EXPECT_EQ(decoded.result, 0);
        EXPECT_EQ(decoded.colorSpace, one.colorSpace);
        // The exit code of djpeg is 2 when it has warned of missing data.
        const std::string expected =
            runPipeline({{"sh", "-c", "djpeg -pnm $0 2>/dev/null || true", "@in"}}, file);
        EXPECT_TRUE(decoded.samples == samplesOf(expected)) << one.what;
    }

    // The file with four components comes from our own encoder. djpeg writes it as RGB, so its
    // output can't be compared with the decoded samples directly.
    const std::string file = encode(FILTER_DCT, 40, 30, 4, 90, ramps(40, 30, 4));
    const Decoded decoded = decode(FtCDctDecode, file);
    EXPECT_EQ(decoded.colorSpace, COLOR_SPACE_CMYK);
    ASSERT_EQ(decoded.samples.size(), 40U * 30 * 4);
    Bytes mixed;  // the colours in RGB, as djpeg computes them
    for (std::size_t i = 0; i < decoded.samples.size(); i += 4) {
        for (std::size_t j = 0; j < 3; ++j) {
            // Each colour is scaled by the fourth component and rounded: 100 with 200 gives 78.4,
            // and so 78.
            mixed.push_back(
                static_cast<std::uint8_t>(decoded.samples[i + j] * decoded.samples[i + 3] / 255.0 + 0.5));
        }
    }
    EXPECT_TRUE(mixed == samplesOf(runPipeline({{"djpeg", "-pnm"}}, file)));
}

// A JPEG file doesn't state its quality; the decoder has to estimate it from the file. The
// estimate may differ from the quality that was written, as with 50 and 52, and these pairs fix
// the present results.
TEST(Jpeg, EstimatesTheQuality) {
    for (const auto& [written, estimate] :
         {std::pair(10, 10), {25, 25}, {50, 52}, {75, 77}, {95, 95}, {100, 98}}) {
        const std::string file = encode(FILTER_DCT, 9, 9, 1, written, ramps(9, 9, 1));
        EXPECT_EQ(decode(FtCDctDecode, file).quality, estimate);
    }
}

TEST(Jpeg, EncodesLikeOthers) {
    for (const int colors : {1, 3}) {
        const std::string picture = pnmPicture(colors);
        // Compares whole files, not samples, so the headers and tables have to be the same as
        // those of cjpeg, too.
        EXPECT_TRUE(encode(FILTER_DCT, pictureColumns, pictureRows, colors, 75, samplesOf(picture)) ==
                    runPipeline({{"cjpeg", "-quality", "75", "-baseline"}}, picture));
    }
}

TEST(Jpeg, RefusesWhatItCannotDo) {
    for (const int type : {FILTER_DCT, FILTER_JPX}) {
        const int code = type == FILTER_DCT ? 6 : 7;
        // 5 x 5 x 3 needs 75 bytes, so 74 are one too few. The next calls each spoil one other
        // thing: the number of colours, the columns, the rows.
        encode(type, 5, 5, 3, 75, Bytes(74), code);
        encode(type, 5, 5, 2, 75, Bytes(75), code);
        encode(type, 0, 5, 3, 75, Bytes(75), code);
        encode(type, 5, -5, 3, 75, Bytes(75), code);
        // The product of these sizes doesn't even fit in 64 bits. It mustn't wrap round to a small
        // number that passes the check of the length.
        encode(type, INT32_MAX, INT32_MAX, INT32_MAX, 75, Bytes(75), code);
        encode(type, 5, 5, 3, 75, {}, code);
        // The last two strings start like a real file and then stop: the first is a JPEG start
        // marker, the second the first two markers of a JPEG 2000 codestream.
        for (const char* const data : {"", "no picture", "\xFF\xD8\xFF", "\xFF\x4F\xFF\x51"}) {
            const Decoded decoded = decode(type == FILTER_DCT ? FtCDctDecode : FtCJpxDecode, data);
            EXPECT_EQ(decoded.result, code);
            EXPECT_TRUE(decoded.samples.empty());
        }
    }
    // The sizes fit here, so it is the quality above 100 that is refused. In the next call it is
    // the width, because a JPEG header has only 16 bits for it.
    encode(FILTER_JPX, 5, 5, 3, 101, Bytes(75), 7);
    encode(FILTER_DCT, 70000, 1, 1, 75, Bytes(70000), 6);

    // The last scan of the file is repeated. 100 repetitions are accepted, but 600 are refused.
    const std::string file = runPipeline({{"cjpeg", "-progressive"}}, pnmPicture(1));
    // In the compressed data a 0xFF is followed by 0 or a restart marker, so this search finds the
    // header of a scan.
    const std::size_t last = file.rfind("\xFF\xDA");
    for (const int scans : {100, 600}) {
        std::string longer = file.substr(0, last);
        for (int i = 0; i < scans; ++i) {
            // Leaves out the last two bytes, the end marker, which is added once after the
            // repetitions.
            longer += file.substr(last, file.size() - last - 2);
        }
        EXPECT_EQ(decode(FtCDctDecode, longer + "\xFF\xD9").result, scans == 100 ? 0 : 6);
    }
}

TEST(Jpeg2000, DecodesLikeOthers) {
    constexpr int columns = pictureColumns, rows = pictureRows;
    // `raw` holds samples without a header, as OpenJPEG reads and writes them. In samples of two bytes,
    // OpenJPEG reads the higher byte first, but writes the lower one first.
    const auto planes = [](const Bytes& samples) { return std::string(samples.begin(), samples.end()); };
    // Twice the columns and four components give enough bytes for the largest case, four
    // components of two bytes. Smaller cases use the beginning.
    const std::string raw = planes(ramps(columns * 2, rows, 4));
    const struct {
        const char* what;
        int components;
        int bits;
        bool hasSign;
        const char* sampling;
    } cases[] = {
        {"grey", 1, 8, false, ""},
        {"colours", 3, 8, false, ""},
        {"four components", 4, 8, false, ""},
        {"grey, 12 bits", 1, 12, false, ""},
        {"colours, 12 bits", 3, 12, false, ""},
        {"grey, 16 bits", 1, 16, false, ""},
        {"colours, 16 bits", 3, 16, false, ""},
        {"four components, 16 bits", 4, 16, false, ""},
        {"grey, signed", 1, 8, true, ""},
        {"colours, signed, 12 bits", 3, 12, true, ""},
        {"colours, the first and third with fewer samples", 3, 8, false, "@2x2:1x1:2x1"},
        {"colours, the second and third with fewer samples", 3, 8, false, "@1x1:1x2:3x3"},
    };
    for (const auto& one : cases) {
        const std::string bits = std::to_string(one.bits);
        const std::string format = std::to_string(columns) + "," + std::to_string(rows) + "," +
                                   std::to_string(one.components) + "," + bits + "," +
                                   (one.hasSign ? "s" : "u") + one.sampling;
        const std::size_t wide = one.bits > 8 ? 2 : 1;
        std::string source = raw.substr(0, columns * rows * std::size_t(one.components) * wide);
        for (std::size_t i = 0; wide == 2 && i < source.size(); i += 2) {
            // Clears the bits of the higher byte that the sample doesn't have. With 12 bits the
            // mask is 15, and with a sign it is 7, so that two-byte signed samples aren't
            // negative.
            source[i] = static_cast<char>(source[i] & ((1 << (one.bits - 8 - (one.hasSign ? 1 : 0))) - 1));
        }
        // jp2 wraps the codestream in boxes, while j2k is the bare codestream. The decoder has to
        // recognise both.
        for (const char* const form : {"jp2", "j2k"}) {
            const std::string file =
                runPipeline({{"sh", "-c",
                              "cp $0 $0.raw && opj_compress -i $0.raw -o $0." + std::string(form) +
                                  " -n 3 -F " + format + " >/dev/null && cat $0." + form,
                              "@in"}},
                            source);
            const std::string judged =
                runPipeline({{"sh", "-c",
                              "cp $0 $0." + std::string(form) + " && opj_decompress -upsample -i $0." + form +
                                  " -o $0.out.raw >/dev/null && cat $0.out.raw",
                              "@in"}},
                            file);
            const std::size_t pixels = columns * rows;
            // With -upsample, components with fewer samples come back in full size, so this size
            // holds for them as well.
            ASSERT_EQ(judged.size(), pixels * std::size_t(one.components) * wide) << one.what;
            Bytes expected;
            for (std::size_t i = 0; i < pixels; ++i) {
                for (std::size_t j = 0; j < std::size_t(one.components); ++j) {
                    // The tool writes one whole component after the other, but the decoder returns
                    // the components of a pixel side by side.
                    const std::size_t place = (j * pixels + i) * wide;
                    int sample = static_cast<std::uint8_t>(judged[place]);
                    if (wide == 2) {
                        sample |= static_cast<std::uint8_t>(judged[place + 1]) << 8;
                    }
                    if (one.hasSign) {
                        // Moves signed samples into the unsigned range by adding half of it. With
                        // 8 bits, -128 becomes 0 and 0 becomes 128.
                        sample = (sample + (1 << (one.bits - 1))) & ((1 << one.bits) - 1);
                    }
                    // Only colours with 16 bits keep both bytes, the lower one first. Other
                    // samples are reduced to their upper eight bits: 0xABC with 12 bits becomes
                    // 0xAB.
                    if (one.bits == 16 && one.components == 3) {
                        expected.push_back(static_cast<std::uint8_t>(sample));
                    }
                    expected.push_back(static_cast<std::uint8_t>(sample >> (one.bits - 8)));
                }
            }
            const Decoded decoded = decode(FtCJpxDecode, file);
            EXPECT_EQ(decoded.result, 0) << one.what;
            EXPECT_TRUE(decoded.samples == expected) << one.what << ", " << form;
        }
    }
}

// Adds a palette to a grey file, whose samples then act as indices. The indices 0, 1, 2, 1 must
// come out as the entries abc, def, ghi, def.
TEST(Jpeg2000, AppliesPalettes) {
    const Bytes indices = {0, 1, 2, 1};
    std::string file = encode(FILTER_JPX, 2, 2, 1, 100, indices);
    // Three entries with three columns. A depth is stored less one, so 7 means eight bits.
    const std::string palette = box("pclr", bigEndian(3, 2) + "\3\7\7\7" + "abcdefghi");
    // Each group of four bytes maps component 0 through one column of the palette. The length is
    // given because the string contains zero bytes.
    const std::string mapping = box("cmap", std::string("\0\0\1\0\0\0\1\1\0\0\1\2", 12));
    const std::size_t header = file.find("jp2h") - 4;
    // Reads just the lowest byte of the size, which is enough while the header box is shorter than
    // 256 bytes.
    const std::size_t size = static_cast<std::uint8_t>(file[header + 3]);
    file.replace(header, 4, bigEndian(size + palette.size() + mapping.size(), 4));
    // The new boxes go to the end of the header box, whose size was raised above to include them.
    file.insert(header + size, palette + mapping);
    const Decoded decoded = decode(FtCJpxDecode, file);
    EXPECT_EQ(decoded.result, 0);
    EXPECT_EQ(std::string(decoded.samples.begin(), decoded.samples.end()), "abcdefghidef");
}

// At quality 100 the samples must survive unchanged, in our decoder and in OpenJPEG. The sizes
// include a single pixel and narrow pictures in both directions.
TEST(Jpeg2000, OthersDecodeWhatItWrites) {
    const struct {
        int columns, rows, colors, colorSpace;
    } cases[] = {{1, 1, 1, 1},    {5, 5, 3, 3},   {31, 400, 3, 3},
                 {400, 31, 4, 5}, {64, 64, 1, 1}, {300, 33, 3, 6}};
    for (const auto& one : cases) {
        const Bytes samples = ramps(one.columns, one.rows, one.colors);
        FtCParamTD parameters;
        parameters.columns = one.columns;
        parameters.rows = one.rows;
        parameters.colors = one.colors;
        parameters.colorSpace = one.colorSpace;
        parameters.quality = 100;
        FilterOutput output;
        ASSERT_EQ(FtCJpxEncode(samples, parameters, output), 0) << one.columns;
        const Bytes bytes = output.take();
        const std::string file(bytes.begin(), bytes.end());
        const Decoded decoded = decode(FtCJpxDecode, file);
        EXPECT_TRUE(decoded.samples == samples) << one.columns;
        EXPECT_EQ(decoded.colorSpace, one.colorSpace);
        const std::string judged = runPipeline(
            {{"sh", "-c",
              "cp $0 $0.jp2 && opj_decompress -i $0.jp2 -o $0.out.raw >/dev/null && cat $0.out.raw", "@in"}},
            file);
        // opj_decompress converts YCbCr and CMYK to RGB, so these samples can't be compared.
        if (one.colorSpace != COLOR_SPACE_YCBCR && one.colorSpace != COLOR_SPACE_CMYK) {
            ASSERT_EQ(judged.size(), samples.size());
            for (std::size_t i = 0; i < samples.size(); ++i) {
                const std::size_t colors = std::size_t(one.colors);
                // Finds sample i in the planes of the tool. With 25 pixels and 3 colours, i = 4 is
                // component 1 of pixel 1, at 1 * 25 + 1 = 26.
                ASSERT_EQ(
                    static_cast<std::uint8_t>(judged[i % colors * (samples.size() / colors) + i / colors]),
                    samples[i]);
            }
        }
        // Skips the four letters and three bytes for method, precedence and approximation. Then
        // comes the number of the colour space: 17 is grey, 16 sRGB, 12 CMYK and 18 YCbCr.
        const std::size_t field = file.find("colr") + 7;
        EXPECT_EQ(file.substr(field, 4), bigEndian(one.colorSpace == 1   ? 17
                                                   : one.colorSpace == 3 ? 16
                                                   : one.colorSpace == 5 ? 12
                                                                         : 18,
                                                   4));
    }
    // Starts with the largest value so that the first size passes. After that, each lower quality
    // must give a smaller file.
    std::size_t before = SIZE_MAX;
    for (const int quality : {100, 90, 80, 50}) {
        const std::size_t size = encode(FILTER_JPX, 200, 200, 3, quality, ramps(200, 200, 3)).size();
        EXPECT_LT(size, before);
        before = size;
    }
}

TEST(Jpeg2000, RefusesSmallSamplesAndOddNumbersOfComponents) {
    std::string file = encode(FILTER_JPX, 5, 5, 1, 100, ramps(5, 5, 1));
    // The four letters, height, width and the number of components take 4 + 4 + 4 + 2 = 14 bytes.
    // The depth follows them.
    file[file.find("ihdr") + 14] = 3;  // the number 3 stands for four bits
    EXPECT_EQ(decode(FtCJpxDecode, file).result, 7);
    const std::string two = runPipeline(
        {{"sh", "-c",
          "cp $0 $0.raw && opj_compress -i $0.raw -o $0.j2k -F 8,8,2,8,u -n 2 >/dev/null && cat $0.j2k",
          "@in"}},
        std::string(128, 'x'));
    EXPECT_EQ(decode(FtCJpxDecode, two).result, 7);
}

// Small files with wrong sizes in their headers. Some of them announce pictures of gigabytes.
TEST(Jpeg, LargeNumbersEndAtTheLimit) {
    std::string jpeg = runPipeline({{"cjpeg"}}, pnmPicture(3));
    // Marker, length and precision take five bytes, then come height and width with two bytes
    // each. 0xFDE8 is 65,000.
    jpeg.replace(jpeg.find("\xFF\xC0") + 5, 4, "\xFD\xE8\xFD\xE8");
    std::string codestream = encode(FILTER_JPX, 5, 5, 1, 100, ramps(5, 5, 1));
    // Drops the boxes, so that the codestream starts at 0 and its fields have fixed places: the
    // size of the picture at 8 and the size of a tile at 24.
    codestream.erase(0, codestream.find("\xFF\x4F\xFF\x51"));
    std::string tiles = codestream;
    codestream.replace(8, 8, bigEndian(65000, 4) + bigEndian(65000, 4));
    codestream.replace(24, 8, bigEndian(65000, 4) + bigEndian(65000, 4));
    tiles.replace(8, 8, bigEndian(250, 4) + bigEndian(250, 4));
    // Tiles of one pixel make 250 x 250 = 62,500 tiles.
    tiles.replace(24, 8, bigEndian(1, 4) + bigEndian(1, 4));
    // A picture with one tile of 2,000 x 2,000 pixels, which is divided into pieces of 4 x 4 pixels.
    std::string pieces =
        runPipeline({{"sh", "-c",
                      "cp $0 $0.pgm && opj_compress -i $0.pgm -o $0.j2k -n 1 -c [4,4] -b 4,4 "
                      ">/dev/null && cat $0.j2k",
                      "@in"}},
                    "P5\n8 8\n255\n" + std::string(64, 'x'));
    pieces.replace(8, 8, bigEndian(2000, 4) + bigEndian(2000, 4));
    pieces.replace(24, 8, bigEndian(2000, 4) + bigEndian(2000, 4));
    // The first tile says that it ends within its own header.
    std::string shortTile = encode(FILTER_JPX, 5, 5, 1, 100, ramps(5, 5, 1));
    shortTile.erase(0, shortTile.find("\xFF\x4F\xFF\x51"));
    const std::size_t tile = shortTile.find("\xFF\x90");
    // The length of a tile part counts from its marker, and the marker segment itself has 12
    // bytes. A length of 12 thus leaves no room for the comment segment inserted behind it.
    shortTile.replace(tile + 6, 4, bigEndian(12, 4));
    shortTile.insert(tile + 12, "\xFF\x64\x00\x04\x00\x01", 6);
    const struct {
        int type;
        const std::string& data;
        int expected;
    } cases[] = {{FILTER_DCT, jpeg, 2},
                 {FILTER_JPX, codestream, 2},
                 {FILTER_JPX, tiles, 7},
                 {FILTER_JPX, pieces, 7},
                 {FILTER_JPX, shortTile, 7}};
    for (const auto& one : cases) {
        FilterContTD filter;
        filter.type = one.type;
        // 16 MiB is far less than 65,000 x 65,000 samples, so the first two cases give 2. The
        // others would fit, the largest with 4,000,000 samples, and are refused with the codec's
        // own code 7.
        FilterOutput output(16 << 20);
        EXPECT_EQ(decodeFilter(Bytes(one.data.begin(), one.data.end()), filter, output), one.expected);
        EXPECT_EQ(output.size(), 0U);
    }
}
