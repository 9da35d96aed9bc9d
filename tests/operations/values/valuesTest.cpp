/*
 * Checks two small value types: a date that turns into PDF date text, and a rectangle that hands
 * back its four numbers. Both are filled through setters and then read through more than one
 * getter, and the getters have to agree.
 */
#include <gtest/gtest.h>

#include "operations/values/dateInfo.h"
#include "operations/values/geometry.h"

using namespace QMPlexaCP;

TEST(DateInfo, WritesPdfDates) {
    const struct {
        int offset;
        const char* text;
    } cases[] = {
        {0, "20240131093005Z00'00'"},
        {540, "20240131093005+09'00'"},
        {-330, "20240131093005-05'30'"},
    };
    for (const auto& expected : cases) {
        QmDateInfo date;
        date.setOffset(expected.offset);
        // An offset alone doesn't make a date, so the text stays empty until the other values are
        // set.
        EXPECT_EQ(date.getDateString(), "");
        date.setYear(2024);
        date.setMonth(1);
        date.setDay(31);
        date.setHour(9);
        date.setMin(30);
        date.setSec(5);
        EXPECT_EQ(date.getDateString(), expected.text);
        // Ten places hold nine characters and the closing null, so the text ends after 202401310.
        char buffer[10];
        EXPECT_STREQ(date.getDateString(buffer, 10), "202401310");
    }
}

TEST(Geometry, KeepsTheRectangleAsGiven) {
    QmPDFRect rectangle;
    // The third value, 50, is less than the first, 100, and still comes back in third place: the
    // numbers are neither sorted nor taken as a size.
    rectangle.setRect(100, 200, 50, 20);
    float x1, y1, x2, y2;
    rectangle.getRect(&x1, &y1, &x2, &y2);
    EXPECT_EQ((std::array{x1, y1, x2, y2}), (std::array{100.f, 200.f, 50.f, 20.f}));
    rectangle.setRectTop(700);
    const QmPDFRect& reader = rectangle;
    EXPECT_EQ((std::array{reader.setRectLeft(), reader.setRectBottom(), reader.setRectRight(),
                          reader.setRectTop()}),
              (std::array{100.f, 200.f, 50.f, 700.f}));
    QmPDFPoint leftBottom, rightTop;
    rectangle.getRect(leftBottom, rightTop);
    EXPECT_EQ(leftBottom.getPointY(), 200);
    EXPECT_EQ(rightTop.getPointX(), 50);
}
