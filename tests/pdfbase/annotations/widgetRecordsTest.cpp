/*
 * Checks how the widget records for rectangles, line patterns, colours, lines and fonts compare
 * with each other. Small differences between numbers count as equal, and fields that the record's
 * own type or count leaves unused are ignored.
 */
#include "pdfbase/annotations/widgetRecords.h"

#include <gtest/gtest.h>

using namespace PDF_Base;

TEST(WidgetRecords, CompareRectanglesWithTolerance) {
    // The order of the arguments is x1, x2, y1, y2: both horizontal values come first.
    const PL_RectangleTD rectangle(10, 200, 20, 300);
    EXPECT_EQ(rectangle.y1, 20);
    EXPECT_EQ(rectangle.x2, 200);

    const PL_RectangleTD near(10.0005F, 200.0005F, 20, 300);
    EXPECT_TRUE(rectangle == near);
    EXPECT_FALSE(rectangle < near || near < rectangle);
    // A difference of 0.0005 still counts as equal, and 0.002 doesn't.
    const PL_RectangleTD right(10.002F, 0, 0, 0);
    EXPECT_TRUE(rectangle < right);
    EXPECT_FALSE(right < rectangle);
    EXPECT_TRUE(PL_RectangleTD(0.0009F, 0, -0.0009F, 0).isEmpty());
}

TEST(WidgetRecords, CompareOnlyWhatIsInUse) {
    float dashes[] = {3, 2};
    const auto pattern = [&dashes](int count, float phase) { return PL_LinePatternTD(dashes, count, phase); };
    EXPECT_FALSE(pattern(0, 0) != pattern(0, 5));
    EXPECT_TRUE(pattern(2, 0) != pattern(2, 5));
    // The count is compared before the phase, so 9 against 0 doesn't matter here.
    EXPECT_TRUE(pattern(1, 9) < pattern(2, 0));

    const PL_ColorTD gray(COLOR_GRAY, 0.5F, 1, 1, 1), rgb(COLOR_RGB, 1, 1, 1, 0);
    const PL_ColorTD unknown(PL_ColorType(5), 0, 0, 0, 0);
    EXPECT_FALSE(gray != PL_ColorTD(COLOR_GRAY, 0.5F, 0, 0, 0));
    // The colour type decides first, although the first component of `rgb` is the larger one.
    EXPECT_TRUE(rgb < gray);
    // A colour of unknown type isn't even equal to itself.
    EXPECT_TRUE(unknown != unknown);

    const PL_LineTD thick(PL_LineType(0), 9, {}, nullptr, 0, 0);
    const auto font = [](const char* name, float size, int lines, const PL_LineTD& line) {
        return PL_uFontTD(PDFString(name), 400, 0, size, {}, PL_Font_Type(lines), line, {}, {});
    };
    EXPECT_FALSE(font("ABC", 12, 0, {}) != font("ABC", 12, 0, thick));
    EXPECT_TRUE(font("ABC", 12, FONT_LINE_1, {}) != font("ABC", 12, FONT_LINE_1, thick));
    // The shorter name comes first, whatever the sizes are.
    EXPECT_TRUE(font("ABC", 12, 0, {}) < font("ABCD", 1, 0, {}));
    EXPECT_FALSE(font("ABC", 12, 0, {}) != font("ABC", 12.0005F, 0, {}));
    // Unlike !=, the order of fonts has no tolerance: these two are not unequal, and yet one comes
    // before the other.
    EXPECT_TRUE(font("ABC", 12, 0, {}) < font("ABC", 12.0005F, 0, {}));
}
