/*
 * Tests the CCITT fax filter alone and as part of a document. Its output is compared with pictures
 * that other programs compress or decode, with code sequences written out by hand, and with itself
 * after a round trip. DotPicture carries the expected dots, and FilterContTD the parameters that a
 * PDF file would hold in /DecodeParms. Further tests feed damaged data and huge sizes, where the
 * result code matters as much as the output.
 */
#include <gtest/gtest.h>

#include <climits>
#include <filesystem>
#include <sstream>

#include "bitmaps.h"
#include "pdfbase/codecs/fax/faxCodes.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/objectText.h"
#include "pdfbase/object/reference.h"
#include "pdfbase/object/stream.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PDF_Base;

namespace {

// Keeps the result code and the bytes together, so one comparison covers both. In these tests 0 is
// success, 2 the limit of the output, 5 a coding that isn't supported, and 8 data that can't be
// used.
struct Outcome {
    int result;
    Bytes output;
    bool operator==(const Outcome&) const = default;
};
// Lets a failed comparison print the code and the bytes in readable form.
std::ostream& operator<<(std::ostream& out, const Outcome& outcome) {
    return out << outcome.result << " and " << testing::PrintToString(outcome.output);
}

// `k` selects the coding as in a PDF file: 0 codes each row by itself, a negative value is Group
// 4, and a positive one is the mixed coding. `rows` of 0 means that /Rows is missing.
FilterContTD faxOf(int columns, int rows, int k = 0, bool aligned = false) {
    FilterContTD filter;
    filter.type = FILTER_CCITT;
    filter.columns = columns;
    filter.rows = rows;
    filter.k = k;
    filter.encodedByteAlign = aligned ? 1 : 0;
    return filter;
}
// The limit is 16 MiB unless a test asks for more, which bounds what a wrong size can cost.
Outcome decode(const FilterContTD& filter, const Bytes& data, std::size_t limit = 16 << 20) {
    FilterOutput output(limit);
    const int result = decodeFilter(data, filter, output);
    return {result, output.take()};
}
Outcome encode(const FilterContTD& filter, const Bytes& data) {
    FilterOutput output;
    const int result = encodeFilter(data, filter, false, output);
    return {result, output.take()};
}

// Eleven zeros and a one. Group 4 data ends with two of these in a row.
constexpr const char* endOfLine = "000000000001";

std::string pictureObject(const DotPicture& picture, const std::string& parameters, const Bytes& data) {
    return streamObject("/Type/XObject/Subtype/Image/ColorSpace/DeviceGray/BitsPerComponent 1/Width " +
                            std::to_string(picture.columns) + "/Height " + std::to_string(picture.rows) +
                            "/Filter/CCITTFaxDecode/DecodeParms<<" + parameters + ">>",
                        {data.begin(), data.end()});
}

// A page that shows the pictures side by side. Their object numbers are 10, 11 and so on.
std::string pageWith(const std::vector<std::string>& pictures) {
    // The pictures are 80 wide and placed 90 apart, so three of them need a page 270 wide. Their
    // numbers start at 10 to stay clear of the objects 1 to 4, which make up the page.
    PdfBuilder pdf;
    std::string names, content;
    for (std::size_t i = 0; i < pictures.size(); ++i) {
        const std::string number = std::to_string(i + 10);
        pdf.objects[static_cast<int>(i) + 10] = pictures[i];
        names += "/I" + number + " " + number + " 0 R";
        content += "q 80 0 0 80 " + std::to_string(i * 90) + " 10 cm /I" + number + " Do Q\n";
    }
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R>>";
    pdf.objects[2] = "<</Type/Pages/Kids[3 0 R]/Count 1>>";
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 " + std::to_string(pictures.size() * 90) +
                     " 100]/Contents 4 0 R/Resources<</XObject<<" + names + ">>>>>>";
    pdf.objects[4] = streamObject("", content);
    return pdf.build();
}

// Gives a null pointer when the object isn't a stream, so callers check it first.
PDFStream* streamIn(PDFDocument& document, int number) {
    return objectAs<PDFStream>(PDFIndirect(static_cast<unsigned>(number), 0, &document).parse(&document));
}

}  // namespace

TEST(Fax, DecodesWhatOthersWrite) {
    // The widths 7, 8 and 9 surround the end of a byte. A white row of 2561 needs a code for 2560
    // and one for the remaining dot, and one of 5000 has more than a single long code can express.
    for (const int columns : {1, 7, 8, 9, 1728, 2561, 5000}) {
        const DotPicture page = drawnPage(columns, 60);
        for (const std::string method : {"g4", "g3:1d", "g3:1d:fill"}) {
            const Bytes data = faxDataOf(page, method);
            ASSERT_FALSE(data.empty());
            for (const bool aligned : {false, true}) {
                // Only this method fills up the bits in front of an end of line, so only its data
                // can also be read as aligned to bytes.
                if (aligned && method != "g3:1d:fill") {
                    continue;
                }
                // With 0 rows the decoder has to find the height from the data, and it must arrive
                // at the same 60.
                for (const int rows : {0, 60}) {
                    // Any negative value means Group 4, which is why -2 has to work like -1.
                    const Outcome decoded =
                        decode(faxOf(columns, rows, method == "g4" ? -2 : 0, aligned), data);
                    EXPECT_EQ(decoded.result, 0);
                    EXPECT_TRUE(DotPicture(columns, 60, decoded.output, 0) == page)
                        << columns << " " << method << " " << rows;
                }
            }
        }
    }
}

TEST(Fax, OthersDecodeWhatItWrites) {
    const TemporaryFolder folder;
    for (const int columns : {1, 7, 8, 9, 1728, 2561, 5000}) {
        const DotPicture page = drawnPage(columns, 60);
        std::vector<std::string> objects;
        for (const int k : {0, -1}) {
            for (const bool aligned : {false, true}) {
                for (const int black : {0, 1}) {
                    const std::string parameters =
                        "/K " + std::to_string(k) + "/Columns " + std::to_string(columns) +
                        "/Rows 60/EndOfBlock " + (k == 0 ? "false" : "true") + "/EncodedByteAlign " +
                        (aligned ? "true" : "false") + "/BlackIs1 " + (black == 1 ? "true" : "false");
                    // The parameters take the way they take in a file, through a dictionary. The
                    // same text then goes into the PDF for pdfimages, so both decoders work from
                    // equal parameters.
                    std::istringstream text("<</Filter/CCITTFaxDecode/DecodeParms<<" + parameters + ">>>>");
                    PDFDictionary dictionary;
                    readDictionary(text, dictionary);
                    PDFFilter chain;
                    chain.read(&dictionary);
                    const auto data = chain.encode(page.samples(black));
                    ASSERT_TRUE(data);
                    Bytes again;
                    // The round trip alone could hide an error made in both directions. The check
                    // with pdfimages below covers that case.
                    EXPECT_EQ(chain.decode(*data, again), 0);
                    EXPECT_TRUE(DotPicture(columns, 60, again, black) == page) << columns << parameters;
                    // There are eight pictures for each width, and `black` changes fastest.
                    // Pictures with an odd index therefore have /BlackIs1 true.
                    objects.push_back(pictureObject(page, parameters, *data));
                }
            }
        }
        const std::string path = folder.file("pictures.pdf");
        writeFile(path, pageWith(objects));
        const std::vector<DotPicture> seen = pdfImages(path);
        ASSERT_EQ(seen.size(), objects.size());
        for (std::size_t i = 0; i < seen.size(); ++i) {
            // On the page, the sample 0 is black. With /BlackIs1, black dots have the sample 1, so these
            // pictures appear inverted.
            const DotPicture expected = i % 2 == 0 ? page : DotPicture(columns, 60, page.bits, 0);
            EXPECT_TRUE(seen[i] == expected) << columns << ", picture " << i;
        }
    }
}

TEST(Fax, PicturesLookTheSameAfterSaving) {
    const DotPicture page = drawnPage(100, 80);
    const Bytes data = faxDataOf(page, "g4");
    // All three pictures use the same Group 4 data. The third one claims the mixed coding with /K
    // 4, so it can't be decoded.
    const std::string source = pageWith({pictureObject(page, "/K -1/Columns 100", data),
                                         pictureObject(page, "/K -1/Columns 100/BlackIs1 true", data),
                                         pictureObject(page, "/K 4/Columns 100", data)});
    std::istringstream file(source);
    PDFDocument document;
    ASSERT_EQ(document.load(file), LOAD_DONE);
    for (const int number : {10, 11, 12}) {
        PDFStream* const stream = streamIn(document, number);
        ASSERT_NE(stream, nullptr);
        PDFFilter chain;
        chain.read(stream->getParam());
        // Decodes the stream in place. On failure the stream stays as it was, which lets the third
        // picture be saved with its filter and data.
        EXPECT_EQ(chain.filterStream(*stream), number == 12 ? 5 : 0);
        EXPECT_EQ(stream->isDecodedStream(), number != 12);
    }
    const TemporaryFolder folder;
    writeFile(folder.file("before.pdf"), source);
    document.save(folder.file("after.pdf").c_str(), false);
    // The first and the last place of the word are the same when it doesn't occur twice.
    EXPECT_EQ(runTool({"pdfimages", "-list", folder.file("after.pdf")}).output.find("ccitt"),
              runTool({"pdfimages", "-list", folder.file("after.pdf")}).output.rfind("ccitt"))
        << "only the picture that can't be decoded keeps its coding";
    const std::string before = runTool({"pdftoppm", "-r", "72", folder.file("before.pdf")}).output;
    // Without this check, two failed runs with empty output would count as equal pictures.
    EXPECT_FALSE(before.empty());
    EXPECT_TRUE(runTool({"pdftoppm", "-r", "72", folder.file("after.pdf")}).output == before);
}

TEST(Fax, CodesAreDistinctAndRunsOfAllLengthsComeBack) {
    for (const auto& codes : fax::runCodesOf) {
        for (std::size_t i = 0; i < codes.size(); ++i) {
            for (std::size_t j = 0; j < codes.size(); ++j) {
                // Code i begins code j when the leading bits of j, shifted down to the length of
                // i, equal i. The decoder reads bit by bit and couldn't tell such codes apart. For
                // equal lengths the shift is 0, so double codes are found as well.
                EXPECT_TRUE(i == j || codes[j].length < codes[i].length ||
                            codes[j].bits >> (codes[j].length - codes[i].length) != codes[i].bits)
                    << i << " begins " << j;
            }
        }
    }
    // Each length up to `longest` occurs as the first run of a row, and as the second run.
    constexpr int longest = 10000;
    // Twice the longest run leaves room for a white run and a black run of the same length in one
    // row.
    constexpr int columns = 2 * longest;
    constexpr std::size_t rowBytes = columns / 8;
    // Each picture covers 1001 lengths, from `first` to `first` + 1000. Small groups keep the
    // memory low.
    for (int first = 0; first <= longest; first += 1000) {
        DotPicture picture(columns, 1001);
        for (int row = 0; row < picture.rows; ++row) {
            std::fill_n(picture.bits.begin() + std::ptrdiff_t(std::size_t(row) * rowBytes), rowBytes, 0);
            // Row 5 of the picture that starts at 3000 has 3005 white dots, then 3005 black ones,
            // and white up to the end. In the last picture the runs beyond 10000 are cut at the
            // edge.
            for (int x = first + row; x < 2 * (first + row) && x < columns; ++x) {
                picture.set(x, row, true);
            }
        }
        for (const int k : {0, -1}) {
            const Bytes samples = picture.samples(0);
            // The encoder gets no number of rows and has to take it from the size of the samples.
            // The decoder is told 1001.
            const Outcome encoded = encode(faxOf(columns, 0, k), samples);
            EXPECT_TRUE(decode(faxOf(columns, 1001, k), encoded.output, 64 << 20) == (Outcome{0, samples}))
                << first << " " << k;
        }
    }
}

TEST(Fax, EncodesAsExpected) {
    const struct {
        // The sizes are checked against the samples before anything is written: two rows of data
        // for three rows, or three bytes for rows of two bytes each, give 8. So does INT_MAX in
        // both directions, whose product must not wrap around to a small size.
        FilterContTD filter;
        // By default the sample bit 1 is white, so 0xFF is a white row. With 10 columns, 0xE0 and
        // 0 mean three white dots and seven black ones.
        Bytes samples;
        // A row begins with a white run, so eight black dots need the code for zero white dots,
        // 00110101, first. 2600 dots are written as 2560 and 40, and exactly 2560 still need a
        // closing code for 0. With byte alignment the 9 bits of the first row are followed by 7
        // zeros.
        Outcome expected;
    } cases[] = {
        {faxOf(8, 1), {0xFF}, {0, bits("10011")}},
        {faxOf(8, 1), {0x00}, {0, bits("00110101 000101")}},
        {faxOf(2600, 1), Bytes(325, 0xFF), {0, bits("000000011111 00101001")}},
        {faxOf(2560, 1), Bytes(320, 0xFF), {0, bits("000000011111 00110101")}},
        {faxOf(10, 2, 0, true), {0xE0, 0, 0xE0, 0}, {0, bits("1000 00011 0000000 1000 00011")}},
        {faxOf(8, 3, -1), {0xFF, 0xFF, 0xFF}, {0, bits(std::string("111") + endOfLine + endOfLine)}},
        {faxOf(16, 0, -1, true), {0xFF, 0xFF}, {0, {0x80, 0x00, 0x10, 0x01}}},
        {faxOf(8, 3, -1), {0xFF, 0xFF}, {8, {}}},
        {faxOf(16, 0), {0xFF, 0xFF, 0xFF}, {8, {}}},
        {faxOf(INT_MAX, INT_MAX), {0xFF}, {8, {}}},
        {faxOf(0, 1), {0xFF}, {8, {}}},
        {faxOf(8, 1, 4), {0xFF}, {5, {}}},
        {faxOf(8, 0, -1), {}, {0, {}}},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(encode(one.filter, one.samples), one.expected)
            << one.filter.columns << " " << one.filter.rows << " " << one.filter.k;
    }
}

// The rules for damage: a damaged row becomes white, and reading goes on behind the next end of
// line. If there is none, the remaining rows are white, as far as /Rows tells how many there are.
// Only data without a single usable row is an error.
TEST(Fax, DamageCostsAsLittleAsPossible) {
    const std::string line = endOfLine;
    const std::string black = "00110101 000101 ";  // a row of 8 black dots
    // No code begins with these bits, and they are too short to be an end of line.
    const std::string wrong = "000000001 ";
    const struct {
        const char* what;
        // /Rows is only a hint when the data has an end mark: three rows followed by a mark are
        // kept although /Rows says 1. Without a mark, the extra rows are dropped. Rows missing at
        // the end are added in white.
        FilterContTD filter;
        // In the code that leads nowhere, the first row has two black dots. The second row starts
        // black at 0, and its next code means two to the left of the change at 2. That is 0 again,
        // so the run has no length and the row counts as damaged.
        Bytes data;
        // Each byte is one row of 8 dots. An end of line within a row leaves its rest white: two
        // black dots and then the mark give 0x3F. A row that is cut off is left out when the
        // number of rows isn't known.
        Outcome expected;
    } cases[] = {
        {"no data", faxOf(8, 3), {}, {0, {}}},
        {"no columns", faxOf(-1, 3), {1}, {0, {}}},
        {"mixed coding", faxOf(8, 3, 1), {1}, {5, {}}},
        {"missing rows are white", faxOf(8, 3), bits(black), {0, {0, 0xFF, 0xFF}}},
        {"more rows than /Rows says, and an end mark",
         faxOf(8, 1),
         bits(black + "10011 " + black + line + line),
         {0, {0, 0xFF, 0}}},
        {"more rows than /Rows says, and no end mark", faxOf(8, 1), bits(black + black), {0, {0}}},
        {"all rows when /Rows is missing", faxOf(8, 0), bits(black + black), {0, {0, 0}}},
        {"a row that is cut off", faxOf(8, 0), bits(black + "0011 0101 00"), {0, {0}}},
        {"rows up to the end mark", faxOf(8, 0), bits(black + line + line + black), {0, {0}}},
        {"rows up to the end mark in Group 4", faxOf(8, 0, -1), bits("1" + line + line + "1"), {0, {0xFF}}},
        {"a line break behind the end mark",
         faxOf(8, 4, -1),
         bits("1 001 00110101 000101" + line + line + "0000110100001010"),
         {0, {0xFF, 0, 0xFF, 0xFF}}},
        {"ends of lines", faxOf(8, 0), bits(line + black + "000" + line + black), {0, {0, 0}}},
        {"damage with an end of line behind it",
         faxOf(8, 0),
         bits(black + "1000 " + wrong + "1010 " + line + black),
         {0, {0, 0xFF, 0}}},
        {"damage without an end of line behind it",
         faxOf(8, 4),
         bits(black + wrong + black + black),
         {0, {0, 0xFF, 0xFF, 0xFF}}},
        {"an end of line within a row", faxOf(8, 2), bits("00110101 11" + line + black), {0, {0x3F, 0}}},
        {"damage in Group 4",
         faxOf(8, 3, -1),
         bits("1 0000001111 1111111111111111"),
         {0, {0xFF, 0xFF, 0xFF}}},
        {"damage in Group 4 without /Rows",
         faxOf(8, 0, -1),
         bits("1 0000001111 1111111111111111"),
         {0, {0xFF, 0xFF}}},
        {"a code that leads nowhere",
         faxOf(8, 2, -1),
         bits("001 00110101 11 1 1 000010 1111 1111111111"),
         {0, {0x3F, 0xFF}}},
        {"only zeros", faxOf(8, 3), Bytes(100), {8, {}}},
        {"only zeros in Group 4", faxOf(8, 0, -1), Bytes(100), {8, {}}},
        {"no row at all", faxOf(8, 2), bits(wrong + wrong + wrong), {8, {}}},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(decode(one.filter, one.data), one.expected) << one.what;
    }
}

// A row of INT_MAX dots takes 256 MiB, and INT_MAX rows of one dot take a byte each, so both
// exceed the limit of 16 MiB. The decoder has to stop with an error and no output instead of
// computing with sizes that overflow.
TEST(Fax, LargeNumbersEndAtTheLimit) {
    for (const int k : {0, -1}) {
        for (const Bytes& data : {Bytes(100), Bytes(100, 0xFF), Bytes(100, 0xB5)}) {
            for (const auto& [columns, rows] :
                 {std::pair(INT_MAX, INT_MAX), {INT_MAX, 1}, {1, INT_MAX}, {INT_MAX, 0}}) {
                const Outcome outcome = decode(faxOf(columns, rows, k), data);
                // Without /Rows the size isn't known in advance, so the data may turn out to be
                // unusable before the limit is reached.
                EXPECT_TRUE(outcome.result == 2 || (outcome.result == 8 && rows == 0))
                    << columns << " " << rows << " " << outcome.result;
                EXPECT_TRUE(outcome.output.empty());
            }
        }
    }
}

// Pictures that other programs wrote, if the files are there.
TEST(Fax, ReadsPicturesOfRealFiles) {
    const std::string folder = QUILLMARK_CORPUS;
    // One file stands for the whole folder. Skipping leaves the test at once, so nothing below
    // runs without the files.
    if (!std::filesystem::exists(folder + "/pdfjs-issue13372.pdf")) {
        GTEST_SKIP() << "the files are not here";
    }
    const struct {
        const char* name;
        std::vector<int> objects;  // the pictures' object numbers, in the order of pdfimages
        // The samples of a mask are compared with 1 as black, those of the other pictures with 0.
        bool isMask = false;
    } files[] = {
        {"pdfjs-ccitt_EndOfBlock_false.pdf", {6, 7, 8, 9}},
        {"pdfjs-issue13372.pdf", {14}, true},
        {"qpdf-numeric-and-string-1.pdf", {3, 7}},
    };
    for (const auto& one : files) {
        const std::string path = folder + "/" + one.name;
        PDFDocument document;
        std::istringstream file(readFile(path));
        ASSERT_EQ(document.load(file), LOAD_DONE) << one.name;
        const std::vector<DotPicture> expected = pdfImages(path);
        // pdfimages may find more pictures than the table lists. The listed ones have to come
        // first, since they are matched by position.
        ASSERT_GE(expected.size(), one.objects.size());
        for (std::size_t i = 0; i < one.objects.size(); ++i) {
            PDFStream* const stream = streamIn(document, one.objects[i]);
            ASSERT_NE(stream, nullptr);
            PDFFilter chain;
            chain.read(stream->getParam());
            Bytes decoded;
            EXPECT_EQ(chain.decode(stream->bytes(), decoded), 0);
            // Width and height come from the picture that pdfimages wrote, so a decoder that gives
            // too few or too many rows fails the size check in DotPicture.
            EXPECT_TRUE(DotPicture(expected[i].columns, expected[i].rows, decoded, one.isMask ? 1 : 0) ==
                        expected[i])
                << one.name << ", " << one.objects[i];
        }
    }

    // A picture within the content of a page.
    const std::string path = folder + "/pdfjs-issue4706.pdf";
    // qpdf writes the content without compression here, so the picture can be found by searching
    // the text.
    const std::string content = runTool({"qpdf", "--qdf", "--object-streams=disable", path, "-"}).output;
    const std::size_t start = content.find("/F/CCF");
    ASSERT_NE(start, std::string::npos);
    // The data starts right behind "ID" and one space, hence the 3. It ends at the line break in
    // front of EI, which isn't part of it.
    const std::size_t data = content.find("ID ", start) + 3;
    const std::string bytes = content.substr(data, content.find("\nEI", data) - data);
    // The height isn't given, so the 46 rows have to come from the end mark in the data or from
    // its end.
    const Outcome decoded = decode(faxOf(46, 0, -1), Bytes(bytes.begin(), bytes.end()));
    EXPECT_EQ(decoded.result, 0);
    EXPECT_TRUE(DotPicture(46, 46, decoded.output, 1) == pdfImages(path).at(0));
}
