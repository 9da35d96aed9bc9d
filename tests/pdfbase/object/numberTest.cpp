/*
 * Checks how numbers are read from text, kept as integer or real, and written back. readNumber
 * fills a PDFNumeric and returns how many characters it used, and numberText turns the object or a
 * plain float into text. A number may also carry its source text, which lets digits beyond float
 * precision survive until the value changes. The reading cases run twice, the second time under a
 * German locale.
 */
#include <gtest/gtest.h>

#include <limits>

#include "pdfbase/object/numberText.h"
#include "pdfbase/object/scalars.h"
#include "support/germanLocale.h"

using namespace PDF_Base;

namespace {

// `taken` is the count of characters used, 0 if the text doesn't start with a number, and
// `written` is what numberText gives afterwards.
struct ReadCase {
    const char* text;
    std::size_t taken;
    ObjType kind;
    double value;
    const char* written;
};

void checkReading() {
    // A point makes the number real even without decimals, as in "12.endobj", where reading stops
    // after 3 characters. Integers outside the int range become real: "4294967292" is 4294967296
    // as a float, yet its own digits are written back.
    const ReadCase cases[] = {
        {"12", 2, OBJ_INTEGER, 12, "12"},
        {"-0012 ", 5, OBJ_INTEGER, -12, "-12"},
        {"+17", 3, OBJ_INTEGER, 17, "17"},
        {"12.endobj", 3, OBJ_REAL, 12, "12"},
        {"1e5", 1, OBJ_INTEGER, 1, "1"},
        {"-.5", 3, OBJ_REAL, -0.5, "-0.5"},
        {"1234.5", 6, OBJ_REAL, 1234.5, "1234.5"},
        {"1.2.3", 3, OBJ_REAL, 1.2f, "1.2"},
        {"2147483647", 10, OBJ_INTEGER, 2147483647, "2147483647"},
        {"-2147483649", 11, OBJ_REAL, -2147483648.0, "-2147483649"},
        {"4294967292", 10, OBJ_REAL, 4294967296.0, "4294967292"},
        {"12345.678", 9, OBJ_REAL, 12345.678f, "12345.678"},
        {"0.50000000", 10, OBJ_REAL, 0.5, "0.5"},
        {"595.27999999999997", 18, OBJ_REAL, 595.28, "595.27999999999997"},
        {"0.00001", 7, OBJ_REAL, 0.00001f, "0.000010"},
        {"0.00000001", 10, OBJ_REAL, 0.00000001f, "0.00000001"},
        {".", 0, OBJ_INTEGER, 0, "0"},
        {"--5", 0, OBJ_INTEGER, 0, "0"},
        {"R", 0, OBJ_INTEGER, 0, "0"},
        {"", 0, OBJ_INTEGER, 0, "0"},
    };
    for (const ReadCase& expected : cases) {
        SCOPED_TRACE(expected.text);
        PDFNumeric number;
        EXPECT_EQ(readNumber(expected.text, number), expected.taken);
        EXPECT_EQ(number.getType(), expected.kind);
        EXPECT_FLOAT_EQ(number.getReal(), static_cast<float>(expected.value));
        EXPECT_EQ(numberText(number), expected.written);
        EXPECT_FALSE(number.isModified());
    }
}

}  // namespace

TEST(Number, ReadsAndWritesInAnyLocale) {
    checkReading();
    // The locale object has to live through the second run.
    const GermanLocale german;
    checkReading();
}

TEST(Number, KeepsIntegersAndReals) {
    EXPECT_EQ(PDFNumeric().getType(), OBJ_INTEGER);
    // The fraction is cut off towards zero, so -2.7 gives -2 and not -3.
    EXPECT_EQ(PDFNumeric(-2.7).getInt(), -2);
    EXPECT_EQ(PDFNumeric(3).getReal(), 3.0f);
    EXPECT_EQ(PDFNumeric(3000000000L).getType(), OBJ_REAL);
    // This survives the float exactly, because 3000000000 is a multiple of 256, the float step in
    // that range.
    EXPECT_EQ(PDFNumeric(3000000000L).getInt(), 3000000000L);
    // Values beyond long are held at its limit, and NaN, which has no integer value, gives 0.
    EXPECT_EQ(PDFNumeric(1e30).getInt(), std::numeric_limits<long>::max());
    EXPECT_EQ(PDFNumeric(std::numeric_limits<float>::quiet_NaN()).getInt(), 0);

    EXPECT_EQ(numberText(1.23456789f), "1.23457");
    EXPECT_EQ(numberText(2000000.0f), "2000000.000000");
    EXPECT_EQ(numberText(-std::numeric_limits<float>::infinity()), "0");
}

TEST(Number, SourceTextLivesUntilTheValueChanges) {
    const auto number = makeObject<PDFNumeric>();
    ASSERT_EQ(readNumber("4294967292", *number), 10u);
    // The float alone would give 4294967296, so the exact integer comes from the kept text.
    EXPECT_EQ(number->getInt(), 4294967292);
    const PDFSmartPtr<PDFObject> clone = number->clone(true);
    number->setValue(7);
    EXPECT_EQ(numberText(*number), "7");
    EXPECT_EQ(numberText(*numberIn(clone.get())), "4294967292");
    // This text holds more than a number, so it isn't kept and the value is written instead.
    number->keepSourceText("8 /Evil");
    EXPECT_EQ(numberText(*number), "7");
}
