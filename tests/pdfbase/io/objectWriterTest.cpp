/*
 * Checks the bytes that PDFWriter produces. Most tests parse a short text with read() or build an
 * object directly, then compare the result of written() with the exact output. written() sets up a
 * new PDFWriter over a string stream for each call, so no state passes from one check to the next.
 * The last two tests drive a PDFWriter themselves, because they need its positions between two
 * objects or a stream that has already failed.
 */
#include "pdfbase/io/objectWriter.h"

#include <gtest/gtest.h>

#include <limits>
#include <sstream>

#include "pdfbase/object/array.h"
#include "pdfbase/object/objectText.h"
#include "pdfbase/object/originObject.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "support/germanLocale.h"

using namespace PDF_Base;

namespace {

// Gives a number only to references below 10, so one text can show both outcomes: 9 0 R is written
// as it is, and 10 0 R turns into null.
class BelowTen : public ReferenceNumbers {
public:
    std::optional<IndirectObj> numberOf(const PDFIndirect& reference) const override {
        return reference.getNumber() < 10 ? std::optional(reference.getReference()) : std::nullopt;
    }
};

// finish() has to come before the text is taken, since it is the call that reports a failed
// output.
std::string written(PDFObject* object, PDFWriter::StreamForm form = {}) {
    std::ostringstream output;
    const BelowTen numbers;
    const OutputSecurity plain;
    PDFWriter writer(output, numbers, plain, form);
    writer.writeObject(object);
    writer.finish();
    return output.str();
}

std::string written(PDFSmartPtr<PDFObject> object) {
    return written(object.get());
}

PDFSmartPtr<PDFObject> read(const std::string& text) {
    std::istringstream source(text);
    PDFSmartPtr<PDFObject> object;
    readObject(source, object);
    return object;
}

// `parameters` has to be the text of a dictionary. The size is passed along with the pointer, so
// `content` may contain zero bytes.
PDFSmartPtr<PDFStream> streamOf(const std::string& parameters, const std::string& content) {
    const PDFSmartPtr<PDFDictionary> dictionary(read(parameters).get());
    return makeObject<PDFStream>(dictionary.get(), content.data(), static_cast<long>(content.size()));
}

void checkEveryKind() {
    // 612.0 loses its empty fraction, and the keys come out sorted: /B is read first, but /A is
    // written first.
    EXPECT_EQ(written(read("[true -3 0.5 0.1 612.0 /Name null 9 0 R 10 0 R <</B 1/A[]>>]")),
              "[ true -3 0.5 0.1 612 /Name null 9 0 R null <</A [ ] /B 1 >>] ");
    EXPECT_EQ(written(makeObject<PDFNumeric>(2000000.0F)), "2000000.000000 ");
    // PDF has no notation for a value that is not a number, so 0 takes its place.
    EXPECT_EQ(written(makeObject<PDFNumeric>(std::numeric_limits<float>::quiet_NaN())), "0 ");
    EXPECT_EQ(written(makeObject<PDFRect>(0.0F, 1.5F, 2.0F, 1234.5F)), "[ 0 1.5 2 1234.5 ] ");
    EXPECT_EQ(written(makeObject<PDFOriginObj>("<0 0>", 5)), "<0 0> ");
    EXPECT_EQ(written(nullptr), "");
}

}  // namespace

TEST(ObjectWriter, WritesEveryKind) {
    checkEveryKind();
    // The second round repeats the same checks with a locale that uses a decimal comma. PDF
    // numbers need a point in any locale.
    const GermanLocale german;
    checkEveryKind();
}

TEST(ObjectWriter, WritesStringsAndNamesThatReadersUnderstand) {
    const auto string = [](std::string_view bytes) { return makeObject<PDFString>(bytes); };
    EXPECT_EQ(written(string("a(b)\\\r\n\t\b\f\x80")), "(a\\(b\\)\\\\\\r\\n\\t\\b\\f\x80)");
    // The last argument marks the bytes as escaped already. They are written unchanged; escaping
    // them again would give \\\( instead of \(.
    const auto escaped = makeObject<PDFString>("\\(", 2, true);
    EXPECT_EQ(written(escaped), "(\\()");
    const auto hexadecimal = string(std::string(81, 'A'));
    // The output breaks the line after 80 bytes, which are 160 digits, so the 81st byte stands
    // alone on the second line.
    hexadecimal->putStringType(true);
    std::string digits;
    for (int i = 0; i < 80; ++i) {
        digits += "41";
    }
    EXPECT_EQ(written(hexadecimal), "<" + digits + "\n41>");

    // The literals are split because A is a hexadecimal digit: in one piece, \xFEA would be read
    // as a single escape.
    const auto text = string(
        "\xFF\xFE"
        "A");
    text->putString(
        std::string_view("\xFF\xFE"
                         "A\0",
                         4));
    // The little-endian text FF FE 41 00 is written in big-endian order as FE FF 00 41, until the
    // setter below turns this off.
    EXPECT_EQ(written(text), std::string("(\xFE\xFF\0A)", 6));
    text->setWirteNotToBigEndian(true);
    EXPECT_EQ(written(text), std::string("(\xFF\xFE"
                                         "A\0)",
                                         6));

    // Only the first slash stays a delimiter; the second becomes #2F. The # of #20 is not escaped
    // again, since the name already holds it as a code.
    EXPECT_EQ(written(makeObject<PDFName>("/a b/(\xE9#20")), "/a#20b#2F#28#E9#20 ");
    EXPECT_EQ(written(makeObject<PDFName>("")), "/ ");  // an empty name still needs its slash
}

TEST(ObjectWriter, LengthAndFiltersOfStreamsFitTheirBytes) {
    const auto stream = streamOf("<</Length 999>>", "12345");
    EXPECT_EQ(written(stream.get()), "<</Length 5 >>stream\r\n12345\r\nendstream");
    // The writer corrects /Length only in its output. The dictionary of the stream keeps its 999.
    EXPECT_EQ(numberIn(stream->getParam()->getValueOf("/Length"))->getInt(), 999);

    // Somebody has decoded this stream to look at it. The filters that it had cannot be applied again.
    const auto decoded = streamOf("<</Filter[/ASCII85Decode/LZWDecode]/DecodeParms[null<</Predictor 12>>]>>",
                                  std::string(1000, 'x'));
    decoded->setIsDecodedStream(true);
    const std::string text = written(decoded.get());
    EXPECT_TRUE(text.starts_with("<</Filter /FlateDecode /Length ")) << text.substr(0, 80);
    // 1000 equal bytes shrink so far that the dictionary and the data together stay below 120
    // characters.
    EXPECT_LT(text.size(), 120U);
    EXPECT_EQ(decoded->bytes().size(), 1000U);

    const auto compress = PDFWriter::StreamForm{.compress = true, .dropCryptFilters = false};
    EXPECT_NE(written(streamOf("<<>>", "1").get(), compress).find("/FlateDecode"), std::string::npos);
    // With `compress`, metadata stays uncompressed, and data that already has a filter gets no
    // second one.
    for (const char* left : {"<</Type/Metadata>>", "<</Filter/DCTDecode>>"}) {
        EXPECT_EQ(written(streamOf(left, "1").get(), compress).find("/FlateDecode"), std::string::npos);
    }

    const auto drop = PDFWriter::StreamForm{.compress = false, .dropCryptFilters = true};
    EXPECT_EQ(written(streamOf("<</Filter/Crypt/DecodeParms<</Name/Identity>>>>", "1").get(), drop),
              "<</Length 1 >>stream\r\n1\r\nendstream");
    // /Crypt and its parameters leave both arrays together, so the remaining null still belongs to
    // /RunLengthDecode.
    EXPECT_EQ(written(streamOf("<</Filter[/Crypt/RunLengthDecode]/DecodeParms[<</Name/A>>null]>>", "1").get(),
                      drop),
              "<</DecodeParms [ null ] /Filter [ /RunLengthDecode ] /Length 1 >>stream\r\n1\r\nendstream");
}

TEST(ObjectWriter, ANumberBelongsToItsHighestGeneration) {
    std::ostringstream output;
    const BelowTen numbers;
    const OutputSecurity plain;
    PDFWriter writer(output, numbers, plain, {});
    const auto object = makeObject<PDFNull>();
    writer.writeIndirect({5, 0}, *object);
    const auto second = writer.position();
    writer.writeIndirect({5, 1}, *object);
    const auto end = writer.position();
    // Generation 1 of object 5 is already written, so generation 0 is skipped and the position
    // does not move.
    writer.writeIndirect({5, 0}, *object);
    EXPECT_EQ(writer.position(), end);
    EXPECT_EQ(writer.written().at(5).generation, 1U);
    // The entry for number 5 points to the later object, which starts behind the 8 + 6 + 7 = 21
    // bytes of the first.
    EXPECT_EQ(writer.written().at(5).position, second);
    writer.finish();
    EXPECT_EQ(output.str(), "5 0 obj\nnull \nendobj\n5 1 obj\nnull \nendobj\n");
}

TEST(ObjectWriter, AFullOutputIsAnError) {
    std::ostringstream output;
    // A stream with badbit drops all output without throwing, so finish() has to look at its
    // state. Otherwise a full disk would go unnoticed.
    output.setstate(std::ios::badbit);
    const BelowTen numbers;
    const OutputSecurity plain;
    PDFWriter writer(output, numbers, plain, {});
    EXPECT_THROW(writer.finish(), std::runtime_error);
}
