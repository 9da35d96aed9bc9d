/*
 * Checks a JBIG2 decoder, from its number and Huffman code readers up to whole PDF files. Many
 * tests write a picture with Jbig2Encoder, wrap the coded bytes in segments, and join these to a
 * stream that decode() reads into an Outcome. expectPicture() also gives the same bytes to an
 * external program, so an error shared by the encoder and the decoder doesn't go unnoticed. The
 * encoder keeps state between calls, so numbers, symbol ids and pictures have to be written in
 * exactly the order in which a decoder reads them, and finish() closes each segment's data.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <set>

#include "jbig2Writer.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/codecs/jbig2/decoder.h"
#include "pdfbase/codecs/jbig2/standardTables.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace PDF_Base;

namespace {

// 256 << 20 is 268435456. The decoders and budgets made directly in these tests get this limit,
// while the tests that go through decodeFilter() don't use it.
constexpr std::size_t limit = 256 << 20;

// The first page, or the code of the failure.
struct Outcome {
    // 0 means success. The picture stays empty with any other value.
    int result = 0;
    DotPicture picture;
};
// The globals run first, because the segments in the data may refer to them. The first result that
// isn't 0 ends the work: after a failure in the globals the data isn't run at all, and the page is
// taken only if both runs succeeded.
Outcome decode(const Bytes& data, const Bytes& globals = {}) {
    jbig2::Decoder decoder(limit);
    int result = decoder.run(globals);
    result = result != 0 ? result : decoder.run(data);
    FilterOutput output;
    if (result != 0 || (result = decoder.takeFirstPage(output)) != 0) {
        return {result, {}};
    }
    // The size is read from the decoder's page, but the dots come from the output that
    // takeFirstPage() has filled.
    const jbig2::Bitmap& page = decoder.pages().front().bitmap;
    return {0, {page.width(), page.height(), output.take(), 1}};
}

enum Judge { JBIG2DEC, PDFIMAGES };
// Returns what another program sees in the data. JBIG2DEC reads the segments directly, and "-e"
// tells it that there is no file header. PDFIMAGES needs them as an image in a PDF file. The size
// is used only there, for the Width and Height of the image.
DotPicture judged(Judge judge, const Bytes& data, const DotPicture& size) {
    const TemporaryFolder folder;
    const std::string text(data.begin(), data.end());
    if (judge == JBIG2DEC) {
        writeFile(folder.file("in.jb2"), text);
        const ToolResult result =
            runTool({"jbig2dec", "-e", "-t", "pbm", "-o", folder.file("out.pbm"), folder.file("in.jb2")});
        // An EXPECT, since the ASSERT macros return without a value and can't be used in a
        // function that returns a picture.
        EXPECT_EQ(result.exitCode, 0) << result.errors;
        return readPbm(readFile(folder.file("out.pbm")));
    }
    // Object 3 is the page, 4 its content and 9 the image. The content draws the image at 9 by 9
    // units, but this doesn't matter for the comparison, as pdfimages extracts images in their own
    // resolution.
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R/Resources<</XObject<</I 9 0 R>>>>>>";
    pdf.objects[4] = streamObject("", "9 0 0 9 0 0 cm /I Do");
    pdf.objects[9] = streamObject(
        "/Type/XObject/Subtype/Image/ColorSpace/DeviceGray/BitsPerComponent 1/Width " +
            std::to_string(size.columns) + "/Height " + std::to_string(size.rows) + "/Filter/JBIG2Decode",
        text);
    writeFile(folder.file("in.pdf"), pdf.build());
    const std::vector<DotPicture> pictures = pdfImages(folder.file("in.pdf"));
    // Without a picture, an empty one is returned, so that the comparison of the caller fails and
    // front() isn't called on an empty vector.
    return pictures.empty() ? DotPicture() : pictures.front();
}

void expectPicture(const DotPicture& expected, const Bytes& data, Judge judge, const std::string& what) {
    // If this line fails, look at the encoded data first: the judge doesn't use the tested
    // decoder. If only the checks below fail, the decoder is the one that disagrees.
    EXPECT_TRUE(judged(judge, data, expected) == expected) << what << ": the judge sees another picture";
    const Outcome outcome = decode(data);
    EXPECT_EQ(outcome.result, 0) << what;
    EXPECT_TRUE(outcome.picture == expected) << what;
}

DotPicture part(const DotPicture& picture, int left, int top, int columns, int rows) {
    DotPicture copy(columns, rows);
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; ++x) {
            copy.set(x, y, picture.at(left + x, top + y));
        }
    }
    return copy;
}
// Combines with OR: a black dot of the piece is added, and a white one leaves what is already
// there. The halftone test calls this with a left of -5, so at() and set() are also asked for dots
// outside the picture.
void place(DotPicture& picture, const DotPicture& piece, int left, int top) {
    for (int y = 0; y < piece.rows; ++y) {
        for (int x = 0; x < piece.columns; ++x) {
            picture.set(left + x, top + y, piece.at(x, y) || picture.at(left + x, top + y));
        }
    }
}

// Uses up the encoder's data with finish(), and always writes segment number 9. The template is
// given twice, to the coder and to the header, and both have to agree. y is the row of the page at
// which the region starts.
Bytes genericSegment(Jbig2Encoder& encoder, const DotPicture& picture, int y = 0, int contextTemplate = 0) {
    encoder.picture(picture, contextTemplate);
    return segmentOf(9, 39, {},
                     joined({regionInfo(unsigned(picture.columns), unsigned(picture.rows), 0, y),
                             genericStart(contextTemplate, false), encoder.finish()}));
}

// The start of a symbol dictionary. textSegment() makes a text region that shows symbols of the same width
// side by side.
Bytes dictionaryStart(int flags, bool refines, unsigned exported, unsigned added) {
    // The two counts follow the adaptive pixels. The four bytes 0xFF are there only if the
    // dictionary refines symbols: they are two more adaptive pixels, each at (-1, -1). Leaving
    // them out would shift the counts for the reader.
    return joined({bigEndianBytes(unsigned(flags), 2), usualAdaptivePixels(0),
                   refines ? Bytes{0xFF, 0xFF, 0xFF, 0xFF} : Bytes(), bigEndianBytes(exported, 4),
                   bigEndianBytes(added, 4)});
}
// The ids count through the symbols of all the dictionaries referred to, in their order. idBits
// has to be the number of bits that the decoder derives from the number of these symbols, for
// example 2 for four symbols.
Bytes textSegment(const Bytes& dictionaries, const DotPicture& page, int idBits,
                  const std::vector<unsigned>& ids, int width) {
    Jbig2Encoder encoder;
    // The first "DT" is the start value for the strips, the second is the step to the first strip.
    // Both are 0, so the only strip lies at the top.
    encoder.number("DT", 0);
    encoder.number("DT", 0);
    encoder.number("FS", 0);
    for (std::size_t i = 0; i < ids.size(); ++i) {
        encoder.id(idBits, ids[i]);
        // After a symbol, the position stands on its last column, so a distance of 1 means no gap:
        // a symbol of width 10 at 0 ends at 9, and the next one starts at 10. The value without a
        // number ends the strip.
        encoder.number("DS", i + 1 < ids.size() ? std::optional(1) : std::nullopt);
    }
    EXPECT_LE(int(ids.size()) * width, page.columns);
    // Of the page, only the size is used. The flags 1 << 4 choose the top left corner as the
    // reference of a symbol. The bits for the strip height are 0, which means strips of one row,
    // so no "IT" is written.
    return segmentOf(8, 6, dictionaries,
                     joined({regionInfo(unsigned(page.columns), unsigned(page.rows)),
                             bigEndianBytes(1 << 4, 2), bigEndianBytes(ids.size(), 4), encoder.finish()}));
}

}  // namespace

TEST(Jbig2, StandardTablesAreComplete) {
    for (int number = 1; number <= 15; ++number) {
        double codes = 0;
        std::int64_t next = INT64_MIN;  // the ranges follow each other
        bool hasLower = false, hasUpper = false;
        for (const jbig2::HuffmanLine& line : jbig2::standardLines(number)) {
            // A code of n bits takes 2^-n of all bit sequences. A sum of exactly 1 means that no
            // sequence is left over and none is used twice. The sum can be compared exactly,
            // because powers of two this large have no rounding error in a double.
            codes += std::ldexp(1, -line.prefixLength);
            if (line.kind == jbig2::HuffmanLine::NORMAL) {
                EXPECT_TRUE(next == INT64_MIN || line.rangeLow == next) << number;
                // A line with rangeLow 16 and rangeLength 8 covers 16 to 271, so the next one has
                // to start at 272.
                next = line.rangeLow + (std::int64_t{1} << line.rangeLength);
            } else if (line.kind == jbig2::HuffmanLine::LOWER) {
                // Lower numbers are counted downwards from just below the first range.
                EXPECT_EQ(line.rangeLow, jbig2::standardLines(number).front().rangeLow - 1) << number;
                hasLower = true;
            } else if (line.kind == jbig2::HuffmanLine::UPPER) {
                EXPECT_EQ(line.rangeLow, next) << number;
                hasUpper = true;
            }
        }
        EXPECT_EQ(codes, 1) << number;
        // Table 14 is the only one without a line for higher numbers. It has none for lower
        // numbers either, although it starts below 0.
        EXPECT_EQ(hasUpper, number != 14) << number;
        const bool negative = jbig2::standardLines(number).front().rangeLow < 0;
        EXPECT_EQ(hasLower, negative && number != 14) << number;
    }
}

// Pages 1 and 2 are the same picture, coded in two ways.
TEST(Jbig2, ReadsTheExampleOfTheStandard) {
    const Bytes file = annexH();
    jbig2::Decoder decoder(limit);
    ASSERT_EQ(decoder.run(file), 0);
    ASSERT_EQ(decoder.pages().size(), 3U);

    // Decodes each page alone, as in a PDF file, together with the segments of page 0, which belong to all
    // pages.
    constexpr std::size_t fileHeader = 13;
    std::vector<DotPicture> pictures;
    for (const int page : {1, 2, 3}) {
        Bytes data;
        // 11 bytes is the shortest segment header: four for the number, one for the flags, one for
        // the count of references, one for the page and four for the length.
        for (std::size_t start = fileHeader; start + 11 <= file.size();) {
            // The upper three bits of the sixth byte are the count of references, and each
            // reference takes one byte here. With two references, the page number is at start + 8.
            // This holds for short headers with small segment numbers, as in this file.
            const std::size_t association = start + 6 + (file[start + 5] >> 5);
            std::size_t length = 0;
            for (std::size_t i = 1; i <= 4; ++i) {
                length = length << 8 | file[association + i];
            }
            const std::size_t end = association + 5 + length;
            // Type 51 ends the file. It belongs to page 0, so without this check it would be
            // copied into the data of every page.
            if ((file[association] == 0 || file[association] == page) && file[start + 4] != 51) {
                data.insert(data.end(), file.begin() + std::ptrdiff_t(start),
                            file.begin() + std::ptrdiff_t(end));
            }
            start = end;
        }
        const Outcome outcome = decode(data);
        // The page decoded alone has to equal the same page from the run over the whole file.
        const jbig2::Bitmap& inFile = decoder.pages()[std::size_t(page) - 1].bitmap;
        EXPECT_TRUE(outcome.picture == DotPicture(inFile.width(), inFile.height(),
                                                  Bytes(inFile.bytes().begin(), inFile.bytes().end()), 1));
        expectPicture(outcome.picture, data, JBIG2DEC, "page " + std::to_string(page));
        pictures.push_back(outcome.picture);
    }
    EXPECT_TRUE(pictures[0] == pictures[1]);
    EXPECT_EQ(pictures[2].columns, 37);

    // The C function decodes whole files, too.
    std::uint8_t* dots = nullptr;
    std::uint32_t size = 0;
    // The function returns the dots of the first page, in memory that the caller has to free with
    // std::free().
    ASSERT_EQ(FtCJbig2Decode(file.data(), static_cast<std::int32_t>(file.size()), &dots, &size), 0);
    EXPECT_TRUE(Bytes(dots, dots + size) == pictures[0].bits);
    std::free(dots);
    // The C function has its own code for this case. The decoder itself, run on empty data, gives
    // 6 in ReportsFaults.
    EXPECT_EQ(FtCJbig2Decode(nullptr, 0, &dots, &size), 1) << "no page";
}

TEST(Jbig2, ReadsAllTemplates) {
    DotPicture page = drawnPage(77, 60);
    // "Typical" rows repeat the row above, and aren't coded. With these blank rows, even the first row is
    // typical.
    page.bits.insert(page.bits.begin(), 10 * page.rowBytes(), 0);
    // The row count has to grow together with the bits. The segments below say 70 rows for this
    // reason: 10 blank ones and 60 drawn ones.
    page.rows += 10;
    for (int contextTemplate = 0; contextTemplate < 4; ++contextTemplate) {
        for (const bool typical : {false, true}) {
            Jbig2Encoder encoder;
            // The template and the flag for typical rows go both to the encoder and to
            // genericStart(). If they differed, the reader would use other contexts than the
            // writer.
            encoder.picture(page, contextTemplate, typical);
            const Bytes region =
                joined({regionInfo(77, 70), genericStart(contextTemplate, typical), encoder.finish()});
            expectPicture(page, joined({pageSegment(77, 70), segmentOf(1, 38, {}, region)}), JBIG2DEC,
                          "template " + std::to_string(contextTemplate));
        }
    }
}

TEST(Jbig2, ReadsRegionsOfUnknownLengthAndPagesOfUnknownHeight) {
    const DotPicture page = drawnPage(50, 60);
    // The height 0xFFFFFFFF means "unknown". 0x8000 says that the page is striped, and 20 is the
    // largest height of a stripe.
    Bytes data = pageSegment(50, 0xFFFFFFFF, 0, 0x8000 | 20);
    for (int stripe = 0; stripe < 3; ++stripe) {
        Jbig2Encoder encoder;
        append(data, genericSegment(encoder, part(page, 0, stripe * 20, 50, 20), stripe * 20));
        // The end of a stripe names its last row: 19, 39 and 59. The last one gives the page its
        // height of 60 rows.
        append(data, segmentOf(2, 50, {}, bigEndianBytes(unsigned(stripe) * 20 + 19, 4)));
    }
    expectPicture(page, data, JBIG2DEC, "stripes");

    // A region of unknown length ends with its real number of rows.
    Jbig2Encoder encoder;
    encoder.picture(page, 0);
    // The length field is 0xFFFFFFFF, so the reader has to find the end in the coded data. The
    // four bytes after it are the number of rows.
    const Bytes region =
        joined({regionInfo(50, 60), genericStart(0, false), encoder.finish(), bigEndianBytes(60, 4)});
    expectPicture(page, joined({pageSegment(50, 60), segmentOf(1, 38, {}, region, 0xFFFFFFFF)}), JBIG2DEC,
                  "unknown length");
    Bytes higher = region;
    // Bytes 4 to 7 of the region are its height, highest byte first, so byte 7 alone turns 60 into
    // 200. The segment that follows the region can be read only if the end of the region was found
    // correctly.
    higher[7] = 200;  // the start of the region says 200 rows, its end says 60
    const Outcome outcome = decode(
        joined({pageSegment(50, 60), segmentOf(1, 38, {}, higher, 0xFFFFFFFF), segmentOf(3, 49, {}, {})}));
    EXPECT_TRUE(outcome.picture == page);
}

TEST(Jbig2, RefinesThePageItself) {
    const DotPicture before = drawnPage(80, 90);
    DotPicture after = before;
    for (int i = 0; i < 20; ++i) {
        // All changed dots lie in the refined part, which covers the columns 10 to 49 and the rows
        // 50 to 79. The two lines cross at (15, 55). There the fourth step first sets white and
        // then black, so the dot ends up black.
        after.set(12 + i, 55, false);
        after.set(15, 52 + i, true);
    }
    for (const int contextTemplate : {0, 1}) {
        Jbig2Encoder encoder;
        Bytes data = joined({pageSegment(80, 90), genericSegment(encoder, before)});
        // The second picture is what the decoder already has on the page at this place. It has to
        // be cut from the same position as the region, or the contexts won't match.
        encoder.refinement(part(after, 10, 50, 40, 30), part(before, 10, 50, 40, 30), contextTemplate);
        // A refinement without references takes the page as its source. Operation 4 replaces the
        // dots of the page. With OR, the dots that became white would stay black. Only template 0
        // has adaptive pixels, hence the four extra bytes.
        append(data, segmentOf(3, 42, {},
                               joined({regionInfo(40, 30, 10, 50, 4),
                                       {std::uint8_t(contextTemplate)},
                                       contextTemplate == 0 ? Bytes{0xFF, 0xFF, 0xFF, 0xFF} : Bytes(),
                                       encoder.finish()})));
        expectPicture(after, data, PDFIMAGES, "refined page");
    }
}

TEST(Jbig2, DictionariesGoOnWithWhatOthersHaveLearned) {
    const DotPicture drawn = drawnPage(40, 12);
    const DotPicture symbols[] = {part(drawn, 0, 0, 10, 12), part(drawn, 10, 0, 10, 12),
                                  part(drawn, 20, 0, 10, 12), part(drawn, 30, 0, 10, 12)};
    // One encoder writes both dictionaries, so the statistics of the dots go on from the first to
    // the second.
    Jbig2Encoder encoder;
    Bytes data = pageSegment(40, 12);
    for (unsigned dictionary = 0; dictionary < 2; ++dictionary) {
        // Only the statistics of the dots are handed on. Those of the numbers start anew in each
        // dictionary.
        encoder.forgetNumbers();
        encoder.number("DH", 12);
        for (unsigned i = 0; i < 2; ++i) {
            // Widths are written as differences within a height: 10 and then 0 give two symbols of
            // width 10. The "DW" without a number ends the height.
            encoder.number("DW", i == 0 ? 10 : 0);
            encoder.picture(symbols[dictionary * 2 + i], 0);
        }
        encoder.number("DW", {});
        // The "EX" numbers are runs, in turn of symbols that aren't exported and of symbols that
        // are. The second dictionary also sees the two symbols of the first, and leaves them out
        // with a run of 2.
        encoder.number("EX", dictionary == 0 ? 0 : 2);
        encoder.number("EX", 2);
        // 0x200 keeps the statistics for later dictionaries, and 0x100 starts with those of the
        // dictionary referred to.
        const int flags = dictionary == 0 ? 0x200 : 0x100;
        append(data, segmentOf(dictionary + 1, 0, dictionary == 0 ? Bytes() : Bytes{1},
                               joined({dictionaryStart(flags, false, 2, 2), encoder.finish()})));
    }
    append(data, textSegment({1, 2}, drawn, 2, {0, 1, 2, 3}, 10));
    // The two programs that judge the other pictures can't decode a dictionary that uses the statistics of an
    // earlier one. PDF.js, tried by hand, shows this picture.
    EXPECT_TRUE(decode(data).picture == drawn);
}

// The first dictionary has the symbols `first` and `second`. The other dictionary makes three symbols of
// them: `first` beside `changed`, `second` beside `first`, and `changed` alone.
TEST(Jbig2, AggregatesShareWhatTheyHaveLearned) {
    const DotPicture drawn = drawnPage(20, 12);
    const DotPicture first = part(drawn, 0, 0, 10, 12), second = part(drawn, 10, 0, 10, 12);
    DotPicture changed = second;
    changed.set(3, 3, !changed.at(3, 3));
    changed.set(7, 9, !changed.at(7, 9));

    Jbig2Encoder encoder;
    encoder.number("DH", 12);
    encoder.number("DW", 10);
    encoder.picture(first, 0);
    encoder.number("DW", 0);
    encoder.picture(second, 0);
    encoder.number("DW", {});
    encoder.number("EX", 0);
    encoder.number("EX", 2);
    Bytes data = joined({pageSegment(50, 12),
                         segmentOf(1, 0, {}, joined({dictionaryStart(0, false, 2, 2), encoder.finish()}))});

    Jbig2Encoder aggregates;
    // The ids count the two symbols of the first dictionary and the three new ones, and 3 is the
    // smallest number of bits that is enough for five.
    constexpr int idBits = 3;  // for five symbols
    aggregates.number("DH", 12);
    for (const bool isFirst : {true, false}) {
        aggregates.number("DW", isFirst ? 20 : 0);
        // "AI" is the number of symbols put together. With 2, a small text region follows, coded
        // like the one in textSegment(), but with an "RI" after each id that says whether the
        // symbol is refined.
        aggregates.number("AI", 2);
        aggregates.number("DT", 0);
        aggregates.number("DT", 0);
        aggregates.number("FS", 0);
        aggregates.id(idBits, isFirst ? 0 : 1);
        aggregates.number("RI", 0);
        aggregates.number("DS", 1);
        aggregates.id(idBits, isFirst ? 1 : 0);
        aggregates.number("RI", isFirst ? 1 : 0);
        if (isFirst) {
            // The refined symbol keeps its size and its place, so all four differences are 0. They
            // have to come before the dots.
            for (const char* const kind : {"RDW", "RDH", "RDX", "RDY"}) {
                aggregates.number(kind, 0);
            }
            aggregates.refinement(changed, second, 0);
        }
        aggregates.number("DS", {});
    }
    // The width goes from 20 back to 10. A single symbol is written in a shorter form, without
    // strips, "RI" or size differences. It uses the same statistics for ids, offsets and refined
    // dots as the aggregates before it, so a decoder that keeps separate ones goes wrong here.
    aggregates.number("DW", -10);
    aggregates.number("AI", 1);
    aggregates.id(idBits, 1);
    aggregates.number("RDX", 0);
    aggregates.number("RDY", 0);
    aggregates.refinement(changed, second, 0);
    aggregates.number("DW", {});
    aggregates.number("EX", 2);
    aggregates.number("EX", 3);
    append(data, segmentOf(2, 0, {1}, joined({dictionaryStart(2, true, 3, 3), aggregates.finish()})));
    append(data, textSegment({2}, DotPicture(50, 12), 2, {0, 1, 2}, 10));

    DotPicture expected(50, 12);
    int x = 0;
    // The three new symbols are 20, 20 and 10 columns wide, which makes five pieces of 10 columns
    // and fills the 50 columns of the page.
    for (const DotPicture& symbol : {first, changed, second, first, changed}) {
        place(expected, symbol, x, 0);
        x += 10;
    }
    expectPicture(expected, data, PDFIMAGES, "aggregates");
}

TEST(Jbig2, PlacesSymbolsAtAllCorners) {
    const DotPicture drawn = drawnPage(40, 12);
    const DotPicture symbols[] = {part(drawn, 0, 0, 5, 7), part(drawn, 8, 3, 9, 7),
                                  part(drawn, 20, 0, 3, 12)};
    Jbig2Encoder encoder;
    // Heights are differences, too: 7 and then 5 give 7 and 12. The width starts from 0 again at
    // each new height, so the symbols are 5, 5 + 4 = 9 and 3 columns wide.
    encoder.number("DH", 7);
    encoder.number("DW", 5);
    encoder.picture(symbols[0], 0);
    encoder.number("DW", 4);
    encoder.picture(symbols[1], 0);
    encoder.number("DW", {});
    encoder.number("DH", 5);
    encoder.number("DW", 3);
    encoder.picture(symbols[2], 0);
    encoder.number("DW", {});
    encoder.number("EX", 0);
    encoder.number("EX", 3);
    const Bytes start =
        joined({pageSegment(60, 60),
                segmentOf(1, 0, {}, joined({dictionaryStart(0, false, 3, 3), encoder.finish()}))});
    // Strips are 1 << 2 = 4 rows high. "DT" counts in strips, and "IT" gives the row inside the
    // strip, from 0 to 3.
    constexpr int stripBits = 2;
    for (int corner = 0; corner < 4; ++corner) {
        for (const int transposed : {0, 1}) {
            for (const int isBlack : {0, 1}) {
                // Two strips of three symbols. The flags put each symbol one pixel nearer to the one before
                // it than "DS" says. On a black region, the white pixels of the symbols are drawn.
                Jbig2Encoder text;
                // The start value is negated: -1 gives row 4. Each "DT" of 3 then adds 12, so the
                // strips lie at 16 and 28. The second "FS" is added to the first one, so the
                // strips start at 6 and 6 + 5 = 11.
                text.number("DT", -1);
                for (int strip = 0; strip < 2; ++strip) {
                    text.number("DT", 3);
                    text.number("FS", 6 - strip);
                    for (const unsigned symbol : {0U, 1U, 2U}) {
                        text.number("IT", int(symbol) + strip);
                        text.id(2, symbol);
                        text.number("DS", symbol < 2 ? std::optional(4) : std::nullopt);
                    }
                }
                // The offset has five bits with a sign, so 31 means -1. isBlack is used twice: bit
                // 9 makes the region black, and bit 7 selects AND, which lets white dots show on
                // it.
                const int flags =
                    stripBits << 2 | corner << 4 | transposed << 6 | isBlack << 7 | isBlack << 9 | 31 << 10;
                const Bytes data = joined(
                    {start, segmentOf(2, 6, {1},
                                      joined({regionInfo(50, 50, 3, 5), bigEndianBytes(unsigned(flags), 2),
                                              bigEndianBytes(6, 4), text.finish()}))});
                const Outcome outcome = decode(data);
                EXPECT_EQ(outcome.result, 0);
                // There is no picture drawn by the test here, so the judge's picture is the
                // expected one. The last check makes sure that the two don't agree on an empty
                // page.
                EXPECT_TRUE(outcome.picture == judged(JBIG2DEC, data, DotPicture(60, 60)))
                    << corner << transposed << isBlack;
                EXPECT_FALSE(outcome.picture == DotPicture(60, 60));
            }
        }
    }
}

TEST(Jbig2, DrawsHalftones) {
    constexpr int columns = 7, rows = 6, side = 5;
    const DotPicture drawn = drawnPage(side * 5, side);
    for (const int patterns : {1, 3, 4, 5}) {
        FilterContTD fax;
        fax.type = FILTER_CCITT;
        fax.columns = side * patterns;
        // A negative k selects Group 4 coding. The patterns lie side by side in one picture, which
        // is written with this coding, and the first byte 1 of the dictionary says so.
        fax.k = -1;
        fax.encodedByteAlign = 0;
        fax.blackIs1 = 1;
        FilterOutput collective;
        ASSERT_EQ(encodeFilter(part(drawn, 0, 0, side * patterns, side).bits, fax, false, collective), 0);
        const Bytes dictionary = segmentOf(
            1, 16, {},
            joined({{1, side, side}, bigEndianBytes(unsigned(patterns) - 1, 4), collective.take()}));
        // The number of bits needed for the highest pattern number, for the counts in the list: 2
        // bits for 3 or 4 patterns, 3 bits for 5. A single pattern needs no planes at all.
        const int planes = patterns == 1 ? 0 : patterns <= 4 ? 2 : 3;
        for (const bool skips : {false, true}) {
            // The first column of patterns lies outside the region.
            constexpr int gridX = -256 * side, gridY = 512, stepX = 256 * side, stepY = 0;
            // Stays empty if nothing is skipped. Otherwise it marks the column outside the region,
            // which the decoder has to find out by itself from the grid. The encoder writes
            // nothing for these cells, so both have to agree on them.
            DotPicture skip(columns, rows);
            for (int row = 0; skips && row < rows; ++row) {
                skip.set(0, row, true);
            }
            DotPicture expected(40, 40);
            Jbig2Encoder encoder;
            const auto valueAt = [patterns](int x, int y) { return (x + 2 * y) % patterns; };
            // The highest plane comes first, and one encoder writes all planes, so they share
            // their statistics.
            for (int plane = planes; plane-- > 0;) {
                DotPicture bits(columns, rows);
                for (int i = 0; i < columns * rows; ++i) {
                    const int x = i % columns, y = i / columns;
                    // The values are written in Gray code, where neighbours differ in one bit. 2
                    // becomes 2 ^ 1 = 3, and 4 becomes 4 ^ 2 = 6, so the planes of the value 4 are
                    // 1, 1 and 0.
                    const int gray = valueAt(x, y) ^ valueAt(x, y) >> 1;
                    bits.set(x, y, !skip.at(x, y) && (gray >> plane & 1) != 0);
                }
                encoder.picture(bits, 0, false, skip);
            }
            for (int i = 0; i < columns * rows; ++i) {
                const int x = i % columns, y = i / columns;
                place(expected, part(drawn, valueAt(x, y) * side, 0, side, side), (x - 1) * side,
                      2 + y * side);
            }
            // The flag 8 turns on skipping. The negative start is written as an unsigned number
            // with the same 32 bits: -1280 becomes 0xFFFFFB00.
            const Bytes region = joined({regionInfo(40, 40),
                                         {std::uint8_t(skips ? 8 : 0)},
                                         bigEndianBytes(columns, 4),
                                         bigEndianBytes(rows, 4),
                                         bigEndianBytes(std::uint32_t(gridX), 4),
                                         bigEndianBytes(gridY, 4),
                                         bigEndianBytes(stepX, 2),
                                         bigEndianBytes(stepY, 2),
                                         encoder.finish()});
            expectPicture(expected, joined({pageSegment(40, 40), dictionary, segmentOf(2, 22, {1}, region)}),
                          JBIG2DEC, std::to_string(patterns) + " patterns");
        }
    }
}

TEST(Jbig2, ReadsNumbersOfAllSizes) {
    // Longer forms of the code begin at the magnitudes 4, 20, 84, 340 and 4436, so the list has
    // numbers on both sides of these borders. The empty one is the value "out-of-band".
    const std::optional<int> numbers[] = {0,    3,    4,    -5, 19,    20,     83,        84,        339,
                                          -340, 4435, 4436, {}, -4436, 100000, INT32_MAX, -INT32_MAX};
    Jbig2Encoder encoder;
    for (const auto& number : numbers) {
        encoder.number("", number);
    }
    const Bytes data = encoder.finish();
    jbig2::Budget budget(limit);
    jbig2::ArithDecoder decoder(data, budget);
    // One object reads the whole list, since its statistics adapt with each number, just like
    // those the encoder keeps under one name.
    jbig2::IntegerDecoder integers;
    for (const auto& number : numbers) {
        EXPECT_EQ(integers.decodeInteger(decoder), number);
    }
}

TEST(Jbig2, ReadsHuffmanCodes) {
    using jbig2::HuffmanLine;
    jbig2::Budget budget(limit);
    const auto values = [&budget](const jbig2::HuffmanTable& table, const Bytes& data, int count) {
        jbig2::HuffmanReader reader(data, budget);
        std::vector<std::optional<std::int64_t>> found;
        while (count-- > 0) {
            found.push_back(reader.decodeHuffman(table));
        }
        return found;
    };
    using Values = std::vector<std::optional<std::int64_t>>;
    // Lines for lower and higher numbers have offsets of 32 bits: these 30 zeros and two more
    // digits.
    const std::string zeros(30, '0');
    // The codes are 0, 10, 110 and 111, with ranges that start at 0, 16, 272 and 65808. So "0
    // 0101" is 0 + 5, and "10 00000001" is 16 + 1.
    EXPECT_EQ(values(jbig2::HuffmanTable(jbig2::standardLines(1)),
                     bits("0 0101 10 00000001 110 0000000000000011 111" + zeros + "10"), 4),
              (Values{5, 17, 272 + 3, 65808 + 2}));

    // A table with four codes of two bits each: for numbers from -2 to 5, for lower numbers, for higher
    // numbers, and for the value "out-of-band".
    const Bytes segment = {0x01 | 1 << 1 | 1 << 4, 0xFF, 0xFF, 0xFF, 0xFE, 0, 0, 0, 6, 0xBA, 0x80};
    const jbig2::SharedTable table = jbig2::readCodeTable(segment, budget);
    // Offsets of lower numbers are subtracted: the range ends at -3, and the offset 1 gives -4.
    // The higher numbers start at 6, and the offset 1 gives 7.
    EXPECT_EQ(values(*table, bits("00 010 01" + zeros + "01 10" + zeros + "01 11"), 4),
              (Values{0, -4, 7, {}}));

    // Codes up to 32 bits. The last two differ in the last bit only.
    std::vector<HuffmanLine> lines;
    for (int length = 1; length <= 32; ++length) {
        // The code of length n is n - 1 ones and a zero. So 31 ones and a zero give 32, 32 ones
        // give 33, 16 ones and a zero give 17, and the next zero gives 1.
        lines.push_back({length, 0, length});
    }
    lines.push_back({32, 0, 33});
    const jbig2::HuffmanTable deep(lines);
    EXPECT_EQ(values(deep, {0xFF, 0xFF, 0xFF, 0xFE, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0x00}, 4),
              (Values{32, 33, 17, 1}));
    // The codes above already use up all bit sequences, so there is no room for another one of any
    // length.
    lines.push_back({20, 0, 34});
    EXPECT_THROW(jbig2::HuffmanTable{lines}, jbig2::JBIG2_RESULT);
}

TEST(Jbig2, DrawsRegionsAsTheySay) {
    DotPicture half(16, 4);
    for (int i = 0; i < 32; ++i) {
        half.set(i % 8, i / 8, true);
    }
    // Returns the first row of the page, which is two bytes for 16 columns. The segment of type 52
    // has to be passed over, and the two bytes after the end of the file (type 51) must not count
    // as a broken segment.
    const auto drawn = [&half](int pageFlags, int x, int y, int operation) {
        Jbig2Encoder encoder;
        encoder.picture(half, 0);
        const Bytes region =
            joined({regionInfo(16, 4, x, y, operation), genericStart(0, false), encoder.finish()});
        const Outcome outcome = decode(joined({pageSegment(16, 4, pageFlags),
                                               segmentOf(1, 39, {}, region),
                                               segmentOf(2, 52, {}, {1, 2, 3}),
                                               segmentOf(3, 51, {}, {}),
                                               {1, 2}}));
        EXPECT_EQ(outcome.result, 0);
        return Bytes(outcome.picture.bits.begin(), outcome.picture.bits.begin() + 2);
    };
    // The page flag 4 makes the page black at first. The operations 0 to 4 are OR, AND, XOR, XNOR
    // and REPLACE, and they change only the dots under the region. With {4, 3, 0, 1}, the columns
    // 0 to 2 stay black, 3 to 10 are black in both, and 11 to 15 become white: 0xFF 0xE0.
    const struct {
        int pageFlags, x, y, operation;
        Bytes row;
    } cases[] = {
        {0, 0, 0, 0, {0xFF, 0}},     {0, 3, 0, 0, {0x1F, 0xE0}}, {0, -3, -3, 0, {0xF8, 0}},
        {0, 12, 0, 0, {0, 0x0F}},    {0, 0, 4, 0, {0, 0}},       {4, 0, 0, 0, {0xFF, 0xFF}},
        {4, 0, 0, 1, {0xFF, 0}},     {4, 3, 0, 1, {0xFF, 0xE0}}, {4, 0, 0, 2, {0, 0xFF}},
        {4, 0, 0, 3, {0xFF, 0}},     {0, 3, 0, 3, {0, 0x1F}},    {4, 0, 0, 4, {0xFF, 0}},
        {4, -4, 0, 4, {0xF0, 0x0F}}, {0, 0, 0, 6, {0xFF, 0}},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(drawn(one.pageFlags, one.x, one.y, one.operation), one.row)
            << one.pageFlags << " " << one.x << " " << one.operation;
    }
}

TEST(Jbig2, ReportsFaults) {
    Jbig2Encoder encoder;
    const Bytes page = pageSegment(8, 8);
    const Bytes refinement = joined({regionInfo(8, 8), Bytes(20)});
    // The four zero bytes are the highest pattern number, so there is one pattern of 4 by 4 dots.
    const Bytes pattern = segmentOf(5, 16, {}, joined({{0, 4, 4}, Bytes(4), Bytes(10)}));
    // With all bytes zero, the grid has no columns and no rows. That is valid, so the same region
    // gives 0 as soon as it refers to a pattern dictionary.
    const Bytes halftone = joined({regionInfo(8, 8), Bytes(30)});
    // Among the dictionary flags, 9 and 13 both select Huffman coding. The two bits for the height
    // table are 2 in the first, which is reserved, and 3 in the second, which asks for a table of
    // its own. In the last case, the bits 10 10 ... give nine lines a prefix of one bit each, but
    // there are only two such codes.
    const struct {
        const char* what;
        Bytes data;
        int expected;
    } cases[] = {
        {"no data", {}, 6},
        {"a cut header", {0, 0, 0}, 6},
        {"data that is missing", joined({page, segmentOf(1, 38, {}, {}, 100)}), 6},
        {"a region without a page", genericSegment(encoder, DotPicture(8, 8)), 6},
        {"the end of a page that never began", segmentOf(1, 49, {}, {}), 6},
        {"a refinement of two regions", joined({page, segmentOf(1, 42, {5, 6}, refinement)}), 2},
        {"a refinement of a pattern dictionary", joined({page, pattern, segmentOf(6, 42, {5}, refinement)}),
         3},
        {"a refinement of a missing region", joined({page, segmentOf(6, 42, {5}, refinement)}), 3},
        {"a halftone without patterns", joined({page, segmentOf(6, 22, {}, halftone)}), 3},
        {"a halftone with patterns", joined({page, pattern, segmentOf(6, 22, {5}, halftone)}), 0},
        {"too short a dictionary", joined({page, segmentOf(1, 0, {}, Bytes(9))}), 6},
        {"too short a text region", joined({page, segmentOf(1, 6, {}, Bytes(16))}), 6},
        {"a dictionary that chooses a reserved table",
         joined({page, segmentOf(1, 0, {}, joined({{0, 9}, Bytes(30)}))}), 6},
        {"a custom table that is missing", joined({page, segmentOf(1, 0, {}, joined({{0, 13}, Bytes(30)}))}),
         6},
        {"a table with too many codes",
         joined({page, segmentOf(1, 53, {}, joined({{0}, Bytes(4), bigEndianBytes(9, 4), Bytes(30, 0xAA)}))}),
         6},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(decode(one.data).result, one.expected) << one.what;
    }
    FilterContTD filter;
    filter.type = FILTER_JBIG2;
    FilterOutput output;
    // The filter reports a failure of the decoder with its own code, not with the codes of the
    // list above.
    EXPECT_EQ(decodeFilter(Bytes{1, 2, 3}, filter, output), 11);
}

// Each file has about a hundred bytes. But the sizes and counts in it ask for gigabytes of memory, or for
// billions of steps.
TEST(Jbig2, LargeNumbersEndAtTheLimit) {
    constexpr std::uint32_t most = 0xFFFFFFFF;
    const Bytes all(4, 0xFF);
    const Bytes page = pageSegment(64, 64);
    const Bytes pattern = segmentOf(5, 16, {}, joined({{0, 4, 4}, Bytes(4), Bytes(10)}));
    // The numbers reach the limit in different ways: by the size of a page, region or pattern, by
    // the count of symbols, or by the number of steps. The halftone with the flag 8 has a grid of
    // 65536 by 65536 cells, which is 2^32 cells to check for skipping. The last case is a segment
    // header whose long form asks for 0x1FFFFFFF references.
    const Bytes cases[] = {
        pageSegment(most, most),
        pageSegment(1, 0x7FFFFFFF),
        joined({pageSegment(64, most), segmentOf(2, 50, {}, all)}),
        joined(
            {page, segmentOf(1, 38, {}, joined({regionInfo(most, most), genericStart(0, false), Bytes(9)}))}),
        joined({page,
                segmentOf(1, 38, {}, joined({regionInfo(1, 0x7FFFFFFF), genericStart(0, true), Bytes(9)}))}),
        joined({page, segmentOf(1, 0, {}, dictionaryStart(0, false, most, most))}),
        joined({page, segmentOf(1, 0, {}, joined({{0, 1}, all, all, Bytes(9, 0x55)}))}),
        joined({page, segmentOf(1, 16, {}, joined({{0, 255, 255}, all, Bytes(9)}))}),
        joined({page, segmentOf(1, 6, {}, joined({regionInfo(64, 64), {0, 0}, all, Bytes(9)}))}),
        joined(
            {page, pattern, segmentOf(6, 22, {5}, joined({regionInfo(64, 64), {0}, all, all, Bytes(20)}))}),
        joined(
            {page, pattern,
             segmentOf(6, 22, {5}, joined({regionInfo(64, 64), {8}, {0, 1, 0, 0, 0, 1, 0, 0}, Bytes(20)}))}),
        joined({{0, 0, 0, 1, 0, 0xFF, 0xFF, 0xFF, 0xFF}, Bytes(20)}),
    };
    FilterContTD filter;
    filter.type = FILTER_JBIG2;
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        FilterOutput output(16 << 20);
        EXPECT_EQ(decodeFilter(cases[i], filter, output), 11) << i;
        // A failed run must not leave part of a picture in the output.
        EXPECT_EQ(output.size(), 0U);
    }
}

// Each file uses different features of JBIG2. All files except two show the same picture.
TEST(Jbig2, ReadsPicturesOfRealFiles) {
    const std::string folder = QUILLMARK_CORPUS;
    if (!std::filesystem::exists(folder + "/pdfjs-bitmap-customat.pdf")) {
        GTEST_SKIP() << "the files are not here";
    }
    const DotPicture expected = pdfImages(folder + "/pdfjs-bitmap-customat.pdf").at(0);
    std::size_t pictures = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const std::string name = entry.path().filename();
        const bool isOfOnePicture = name.starts_with("pdfjs-bitmap-") ||
                                    name == "pdfjs-issue17871_bottom_right.pdf" ||
                                    name == "pdfjs-issue20439.pdf";
        const bool isOther = name == "pdfjs-issue12963.pdf" || name == "pdfjs-jbig2_file_header.pdf";
        if (!isOfOnePicture && !isOther) {
            continue;
        }
        // A file of the first group may contain just one JBIG2 picture, as there is one expected
        // picture for it. For the other two files, the expected pictures are the ones that
        // pdfimages shows.
        std::vector<DotPicture> seen = isOther ? pdfImages(entry.path()) : std::vector{expected};
        const TemporaryFolder extracted;
        ASSERT_EQ(runTool({"pdfimages", "-all", entry.path(), extracted.file("i")}).exitCode, 0);
        // A directory is listed in no fixed order. The set sorts the names, which pdfimages
        // numbers, so the pictures come in the order of the file.
        std::set<std::string> files;
        for (const auto& file : std::filesystem::directory_iterator(extracted.path())) {
            files.insert(file.path());
        }
        std::size_t next = 0;
        for (const std::string& file : files) {
            if (!file.ends_with(".jb2e")) {
                continue;
            }
            // Has to stop the test, because seen[next] below would otherwise read past the end.
            ASSERT_LT(next, seen.size()) << name;
            if (name == "pdfjs-jbig2_file_header.pdf") {  // pdfimages doesn't expect a file header
                ASSERT_EQ(runTool({"jbig2dec", "-t", "pbm", "-o", extracted.file("o"), file}).exitCode, 0);
                seen[next] = readPbm(readFile(extracted.file("o")));
            }
            // pdfimages writes the globals beside the data, with the last letter changed from
            // "jb2e" to "jb2g". Not all pictures have them, and without the file the length is 0.
            const std::string globalsFile = file.substr(0, file.size() - 1) + "g";
            const std::string data = readFile(file);
            const std::string globals = files.count(globalsFile) != 0 ? readFile(globalsFile) : "";
            FilterContTD filter;
            filter.type = FILTER_JBIG2;
            // The filter only points to these bytes, so the string has to live until
            // decodeFilter() is done.
            filter.jbig2Globals = reinterpret_cast<const std::uint8_t*>(globals.data());
            filter.jbig2GlobalsLength = static_cast<std::int32_t>(globals.size());
            FilterOutput output;
            EXPECT_EQ(decodeFilter(Bytes(data.begin(), data.end()), filter, output), 0) << name;
            EXPECT_TRUE(DotPicture(seen[next].columns, seen[next].rows, output.take(), 1) == seen[next])
                << name;
            ++next;
            ++pictures;
        }
    }
    // The fixed total shows if a file is missing or if pictures weren't extracted, since the loops
    // above would pass over both in silence. It has to change when matching files are added.
    EXPECT_EQ(pictures, 26U + 7 + 1);
}
