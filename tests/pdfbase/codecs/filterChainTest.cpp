/*
 * Runs whole filter chains over PDF streams and plain bytes and compares the results with known
 * bytes, with qpdf's output or with error codes. The helpers build the PDF objects by hand:
 * streamOf() joins a filter, its parameters and the content, and decode() reads a chain from the
 * stream's dictionary and applies it to that stream. The later tests need no dictionary: they fill
 * a PDFFilter through addFilter() and call it directly, which lets them check limits and encoding.
 * Where sample encoders make the input, the expected result is the data that went into them.
 */
#include "pdfbase/codecs/filterChain.h"

#include <gtest/gtest.h>

#include <random>
#include <sstream>
#include <string>

#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/dictionary.h"
#include "pdfbase/object/reference.h"
#include "pdfbase/object/stream.h"
#include "sampleEncoders.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

using Object = PDFSmartPtr<PDFObject>;
using Numbers = std::vector<std::pair<const char*, int>>;

Object name(const char* text) {
    return Object(new PDFName(text));
}
Object arrayOf(std::vector<Object> elements) {
    auto* array = new PDFObjectArray;
    array->elements = std::move(elements);
    return Object(array);
}
// `held` owns the dictionary before the first value goes in, so it is released on every way out.
// An empty list gives an empty dictionary, not a null object, and streamOf() then stores it as
// /DecodeParms.
Object dictionaryOf(const Numbers& numbers) {
    auto* dictionary = new PDFDictionary;
    const Object held(dictionary);
    for (const auto& [key, number] : numbers) {
        dictionary->setValue(PDFName(key), number);
    }
    return held;
}

// Encodes with one filter whose other fields keep their defaults. The check is an EXPECT because
// gtest's ASSERT macros need a function that returns void, so after a failure the test goes on
// with the bytes it got.
Bytes encoded(int type, const Bytes& data) {
    FilterContTD filter;
    filter.type = type;
    FilterOutput output;
    EXPECT_EQ(encodeFilter(data, filter, true, output), 0);
    return output.take();
}

// A null filter or null parameters leave the entry out altogether. That is a different case from
// storing a PDFNull.
PDFSmartPtr<PDFStream> streamOf(const Object& filter, const Object& parameters, const Bytes& content) {
    auto* dictionary = new PDFDictionary;
    auto stream = makeObject<PDFStream>(dictionary);
    if (filter) {
        dictionary->store(PDFName("/Filter"), filter.get());
    }
    if (parameters) {
        dictionary->store(PDFName("/DecodeParms"), parameters.get());
    }
    // The length is made up. AFailureChangesNothing looks for 4711 afterwards to see that the
    // dictionary was left alone.
    dictionary->store(PDFName("/Length"), new PDFNumeric(4711));
    // The mark is cleared after the last entry is stored, so that a later hasChanges() tells only
    // what came after the dictionary was built.
    dictionary->setModified(false);
    stream->storeContent(content);
    return stream;
}

// filterStream() puts the decoded bytes into the stream itself, so a caller reads them with
// bytes() afterwards. The return value is the error code, 0 for success.
int decode(PDFStream& stream) {
    PDFFilter chain;
    chain.read(stream.getParam());
    return chain.filterStream(stream);
}

}  // namespace

// qpdf must be able to decode all streams, and our decoders must give the same bytes as qpdf.
TEST(FilterChain, AgreesWithQpdf) {
    // The fixed seed gives the same bytes in each run, so a failing case can be repeated.
    std::mt19937 random(5);
    Bytes noise(3000), steps(3000);
    for (std::size_t i = 0; i < noise.size(); ++i) {
        noise[i] = static_cast<std::uint8_t>(random());
        // Neighbouring values are equal or close, which gives repetitions that `noise` lacks. The
        // value wraps at a byte: i = 1792 gives 256 to 258, stored as 0 to 2.
        steps[i] = static_cast<std::uint8_t>(i / 7 + random() % 3);
    }
    struct Case {
        const char* filter;
        Numbers parameters;
        Bytes encoded;
    };
    std::vector<Case> cases;
    const std::pair<const char*, int> ours[] = {{"/FlateDecode", FILTER_FLATE},
                                                {"/ASCIIHexDecode", FILTER_ASCIIHEX},
                                                {"/ASCII85Decode", FILTER_ASCII85},
                                                {"/RunLengthDecode", FILTER_RUNLENGTH}};
    for (const auto& [filter, type] : ours) {
        // The last two are edge cases. 1000 zeros are 250 groups that ASCII85 writes as "z", and a
        // single byte leaves an incomplete last group.
        for (const Bytes& data : {noise, steps, Bytes(1000, 0), Bytes{1}}) {
            cases.push_back({filter, {}, encoded(type, data)});
        }
    }
    for (const int early : {0, 1}) {
        cases.push_back({"/LZWDecode", {{"/EarlyChange", early}}, encodeLzw(steps, {false, early == 1})});
    }
    // Without the parameter, the PDF default of 1 for /EarlyChange has to apply.
    cases.push_back({"/LZWDecode", {}, encodeLzw(Bytes(9000, 'x'))});
    for (const int pixel : {1, 2, 3, 4, 6}) {
        for (int row = 0; row <= 5; ++row) {
            // `pixel` is the number of bytes in a pixel. Sizes 4 and 6 become 2 and 3 colours of
            // 16 bits, and sizes 1, 2 and 3 become as many colours of 8 bits. A row has 20 * pixel
            // bytes before its tag is added.
            const int bits = pixel % 2 == 0 && pixel > 2 ? 16 : 8;
            const Samples samples{20, pixel * 8 / bits, bits};
            // /Predictor stays 15 whatever `row` is: in PDF a PNG value only announces that each
            // row begins with a tag naming its own method.
            const Numbers parameters = {{"/Predictor", 15},
                                        {"/Columns", samples.columns},
                                        {"/Colors", samples.colors},
                                        {"/BitsPerComponent", bits}};
            cases.push_back(
                {"/FlateDecode", parameters, encoded(FILTER_FLATE, predictPng(noise, samples, row))});
        }
    }
    // With 21 columns of 1, 2 or 4 bits, a row ends inside a byte: 21 bits take 3 bytes, 42 bits
    // take 6, and 84 bits take 11. The decoder has to start the next row at a whole byte.
    for (const Samples samples : {Samples{21, 1, 1}, Samples{21, 1, 2}, Samples{21, 1, 4}, Samples{20, 1, 8},
                                  Samples{20, 3, 8}, Samples{20, 1, 16}, Samples{20, 3, 16}}) {
        cases.push_back({"/LZWDecode",
                         {{"/Predictor", 2},
                          {"/Columns", samples.columns},
                          {"/Colors", samples.colors},
                          {"/BitsPerComponent", samples.bits}},
                         encodeLzw(predictTiff(noise, samples))});
    }

    constexpr int firstStream = 10;
    PdfBuilder pdf = PdfBuilder::withPages(1);
    std::vector<std::string> dictionaries;
    for (const Case& one : cases) {
        std::string parameters;
        for (const auto& [key, number] : one.parameters) {
            parameters += std::string(key) + " " + std::to_string(number) + " ";
        }
        dictionaries.push_back(std::string("/Filter ") + one.filter +
                               (parameters.empty() ? "" : " /DecodeParms <<" + parameters + ">>"));
        // The dictionary was added just before, hence the - 1: case 0 becomes object 10. The loop
        // below relies on the same numbering when it asks for object i + firstStream.
        pdf.objects[firstStream + static_cast<int>(dictionaries.size()) - 1] =
            streamObject(dictionaries.back(), {one.encoded.begin(), one.encoded.end()});
    }
    const TemporaryFolder folder;
    const std::string path = folder.file("streams.pdf");
    writeFile(path, pdf.build());
    for (std::size_t i = 0; i < cases.size(); ++i) {
        const ToolResult judge = runTool(
            {"qpdf", "--show-object=" + std::to_string(i + firstStream), "--filtered-stream-data", path});
        ASSERT_EQ(judge.exitCode, 0) << judge.errors;
        // Each case holds data, so empty output would mean that nothing was really compared.
        ASSERT_FALSE(judge.output.empty());
        // This stream is built in memory and not read from the PDF file. A case without parameters
        // gets an empty /DecodeParms here, while the file leaves the entry out; both must decode
        // alike.
        const auto stream =
            streamOf(name(cases[i].filter), dictionaryOf(cases[i].parameters), cases[i].encoded);
        EXPECT_EQ(decode(*stream), 0);
        const auto bytes = stream->bytes();
        // Comparing inside EXPECT_TRUE keeps thousands of bytes out of the failure message, which
        // names the dictionary instead.
        EXPECT_TRUE(std::string(bytes.begin(), bytes.end()) == judge.output) << dictionaries[i];
    }
}

TEST(FilterChain, GivesEachFilterItsParameters) {
    const Bytes data = bytesOf("abcdefghijabcdefghij");
    // The 20 bytes make 4 rows of 5, and each row gets a tag in front, so 24 bytes are compressed.
    // Wrong parameters show at once, since the tags would stay in the output.
    const Bytes predicted = predictPng(data, {5, 1, 8}, 2);
    const Bytes zipped = encoded(FILTER_FLATE, predicted);
    const Bytes hex = encoded(FILTER_ASCIIHEX, zipped);
    const Object png = dictionaryOf({{"/Predictor", 12}, {"/Columns", 5}});
    const Object flate = name("/FlateDecode"), hexName = name("/ASCIIHexDecode");
    const Object null(new PDFNull);
    // A null in the parameter array keeps the place of a filter without parameters; skipping it
    // would hand `png` to the wrong filter. If Flate gets no parameters, the predicted rows come
    // out with their tags, which is `predicted`. /Crypt passes its data on unchanged. ASCII85 data
    // may lack "~>" when it ends with a full group, as "9jqo^" does.
    const struct {
        const char* what;
        Object filter, parameters;
        Bytes content;
        Bytes expected;
    } cases[] = {
        {"a name and a dictionary", flate, png, zipped, data},
        {"two arrays", arrayOf({flate}), arrayOf({png}), zipped, data},
        {"a name and an array", flate, arrayOf({png}), zipped, data},
        {"parameters for the second filter only", arrayOf({hexName, flate}), arrayOf({null, png}), hex, data},
        {"one dictionary for two filters", arrayOf({hexName, flate}), png, hex, data},
        {"no parameters for the second filter", arrayOf({hexName, flate}), arrayOf({null}), hex, predicted},
        {"a predictor for ASCIIHex, which ignores it", hexName, png, encoded(FILTER_ASCIIHEX, data), data},
        {"an encryption filter", arrayOf({name("/Crypt"), flate}), arrayOf({null, png}), zipped, data},
        {"no filter", {}, {}, data, data},
        {"no end mark", name("/ASCII85Decode"), {}, bytesOf("9jqo^"), bytesOf("Man ")},
    };
    for (const auto& one : cases) {
        const auto stream = streamOf(one.filter, one.parameters, one.content);
        EXPECT_EQ(decode(*stream), 0) << one.what;
        EXPECT_EQ(Bytes(stream->bytes().begin(), stream->bytes().end()), one.expected) << one.what;
        // This also holds for the case without a filter, where the content stays as it was.
        EXPECT_TRUE(stream->isDecodedStream());
        EXPECT_FALSE(stream->hasChanges()) << "looking at a stream is no edit";
    }
}

// Every step goes through a reference: both arrays, the second filter name, its parameters and the
// number in /Columns. If the 5 were not found, the predictor would cut the rows at wrong places.
TEST(FilterChain, FollowsReferences) {
    const Bytes data = bytesOf("abcdefghijabcdefghij");
    const Bytes hex = encoded(FILTER_ASCIIHEX, encoded(FILTER_FLATE, predictPng(data, {5, 1, 8}, 2)));
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[10] = streamObject("/Filter 11 0 R /DecodeParms 13 0 R", {hex.begin(), hex.end()});
    pdf.objects[11] = "[/ASCIIHexDecode 12 0 R]";
    pdf.objects[12] = "/FlateDecode";
    pdf.objects[13] = "[null 14 0 R]";
    pdf.objects[14] = "<</Predictor 12 /Columns 15 0 R>>";
    pdf.objects[15] = "5";
    std::istringstream file(pdf.build());
    PDFDocument document;
    ASSERT_EQ(document.load(file), LOAD_DONE);
    auto* stream = objectAs<PDFStream>(PDFIndirect(10, 0, &document).parse(&document));
    ASSERT_NE(stream, nullptr);
    EXPECT_EQ(decode(*stream), 0);
    EXPECT_EQ(Bytes(stream->bytes().begin(), stream->bytes().end()), data);
    EXPECT_FALSE(stream->hasChanges());
}

// In some chains the first filter succeeds and a later one fails: ASCIIHex gives "not compressed",
// which Flate refuses with 8 and a second ASCIIHex with 10. The half decoded bytes must not reach
// the stream.
TEST(FilterChain, AFailureChangesNothing) {
    const Object hexName = name("/ASCIIHexDecode"), flate = name("/FlateDecode");
    const Bytes hex = encoded(FILTER_ASCIIHEX, bytesOf("not compressed"));
    // This reference has no document, so its target can't be found. That must give an error and
    // not count as a missing filter, or the packed bytes would pass as decoded ones.
    const Object lost(new PDFIndirect(5, 0, nullptr));
    const struct {
        Object filter, parameters;
        int expected;
        Bytes content = {};  // when empty, `hex` is used
    } cases[] = {
        {name("/ASCII85Decode"), {}, 9, bytesOf("87cURDz]i,\"Ebo80~>")},  // "z" is wrong within a group
        {name("/ASCII85Decode"), {}, 9, bytesOf("87cURDz]i,\"Ebo80")},
        {arrayOf({hexName, flate}), {}, 8},
        {arrayOf({hexName, hexName}), {}, 10},
        {arrayOf({hexName, name("/ASCII85Decode"), name("/DCTDecode")}), {}, 2000},
        {arrayOf({hexName, Object(new PDFNumeric(1))}), {}, 2000},
        {name("/AHx"), {}, 2000},
        {name("/JPXDecode"), {}, 2000},
        {name("/CCITTFaxDecode"), dictionaryOf({{"/K", 1}}), 5},
        {name("/JBIG2Decode"), {}, 2000},
        {lost, {}, 2000},
        {arrayOf({lost}), {}, 2000},
        {arrayOf(std::vector<Object>(1000, name("/Crypt"))), {}, 2000},  // more than anybody needs
    };
    for (const auto& one : cases) {
        const Bytes& content = one.content.empty() ? hex : one.content;
        const auto stream = streamOf(one.filter, one.parameters, content);
        EXPECT_EQ(decode(*stream), one.expected);
        EXPECT_EQ(Bytes(stream->bytes().begin(), stream->bytes().end()), content);
        EXPECT_FALSE(stream->isDecodedStream());
        EXPECT_EQ(numberIn(stream->getParam()->getValueOf(PDFName("/Length")))->getInt(), 4711);
    }
}

TEST(FilterChain, CountsWhatIsUnpackedOnTheWay) {
    constexpr std::size_t size = 100'000;
    const Bytes blanks = encoded(FILTER_FLATE, Bytes(size, ' '));
    // The last byte belongs to zlib's checksum, so the fault only shows after all 100,000 bytes
    // are unpacked. That work has to be counted although the result is an error.
    Bytes wrongSum = blanks;
    wrongSum.back() ^= 1;
    // In the first case ASCIIHex skips all the blanks, so the output is empty after 100,000 bytes
    // of work. In the last case 2000 filters get no data at all, and yet the work must reach
    // 100,000: each has to count for 50 bytes on average.
    const struct {
        std::vector<FilterContTD> filters;
        Bytes stored;
        int expected;
    } cases[] = {
        {{{.type = FILTER_FLATE}, {.type = FILTER_ASCIIHEX}}, blanks, FILTER_SUCCESS},
        {{{.type = FILTER_FLATE}}, wrongSum, FILTER_DATA_ERROR},
        {{{.type = FILTER_FLATE, .columns = 2 * size, .predictor = 12}}, blanks, FILTER_DATA_ERROR},
        {std::vector<FilterContTD>(2000, {.type = FILTER_FLATE}), {}, FILTER_SUCCESS},
    };
    for (const auto& one : cases) {
        PDFFilter chain;
        for (unsigned index = 0; index < one.filters.size(); ++index) {
            chain.addFilter(index, one.filters[index]);
        }
        Bytes unpacked;
        const CountedDecoding whole(chain, one.stored, unpacked, 2 * size);
        EXPECT_EQ(whole.result, one.expected);
        EXPECT_TRUE(unpacked.empty());
        EXPECT_GE(whole.work, size);
        // Half of the work isn't enough for any of the cases, so each must stop early, and before
        // it exceeds the limit.
        const CountedDecoding limited(chain, one.stored, unpacked, size / 2);
        EXPECT_EQ(limited.result, FILTER_NO_MEMORY);
        EXPECT_LE(limited.work, size / 2);
    }
}

TEST(FilterChain, EndsWhenThousandsOfFiltersHandOnTheData) {
    const Bytes data(100'000, 0xFF);  // decoding RunLength gives the same bytes again
    // A pair FF FF means 257 - 255 = 2 copies of FF, so no step changes the size and a limit on
    // the output alone would never stop the chain. Four filters handle 400,000 bytes and must
    // still pass with a limit of 100,000; 2000 filters would handle 200 million.
    for (const auto& [filters, expected] : {std::pair(4U, FILTER_SUCCESS), {2000U, FILTER_NO_MEMORY}}) {
        PDFFilter chain;
        for (unsigned index = 0; index < filters; ++index) {
            chain.addFilter(index, {.type = FILTER_RUNLENGTH});
        }
        Bytes unpacked;
        EXPECT_EQ(chain.decode(data, unpacked, data.size()), expected) << filters;
        EXPECT_EQ(unpacked, expected == FILTER_SUCCESS ? data : Bytes());
    }
}

TEST(FilterChain, EncodesWhatItDecodes) {
    const Bytes data = bytesOf("some text, some text");
    PDFFilter chain;
    FilterContTD filter;
    for (const int type : {FILTER_ASCII85, FILTER_FLATE}) {
        filter.type = type;
        // The position comes from 10 - type and not from the order of the calls. A type above 10
        // would wrap to a huge unsigned position.
        chain.addFilter(static_cast<unsigned>(10 - type), filter);
    }
    const auto packed = chain.encode(data);
    ASSERT_TRUE(packed);
    Bytes unpacked;
    EXPECT_EQ(chain.decode(*packed, unpacked), 0);
    EXPECT_EQ(unpacked, data);
    // The limit is 19 for 20 bytes of data, so one byte too many is already refused.
    EXPECT_EQ(chain.decode(*packed, unpacked, data.size() - 1), 2);

    std::string text;
    for (int number = 0; number < 5000; ++number) {
        text += "the line with the number " + std::to_string(number * number) + "\n";
    }
    std::vector<std::size_t> sizes;
    // Quality 0 must act like 9. Passed on to zlib as a level, 0 would store the text without
    // compressing it.
    for (const int quality : {1, 9, 0}) {
        PDFFilter level;
        level.addFilter(0, {.type = FILTER_FLATE, .quality = quality});
        sizes.push_back(level.encode(bytesOf(text))->size());
    }
    EXPECT_GT(sizes[0], sizes[1]);
    EXPECT_EQ(sizes[1], sizes[2]);

    // defilterStreamType() writes the encoded data over the original. The buffer must have 128 bytes more
    // than the original, and a longer result is refused.
    PDFFilter flate;
    filter.type = FILTER_FLATE;
    // The only filter sits at position 1, so a chain need not begin at 0.
    flate.addFilter(1, filter);
    std::string buffer(1000 + 128, 'x');
    unsigned length = 1000;
    EXPECT_EQ(flate.defilterStreamType(buffer.data(), length, true), 0);
    EXPECT_EQ(Bytes(buffer.begin(), buffer.begin() + length), encoded(FILTER_FLATE, Bytes(1000, 'x')));

    PDFFilter hex;
    filter.type = FILTER_ASCIIHEX;
    hex.addFilter(0, filter);
    std::string full(129 + 128, 'x');
    const std::string before = full;
    length = 129;  // the result needs 258 bytes, but `full` has only 257
    EXPECT_EQ(hex.defilterStreamType(full.data(), length, true), 2);
    EXPECT_EQ(length, 129U);
    EXPECT_EQ(full, before);

    // We can't encode with LZW or with a predictor. So encode() must fail, and not give data in another form.
    filter.type = FILTER_LZW;
    // `hex` still has ASCIIHex at position 0. One filter that can't encode makes the whole chain
    // fail.
    hex.addFilter(1, filter);
    EXPECT_FALSE(hex.encode(data));
    filter.type = FILTER_FLATE;
    filter.predictor = 12;
    flate.addFilter(2, filter);
    EXPECT_FALSE(flate.encode(data));

    // A chain can encode JPEG and JPEG 2000, but not JBIG2. It decodes none of the three.
    for (const int type : {FILTER_DCT, FILTER_JPX, FILTER_JBIG2}) {
        PDFFilter picture;
        // The 20 bytes of `data` serve as 4 rows of 5 samples with one colour.
        picture.addFilter(0, {.type = type, .columns = 5, .rows = 4, .quality = 75, .colors = 1});
        EXPECT_EQ(picture.encode(data).has_value(), type != FILTER_JBIG2);
        EXPECT_EQ(picture.decode(data, unpacked), 2000);
    }
}
