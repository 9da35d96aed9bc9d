/*
 * Compares the PDF operators that the content writer produces, as exact text, for colours, boxes,
 * arcs and other shapes. written() hands a fresh PlainWriter to a drawing function and returns its
 * text, so no state passes from one check to the next. The expected strings fix number format,
 * spacing and order of operators as well, so a change to any of these shows up here even if the
 * drawing looks the same.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <stdexcept>

#include "plainWriter.h"
#include "support/germanLocale.h"

using PDF_Base::Color;
using PDF_Base::Rectangle;

namespace {

std::string written(const std::function<void(PlainWriter&)>& draw) {
    PlainWriter writer;
    draw(writer);
    return writer.text();
}

// Counts occurrences that don't overlap, as the search goes on behind each find. The word must not
// be empty, or the search would never advance.
int count(const std::string& text, const std::string& word) {
    int found = 0;
    for (auto at = text.find(word); at != std::string::npos; at = text.find(word, at + word.size())) {
        ++found;
    }
    return found;
}

Rectangle boxWith(int border, float width, const Color& color) {
    Rectangle box(10, 40, 30, 20, 0);  // the bottom, 40, lies above the top, 20
    box.border = border;
    box.borderWidth = width;
    box.borderColor = color;
    return box;
}

// As a border colour, this makes rectangle() write no colour operator, while setColorFill() writes
// it as black.
const Color noColor(0, 0, 0, 0);

TEST(ContentWriter, writesColours) {
    // German numbers have a decimal comma, but PDF needs a point whatever the locale is.
    const GermanLocale locale;
    // Three equal components are written as grey, also when only the limits make them equal: 2, 3,
    // 4 all become 1. Whole numbers wrap instead, so 256 counts as 0. Grey values are not limited
    // at all.
    const WriterCase cases[] = {
        {[](auto& w) { w.setColorFill(Color::RED); }, " 1  0  0  rg\n"},
        {[](auto& w) { w.setColorFill(Color::GRAY); }, " 0.50196  g\n"},
        {[](auto& w) { w.setColorStroke(Color::WHITE), w.setColorStroke(Color::BLACK); }, " 1  G\n 0  G\n"},
        {[](auto& w) { w.setColorStroke(Color::RED), w.setColorFill(noColor); }, " 1  0  0  RG\n 0  g\n"},
        {[](auto& w) { w.setRGBColorFillF(1.5F, -0.2F, 0.3F); }, " 1  0  0.3  rg\n"},
        {[](auto& w) { w.setRGBColorStrokeF(2, 3, 4); }, " 1  G\n"},
        {[](auto& w) { w.setRGBColorFill(256, 0, 0); }, " 0  g\n"},
        {[](auto& w) { w.setGrayFill(1.5F), w.setGrayStroke(-1); }, " 1.5  g\n -1  G\n"},
        {[](auto& w) { w.setCMYKColorFillF(0, 0.5F, 2, -1); }, " 0  0.5  1  0  k\n"},
        {[](auto& w) { w.setCMYKColorStrokeF(0, 0, 0, 0); }, " 0  0  0  0  K\n"},
        {[](auto& w) { w.resetGrayFill(), w.resetRGBColorStroke(); }, " 0 g\n 0 G\n"},
        {[](auto& w) { w.resetCMYKColorFill(), w.resetCMYKColorStroke(); }, " 0 0 0 1 k\n 0 0 0 1 K\n"},
        {[](auto& w) { w.outputColorNumbers(Color(255, 0, 51), 0.5F); }, " 1  0  0.2"},
    };
    for (const WriterCase& line : cases) {
        EXPECT_EQ(written(line.draw), line.written);
    }
    EXPECT_FALSE(PlainWriter::compareColors(Color(1, 2, 3, 255), Color(1, 2, 3, 254)));
    PlainWriter writer;
    EXPECT_THROW(writer.setRGBColorFillF(0, NAN, 0), std::runtime_error);
    // The check comes before any output, so a refused colour leaves no half-written operator.
    EXPECT_EQ(writer.size(), 0U);
}

TEST(ContentWriter, drawsBoxesWithBordersAndBackground) {
    const auto draw = [](const Rectangle& box) { return written([&](auto& w) { w.rectangle(box); }); };
    EXPECT_EQ(draw(boxWith(Rectangle::BOX, 0, Color::RED)), "");
    EXPECT_EQ(draw(boxWith(Rectangle::UNDEFINED, 1, Color::RED)), "");
    // Four sides in one colour become a single rectangle, and the stroke colour is reset to black
    // afterwards.
    EXPECT_EQ(draw(boxWith(Rectangle::BOX, 2, Color::RED)),
              " 2  w\n 1  0  0  RG\n 10  20  20  20  re\n S\n 0 G\n");
    EXPECT_EQ(draw(boxWith(Rectangle::TOP, 1, noColor)), " 1  w\n 10  40  m\n 30  40  l\n S\n");
    EXPECT_EQ(draw(boxWith(Rectangle::BOTTOM, 1, noColor)), " 1  w\n 10  20  m\n 30  20  l\n S\n");
    EXPECT_EQ(draw(boxWith(Rectangle::LEFT + Rectangle::RIGHT, 1, noColor)),
              " 1  w\n 30  20  m\n 30  40  l\n 10  20  m\n 10  40  l\n S\n");
    Rectangle filled = boxWith(0, 0, noColor);
    filled.backgroundColor = Color::WHITE;
    EXPECT_EQ(draw(filled), " 1  g\n 10  20  20  20  re\n f\n 0 g\n");
}

TEST(ContentWriter, drawsEachSideOfABoxByItself) {
    Rectangle box(0, 0, 100, 50, 0);
    box.borderWidth = 1;
    box.borderWidthTop = 4;
    box.borderWidthBottom = 2;
    box.borderWidthRight = -1;  // not set, so borderWidth counts
    box.borderWidthLeft = 6;
    box.useVariableBorders = true;
    const auto draw = [&box] { return written([&](auto& w) { w.rectangle(box); }); };
    // Each line lies inside the box by half its width: the top one at 50 - 4 / 2 = 48, the right
    // one at 100 - 1 / 2 = 99.5. The colour is written only when it changes.
    EXPECT_EQ(draw(),
              " q\n 0  J\n 0  j\n"
              " 4  w\n 0  G\n 0  48  m\n 100  48  l\n S\n"
              " 2  w\n 100  1  m\n 0  1  l\n S\n"
              " 1  w\n 99.5  50  m\n 99.5  0  l\n S\n"
              " 6  w\n 3  50  m\n 3  0  l\n S\n"
              " Q\n");
    box.borderColorLeft = Color::RED;
    box.borderColorBottom = Color::RED;
    box.border = Rectangle::TOP + Rectangle::LEFT + Rectangle::BOTTOM;
    // Top and left now differ in colour, so the left line ends at 50 - 4 = 46 and a red triangle,
    // 6 wide, fills its part of the corner. Bottom and left are both red and need none.
    EXPECT_EQ(draw(),
              " q\n 0  J\n 0  j\n"
              " 4  w\n 0  G\n 0  48  m\n 100  48  l\n S\n"
              " 2  w\n 1  0  0  RG\n 100  1  m\n 0  1  l\n S\n"
              " 6  w\n 3  46  m\n 3  0  l\n S\n"
              " 1  0  0  rg\n 0  50  m\n 0  46  l\n 6  46  l\n f\n"
              " Q\n");
}

TEST(ContentWriter, drawsArcsInPiecesOfUpTo90Degrees) {
    const auto pieces = [](float extent) {
        return count(written([&](auto& w) { w.arc(0, 0, 20, 10, 30, extent); }), " c\n");
    };
    EXPECT_EQ(pieces(0), 0);
    EXPECT_EQ(pieces(0.5F), 1);
    // A fraction of a degree above 90 adds no piece, but 100 degrees need two.
    EXPECT_EQ(pieces(90.7F), 1);
    EXPECT_EQ(pieces(100), 2);
    EXPECT_EQ(pieces(-100), 2);
    EXPECT_EQ(pieces(360), 4);
    EXPECT_THROW(pieces(NAN), std::runtime_error);
    EXPECT_THROW(pieces(1e30F), std::runtime_error);

    // A quarter of an ellipse begins at its right end, and goes down or up.
    EXPECT_EQ(written([](auto& w) { w.arc(0, 0, 20, 10, 0, 90); }),
              " 20  5  m\n 20  2.23867  15.52313  0.00013  10.00046  0  c\n");
    // Swapping the two y values reverses the direction, just as a negative extent does.
    EXPECT_EQ(written([](auto& w) { w.arc(0, 10, 20, 0, 0, 90); }),
              " 20  5  m\n 20  7.76133  15.52313  9.99987  10.00046  10  c\n");
    EXPECT_EQ(written([](auto& w) { w.arc(0, 0, 20, 10, 0, -90); }),
              " 20  5  m\n 20  7.76133  15.52313  9.99987  10.00046  10  c\n");
}

TEST(ContentWriter, drawsRoundShapes) {
    const std::string circle = written([](auto& w) { w.circle(0, 0, 10); });
    // The control points lie at 0.5523 of the radius, here 5.523.
    EXPECT_TRUE(circle.starts_with(" 10  0  m\n 10  5.523  5.523  10  0  10  c\n")) << circle;
    EXPECT_TRUE(circle.ends_with(" 5.523  -10  10  -5.523  10  0  c\n")) << circle;
    const std::string round = written([](auto& w) { w.roundRectangle(10, 10, -20, 5, -2); });
    // Negative sizes are turned round first: x = 10 and width -20 become x = -10 and width 20, and
    // the radius becomes 2. The first line thus runs from -10 + 2 = -8 to 10 - 2 = 8.
    EXPECT_TRUE(round.starts_with(" -8  10  m\n 8  10  l\n 9.1046  10  10  10.8954  10  12  c\n")) << round;
    EXPECT_EQ(round, written([](auto& w) { w.roundRectangle(-10, 10, 20, 5, 2); }));
}

TEST(ContentWriter, drawsAnEmptyTextField) {
    const std::string field = written([](auto& w) { w.drawTextField(100, 50, 0, 0); });
    // The corners may come in either order.
    EXPECT_EQ(field, written([](auto& w) { w.drawTextField(0, 0, 100, 50); }));
    EXPECT_EQ(field,
              " 1  0  0  RG\n 1  w\n 0  J\n 0  0  100  50  re\n S\n"
              " 1  w\n 0  J\n 1  g\n 0.5  0.5  99  49  re\n f\n"
              " 0.50196  G\n 1  w\n 0  J\n 1  1.5  m\n 98.5  1.5  l\n 98.5  49  l\n S\n"
              " 1  w\n 0  J\n 1  1  m\n 1  49  l\n 99  49  l\n S\n"
              " 0  G\n 1  w\n 0  J\n 2  2  m\n 2  48  l\n 98  48  l\n S\n");
}

}  // namespace
